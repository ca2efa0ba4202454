/**
 * The carts: what has been picked at the till and not yet sent, also after a reload. One for the guests of each
 * table, and one for each order that is being taken for outside.
 */
import type { MenuHeader } from '../../../domain/set-menus/index.ts'
import { type Cart, newCart } from '../../shared/dining-room/cart.ts'
import { putMenu as putMenuInto } from '../../shared/dining-room/cart-lines.ts'
import { tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { tableOfGuests } from '../../shared/dining-room/store-cart.ts'
import { redraw } from '../../shared/draw.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import { selectedTable } from '../table-at-hand.ts'

export interface TableCart extends Cart {
  /** Or the id under which an order for outside is taken. */
  tableId: string
  /** The order is picked up or delivered: no table has to do with it. */
  isOutside?: boolean
  diners: number
  /** The course that new lines go to: 1, 2 or 3. */
  course: number
  /** The table's version when it was begun. */
  version?: number
  /** When the page went while it was being filled. */
  leftAt?: number
}

type Seated = Pick<Table, 'id' | 'sesion_actual_id' | 'version'>

const cartFor = (tableId = '', table?: Seated): TableCart => ({
  ...newCart(table?.sesion_actual_id),
  tableId,
  diners: 0,
  course: 1,
  version: table?.version,
})

/** The one at hand. */
export let cart = cartFor()

/** By table. What could not be sent waits here while the cashier serves others. */
export const carts = new Map<string, TableCart>()

/** A cart for these guests. What could not be sent for them is still in it. */
export function startCart(table: Seated) {
  const { id, sesion_actual_id } = table
  const begun = begunFor(table)
  const left = begun?.lines.length ? undefined : leftAtOtherTable(id)
  if (left) {
    moveCart(left, id)
    left.seating = sesion_actual_id
  }
  cart = left ?? begun ?? cartFor(id, table)
  cart.seating ??= sesion_actual_id
  cart.order ??= unpaidOrdersOf({ id })[0]?.id
  cart.leftAt = undefined
  carts.set(id, cart)
}

/** So long after the page has gone somebody may still wait at a free table. */
const patience = 5 * 60_000

/** The cart that was begun for those who are at a table now. */
function begunFor({ id, sesion_actual_id, version }: Seated) {
  const begun = carts.get(id)
  if (!begun || begun.seating) return begun?.seating === sesion_actual_id ? begun : undefined
  // the guests may have come while it was being filled
  if (begun === cart) return begun
  // once others have been there, it is for nobody
  const isAsLeft = !sesion_actual_id && begun.version === version
  return isAsLeft && (begun.leftAt ?? Infinity) > Date.now() - patience ? begun : undefined
}

/** What waited for guests whom a colleague has moved here. */
const leftAtOtherTable = (id: string) =>
  [...carts.values()].find(
    other => other.tableId !== id && other.lines.length && !other.sending && tableOfGuests(other)?.id === id,
  )

/** Products picked from now on are for an order that is picked up or delivered. */
export function startOutsideCart(id: string) {
  cart = carts.get(id) ?? { ...cartFor(id), isOutside: true }
  carts.set(id, cart)
}

/** The order for outside is put aside, and its cart waits. */
export function leaveOutsideCart() {
  if (cart.isOutside) cart = cartFor()
}

export function emptyCart(done = cart) {
  if (carts.get(done.tableId) === done) carts.delete(done.tableId)
  if (cart === done) cart = cartFor()
}

/** Its guests sit at another table now. */
export function moveCart(moved: TableCart, tableId: string) {
  carts.delete(moved.tableId)
  moved.tableId = tableId
  carts.set(tableId, moved)
}

/** Later courses join the menu that waits in the cart. */
export function putMenu(menu: MenuHeader) {
  const table = selectedTable()
  if (table && !cart.isOutside) startCart(table)
  putMenuInto(cart.lines, menu, cart.course)
  redraw()
}

/** Lines picked for the guests who sit at a table now. */
export function linesFor(tableId: string) {
  const table = tables.get(tableId)
  return (table && begunFor(table)?.lines) ?? []
}

/** The set menus in the cart, with their dishes. */
export const menusInCart = (): MenuHeader[] => cart.lines.flatMap(line => (line.isMenuHeader ? line : []))

// ---------------------------------------------------------------- when the page goes

const memory = 'zv_till_carts'

for (const left of remembered<TableCart>(memory)) carts.set(left.tableId, { ...left, sending: false })
addEventListener('pagehide', () =>
  remember(
    memory,
    [...carts.values()]
      .filter(({ lines }) => lines.length)
      .map(left => ({ ...left, leftAt: left.leftAt ?? Date.now() })),
  ),
)
