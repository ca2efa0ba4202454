/** How a cook moves dishes: a tap takes one on, a long press takes it back; courses and whole cards go at once. */
import {
  type Move,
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
import { seeLine } from '../../domain/orders/seen-line.ts'
import { stateOf } from '../../domain/orders/states.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { showToast } from '../shared/toast.ts'
import { updateInteractionTime } from './board.ts'
import { changeOrder, orderNow } from './live-orders.ts'
import { printCourse, printPassTicket, stationFor } from './pass-tickets.ts'
import type { Order } from './records.ts'
import { routesToSelection } from './selection.ts'
import { liveOrder, page } from './state.ts'
import { forgetStep, rememberStep } from './undo.ts'

// ---------------------------------------------------------------- presses on a dish

/** Milliseconds after which a press counts as a long one. */
const longPress = 600
/** Pixels that a finger may slide while it taps. */
const slip = 10

interface Press {
  x: number
  y: number
  tap: () => void
  timer: ReturnType<typeof setTimeout>
}

/** By finger: a cook may tap with both hands. */
const presses = new Map<number, Press>()

export function itemTouchStart(event: Event, orderId: string, position: number, place?: number) {
  const { clientX: x, clientY: y, button, pointerId } = event as PointerEvent
  if (button > 0) return
  updateInteractionTime()
  // the release is heard wherever the finger goes
  ;(event.currentTarget as Element).setPointerCapture(pointerId)
  const takeBack = () => {
    presses.delete(pointerId)
    undoItemStatus(orderId, position, place)
  }
  const tap = () => toggleItemStatus(orderId, position, place)
  presses.set(pointerId, { x, y, tap, timer: setTimeout(takeBack, longPress) })
}

/** A finger that slides scrolls the card. */
export function itemTouchMove(event: Event) {
  const { clientX, clientY, type, pointerId } = event as PointerEvent
  const press = presses.get(pointerId)
  if (!press) return
  updateInteractionTime()
  const slid = Math.max(Math.abs(clientX - press.x), Math.abs(clientY - press.y)) > slip
  if (slid || type === 'pointercancel') release(pointerId)
}

export function itemTouchEnd(event: Event) {
  const { pointerId } = event as PointerEvent
  const press = presses.get(pointerId)
  if (!press) return
  event.stopPropagation()
  release(pointerId)
  press.tap()
}

function release(pointerId: number) {
  clearTimeout(presses.get(pointerId)?.timer)
  presses.delete(pointerId)
}

// ---------------------------------------------------------------- one dish

/** One tap: from the stove to the pass, from the pass to the table; at some stations to the table at once. */
export async function toggleItemStatus(orderId: string, position: number, place?: number) {
  updateInteractionTime()
  const seen = dishOnScreen(orderId, position, place)
  if (!seen) return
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
export async function undoItemStatus(orderId: string, position: number, place?: number) {
  const seen = dishOnScreen(orderId, position, place)
  if (seen) take(orderId, order => takeBackDish(order, seen), { canBeUndone: false })
}

/** The dish as its row shows it, with what the cook has made of it a moment ago. */
function dishOnScreen(orderId: string, position: number, place?: number) {
  const order = liveOrder(orderId)
  const seen = order && seeLine(order.items, position, place)
  const moved = page.freshMoves.get(rowKey(orderId, { position, dish: place }))
  return seen && moved ? { ...seen, line: { ...seen.line, estado_item: moved } } : seen
}

const rowKey = (orderId: string, { position, dish }: Pick<Move, 'position' | 'dish'>) =>
  [orderId, position, dish].filter(part => part !== undefined).join('-')

// ---------------------------------------------------------------- whole courses and cards

/** Starts a held course; what is left of the courses before it is served. */
export async function marcharPase(orderId: string, course: number) {
  updateInteractionTime()
  const tell = (message: string) => alert(`Error al marchar pase: ${message}`)
  const marched = await take(orderId, order => marchCourse(order, course), { tell })
  if (marched) printCourse(marched, course)
}

/** "TODO LISTO": what stands at the pass goes to the table, as far as this screen shows it. */
export async function todoListoEstacion(orderId: string) {
  updateInteractionTime()
  const isShown = page.selectedStations.size ? routesToSelection : () => true
  await take(orderId, order => servePass(order, isShown))
}

/** Completes an order step by step: all to the pass, all to the table, then the customer hears that it is ready. */
export async function completeOrder(orderId: string) {
  const order = orderNow(orderId)
  if (!order) return
  if (passAll(order)) return passWithTickets(order)
  if (servePass(order)) return void take(orderId, now => servePass(now))
  const undo = rememberStep(order, [], true)
  const { done, error } = await changeOrder(orderId, markReady)
  if (error) {
    forgetStep(undo)
    return alert(`Error: ${error.message}`)
  }
  const { canal_reparto, email } = order.datos_cliente
  if (!done || canal_reparto !== 'web' || !email) return
  const answer = await backendClient.functions.invoke('send-order-ready', { comanda_id: orderId })
  if (answer.error) console.error('[KDS] send-order-ready:', answer.error)
}

async function passWithTickets({ id, items }: Order) {
  const cooking = movesBetween(items, passAll({ items })?.items ?? [])
  const passed = await take(id, passAll)
  if (passed) for (const { line } of cooking) printPassTicket(stationFor(line) ?? onlyStation(), passed, line)
}

// ---------------------------------------------------------------- how a step is taken

interface Choice {
  canBeUndone?: boolean
  /** Says that the step could not be stored. */
  tell?: (message: string) => void
}

const tellNotStored = (message: string) => showToast(`No se ha guardado: ${message}`, 'error')

/**
 * Moves dishes as they stand on this screen: the rows show it at once, and it is stored for those that nobody else has
 * moved by then. Gives the order after it; null when there was nothing left to do, or it could not be stored.
 */
async function take(
  orderId: string,
  step: (order: Order) => Pick<Order, 'items'> | null,
  { canBeUndone = true, tell = tellNotStored }: Choice = {},
) {
  const order = orderNow(orderId)
  if (!order) return null
  const moves = movesBetween(order.items, step(order)?.items ?? order.items)
  if (!moves.length) return null
  const undo = canBeUndone ? rememberStep(order, moves) : undefined
  const states = moves.map(move => [rowKey(orderId, move), stateOf(move.line)] as const)
  page.freshMoves = new Map([...page.freshMoves, ...states])
  redraw()
  const { done, error } = await changeOrder(orderId, now => makeMoves(now, moves))
  if (error) {
    forgetStep(undo)
    tell(error.message)
  }
  return done ? (orderNow(orderId) ?? null) : null
}
