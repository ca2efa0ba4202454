/** How a cook moves dishes: a tap takes one on, a long press takes it back; courses and whole cards go at once. */
import {
  makeMoves,
  marchCourse,
  markReady,
  moveDish,
  movesBetween,
  passAll,
  servePass,
  takeBackDish,
} from '../../domain/orders/kitchen-steps.ts'
import type { LineState } from '../../domain/orders/order-line.ts'
import { type SeenLine, seeLine } from '../../domain/orders/seen-line.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { tellReady } from '../shared/dining-room/tell-ready.ts'
import { showToast } from '../shared/toast.ts'
import { isMeant } from './aim.ts'
import { orderOnBoard } from './cards-on-board.ts'
import { press, updateInteractionTime } from './hand.ts'
import { changeOrder, orderNow } from './live.ts'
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

/** What has come to the order since its card was drawn, nobody has seen: no step means it. */
const orderSeen = (orderId: string) => orderOnBoard(orderId) ?? orderNow(orderId)

/** One tap: from the stove to the pass, from the pass to the table; at some stations to the table at once. */
async function moveOn(orderId: string, seen: SeenLine) {
  updateInteractionTime()
  const station = stationFor(seen.line) ?? onlyStation()
  const next = nextState(stateOf(seen.line), station?.modo_flujo)
  const move = (order: Order) => (next ? moveDish(order, seen, next) : null)
  const moved = await take(orderId, move)
  if (moved && stateOf(seen.line) === 'en_cocina') printPassTicket(station, moved, seen.line)
}

function nextState(state: LineState, flow?: string): LineState | undefined {
  if (state === 'en_cocina') return flow === 'one_tap' ? 'servido' : 'en_pase'
  return state === 'en_pase' ? 'servido' : undefined
}

/** A screen that shows a single station belongs to it. */
const onlyStation = () =>
  page.selectedStations.size === 1 ? page.stationsById.get([...page.selectedStations][0]) : undefined

/** One long press: a step back. */
const moveBack = (orderId: string, seen: SeenLine) =>
  take(orderId, order => takeBackDish(order, seen), { canBeUndone: false })

// ---------------------------------------------------------------- whole courses and cards

/** Starts a held course; what this screen shows of the courses before it is served. */
export async function marcharPase(orderId: string, course: number) {
  updateInteractionTime()
  const marched = await take(orderId, order => marchCourse(order, course, routesToSelection), {
    complaint: 'Error al marchar pase',
  })
  if (marched) printCourse(marched, course)
}

/** "TODO LISTO": what stands at the pass goes to the table, as far as this screen shows it. */
export async function todoListoEstacion(orderId: string) {
  updateInteractionTime()
  await take(orderId, order => servePass(order, routesToSelection))
}

/** Completes an order step by step: all to the pass, all to the table, then the customer hears that it is ready. */
export async function completeOrder(orderId: string) {
  const order = orderSeen(orderId)
  if (!order) return
  if (passAll(order)) return passWithTickets(order)
  if (servePass(order)) return void take(orderId, now => servePass(now))
  const undo = rememberStep(order, [], true)
  const { done, error } = await changeOrder(orderId, markReady)
  if (error) {
    forgetStep(undo)
    return showToast(`Error: ${error.message}`, 'error')
  }
  if (done) await tellReady(order)
}

async function passWithTickets({ id, items }: Order) {
  const cooking = movesBetween(items, passAll({ items })?.items ?? [])
  const passed = await take(id, passAll)
  if (passed) for (const { line } of cooking) printPassTicket(stationFor(line) ?? onlyStation(), passed, line)
}

// ---------------------------------------------------------------- how a step is taken

interface Choice {
  canBeUndone?: boolean
  /** What is told when the step could not be stored, before the reason. */
  complaint?: string
}

/**
 * Moves dishes as they stand on this screen: the rows show it at once, and it is stored for those that nobody else has
 * moved by then. Gives the order after it; null when there was nothing left to do, or it could not be stored.
 */
async function take(
  orderId: string,
  step: (order: Order) => Pick<Order, 'items'> | null,
  { canBeUndone = true, complaint = 'No se ha guardado' }: Choice = {},
) {
  const order = orderSeen(orderId)
  if (!order) return null
  const moves = movesBetween(order.items, step(order)?.items ?? order.items)
  if (!moves.length) return null
  const undo = canBeUndone ? rememberStep(order, moves) : undefined
  const { done, error } = await changeOrder(orderId, now => makeMoves(now, moves))
  if (!done) forgetStep(undo)
  if (error) showToast(`${complaint}: ${error.message}`, 'error')
  return done ? (orderNow(orderId) ?? null) : null
}
