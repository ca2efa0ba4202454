/** The bookings that wait behind the button of the bar to be confirmed. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'

export const counts = { bookings: 0 }

/** The day from which on bookings count. */
export const today = () => new Date(serviceTime()).toISOString().slice(0, 10)

/** Without an answer the old number stands. */
export const countWaiting = oneAtATime(async () => {
  const { count } = await backendClient
    .from('reservas')
    .select('id', { count: 'exact', head: true })
    .eq('local_id', restaurant.id)
    .eq('estado', 'pendiente')
    .gte('fecha', today())
  counts.bookings = count ?? counts.bookings
  redraw()
})
