/** Unsent carts outlive the page, with the keys under which they may have been stored already. */
import { type Cart, newCart } from '../../shared/dining-room/cart.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import { page } from '../state.ts'

const name = 'zv_waiter_carts'

/** Takes the carts up again where the page was left, and puts them by whenever it may go. */
export function keepCarts() {
  for (const [tableId, cart] of remembered<[tableId: string, cart: Cart]>(name))
    page.carts.set(tableId, { ...newCart(), ...cart, sending: false })
  addEventListener('pagehide', putCartsBy)
  document.addEventListener('visibilitychange', () => document.hidden && putCartsBy())
}

export const putCartsBy = () =>
  remember(
    name,
    [...page.carts].filter(([, cart]) => cart.lines.length),
  )

/** Something was picked for the guests at this table and has not been sent. */
export const hasUnsentCart = ({ id, sesion_actual_id }: Pick<Table, 'id' | 'sesion_actual_id'>) => {
  const cart = page.carts.get(id)
  return !!cart?.lines.length && (cart.seating ?? sesion_actual_id) === sesion_actual_id
}
