/** The units of the bill that a diner has tapped in order to pay them. They stay picked while others pay and order. */
import type { BillLine } from '../../../domain/orders/bill-lines.ts'
import { isPayable } from './amounts.ts'

export interface Unit {
  line: BillLine
  /** Tells it from every other unit; equal ones are counted, those that can be paid first. */
  key: string
}

/** Traits of a unit that stay while the kitchen and the others at the table change its order. */
const kindOf = ({ orderIds, name, amount, seen }: BillLine) =>
  [orderIds[0], seen?.line.id, name, amount, seen?.line.comensal_id, seen?.line.notas].join('|')

export function unitsWithKeys(lines: BillLine[]): Unit[] {
  const counts = new Map<string, number>()
  return lines.map(line => {
    const kind = `${isPayable(line)}|${kindOf(line)}`
    const place = counts.get(kind) ?? 0
    counts.set(kind, place + 1)
    return { line, key: `${kind}|${place}` }
  })
}

/** Of two equal beers one was paid by somebody else: whoever had picked the second now has the one that is left. */
export function stillPicked(picked: Set<string>, units: Unit[]): Set<string> {
  const free = new Set(units.filter(({ line }) => isPayable(line)).map(({ key }) => key))
  const kept = new Set([...picked].filter(key => free.has(key)))
  for (const key of picked) {
    if (free.has(key)) continue
    const kind = key.slice(0, key.lastIndexOf('|') + 1)
    const other = [...free].find(one => one.startsWith(kind) && !kept.has(one))
    if (other) kept.add(other)
  }
  return kept
}
