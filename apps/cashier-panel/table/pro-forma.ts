/** The bill on paper before it is paid: the picked lines, or all that is still to be paid. */
import { roundMoney } from '../../../domain/money.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { currency } from '../../shared/currency.ts'
import { once } from '../../shared/kit/index.ts'
import { printTicket } from '../printing/receipts.ts'
import { selectedTable } from '../table-at-hand.ts'
import { dueNow } from './amounts.ts'
import { visit } from './bill.ts'
import { billRows, pickedOf } from './picks.ts'
import type { BillRow } from './rows.ts'

export const printProforma = () =>
  once('printing-proforma', async () => {
    const table = selectedTable()
    const bill = visit?.bill
    if (!table || !bill?.comandas.length) return
    const { pays } = dueNow(bill)
    // With picked lines each row gives as many units as were picked. Otherwise a row goes on paper
    // with all its units, and a paid one with 0, which onPaper leaves out.
    const lines =
      pays.kind === 'lines'
        ? billRows().flatMap(row => onPaper(row, pickedOf(row)))
        : billRows().flatMap(row => onPaper(row, row.line.paid ? 0 : row.units.length))
    // The dishes above are listed in full, so what was paid in parts has to come off as a line of
    // its own.
    if (pays.kind !== 'lines' && bill.pagado_en_partes)
      lines.push({ ...line('Ya pagado en partes', -bill.pagado_en_partes), es_descuento: true })
    if (pays.kind === 'whole') {
      // For a whole bill the discount is a percentage of what is pending: 10% of 24.99 is 2.499,
      // rounded to 2.50 with two decimals. A result of 0 prints no line.
      const off = roundMoney((bill.pendiente * pays.discount) / 100, currency().decimals)
      if (off) lines.push({ ...line(`Descuento: -${pays.discount}%`, -off), es_descuento: true })
    }
    const tip = pays.kind === 'whole' ? pays.tip : 0
    if (tip) lines.push(line('Propina', tip))
    await printTicket({ title: 'PROFORMA', lines, tip, table: tableLabel(table) })
  })

const line = (nombre: string, precio_unitario: number): OrderLine => ({
  nombre,
  precio_unitario,
  cantidad: 1,
})

/**
 * The quantity is the number of row units times what each one stands for: 3 units of a line with
 * units 2 print as 6.
 */
function onPaper({ line: { kind, name, amount, units, seen } }: BillRow, count: number): OrderLine[] {
  if (!count) return []
  if (kind === 'dish' && seen) return [{ ...seen.line, cantidad: count * units }]
  return [{ ...line(name, amount), cantidad: count }]
}
