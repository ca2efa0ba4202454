/** An order as its customer placed it to take along, whatever the kitchen and others have done about each dish since. */
import { groupBy } from '../group-by.ts'
import type { OrderLine } from './order-line.ts'
import { isOwed, quantityOf, unitPrice } from './prices.ts'
import { noteOf } from './readers.ts'

/** Without what was cancelled. Units of one dish stand together again, as far as the kitchen is with each of them. */
export const asOrdered = (lines: OrderLine[]): OrderLine[] =>
  [...groupBy(lines.filter(isOwed), whatItIs).values()].map(([line, ...others]) =>
    others.length
      ? { ...line, cantidad: [line, ...others].reduce((sum, one) => sum + quantityOf(one), 0) }
      : line,
  )

/** Dishes of set menus always stand one by one. */
const whatItIs = (line: OrderLine) =>
  line.parent_menu_id ? line : JSON.stringify([line.nombre, unitPrice(line), noteOf(line)])
