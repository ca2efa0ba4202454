/** Names of lines in the language in which the diner reads the menu; the kitchen and the tills have them in Spanish. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { courseNameOf, optionNames, wantedAs, wishesIn } from '../../../domain/orders/readers.ts'
import { dishOfLine, isOffItsMenu } from '../../../domain/set-menus/menu.ts'
import { page, productOf } from '../state.ts'

const menuOf = (line: OrderLine) => page.setMenus.find(({ id }) => id === line.menu_id)

export function nameOf(line: OrderLine) {
  const menu = menuOf(line)
  if (menu && line.isMenuHeader) return `${line.isHalfMenu ? 'MEDIO ' : ''}MENÚ: ${menu.nombre}`
  const product = productOf(line)
  if (product) return product.nombre
  const dish = menu && !isOffItsMenu(menu, line) ? dishOfLine(menu, line) : undefined
  return dish?.nombre_libre || line.nombre
}

export const nameOfCourse = (line: OrderLine) =>
  menuOf(line)?.menu_pases.find(({ id }) => id === line.menu_pase_id)?.nombre ?? courseNameOf(line)

/** The kitchen has run out of it since it was chosen, or its menu has it no more: it holds the order back. */
export const isGone = (line: OrderLine) =>
  line.producto_id ? page.products.length > 0 && !productOf(line)?.activo : isOffItsMenu(menuOf(line), line)

/** How a dish is wanted. What a waiter has written for the kitchen is no guest's to read. */
export const wantedOf = (line: OrderLine) =>
  line.comensal_id
    ? wantedAs(line)
    : [...optionNames(line), ...wishesIn(line).options.map(({ nombre }) => nombre)].join(' · ')
