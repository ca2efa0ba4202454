/** Cards while a hand is on the board. */
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { dishesOf, dishListOf } from '../../domain/orders/readers.ts'
import { placeOf, type SeenLine, withDishes } from '../../domain/orders/seen-line.ts'
import { isCancelled, isDone } from '../../domain/orders/states.ts'
import type { Card, Row } from './card-view.ts'
import { isSameDish } from './kitchen-orders.ts'
import type { Order } from './records.ts'

/**
 * The card as it stands, each of its dishes as far as it is by now. Nothing comes to it and nothing leaves it; a dish
 * that is gone from the order shows as cancelled.
 */
export function heldCard(card: Card, now: Order | undefined): Card {
  if (now?.unreadable) return card
  const items = card.order.items.map((line, position) => {
    const dishes = dishListOf(line)
    if (!dishes) return asFarAsNow({ position, line }, now)
    const moved = dishes.map((dish, place) => asFarAsNow({ position, dish: place, line: dish }, now))
    return moved.some((dish, place) => dish !== dishes[place]) ? withDishes(line, moved) : line
  })
  if (items.every((line, position) => line === card.order.items[position])) return card
  const rowNow = (row: Row) => ({
    ...row,
    dish: row.place === undefined ? items[row.position] : dishesOf(items[row.position])[row.place],
  })
  return {
    ...card,
    order: { ...card.order, items },
    sections: card.sections.map(section => ({
      ...section,
      courses: section.courses.map(course => ({ ...course, rows: course.rows.map(rowNow) })),
    })),
  }
}

function asFarAsNow(seen: SeenLine, now: Order | undefined): OrderLine {
  const line = now?.items[placeOf(now.items, seen)]
  const found = line && (seen.dish === undefined ? line : dishesOf(line)[seen.dish])
  // with another note it is still there
  const isGone = !now || isCancelled(now) || !(found || now.items.some(other => isSameDish(other, seen.line)))
  const estado_item = isGone && !isDone(seen.line) ? 'cancelado' : (found ?? seen.line).estado_item
  return estado_item === seen.line.estado_item ? seen.line : { ...seen.line, estado_item }
}
