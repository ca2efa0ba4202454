/** The cart that all diners of the table fill together. */
import { cartRows } from './rows.ts'

export const unitsInCart = () => cartRows().reduce((sum, { cantidad }) => sum + cantidad, 0)

export function openCartOrDessert() {}

export function remindOfDessert() {}
