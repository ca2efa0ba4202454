/**
 * The orders as they stand now, in `page.liveOrders`. Stored rows come from the change feed, the poll and this screen's
 * own steps, in any order: the newest version stands.
 */
import { isSigned, signMoved } from '../../domain/orders/kitchen-steps.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishListOf, isToBeChosen } from '../../domain/orders/readers.ts'
import { withDishes } from '../../domain/orders/seen-line.ts'
import { isDone } from '../../domain/orders/states.ts'
import type { Rows } from '../../domain/rows.ts'
import { changeRow } from '../shared/backend/change-row.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { idempotencyKey } from '../shared/idempotency-key.ts'
import { canBeRead, isForKitchen } from './kitchen-orders.ts'
import { tellNews } from './news.ts'
import type { Order } from './records.ts'
import { page } from './state.ts'

/** Every step that can be taken back may have finished another order. */
const keptFinished = 20

/** The orders that the backend has told of, and the last finished ones: an answer that is late cannot bring one back. */
let known = new Map<string, Order>()

/** Steps of this screen that are still to be stored, by order. Until then they stand on top of what is stored. */
const unstored = new Map<string, { step: Step; written: Promise<unknown> }[]>()

/** The order as the cook has left it. */
function asLeft(order: Order): Order {
  let now = order
  for (const { step } of unstored.get(order.id) ?? []) now = { ...now, ...step(now) }
  return now
}

export function orderNow(id: string) {
  const stored = known.get(id)
  return stored && asLeft(stored)
}

/** Takes over all orders that the kitchen has work on. Whatever stood on the board and is not among them is gone. */
export function takeOrders(stored: Order[]) {
  for (const { mesa_id, mesas } of stored) if (mesa_id && mesas) tableNumbers.set(mesa_id, mesas.numero_mesa)
  const now = serviceTime()
  const finished = [...known.values()].filter(order => !isForKitchen(order, now)).slice(-keptFinished)
  known = new Map([...finished, ...stored.map(order => newest(order))].map(order => [order.id, order]))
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
  const last = known.get(stored.id)
  if (last && last.version >= stored.version) return last
  // one order that makes no sense takes nothing away from the others
  const isReadable = canBeRead(stored.items)
  const order = isReadable
    ? { ...stored, items: stored.items.map(asCooked) }
    : { ...stored, items: [], unreadable: true }
  if (isReadable || !last) tellNews(last ? asLeft(last) : before, asLeft(order))
  return order
}

/** A dessert still to be chosen waits, whatever its line says: the kitchen hears of it when it is chosen. */
function asCooked(line: OrderLine): OrderLine {
  const dishes = dishListOf(line)
  if (dishes) return withDishes(line, dishes.map(asCooked))
  return isToBeChosen(line) && !isDone(line) ? { ...line, estado_item: 'en_espera' } : line
}

function showKnown() {
  const now = serviceTime()
  page.liveOrders = [...known.values()]
    .map(asLeft)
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

/** Milliseconds after which a step is sent again while there is no network. */
const patience = 2000

/**
 * A step of the cook: it stands at once and is stored after the ones before it, when there is a network. `step` is a
 * pure function, applied to the order as it is stored by then. `done` says whether it had something to do there, also
 * when the answer that told so was lost. After a refusal the order stands as it is stored.
 */
export async function changeOrder(id: string, step: Step) {
  const earlier = unstored.get(id) ?? []
  const key = idempotencyKey()
  let done = false
  const write = async (): ReturnType<typeof changeRow<'comandas'>> => {
    const answer = await changeRow('comandas', id, row => {
      if (!canBeRead(row.items)) return null
      const isStored = isSigned(row.items, key)
      const changes = isStored ? null : step(row)
      done = isStored || changes !== null
      return changes?.items ? { ...changes, items: signMoved(row.items, changes.items, key) } : changes
    })
    if (answer.error?.code !== 'network') return answer
    await new Promise(resolve => setTimeout(resolve, patience))
    return write()
  }
  const written = Promise.resolve(earlier.at(-1)?.written).then(write)
  const own = { step, written }
  unstored.set(id, [...earlier, own])
  showKnown()

  const { data, error } = await written
  if (data) takeOrder(data)
  const others = (unstored.get(id) ?? []).filter(one => one !== own)
  if (others.length) unstored.set(id, others)
  else unstored.delete(id)
  showKnown()
  return { done: done && !error, error }
}
