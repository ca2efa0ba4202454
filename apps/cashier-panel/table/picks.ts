/** What the cashier has picked on the bill, to be charged or deleted apart from the rest. */
import { sumMoney } from '../../../domain/money.ts'
import { billLines } from '../../../domain/orders/bill-lines.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { currency } from '../../shared/currency.ts'
import { derived } from '../../shared/derived.ts'
import { redraw } from '../../shared/draw.ts'
import { mostrarNotificacion } from '../notice.ts'
import { onBill, visit } from './bill.ts'
import { isOpen, rowsOf } from './rows.ts'

export const billRows = derived(
  () => [visit?.bill],
  bill => (bill ? rowsOf(bill, currency().decimals) : []),
)

/** How many units of each row, by what the row is: the bill may change meanwhile. */
const picked = new Map<string, number>()

export const pickedOf = (key: string) => picked.get(key) ?? 0

export const pickedLines = () => billRows().flatMap(row => row.units.slice(0, pickedOf(row.key)))

export const pickedAmount = () =>
  sumMoney(
    pickedLines().map(line => line.amount),
    currency().decimals,
  )

export function clearPicks() {
  picked.clear()
  redraw()
}

/** Each tap picks one more unit of the row; the tap after the last one leaves them all. */
export function toggleItemSelection(index: number) {
  const row = billRows()[index]
  if (!row || !isOpen(row)) return
  const units = pickedOf(row.key) + 1
  pick(index, units > row.units.length ? 0 : units)
}

export function pick(index: number, units: number) {
  const row = billRows()[index]
  if (!row) return
  if (visit?.bill?.division)
    return mostrarNotificacion(
      '⚠️ Hay una división por personas activa. No puedes seleccionar platos sueltos ahora. Termina de cobrar las partes o limpia la división.',
      'warning',
    )
  if (units) picked.set(row.key, units)
  else picked.delete(row.key)
  redraw()
}

/** What is no longer there is not picked, and the cashier hears of it: the amount on the screen has changed. */
function letGo(before: TableBill | null, now: TableBill) {
  if (!before || before.sesion_id !== now.sesion_id || now.division) return picked.clear()
  const rows = billRows()
  for (const { key, line } of rowsOf(before, currency().decimals)) {
    const units = pickedOf(key)
    const left = rows.find(row => row.key === key)?.units.length ?? 0
    if (units <= left) continue
    if (left) picked.set(key, left)
    else picked.delete(key)
    if (unitsNamed(line.name, now) < unitsNamed(line.name, before))
      mostrarNotificacion(`⚠️ ${line.name}: ya no está en la cuenta`, 'warning')
  }
}
onBill(letGo)

/** What was paid or given away meanwhile still stands there. */
const unitsNamed = (name: string, bill: TableBill) =>
  billLines(bill.comandas).filter(line => line.name === name).length
