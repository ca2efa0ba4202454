/** Two cashiers may have one booking open: what each of them writes into it stays. */
import { tablesOf } from './bookings.ts'
import { merge } from './merge.ts'
import type { Rows } from './rows.ts'

/** The columns of a booking's row that its form holds. */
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
 * The changes of `mine`, which began as `before`, to store in the row as it stands by now; null when it has them all. Where both
 * wrote notes there are two: one of them may be an allergy.
 */
export function changedBooking(
  before: Written,
  mine: Written,
  row: Written & Pick<Rows['reservas'], 'mesa_id'>,
) {
  const stored = { ...row, mesas_ids: tablesOf(row) }
  const merged = merge(withTableRows(before), withTableRows(mine), withTableRows(stored), () => {})
  const [first, own, theirs] = [before.notas, mine.notas, stored.notas]
  const areTwoNotes = own && theirs && own !== theirs && own !== first && theirs !== first
  const all: Written = {
    ...merged,
    notas: areTwoNotes ? `${theirs}\n${own}` : merged.notas,
    mesas_ids: merged.mesas_ids.map(({ id }) => id),
  }
  const changes: Partial<Written> = Object.fromEntries(
    Object.entries(all).filter(
      ([key, value]) => JSON.stringify(value) !== JSON.stringify(stored[key as keyof Written]),
    ),
  )
  if (!Object.keys(changes).length) return null
  return changes.mesas_ids ? { ...changes, mesa_id: changes.mesas_ids[0] ?? null } : changes
}

/** Rows are merged one by one, a list of ids only as a whole. */
const withTableRows = (booking: Written) => ({
  ...booking,
  mesas_ids: booking.mesas_ids.map(id => ({ id })),
})
