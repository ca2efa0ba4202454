/** The cart that all diners of the table fill together. */
import { page } from '../state.ts'

export const unitsInCart = () => page.now.carrito.reduce((sum, { cantidad }) => sum + cantidad, 0)

export function openCartOrDessert() {}

export function remindOfDessert() {}
