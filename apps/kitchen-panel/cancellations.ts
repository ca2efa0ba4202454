/** The red cards: what the kitchen must stop cooking, until somebody there has taken note of it. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { isTakeaway, titleOf } from './card-view.ts'
import { idOf, type RemovedDish, unfinishedDishes } from './kitchen-orders.ts'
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
  const what = dishesOnly ? takenOff(items) : 'ANULADA'
  add({ id: order.id, title: `${placeOf(order, '--')} — ${what}`, items, _cancelledAt })
  const leaveIn = Math.max(0, _cancelledAt + shownFor - serviceTime())
  setTimeout(() => page.cancelledCards.has(order.id) && dismissCancelled(order.id), leaveIn)
}

/** Dishes were taken off an order that goes on, such as those of a set menu. Their card stays until somebody takes note. */
export function showRemovedDishes(order: Order, removed: RemovedDish[]) {
  const id = `${order.id}__item__${removed.map(({ key }) => key).join()}`
  const items = unfinishedDishes(removed.map(({ dish }) => dish))
  add({ id, title: `${placeOf(order, '?')} — ${takenOff(items)}`, items, _cancelledAt: serviceTime() })
}

const takenOff = (items: OrderLine[]) => (items.length > 1 ? 'PLATOS ANULADOS' : 'PLATO ANULADO')

/** The dish was taken off, and nobody has taken note of it yet. */
export const isOnRedCard = (orderId: string, dish: OrderLine) =>
  [...page.cancelledCards.values()].some(
    ({ id, items }) => id.startsWith(orderId) && items.some(item => idOf(item) === idOf(dish)),
  )

const placeOf = (order: Order, unknown: string) =>
  isTakeaway(order)
    ? `${titleOf(order)} #${order.id.slice(-4)}`.toUpperCase()
    : `MESA ${order.mesas?.numero_mesa || unknown}`

function add(card: CancelledCard) {
  const isKnown = page.dismissedCancelIds.has(card.id) || page.cancelledCards.has(card.id)
  if (isKnown || !card.items.length) return
  page.cancelledCards = new Map([...page.cancelledCards, [card.id, card]])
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
  page.cancelledCards = new Map([...page.cancelledCards].filter(([other]) => other !== id))
  page.dismissedCancelIds.add(id)
  redraw()
}
