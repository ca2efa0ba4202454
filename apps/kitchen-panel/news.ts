/** Tells the kitchen what has changed in an order: by its sounds, by marks on new dishes and by red cards. */
import { isForKitchen } from '../../domain/orders/kitchen-board.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { notesOfOrder } from '../../domain/orders/readers.ts'
import type { Rows } from '../../domain/rows.ts'
import { serviceTime } from '../shared/clock.ts'
import { redraw } from '../shared/draw.ts'
import { showCancelledCard, showRemovedDishes } from './cancellations.ts'
import { changedKey, notesKey } from './card-view.ts'
import { isEmptied, newsOf } from './kitchen-orders.ts'
import { orderOf } from './live.ts'
import type { Order } from './records.ts'
import { isUrgentOrder, itemsConcernSelection } from './selection.ts'
import { playCourseReleasedSound, playNewOrderSound, playUrgentDing } from './sounds.ts'
import { page } from './state.ts'

type Row = Rows['comandas'] | undefined

export function tellNews(rowBefore: Row, row: Row) {
  // what was there when the screen was switched on is no news
  if (page.start !== 'running') return
  const before = rowBefore && orderOf(rowBefore)
  if (row) tellChange(before, orderOf(row))
  else if (before && isForKitchen(before, serviceTime())) showCancelledCard(before)
}

function tellChange(before: Order | undefined, order: Order) {
  // nobody can tell what became of its dishes
  if (before && order.unreadable) return
  const news = newsOf(before, order)
  // a sale may be taken back long after its dishes were eaten, though nobody had marked them as served
  if (before && news.cancelled && isForKitchen(before, serviceTime()))
    showCancelledCard({ ...order, items: before.items }, isEmptied(order))
  showRemovedDishes(order, news.removed)
  if (news.incoming) ring(order.items, isUrgentOrder(order))
  if (news.released) playCourseReleasedSound()
  if (news.added.length) tellAdded(order, news.added)
  // an allergy may be told when the dishes are on the stove
  if (news.changed.length) {
    markNew(news.changed.map(place => changedKey(`${order.id}-${place}`)))
    ring(
      news.changed.map(place => order.items[place]),
      isUrgentOrder(order),
    )
  }
  if (before && isForKitchen(before, serviceTime()) && notesOfOrder(before) !== notesOfOrder(order)) {
    markNew([notesKey(order.id)])
    ring(order.items, isUrgentOrder(order))
  }
}

function ring(lines: OrderLine[], urgent: boolean) {
  if (!itemsConcernSelection(lines)) return
  if (urgent) playUrgentDing()
  else playNewOrderSound()
}

function tellAdded(order: Order, places: number[]) {
  const added = places.map(place => order.items[place])
  markNew(places.map(place => `${order.id}-${place}`))
  ring(
    added,
    added.some(line => page.priorityCategoryIds.has(line.categoria_id ?? '')),
  )
}

const newFor = 30_000

function markNew(rowKeys: string[]) {
  page.newItemMarks = new Set([...page.newItemMarks, ...rowKeys])
  setTimeout(() => {
    page.newItemMarks = new Set([...page.newItemMarks].filter(key => !rowKeys.includes(key)))
    redraw()
  }, newFor)
}
