/** What has been picked at the till and not yet sent. It is for the guests of one table at a time. */
import type { MenuHeader } from '../../../domain/set-menus/index.ts'
import { newCart, putMenu as putMenuInto } from '../../shared/dining-room/cart-lines.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { redraw } from '../../shared/draw.ts'
import { selectedTable } from '../table-at-hand.ts'

const nobodys = { tableId: null as string | null, diners: 0 }

export const cart = {
  ...newCart(),
  ...nobodys,
  /** The course that new lines go to: 1, 2 or 3. */
  course: 1,
}

/** A cart for these guests. What could not be sent for them is still in it. */
export function startCart({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) {
  cart.seating ??= sesion_actual_id
  if (cart.tableId !== id || cart.seating !== sesion_actual_id)
    Object.assign(cart, newCart(sesion_actual_id), nobodys, { tableId: id })
}

export const emptyCart = () => Object.assign(cart, newCart(), nobodys)

/** Later courses join the menu that waits in the cart. */
export function putMenu(menu: MenuHeader) {
  const table = selectedTable()
  if (table) startCart(table)
  putMenuInto(cart.lines, menu, cart.course)
  redraw()
}

/** The set menus in the cart, with their dishes. */
export const menusInCart = (): MenuHeader[] => cart.lines.flatMap(line => (line.isMenuHeader ? line : []))
