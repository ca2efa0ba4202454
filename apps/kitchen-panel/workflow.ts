/** How a cook moves dishes: a tap takes one on, a long press takes it back; courses and whole cards go at once. */
import {
  moveBack as backwards,
  type Move,
  moveOf,
  movesOf,
  movesToEnd,
  movesToPass,
  movesToTable,
  type Place,
} from '../../domain/orders/kitchen-steps.ts'
import type { LineState } from '../../domain/orders/order-line.ts'
import { courseOf } from '../../domain/orders/readers.ts'
import { type SeenLine, seeLine } from '../../domain/orders/seen-line.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { tellReady } from '../shared/dining-room/tell-ready.ts'
import { showToast } from '../shared/toast.ts'
import { isMeant } from './aim.ts'
import { orderOnBoard } from './cards-on-board.ts'
import { press, updateInteractionTime } from './hand.ts'
import { liveOrders, orderNow, takeStep } from './live.ts'
import { printCourse, printPassTicket } from './pass-tickets.ts'
import type { Order } from './records.ts'
import { routesToSelection, stationFor } from './selection.ts'
import { page } from './state.ts'
import { forgetStep, rememberStep } from './undo.ts'

// ---------------------------------------------------------------- one dish

/** A finger comes down on a dish: whatever it does then, it means the dish that was there. */
export function itemTouchStart(event: Event, orderId: string, position: number, place?: number) {
  const seen = dishAt(orderId, position, place)
  if (!seen) return
  // a late press may still become a long one, which takes back whatever was done
  const counts = isMeant(event as PointerEvent)
  press(event as PointerEvent, {
    tap: () => counts && moveOn(orderId, seen),
    hold: () => moveBack(orderId, seen),
  })
}

export function toggleItemStatus(orderId: string, position: number, place?: number) {
  const seen = dishAt(orderId, position, place)
  if (seen) return moveOn(orderId, seen)
}

export function undoItemStatus(orderId: string, position: number, place?: number) {
  const seen = dishAt(orderId, position, place)
  if (seen) return moveBack(orderId, seen)
}

function dishAt(orderId: string, position: number, place?: number) {
  const order = orderSeen(orderId)
  return order && seeLine(order.items, position, place)
}

/** Lines that have come to the order since its card was drawn, nobody has seen: no step means them. */
const orderSeen = (orderId: string) => orderOnBoard(orderId) ?? orderNow(orderId)

/** A tap: from the stove to the pass, from the pass to the table; at some stations to the table at once. */
async function moveOn(orderId: string, seen: SeenLine) {
  updateInteractionTime()
  const station = stationFor(seen.line) ?? onlyStation()
  const isMoved = await move([moveOf(orderId, seen, nextPlace(stateOf(seen.line), station?.modo_flujo))])
  const order = orderNow(orderId)
  if (isMoved && order && stateOf(seen.line) === 'en_cocina') printPassTicket(station, order, seen.line)
}

function nextPlace(state: LineState, flow?: string): Place | undefined {
  if (state === 'en_cocina') return flow === 'one_tap' ? 'servido' : 'en_pase'
  return state === 'en_pase' ? 'servido' : undefined
}

/** A screen that shows a single station belongs to it. */
const onlyStation = () =>
  page.selectedStations.size === 1 ? page.stationsById.get([...page.selectedStations][0]) : undefined

/** A long press: a step back. */
const moveBack = (orderId: string, seen: SeenLine) => move([backwards(orderId, seen)], { canBeUndone: false })

// ---------------------------------------------------------------- whole courses and cards

/** Starts a held course, in all orders of these guests; what this screen shows of the courses before it is served. */
export async function marcharPase(orderId: string, course: number) {
  updateInteractionTime()
  const order = orderSeen(orderId)
  if (!order) return
  const party = partyOf(order)
  const isLeft = (state: LineState) => state === 'en_cocina' || state === 'en_pase'
  const servidos = movesOf(order, dish =>
    courseOf(dish) < course && isLeft(stateOf(dish)) && routesToSelection(dish) ? 'servido' : undefined,
  )
  const starts = party.flatMap(one =>
    movesOf(one, dish =>
      courseOf(dish) === course && stateOf(dish) === 'en_espera' ? 'en_cocina' : undefined,
    ),
  )
  const ids = party.map(({ id }) => id)
  const undo = rememberStep([...starts, ...servidos])
  const { done, error } = await takeStep(ids, { que: 'marchar', pase: course, servidos })
  if (!done) forgetStep(undo)
  if (error) showToast(`Error al marchar pase: ${error.message}`, 'error')
  if (done) for (const id of ids) printStarted(orderNow(id), course, starts)
}

/** The order as this screen shows it, and the others of the same guests. */
const partyOf = (order: Order) => [
  order,
  ...liveOrders().filter(
    ({ id, sesion_id }) => id !== order.id && sesion_id !== null && sesion_id === order.sesion_id,
  ),
]

function printStarted(order: Order | undefined, course: number, starts: Move[]) {
  if (order && starts.some(({ comanda_id }) => comanda_id === order.id)) printCourse(order, course)
}

/** "TODO LISTO": what stands at the pass goes to the table, as far as this screen shows it. */
export async function todoListoEstacion(orderId: string) {
  updateInteractionTime()
  const order = orderSeen(orderId)
  if (order) await move(movesToTable(order, routesToSelection))
}

/** Completes an order step by step: all to the pass, all to the table, and what is left is done as well. */
export async function completeOrder(orderId: string) {
  const order = orderSeen(orderId)
  if (!order) return
  const cooking = movesToPass(order)
  if (!cooking.length)
    return void move([movesToTable(order), movesToEnd(order)].find(moves => moves.length) ?? [])
  const isMoved = await move(cooking)
  const now = orderNow(orderId)
  if (isMoved && now)
    for (const { line } of cooking) printPassTicket(stationFor(line) ?? onlyStation(), now, line)
}

// ---------------------------------------------------------------- how dishes are moved

/**
 * Moves dishes as they stand on this screen: the rows show it at once, and it is stored for those that nobody else has moved by
 * then. Answers whether there was one. With its last dish an order is ready, and whoever ordered from home hears of it.
 */
async function move(wanted: (Move | null)[], { canBeUndone = true } = {}) {
  const moves = wanted.filter(one => one !== null)
  if (!moves.length) return false
  const ids = [...new Set(moves.map(({ comanda_id }) => comanda_id))]
  const wasReady = ids.map(id => orderNow(id)?.estado === 'listo')
  const undo = canBeUndone ? rememberStep(moves) : undefined
  const { done, error } = await takeStep(ids, { que: 'mover', platos: moves })
  if (!done) forgetStep(undo)
  if (error) showToast(`No se ha guardado: ${error.message}`, 'error')
  for (const [place, id] of ids.entries()) {
    const order = orderNow(id)
    if (done && order?.estado === 'listo' && !wasReady[place]) void tellReady(order)
  }
  return done
}
