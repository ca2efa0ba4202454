/** Bookings of the next days. Those of today, around now, are among the customers. */
import type { Query } from '../server/database/index.ts'
import type { Clock } from './clock.ts'
import { memberId } from './customers.ts'
import { tableId } from './floor.ts'
import { restaurantId } from './restaurant.ts'
import { add } from './rows.ts'

/**
 * Turns a fixed list of bookings into rows of reservas, with dates counted from the moment of the
 * clock so that they lie ahead whenever the demo is made. Names found among the members are linked
 * to their customer and bring their phone; the other names get a phone made from their place in
 * the list. The spelling must therefore agree in both lists.
 */
const coming: [days: number, hora: string, nombre: string, pax: number, mesas: string[], notas?: string][] = [
  [1, '13:30', 'Marta Gil', 3, ['5']],
  [1, '14:00', 'Asociación de Vecinos del Puerto', 14, ['10', '11'], 'Menú cerrado | Alergias: marisco'],
  [1, '14:15', 'Iván Soler', 2, []],
  [1, '20:30', 'Javier Molina', 4, ['8'], 'Su mesa de siempre'],
  [1, '21:00', 'Noelia Crespo', 2, ['2']],
  [1, '21:30', 'Familia Reyes', 5, ['11'], 'Trona'],
  [1, '22:00', 'Óscar Luna', 6, [], 'Zona: Terraza'],
  [2, '14:00', 'Pilar Ibáñez', 8, ['10'], 'Comida familiar'],
  [2, '21:00', 'Rocío Peña', 2, ['3'], 'Aniversario'],
  [2, '21:15', 'Tomás Abad', 4, []],
  [4, '14:30', 'Hugo Serrano', 2, ['1']],
  [6, '21:00', 'Bodegas Alcor', 10, ['12'], 'Cata: traen copas'],
]

/** Of the club, by their phones. */
const members: Record<string, string> = {
  'Javier Molina': '600 000 401',
  'Pilar Ibáñez': '600 000 402',
  'Familia Reyes': '600 000 313',
  'Marta Gil': '600 000 311',
  'Hugo Serrano': '600 000 406',
}

/**
 * The first table becomes mesa_id and all of them go to mesas_ids: the party of 14 has table 10 as
 * its own and 10 and 11 together. Its place is 1, so its phone ends in 601.
 */
export const addBookings = (query: Query, clock: Clock) =>
  add(
    query,
    'reservas',
    coming.map(([days, hora, nombre, pax, mesas, notas], place) => ({
      local_id: restaurantId,
      fecha: clock.soon(days * 24 * 60).date,
      hora,
      pax,
      // those without a table came from the website
      estado: mesas.length ? 'confirmada' : 'pendiente',
      cliente_id: nombre in members ? memberId(nombre) : null,
      nombre_cliente: nombre,
      telefono_cliente: members[nombre] ?? `600 000 6${String(place).padStart(2, '0')}`,
      notas: notas ?? null,
      mesa_id: mesas.length ? tableId(mesas[0]) : null,
      mesas_ids: mesas.map(tableId),
    })),
  )
