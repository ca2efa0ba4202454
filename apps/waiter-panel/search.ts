/** The product search over the order view. */
import { nothing } from 'lit-html'

export const searchScreen = () => nothing
