/** Two cashiers may have one booking open: what each of them writes into it stays. */
import { tablesOf } from './bookings.ts'
import { merge } from './merge.ts'
import type { Rows } from './rows.ts'

/** What the form of a booking holds of its row. */
export type Written = Pick<
  Rows['reservas'],
  | 'cliente_id'
  | 'nombre_cliente'
  | 'telefono_cliente'
  | 'email_cliente'
  | 'fecha'
  | 'hora'
  | 'pax'
  | 'notas'
  | 'mesas_ids'
>

/**
 * What is to be stored of `mine`, which began as `before`, in the row as it stands by now; null when that has it all. Where
 * both wrote notes there are two: one of them may be an allergy.
 */
export function changedBooking(
  before: Written,
  mine: Written,
  row: Written & Pick<Rows['reservas'], 'mesa_id'>,
) {
  const stored = { ...row, mesas_ids: tablesOf(row) }
  const tables = (ids: string[]) => ids.map(id => ({ id }))
  const others = Object.fromEntries(
    (Object.keys(mine) as (keyof Written)[])
      .filter(key => key !== 'mesas_ids')
      .map(key => [key, merge(before[key], mine[key], stored[key], () => {})]),
  ) as Omit<Written, 'mesas_ids'>
  const [first, own, theirs] = [before.notas, mine.notas, stored.notas]
  const twoNotes = own && theirs && own !== theirs && own !== first && theirs !== first
  const mesas_ids = merge(
    tables(before.mesas_ids),
    tables(mine.mesas_ids),
    tables(stored.mesas_ids),
    () => {},
  ).map(({ id }) => id)
  const all = {
    ...others,
    notas: twoNotes ? `${theirs}\n${own}` : others.notas,
    mesas_ids,
  }
  const changed = Object.entries(all).filter(
    ([key, value]) => JSON.stringify(value) !== JSON.stringify(stored[key as keyof Written]),
  )
  if (!changed.length) return null
  const changes: Partial<Written> = Object.fromEntries(changed)
  return changes.mesas_ids ? { ...changes, mesa_id: mesas_ids[0] ?? null } : changes
}
