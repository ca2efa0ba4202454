/** The red cards: what the kitchen must stop cooking, until somebody there has taken note of it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { isTakeaway, titleOf } from './card-view.ts'
import { boardMoves } from './hand.ts'
import type { RemovedDish } from './kitchen-orders.ts'
import type { CancelledCard, Order } from './records.ts'
import { playCancellationSound } from './sounds.ts'
import { page } from './state.ts'

const shownFor = 5 * 60_000

/** A whole order was cancelled. Its card leaves by itself after five minutes. */
export function showCancelledCard(order: Order) {
  const cancelledAt = Date.parse(order.datos_cliente.cancelada_fecha ?? '') || serviceTime()
  add({
    id: order.id,
    _mesaNum: order.mesas?.numero_mesa ?? '',
    customer: isTakeaway(order) ? `${titleOf(order)} #${order.id.slice(-4)}` : undefined,
    items: order.items,
    _cancelledAt: cancelledAt,
  })
}

/** The till says that a table was cancelled; its orders tell the same a moment earlier or later. */
export function showCancelledTable(id: string, _mesaNum: string, items: OrderLine[]) {
  add({ id, _mesaNum, items, _cancelledAt: serviceTime() })
}

/** Dishes were taken off an order that goes on. Their cards stay until somebody takes note. */
export function showRemovedDishes(order: Order, removed: RemovedDish[]) {
  const _mesaNum = order.mesas?.numero_mesa ?? '?'
  for (const { key, dish } of removed)
    add({ id: `${order.id}__item__${key}`, _mesaNum, items: [dish], _cancelledAt: serviceTime() }, false)
}

function add(card: CancelledCard, leaves = true) {
  if (page.dismissedCancelIds.has(card.id) || page.cancelledCards.has(card.id)) return
  boardMoves()
  page.cancelledCards.set(card.id, card)
  playCancellationSound()
  redraw()
  const leaveIn = Math.max(0, card._cancelledAt + shownFor - serviceTime())
  if (leaves) setTimeout(() => page.cancelledCards.has(card.id) && dismissCancelled(card.id), leaveIn)
}

/** The kitchen has taken note. The next card comes up in its place, and is not to go unread. */
export function dismissCancelled(id: string) {
  boardMoves()
  page.cancelledCards.delete(id)
  page.dismissedCancelIds.add(id)
  redraw()
}
