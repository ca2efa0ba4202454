/** The options of a product, chosen before it goes into the cart. */
import { nothing } from 'lit-html'

export const modifierSheet = () => nothing
