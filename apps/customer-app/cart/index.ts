/**
 * The cart that all diners of the table fill together.
 *
 *   rows.ts      its lines as this phone has them, and how they change; add.ts and edit.ts: what diners do with them
 *   screen.ts    the screen; row.ts draws a line, ordered.ts what the kitchen has already, group.ts who is at the table
 *   foot.ts      the foot of the screen; ready.ts knows who is ready, send.ts sends the order
 *   send-own.ts  sends the dishes of one diner; suggestions.ts offers something more before
 */
import { patiently } from '../../shared/toast.ts'
import { bringSheets } from '../later.ts'
import { showDessertPopup } from '../set-menus/index.ts'
import { cartRows } from './rows.ts'

export const unitsInCart = () => cartRows().reduce((sum, { cantidad }) => sum + cantidad, 0)

export async function openCartOrDessert() {
  if (!(await showDessertPopup({ own: true }))) (await patiently(bringSheets())).openCart()
}
