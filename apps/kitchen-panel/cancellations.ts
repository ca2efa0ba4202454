/** The red cards: what the kitchen must stop cooking, until somebody there has taken note of it. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { isTakeaway, titleOf } from './card-view.ts'
import { type RemovedDish, unfinishedDishes } from './kitchen-orders.ts'
import { orderNow } from './live.ts'
import type { CancelledCard, Order } from './records.ts'
import { playCancellationSound } from './sounds.ts'
import { page } from './state.ts'

const shownFor = 5 * 60_000

/**
 * A whole order was cancelled; `order` is how the kitchen knew it. What was served needs no stopping. The card leaves by
 * itself after five minutes. `dishesOnly`: its table has not been cancelled with it.
 */
export function showCancelledCard(order: Order, dishesOnly = false) {
  const _cancelledAt = Date.parse(order.datos_cliente.cancelada_fecha ?? '') || serviceTime()
  const items = unfinishedDishes(order.items)
  const what = !dishesOnly ? 'ANULADA' : items.length > 1 ? 'PLATOS ANULADOS' : 'PLATO ANULADO'
  add({ id: order.id, title: `${placeOf(order, '--')} — ${what}`, items, _cancelledAt })
  const leaveIn = Math.max(0, _cancelledAt + shownFor - serviceTime())
  setTimeout(() => page.cancelledCards.has(order.id) && dismissCancelled(order.id), leaveIn)
}

/** Dishes were taken off an order that goes on. Their cards stay until somebody takes note. */
export function showRemovedDishes(order: Order, removed: RemovedDish[]) {
  const title = `${placeOf(order, '?')} — PLATO ANULADO`
  for (const { key, dish } of removed) {
    const id = `${order.id}__item__${key}`
    add({ id, title, items: unfinishedDishes([dish]), _cancelledAt: serviceTime() })
  }
}

const placeOf = (order: Order, unknown: string) =>
  isTakeaway(order)
    ? `${titleOf(order)} #${order.id.slice(-4)}`.toUpperCase()
    : `MESA ${order.mesas?.numero_mesa || unknown}`

function add(card: CancelledCard) {
  const isKnown = page.dismissedCancelIds.has(card.id) || page.cancelledCards.has(card.id)
  if (isKnown || !card.items.length) return
  page.cancelledCards.set(card.id, card)
  playCancellationSound()
  redraw()
}

interface Cancellation {
  local_id?: string
  mesa_num?: string
  comanda_id?: string
}

/**
 * The till says at once that a table was cancelled. It names one of its orders; the others tell of themselves. What is not
 * known here has left the kitchen long ago.
 */
export function hearTill() {
  const here = page.restaurantId
  backendClient
    .channel(`kds-cancel-broadcast-${here}`)
    .onBroadcast('comanda-cancelada', ({ local_id, mesa_num, comanda_id = '' }: Cancellation) => {
      if (local_id && local_id !== here) return
      console.log('⛔ [Broadcast] Comanda cancelada recibida:', mesa_num)
      const order = orderNow(comanda_id)
      if (order) showCancelledCard(order)
    })
    .join()
}

/** The kitchen has taken note. */
export function dismissCancelled(id: string) {
  page.cancelledCards.delete(id)
  page.dismissedCancelIds.add(id)
  redraw()
}
