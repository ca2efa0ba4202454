/** What customers have been promised for hours that the office is about to close: somebody has to tell them. */
import { partyOf } from '../../../domain/bookings.ts'
import { formatDiaCerradoFecha } from '../../../domain/closed-days.ts'
import { isClosedFor } from '../../../domain/restaurant-services.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { formatPrice } from '../../shared/currency.ts'
import { changeRestaurant, type Restaurant, restaurant } from '../restaurant.ts'

/**
 * Guards changes to the opening hours against promises already made. `changeHours` compares the
 * row with the row as it would be; only if the hours differ are bookings and waiting orders read,
 * brought to one shape and checked against both. Those that would newly find the restaurant closed
 * become lines of a question, and a refusal leaves everything unstored.
 */
type Hours = Pick<Restaurant, 'horarios' | 'horarios_servicios' | 'dias_cerrados'>

/**
 * With 18 lines, 15 are named and the last one says 'y 3 más'.
 */
const mostNamed = 15

/**
 * Changes when the restaurant is open. Bookings and orders for later that would then find it closed are named first, and nothing is
 * stored until somebody has agreed. Answers whether it is stored.
 */
export async function changeHours(change: (row: Restaurant) => Partial<Restaurant>) {
  const { row } = restaurant
  // `change` runs here for the preview and is then handed to `changeRestaurant`, so it must only
  // compute. Its answer may be partial, hence the spread over the row.
  const left = row ? await foundClosed(row, { ...row, ...change(row) }) : []
  return (!left.length || (await agreesToClose(left))) && changeRestaurant(change)
}

function agreesToClose(left: string[]) {
  const more = left.length - mostNamed
  return confirmDelete(
    [
      'Para cuando cierras ya hay reservas o pedidos. No se cancelan solos: avisa a estos clientes.',
      '',
      ...left.slice(0, mostNamed),
      ...(more > 0 ? [`y ${more} más`] : []),
    ].join('\n'),
    '📅',
    'Cerrar igualmente',
  )
}

/** In words, by their time. */
async function foundClosed(now: Restaurant, next: Hours) {
  // Compared as text, so a save that leaves hours and closed days alone asks the backend nothing.
  const hoursOf = ({ horarios, horarios_servicios, dias_cerrados }: Hours) =>
    JSON.stringify([horarios, horarios_servicios, dias_cerrados])
  if (hoursOf(now) === hoursOf(next)) return []
  const [bookings, orders] = await Promise.all([readBookings(now), readOrders(now)])
  // A failed read is not taken for an empty one: it becomes a line of the question, and the user
  // decides.
  if (!bookings || !orders) return ['No se ha podido comprobar si hay reservas o pedidos.']
  // What is closed already under the present hours is not named again. Date and hour joined sort
  // as text in order of time, since '09:30' comes before '14:00'.
  return [...bookings, ...orders]
    .filter(
      ({ service, fecha, hora }) =>
        isClosedFor(service, next, fecha, hora) && !isClosedFor(service, now, fecha, hora),
    )
    .toSorted((one, other) => `${one.fecha}${one.hora}`.localeCompare(`${other.fecha}${other.hora}`))
    .map(
      ({ fecha, hora, who, what }) =>
        `${formatDiaCerradoFecha(fecha)}, ${hora}: ${who.filter(Boolean).join(', ') || 'Sin nombre'} (${what})`,
    )
}

async function readBookings({ id, zona_horaria }: Restaurant) {
  // Starts from today in the restaurant's own zone. On failure `data` is null and the answer
  // undefined, which `foundClosed` tells from an empty list.
  const { data } = await backendClient
    .from('reservas')
    .select('fecha, hora, pax, nombre_cliente, telefono_cliente')
    .eq('local_id', id)
    .gte('fecha', momentOf(new Date(serviceTime()), zona_horaria).date)
    .in('estado', ['pendiente', 'confirmada'])
    .order('fecha')
  return data?.map(({ fecha, hora, pax, nombre_cliente, telefono_cliente }) => ({
    service: 'reservas' as const,
    fecha,
    hora: hora.slice(0, 5),
    who: [nombre_cliente, telefono_cliente],
    what: `reserva, ${partyOf(pax)}`,
  }))
}

/** Those that wait for their hour. */
async function readOrders({ id }: Restaurant) {
  const { data } = await backendClient
    .from('comandas')
    .select('tipo, total, pagado, datos_cliente')
    .eq('local_id', id)
    .eq('estado', 'pendiente_pago')
  return data?.flatMap(({ tipo, total, pagado, datos_cliente: { hora_recogida, nombre, telefono } }) => {
    // An order without a pickup time is dropped. A time such as '14:30:00' is cut to '14:30'
    // below, like that of a booking.
    const [fecha, hora] = hora_recogida?.split('T') ?? []
    if (!hora) return []
    const service = tipo === 'Domicilio' ? ('domicilio' as const) : ('llevar' as const)
    const what = `pedido de ${formatPrice(total)}${pagado ? ', pagado' : ''}`
    return [{ service, fecha, hora: hora.slice(0, 5), who: [nombre, telefono], what }]
  })
}
