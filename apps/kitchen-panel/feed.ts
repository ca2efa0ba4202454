/** What reaches the kitchen by itself: every change of the restaurant's orders, and the till's word of a cancellation. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { stateOf } from '../../domain/orders/states.ts'
import type { Rows } from '../../domain/rows.ts'
import type { Change } from '../shared/backend/channel.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { showCancelledCard } from './cancellations.ts'
import { fetchComandas, takeCategories } from './data.ts'
import { takeOrder } from './live-orders.ts'
import type { Order } from './records.ts'
import { isUrgentOrder, itemsConcernSelection } from './selection.ts'
import {
  playCancellationSound,
  playCourseReleasedSound,
  playNewOrderSound,
  playUrgentDing,
} from './sounds.ts'
import { liveOrder, page } from './state.ts'

export function subscribeKitchenRealtime() {
  const here = page.restaurantId
  backendClient
    .channel(`kds-cancel-broadcast-${here}`)
    .onBroadcast('comanda-cancelada', hearCancellation)
    .join()
  const filter = `local_id=eq.${here}`
  backendClient
    .channel('kds-changes')
    .onChange({ table: 'comandas', event: '*', filter }, hearOrder)
    .onChange({ table: 'categorias', event: 'UPDATE', filter }, hearCategory)
    .join(status => {
      console.log('KDS Realtime status:', status)
      // changes may have been missed until now
      if (status === 'SUBSCRIBED') fetchComandas()
    })
}

let refetch: ReturnType<typeof setTimeout> | undefined

export function scheduleRefetch() {
  clearTimeout(refetch)
  refetch = setTimeout(fetchComandas, 250)
}

interface Cancellation {
  local_id?: string
  mesa_num?: string
  comanda_id?: string
  items?: OrderLine[]
}

function hearCancellation({ local_id, mesa_num, comanda_id, items = [] }: Cancellation) {
  if (local_id && local_id !== page.restaurantId) return
  console.log('⛔ [Broadcast] Comanda cancelada recibida:', mesa_num)
  showCancelledCard({ id: comanda_id ?? `cancel-${Date.now()}`, _mesaNum: mesa_num, items })
}

function hearCategory(change: Change<Rows['categorias']>) {
  if (change.event !== 'UPDATE') return
  const others = page.categoryList.filter(category => category.id !== change.new.id)
  takeCategories([...others, change.new])
}

// ---------------------------------------------------------------- orders

function hearOrder(change: Change<Rows['comandas']>) {
  console.log('⚡ KDS Update received:', change.event, change.new.estado)
  if (change.event === 'INSERT' && change.new.estado === 'en_cocina') ringFor(change.new)
  if (change.event === 'UPDATE') hearUpdate(change.new, change.old)
  if (change.event !== 'DELETE') takeOrder(change.new)
  scheduleRefetch()
}

const ringFor = (order: Rows['comandas']) => ring(order.items, isUrgentOrder(order))

function ring(lines: OrderLine[], urgent: boolean) {
  if (!itemsConcernSelection(lines)) return
  if (urgent) playUrgentDing()
  else playNewOrderSound()
}

function hearUpdate(order: Rows['comandas'], before: Partial<Rows['comandas']>) {
  // an order that was never sent is cancelled whenever a table is freed: nobody cooks it
  if (order.estado === 'cancelada' && before.estado !== 'cancelada' && order.items.length)
    showCancelledCard(order)
  if (order.estado !== 'en_cocina') return
  if (order.items.some(isCancelledDish) && !before.items?.some(isCancelledDish)) playCancellationSound()
  if (before.estado !== 'en_cocina') ringFor(order)
  const shown = liveOrder(order.id)
  if (shown) hearMore(order, shown)
}

const isCancelledDish = (line: OrderLine) => stateOf(line) === 'cancelado'
const isActive = (line: OrderLine) => ['en_cocina', 'en_pase'].includes(stateOf(line))

/** Dishes were added to an order on the board, or a held course of it was released. */
function hearMore(order: Rows['comandas'], shown: Order) {
  const added = order.items.slice(shown.items.length)
  if (added.length) {
    markNew(added.map((_, place) => `${order.id}-${shown.items.length + place}`))
    ring(
      added,
      added.some(line => page.priorityCategoryIds.has(line.categoria_id ?? '')),
    )
  } else if (!shown.items.some(isActive) && order.items.some(isActive)) playCourseReleasedSound()
}

const newFor = 30_000

function markNew(rowKeys: string[]) {
  page.newItemMarks = new Set([...page.newItemMarks, ...rowKeys])
  setTimeout(() => {
    page.newItemMarks = new Set([...page.newItemMarks].filter(key => !rowKeys.includes(key)))
    redraw()
  }, newFor)
}
