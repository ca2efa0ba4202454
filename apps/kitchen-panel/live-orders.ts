/**
 * The orders as they stand now, in `page.liveOrders`. Stored rows come from the change feed, the poll and this screen's
 * own steps, in any order: the newest version stands.
 */
import type { Rows } from '../../domain/rows.ts'
import { changeRow } from '../shared/backend/change-row.ts'
import { redraw } from '../shared/draw.ts'
import { isForKitchen } from './kitchen-orders.ts'
import { tellNews } from './news.ts'
import type { Order } from './records.ts'
import { page } from './state.ts'

/** All orders that the backend has told of, finished ones too: an answer that is late cannot bring one back. */
let known = new Map<string, Order>()

/** Orders with steps of this screen that are still to be stored. Until then they stand as the cook has left them. */
const writing = new Map<string, Promise<unknown>>()

/** Takes over all orders of the last hours. Whatever is not among them is gone. */
export function takeOrders(stored: Order[]) {
  for (const { mesa_id, mesas } of stored) if (mesa_id && mesas) tableNumbers.set(mesa_id, mesas.numero_mesa)
  known = new Map(stored.map(order => [order.id, newest(order)]))
  showKnown()
}

/**
 * Takes over one stored order; `before` is how it stood. One at a table that is not known yet waits for the next read.
 */
export function takeOrder(row: Rows['comandas'], before?: Rows['comandas']) {
  const stored = withTable(row)
  if (!stored) return
  known.set(row.id, newest(stored, before))
  showKnown()
}

function newest(stored: Order, before?: Rows['comandas']): Order {
  const shown = known.get(stored.id)
  if (shown && (writing.has(stored.id) || shown.version >= stored.version)) return shown
  tellNews(shown ?? before, stored)
  return stored
}

function showKnown() {
  const now = Date.now()
  page.liveOrders = [...known.values()]
    .filter(order => isForKitchen(order, now))
    .sort((a, b) => Date.parse(a.creado_el) - Date.parse(b.creado_el))
  redraw()
}

// ---------------------------------------------------------------- tables

/** Rows of the change feed name their table by its id only. */
const tableNumbers = new Map<string, string | null>()

export function takeTables(tables: Pick<Rows['mesas'], 'id' | 'numero_mesa'>[]) {
  for (const { id, numero_mesa } of tables) tableNumbers.set(id, numero_mesa)
}

function withTable(row: Rows['comandas']): Order | null {
  if (!row.mesa_id) return { ...row, mesas: null }
  const numero_mesa = tableNumbers.get(row.mesa_id)
  return numero_mesa === undefined ? null : { ...row, mesas: { numero_mesa } }
}

// ---------------------------------------------------------------- this screen's own steps

type Step = (order: Rows['comandas']) => Partial<Pick<Order, 'items' | 'estado'>> | null

/**
 * A step of the cook: on the screen at once, then stored. `step` is applied to the order as this screen shows it, and
 * again to the one that is stored by then. The answer is the error, or null; the screen then shows what is stored.
 */
export async function changeOrder(id: string, step: Step) {
  const shown = known.get(id)
  if (shown) {
    known.set(id, { ...shown, ...step(shown) })
    showKnown()
  }
  // steps on one order are stored one after another, in the order in which the cook made them
  const before = writing.get(id)
  const write = (async () => {
    await before
    return changeRow('comandas', id, step)
  })()
  writing.set(id, write)
  const { data, error } = await write
  if (writing.get(id) === write) {
    writing.delete(id)
    // a step that did not hold is forgotten by the next read, whatever its version
    const asShown = known.get(id)
    if (error && asShown) known.set(id, { ...asShown, version: -1 })
    else if (data) takeOrder(data)
  }
  return error
}
