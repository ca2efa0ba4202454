/** The weight of a product that is sold by it. */
import { nothing } from 'lit-html'

export const weightDialog = () => nothing
