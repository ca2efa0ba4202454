/** Urgent dishes and orders leave the kitchen first. */
import type { OrderLine } from './order-line.ts'
import { isDone } from './states.ts'

type Categories = ReadonlySet<string>

/** The dish goes first: marked "Sale Ya", or of a category with priority. */
export const isUrgentDish = (dish: OrderLine, priorities: Categories) =>
  dish.urgente === true || priorities.has(dish.categoria_id ?? '')

/** The whole order is marked as urgent, or a dish that is still to be done is. */
export const isUrgentOrder = (order: { urgente: boolean; items: OrderLine[] }, priorities: Categories) =>
  order.urgente ||
  order.items.some(line => {
    const waits = (dish: OrderLine) => !isDone(dish) && isUrgentDish(dish, priorities)
    return waits(line) || (!isDone(line) && !!line.subItems?.some(waits))
  })

/** The course that the waiter released last, while a dish of it is still to be done. */
export function openMarchedCourse(order: {
  ultimo_pase_marchado: number | null
  ultimo_pase_marchado_el: string | null
  items: OrderLine[]
}) {
  const course = order.ultimo_pase_marchado
  if (!course) return null
  const isOpen = (dish: OrderLine) => dish.pase === course && !isDone(dish)
  const open = order.items.some(line => isOpen(line) || line.subItems?.some(isOpen))
  return open ? { course, releasedAt: order.ultimo_pase_marchado_el } : null
}
