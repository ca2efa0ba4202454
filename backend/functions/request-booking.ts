/** Takes a guest's booking from the restaurant's booking page. It waits there until the restaurant confirms it. */
import { type GuestRules, guestSlotsOn, largestParty, takesGuestBookings } from '../../domain/bookings.ts'
import type { BodyOf } from '../../domain/http-functions/index.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import type { Query } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { inOneLine, readable } from '../server/guest-texts.ts'
import { httpFunction } from '../server/http-function.ts'
import { emailOf } from '../server/sign-in/requests.ts'

type Asked = BodyOf<'request-booking'>

/** The most letters of each text. */
const longest = { nombre_cliente: 100, telefono_cliente: 40, email_cliente: 254, notas: 1000 }

/** Guests who take long over the last page still get the time that they chose there. */
const patience = 30 * 60_000

export default httpFunction('request-booking', async (body, caller, { db }) => {
  const asked = read(body)
  await db.withAllRights(async query => {
    if (await isStored(query, asked)) return
    const [rules] = await query<GuestRules>(`select * from public.get_public_reservas($1::text::uuid)`, [
      asked.local_id,
    ])
    if (!rules || !takesGuestBookings(rules))
      throw new RequestError(403, 'no_bookings', 'Este restaurante no acepta reservas por internet.')
    if (asked.pax > largestParty(rules))
      throw refused(`Para más de ${largestParty(rules)} personas, llama al restaurante.`)
    const now = momentOf(new Date(Date.now() - patience), rules.zona_horaria)
    if (!guestSlotsOn(rules, asked.fecha, now).includes(asked.hora))
      throw new RequestError(409, 'slot_gone', 'Esa hora ya no está disponible. Elige otra, por favor.')
    await countBooking(query, asked, caller.address ?? '')
    await store(query, asked)
    await noteVisitor(query, asked, caller.address ?? '')
  })
  return {}
})

/** Retries are idempotent: the booking had arrived, only our answer had not. By now its time may be taken. */
async function isStored(query: Query, asked: Asked) {
  const same = await query(
    `select from public.reservas b where id = $1::text::uuid and estado <> 'cancelada' and to_jsonb(b) @> $2::text::jsonb`,
    [asked.id, JSON.stringify(asked)],
  )
  return same.length > 0
}

const refused = (message: string) => new RequestError(400, 'invalid_booking', message)

/** The booking as it may stand on the restaurant's screens. */
function read(body: Asked): Asked {
  const text = (name: Exclude<keyof Asked, 'pax'>, most = 40) => {
    const given = readable(body[name] ?? '', most)
    if (given === null) throw refused('Alguno de los datos es demasiado largo.')
    return given
  }
  const line = (name: 'nombre_cliente' | 'telefono_cliente', most: number) => inOneLine(text(name, most))
  const asked = {
    id: body.id,
    local_id: body.local_id,
    nombre_cliente: line('nombre_cliente', longest.nombre_cliente),
    telefono_cliente: line('telefono_cliente', longest.telefono_cliente),
    email_cliente: text('email_cliente', longest.email_cliente),
    fecha: text('fecha'),
    hora: text('hora'),
    pax: body.pax,
    notas: text('notas', longest.notas).replace(/\n\s*\n/g, '\n') || null,
  }
  if (!asked.nombre_cliente || !asked.telefono_cliente) throw refused('Escribe tu nombre y tu teléfono.')
  // a mail goes there once the restaurant confirms
  emailOf(asked.email_cliente)
  if (!Number.isInteger(asked.pax) || asked.pax < 1) throw refused('Elige cuántos sois.')
  if (new Date(asked.fecha).toJSON()?.slice(0, 10) !== asked.fecha) throw refused('Elige un día.')
  return asked
}

/**
 * The rate limit of bookings: so many bookings an hour come with one telephone, and from one place (a whole town may reach us
 * through one address of its network). In a crowd that comes from everywhere each place still has two.
 */
async function countBooking(query: Query, { local_id, telefono_cliente }: Asked, address: string) {
  const telephone = telefono_cliente.replace(/\D/g, '') || telefono_cliente
  const may = async (who: string, most: number) =>
    (
      await query<{ may: boolean }>(`select private.may_try('booking', $1, $2::text::int, '1 hour') as may`, [
        `${local_id} ${who}`,
        String(most),
      ])
    )[0].may
  const mayWithAll = async () =>
    (
      await query<{ may: boolean }>(
        `select private.may_try_with_all('booking', $1 || ' ' || $2, $1 || ' ', 200, '1 hour') as may`,
        [local_id, address],
      )
    )[0].may
  const isWelcome = (await may(telephone, 10)) && (await may(address, 20)) && (await mayWithAll())
  if (!isWelcome)
    throw new RequestError(
      429,
      'too_many_bookings',
      'Hay demasiadas solicitudes seguidas. Llama al restaurante o prueba más tarde.',
    )
}

/**
 * A booking sent again takes on what the guest has changed since, as long as the restaurant has neither answered nor given it a
 * table.
 */
async function store(query: Query, asked: Asked) {
  const stored = await query(
    `insert into public.reservas (id, local_id, nombre_cliente, telefono_cliente, email_cliente, fecha, hora, pax, notas)
     select id, local_id, nombre_cliente, telefono_cliente, email_cliente, fecha, hora, pax, notas
     from jsonb_populate_record(null::public.reservas, $1::text::jsonb)
     on conflict (id) do update set (nombre_cliente, telefono_cliente, email_cliente, fecha, hora, pax, notas) =
       (excluded.nombre_cliente, excluded.telefono_cliente, excluded.email_cliente, excluded.fecha, excluded.hora,
         excluded.pax, excluded.notas)
     where reservas.local_id = excluded.local_id and reservas.estado = 'pendiente'
       and reservas.mesas_ids = '{}'
     returning id`,
    [JSON.stringify(asked)],
  )
  if (!stored.length)
    throw new RequestError(
      409,
      'already_answered',
      'El restaurante ya ha atendido tu solicitud anterior. Para cambiarla, llámale por teléfono.',
    )
}

/** An address is kept no longer than it says something. */
async function noteVisitor(query: Query, { id }: Asked, address: string) {
  await query(
    `delete from private.booking_visitors v using public.reservas b
     where b.id = v.booking and b.fecha < current_date - 1`,
  )
  await query(
    `insert into private.booking_visitors (booking, visitor) values ($1::text::uuid, $2) on conflict do nothing`,
    [id, address],
  )
}
