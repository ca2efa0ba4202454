/** The cart that all diners of the table fill together. */
import { showDessertPopup } from '../set-menus/index.ts'
import { cartRows } from './rows.ts'
import { openCart } from './screen.ts'

export const unitsInCart = () => cartRows().reduce((sum, { cantidad }) => sum + cantidad, 0)

export async function openCartOrDessert() {
  if (!(await showDessertPopup())) openCart()
}
