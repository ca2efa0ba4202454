/** Names of lines in the language in which the diner reads the menu; the kitchen and the tills have them in Spanish. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { courseNameOf } from '../../../domain/orders/readers.ts'
import { page, productOf } from '../state.ts'

const coursesOf = (line: OrderLine) => page.setMenus.find(({ id }) => id === line.menu_id)?.menu_pases ?? []

export function nameOf(line: OrderLine) {
  const menu = line.isMenuHeader && page.setMenus.find(({ id }) => id === line.menu_id)
  if (menu) return `${line.isHalfMenu ? 'MEDIO ' : ''}MENÚ: ${menu.nombre}`
  const product = productOf(line)
  if (product) return product.nombre
  // its id holds that of the dish, whichever way it was chosen
  const dish = coursesOf(line)
    .flatMap(({ menu_items = [] }) => menu_items)
    .find(({ id }) => line.id?.includes(id))
  return dish?.nombre_libre || line.nombre
}

export const nameOfCourse = (line: OrderLine) =>
  coursesOf(line).find(({ id }) => id === line.menu_pase_id)?.nombre ?? courseNameOf(line)
