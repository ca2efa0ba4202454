/** The bill as the cashier reads it: equal units of an order stand together in one row. */
import { groupBy } from '../../../domain/group-by.ts'
import { sumMoney } from '../../../domain/money.ts'
import { type BillLine, billLines } from '../../../domain/orders/bill-lines.ts'
import { noteOf, optionNames } from '../../../domain/orders/readers.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'

export interface BillRow {
  /** Names what the row is, wherever it stands: it is known again when the bill has changed. */
  key: string
  line: BillLine
  /** A line for each unit, and the places at which they stand in the whole bill: other screens name them by these. */
  units: BillLine[]
  places: number[]
  amount: number
  options: string[]
  note: string
}

/** The key tells a unit from others of the same order. Its state in the kitchen is no part of it. */
function keyOf({ kind, name, dishes, units, amount, paid, method, orderIds, seen }: BillLine) {
  const line = seen?.line
  // a set menu stays the same one when its next course comes
  if (line?.parent_menu_id) return JSON.stringify([line.parent_menu_id, paid])
  const made = [line?.id, line?.producto_id, line?.pase, line?.notas, line?.creado_el, line?.es_regalo]
  return JSON.stringify([kind, name, dishes, units, amount, paid, method, orderIds[0], ...made])
}

/** In the order in which they were sent. */
export function rowsOf({ comandas, descuento }: TableBill, decimals = 2): BillRow[] {
  const lines = billLines(comandas, descuento, decimals).map((unit, place) => ({ unit, place }))
  return [...groupBy(lines, ({ unit }) => keyOf(unit))].map(([key, group]) => {
    const units = group.map(({ unit }) => unit)
    const [line] = units
    return {
      key,
      line,
      units,
      places: group.map(({ place }) => place),
      amount: sumMoney(
        units.map(unit => unit.amount),
        decimals,
      ),
      options: line.seen ? optionNames(line.seen.line) : [],
      note: line.seen ? noteOf(line.seen.line) : '',
    }
  })
}

/** Discounts and what has been paid stay as they are. */
export const isOpen = ({ line }: BillRow) => line.kind !== 'discount' && !line.paid
