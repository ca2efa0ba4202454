/** The red cards: what the kitchen must stop cooking, until somebody there has taken note of it. */
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { dishKey, removedDishes } from './kitchen-orders.ts'
import type { CancelledCard, Order } from './records.ts'
import { playCancellationSound } from './sounds.ts'
import { page } from './state.ts'

const shownFor = 5 * 60_000

/** An order, or what is known of it. */
type Cancelled = Pick<Order, 'id' | 'items'> &
  Partial<Pick<Order, 'mesa_id' | 'mesas' | 'datos_cliente'>> & { _mesaNum?: string }

const isKnown = (id: string) => page.dismissedCancelIds.has(id) || page.cancelledCards.has(id)

/** A whole order was cancelled. Its card leaves by itself after five minutes. */
export function showCancelledCard(order: Cancelled) {
  if (isKnown(order.id)) return
  const cancelledAt = Date.parse(order.datos_cliente?.cancelada_fecha ?? '') || Date.now()
  add({
    id: order.id,
    _mesaNum: order._mesaNum || order.mesas?.numero_mesa || '',
    items: order.items,
    _cancelledAt: cancelledAt,
  })
  if (order.mesa_id && !page.cancelledCards.get(order.id)?._mesaNum) nameTable(order.id, order.mesa_id)
  setTimeout(
    () => page.cancelledCards.has(order.id) && dismissCancelled(order.id),
    Math.max(0, cancelledAt + shownFor - Date.now()),
  )
}

/** Dishes were taken off an order that goes on. Their cards stay until somebody takes note. */
export function showRemovedDishes(before: Order, after: Order) {
  for (const dish of removedDishes(before.items, after.items)) {
    const id = `${after.id}__item__${dishKey(dish)}`
    if (isKnown(id)) continue
    const _mesaNum = after.mesas?.numero_mesa ?? before.mesas?.numero_mesa ?? '?'
    add({ id, _mesaNum, items: [dish], _cancelledAt: Date.now() })
  }
}

function add(card: CancelledCard) {
  page.cancelledCards.set(card.id, card)
  playCancellationSound()
  redraw()
}

async function nameTable(id: string, tableId: string) {
  const { data } = await backendClient.from('mesas').select('numero_mesa').eq('id', tableId).maybeSingle()
  const card = page.cancelledCards.get(id)
  if (!card || !data?.numero_mesa) return
  page.cancelledCards.set(id, { ...card, _mesaNum: data.numero_mesa })
  redraw()
}

/** The kitchen has taken note. */
export function dismissCancelled(id: string) {
  page.cancelledCards.delete(id)
  page.dismissedCancelIds.add(id)
  redraw()
}
