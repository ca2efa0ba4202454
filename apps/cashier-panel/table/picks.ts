/** Lines that the cashier has picked on the bill, to be charged or deleted apart from the rest. */
import { billLines } from '../../../domain/orders/bill-lines.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { currency } from '../../shared/currency.ts'
import { derived } from '../../shared/derived.ts'
import { redraw } from '../../shared/draw.ts'
import { mostrarNotificacion } from '../notice.ts'
import { onBill, visit } from './bill.ts'
import { lockedItems, tellPicked } from './locked-lines.ts'
import { type BillRow, isOpen, rowsOf } from './rows.ts'

export const billRows = derived(
  () => [visit?.bill],
  bill => (bill ? rowsOf(bill, currency().decimals) : []),
)

/** The places of the picked units, by what they are: the bill may change meanwhile. */
const picked = new Map<string, number[]>()

export const pickedOf = ({ key }: Pick<BillRow, 'key'>) => picked.get(key)?.length ?? 0

export const pickedLines = () =>
  billRows().flatMap(row => row.units.filter((_, i) => picked.get(row.key)?.includes(row.places[i])))

export function clearPicks() {
  picked.clear()
  tell()
}

/** Each tap picks one more unit of the row; the tap after the last one leaves them all. */
export function toggleItemSelection(index: number) {
  const row = billRows()[index]
  if (!row || !isOpen(row)) return
  const units = pickedOf(row) + 1
  pick(index, units > offered(row).length ? 0 : units)
}

/** The units that nobody else is picking. Who was first here keeps his. */
export const offered = ({ key, places }: BillRow) =>
  places.filter(place => picked.get(key)?.includes(place) || !lockedItems[place])

export function pick(index: number, units: number) {
  const row = billRows()[index]
  if (!row) return
  if (visit?.bill?.division)
    return mostrarNotificacion(
      '⚠️ Hay una división por personas activa. No puedes seleccionar platos sueltos ahora. Termina de cobrar las partes o limpia la división.',
      'warning',
    )
  hold(row, units, offered(row))
  tell()
}

/** Units that were held already come first. */
function hold({ key }: BillRow, units: number, places: number[]) {
  const before = picked.get(key) ?? []
  const isHeld = (place: number) => before.includes(place)
  const now = [...places.filter(isHeld), ...places.filter(place => !isHeld(place))].slice(0, units)
  if (now.length) picked.set(key, now)
  else picked.delete(key)
}

function tell() {
  tellPicked([...picked.values()].flat())
  redraw()
}

/** Lines that are gone are no longer picked, and the cashier hears of it: the amount on the screen has changed. */
function letGo(before: TableBill | null, now: TableBill) {
  if (!picked.size) return
  if (!before || before.sesion_id !== now.sesion_id || now.division) return clearPicks()
  const rows = new Map(billRows().map(row => [row.key, row]))
  for (const { key, line } of rowsOf(before, currency().decimals)) {
    const units = pickedOf({ key })
    const row = rows.get(key)
    // the lines have moved up: what others are picking is known again once they have said so
    if (row) hold(row, units, row.places)
    else picked.delete(key)
    if (pickedOf({ key }) < units && unitsNamed(line.name, now) < unitsNamed(line.name, before))
      mostrarNotificacion(`⚠️ ${line.name}: ya no está en la cuenta`, 'warning')
  }
  tell()
}
onBill(letGo)

/** Units that were paid or given away meanwhile still stand on the bill. */
const unitsNamed = (name: string, bill: TableBill) =>
  billLines(bill.comandas).filter(line => line.name === name).length
