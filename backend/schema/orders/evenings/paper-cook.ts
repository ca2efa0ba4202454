/** A cook who follows nothing but paper, and what he would do wrong. */
import { hasCome } from '../../../../domain/orders/kitchen-board.ts'
import type { Shown } from './house.ts'
import type { Ticket } from './tickets.ts'
import type { Portion, Witness } from './witness.ts'

/** He does what the ticket says, and notes what makes no sense to him. */
export function follow(witness: Witness, ticket: Ticket, orders: string[]) {
  const { title, place, dishes, mayBeOut } = ticket
  const read: Portion[] = []
  for (const { dish, units, isHeld } of dishes) {
    const meant = witness.portions
      .filter(one => orders.includes(one.order ?? '') && one.dish.toUpperCase() === dish.toUpperCase())
      .filter(one => isMeantBy(ticket, one) && !read.includes(one))
      // what may be out already he looks for first among the dishes of which he has no ticket
      .sort(
        (one, other) =>
          likeness(other, isHeld) - likeness(one, isHeld) || Number(!!one.paper) - Number(!!other.paper),
      )
      .slice(0, units)
    if (meant.length < units && !mayBeOut)
      witness.misread.push(`${title} ${place}: ${units}x ${dish}, and the cook finds ${meant.length}`)
    for (const portion of meant) portion.paper = told(ticket, portion, isHeld)
    read.push(...meant)
  }
}

function told({ title, place, to }: Ticket, { paper }: Portion, isHeld: boolean): Portion['paper'] {
  if (title === 'CANCELADA') return { place, isHeld, isStopped: true }
  // whether it may start now, another ticket says
  return { place: to ?? place, isHeld: title === 'CAMBIO DE MESA' ? paper?.isHeld === true : isHeld }
}

/** A ticket may stop what never came out, where nobody knew that. */
function isMeantBy({ title, place, mayBeOut }: Ticket, { at, paper }: Portion) {
  if (title === 'CANCELADA')
    return at === 'cancelado' && !paper?.isStopped && (paper?.place ?? place) === place
  if (title === 'CAMBIO DE MESA') return paper?.place === place && !paper.isStopped
  if (title.startsWith('MARCHAR')) return paper?.isHeld === true && !paper.isStopped
  return paper === undefined || (mayBeOut && !paper.isStopped)
}

/** The ticket was written when the dish stood so, or a moment before. */
function likeness({ at, paper, wasCooked }: Portion, isHeld: boolean) {
  if (at === 'cancelado') return paper && !wasCooked ? 2 : 0
  return at === (isHeld ? 'en_espera' : 'en_cocina') ? 2 : 1
}

/** An order of which nothing is owed on paper can be cooked from it alone. */
export function misled({ portions, misread }: Witness, shown: Shown) {
  const known = shown.orders.filter(order => order.impresa && !order.kds_archivada && hasCome(order))
  return [
    ...misread,
    ...known.flatMap(order =>
      portions
        .filter(portion => portion.order === order.id && isMisled(portion, placeOf(portion, shown)))
        .map(
          ({ dish, at, paper }) =>
            `paper says of ${dish} (${at}, order ${order.id.slice(-4)}): ${JSON.stringify(paper)}`,
        ),
    ),
  ]
}

/** As tickets call it. */
export function placeOf({ order: id }: Portion, { orders, tables }: Shown) {
  const order = orders.find(one => one.id === id)
  return order?.mesa_id
    ? `MESA ${tables.find(table => table.id === order.mesa_id)?.numero_mesa}`
    : (order?.datos_cliente.nombre?.toUpperCase() ?? '')
}

function isMisled({ at, paper, wasCooked }: Portion, place?: string) {
  if (at === 'cancelado') return !wasCooked && paper !== undefined && !paper.isStopped
  if (at !== 'en_espera' && at !== 'en_cocina') return false
  return paper?.place !== place || paper?.isHeld !== (at === 'en_espera')
}
