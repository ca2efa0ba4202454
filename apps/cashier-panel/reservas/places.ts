/** The tables of a booking, in words. */
import { tablesOf } from '../../../domain/bookings.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Booking } from './data.ts'

/** "Mesas 4, 5", "S/M" without any. */
export function placesOf(booking: Booking) {
  const numbers = tablesOf(booking).map(id => {
    const table = tables.get(id)
    return table ? tableLabel(table) : '?'
  })
  if (!numbers.length) return 'S/M'
  return `${numbers.length > 1 ? 'Mesas' : 'Mesa'} ${numbers.join(', ')}`
}
