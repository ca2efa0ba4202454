/** A dish that is not on the menu, typed by the waiter. */
import { nothing } from 'lit-html'

export const specialDishSheet = () => nothing
