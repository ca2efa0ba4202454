/** What waits behind the buttons of the bars: bookings to confirm, orders to take away and to deliver. */
import { backendClient } from '../shared/backend/index.ts'
import { serviceTime } from '../shared/clock.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'
import { redraw } from '../shared/draw.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'

export const counts = { bookings: 0, takeaway: 0, delivery: 0 }

/** The day from which on bookings count. */
export const today = () => new Date(serviceTime()).toISOString().slice(0, 10)

const orders = (tipo: string) =>
  backendClient
    .from('comandas')
    .select('id', { count: 'exact', head: true })
    .eq('local_id', restaurant.id)
    .eq('tipo', tipo)
    .not('estado', 'in', ['pagada', 'cancelada'])

/** Without an answer the old number stands. */
export const countWaiting = oneAtATime(async () => {
  const bookings = backendClient
    .from('reservas')
    .select('id', { count: 'exact', head: true })
    .eq('local_id', restaurant.id)
    .eq('estado', 'pendiente')
    .gte('fecha', today())
  const [booked, takeaway, delivery] = await Promise.all([
    bookings,
    orders('Para Llevar'),
    orders('Domicilio'),
  ])
  counts.bookings = booked.count ?? counts.bookings
  counts.takeaway = takeaway.count ?? counts.takeaway
  counts.delivery = delivery.count ?? counts.delivery
  redraw()
})
