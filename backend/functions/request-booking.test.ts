/** What strangers learn of a restaurant's bookings, and what they can write into its book. */
import { randomUUID } from 'node:crypto'
import { describe, expect, test } from 'vitest'
import { aRestaurant, callFunction, nobody } from '../../tests/support/callers.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import requestBooking from './request-booking.ts'

startService()

/**
 * Runs with all rights, so tests can prepare and inspect rows that the stranger's own calls could
 * not reach.
 */
const ask = <Row>(sql: string, ...values: (string | null)[]) =>
  db.withAllRights(query => query<Row>(sql, values))

/**
 * Takes the date in UTC and moves it by whole days of 86,400,000 milliseconds; a negative number
 * gives a past day.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10)

/**
 * Each call makes a new `id`, hence a new booking. To send the same one again, a test must keep
 * the object and spread it. `changes` comes last, so it can replace any field or add ones that a
 * guest should not set.
 */
const booking = (local_id: string, changes: object = {}) => ({
  id: randomUUID(),
  local_id,
  nombre_cliente: 'Ana',
  telefono_cliente: '600 111 222',
  email_cliente: 'ana@casa.es',
  fecha: inDays(7),
  hora: '14:00',
  pax: 2,
  notas: null,
  ...changes,
})
const send = (asked: object, address = '10.0.0.1') =>
  requestBooking(asked as Record<string, unknown>, { ...nobody, address }, service.ground)

const stored = (restaurant: string) =>
  ask<Record<string, unknown>>('select * from reservas where local_id = $1::text::uuid', restaurant)

test('a booking waits for the restaurant, whatever else a stranger writes into it', async () => {
  const restaurant = await aRestaurant(db)
  const asked = booking(restaurant, {
    estado: 'confirmada',
    confirmation_token: 'mine',
    mesa_id: randomUUID(),
  })
  await send(asked)
  // The same `id` again: the waiting booking takes the new number of guests, and no second row
  // appears.
  await send({ ...asked, pax: 3 })
  const [row, ...more] = await stored(restaurant)
  expect(more).toEqual([])
  expect(row).toMatchObject({ estado: 'pendiente', pax: 3, mesa_id: null })
  expect(row.confirmation_token).not.toBe('mine')

  // once the restaurant has it in hand, nobody changes it from outside
  await ask(`update reservas set mesas_ids = array[gen_random_uuid()] where id = $1::text::uuid`, asked.id)
  // The state is still `pendiente` here, so the assigned table alone is enough to close the
  // booking to changes.
  await expect(send({ ...asked, pax: 8 })).rejects.toThrow('ya ha atendido')
  await ask(`update reservas set estado = 'confirmada' where id = $1::text::uuid`, asked.id)
  await expect(send({ ...asked, pax: 8 })).rejects.toThrow('ya ha atendido')
  expect(await stored(restaurant)).toMatchObject([{ estado: 'confirmada', pax: 3 }])
})

test('a booking whose answer got lost is in, though its time has been blocked since', async () => {
  const restaurant = await aRestaurant(db)
  const asked = booking(restaurant, { notas: 'Alergias: Nueces' })
  await send(asked)
  await ask(
    `update locales set dias_cerrados = jsonb_build_array(jsonb_build_object('fecha', $2::text, 'cerrado_completo', true))
     where id = $1::text::uuid`,
    ...[restaurant, asked.fecha],
  )
  // Identical to what is stored, so it succeeds although the day is now closed. This lets a guest
  // whose answer was lost simply retry. The next send changes `pax`, so the day is checked again
  // and the stored 2 stays.
  await send(asked)
  await expect(send({ ...asked, pax: 3 })).rejects.toThrow('Esa hora ya no está disponible')
  expect(await stored(restaurant)).toMatchObject([{ pax: 2 }])
})

test('what a stranger writes cannot disturb the screens of the restaurant', async () => {
  const restaurant = await aRestaurant(db)
  await send(
    booking(restaurant, {
      nombre_cliente: `\u202eA\0na\ud83d 👩‍🍳 Núñe${'z\u0301'.padEnd(60, '\u0301')}`,
      telefono_cliente: '600\n\n\n111',
      notas: `Uno${'\n'.repeat(900)}Dos`,
    }),
  )
  // The direction mark and the lone half of an emoji vanish, while the null character becomes a
  // space. The joined emoji survives whole. Of the 59 accents piled on the z, three remain. A run
  // of line breaks shrinks to one space in the telephone and to one line break in the notes.
  expect(await stored(restaurant)).toMatchObject([
    { nombre_cliente: 'A na 👩‍🍳 Núñez\u0301\u0301\u0301', telefono_cliente: '600 111', notas: 'Uno\nDos' },
  ])
})

test('guests are told the telephone that the restaurant gives now', async () => {
  const restaurant = await aRestaurant(db)
  // Replaces the whole of `datos_fiscales` each time, so no key is left from the step before, and
  // then reads through the public function.
  const told = async (business: object) => {
    await ask(
      'update locales set datos_fiscales = $2::text::jsonb where id = $1::text::uuid',
      ...[restaurant, JSON.stringify(business)],
    )
    const [{ telefono }] = await ask<{ telefono: string }>(
      'select telefono from get_public_reservas($1::text::uuid)',
      restaurant,
    )
    return telefono
  }
  expect(await told({ telefono: '956 1' })).toBe('956 1')
  expect(await told({ telefono: '956 1', phone: '956 2' })).toBe('956 2')
  // An empty `phone` still wins over `telefono`: the older key counts when `phone` is absent, not
  // when it has been cleared.
  expect(await told({ telefono: '956 1', phone: '' })).toBe('')
})

describe('no booking is stored', () => {
  // Each case spoils one field of a booking that is otherwise valid, so the message shows which
  // rule refused it.
  test.each([
    ['without a name', { nombre_cliente: ' \u200b ' }, 'Escribe tu nombre'],
    ['with a mail to several people', { email_cliente: 'a,b@casa.es' }, 'correo válida'],
    ['with a text without end', { notas: 'x'.repeat(1001) }, 'demasiado largo'],
    ['with things in place of texts', { nombre_cliente: { a: 1 } }, 'No se entiende'],
    ['for half a guest', { pax: 1.5 }, 'Elige cuántos sois'],
    ['for more guests than fit', { pax: 9 }, 'Para más de 8 personas'],
    ['for yesterday', { fecha: inDays(-1) }, 'Esa hora ya no está disponible'],
    ['for the year after next', { fecha: inDays(800) }, 'Esa hora ya no está disponible'],
    ['at a time that is none', { hora: '14:10' }, 'Esa hora ya no está disponible'],
    ['on a day that is none', { fecha: '2027-02-31' }, 'Elige un día'],
  ])('%s', async (_, changes, reason) => {
    const restaurant = await aRestaurant(db)
    await expect(send(booking(restaurant, changes))).rejects.toThrow(reason)
    expect(await stored(restaurant)).toEqual([])
  })

  test('where online bookings are switched off', async () => {
    const restaurant = await aRestaurant(db)
    await ask(
      `update locales set config_servicio = '{"reservas": false}' where id = $1::text::uuid`,
      restaurant,
    )
    await expect(send(booking(restaurant))).rejects.toThrow('no acepta reservas')
    // A restaurant that does not exist gets the same answer as one that has switched bookings off.
    await expect(send(booking(randomUUID()))).rejects.toThrow('no acepta reservas')
  })
})

test('one telephone, and one place, book only so often; others still can', async () => {
  const restaurant = await aRestaurant(db)
  const sendMany = async (count: number, telephone: (i: number) => string) => {
    // Sends one after another, so the earlier bookings are stored before the next is judged.
    for (let i = 0; i < count; i++) await send(booking(restaurant, { telefono_cliente: telephone(i) }))
  }
  await sendMany(10, () => '600 111 222')
  // Written with hyphens, it still counts as the telephone that has just booked ten times.
  await expect(send(booking(restaurant, { telefono_cliente: '600-111-222' }))).rejects.toThrow('demasiadas')
  await sendMany(10, i => `700 ${i}`)
  await expect(send(booking(restaurant, { telefono_cliente: '800' }))).rejects.toThrow('demasiadas')
  await send(booking(restaurant, { telefono_cliente: '800' }), '10.0.0.2')
  expect(await stored(restaurant)).toHaveLength(21)
})

test('who floods a restaurant with bookings from everywhere closes its page to nobody', async () => {
  const restaurant = await aRestaurant(db)
  // Writes 200 tries straight into the table, which stands for a flood without sending that many
  // bookings.
  await ask(
    `insert into private.tries (what, who) select 'booking', $1 || ' ' from generate_series(1, 200)`,
    restaurant,
  )
  // With the restaurant flooded, an address still gets two bookings and is refused the third. The
  // telephones differ, so the refusal comes from the address; the next address can book again.
  for (const telefono_cliente of ['1', '2']) await send(booking(restaurant, { telefono_cliente }), '10.0.0.3')
  await expect(send(booking(restaurant), '10.0.0.3')).rejects.toThrow('demasiadas')
  await send(booking(restaurant), '10.0.0.4')
})

test('strangers learn how many tables are free around a time, and nothing of who has the others', async () => {
  const restaurant = await aRestaurant(db)
  // Four rows but three tables: the `wall-h` shape is not counted, while a row without a shape is.
  await ask(
    `insert into mesas (local_id, forma) select $1::text::uuid, forma
     from unnest(array['cuadrada:80:80:0', 'circular:80:80:0', null, 'wall-h:200:10:0']) forma`,
    restaurant,
  )
  // Inserts directly, because a request from outside could not choose its `estado`.
  const book = (hora: string, estado: string) =>
    ask(
      `insert into reservas (local_id, estado, fecha, hora, pax) values ($1::text::uuid, $2, $3::text::date, $4, 2)`,
      ...[restaurant, estado, inDays(7), hora],
    )
  // Two of these three take a table: the time counts with or without seconds, and so does a
  // pending booking, but not a cancelled one.
  await book('21:30:00', 'confirmada')
  await book('21:30', 'pendiente')
  await book('21:30', 'cancelada')
  const free = async (hora: string) => {
    const given = { p_local_id: restaurant, p_fecha: inDays(7), p_hora: hora }
    return callFunction(db, nobody, 'get_public_mesas_libres', given)
  }
  // The bookings are at 21:30. An hour before or after, they still take their two tables, which
  // leaves 3 - 2 = 1; ninety minutes away, they take none.
  expect(await free('20:00')).toEqual({ total: 3, libres: 3 })
  expect(await free('20:30')).toEqual({ total: 3, libres: 1 })
  expect(await free('22:30')).toEqual({ total: 3, libres: 1 })
  expect(await free('23:00')).toEqual({ total: 3, libres: 3 })
  await expect(db.as(nobody, query => query('select hora from reservas'))).rejects.toThrow(
    'permission denied',
  )
})

test('who asks for every table leaves some to others, until the restaurant confirms them', async () => {
  const restaurant = await aRestaurant(db)
  await ask(`insert into mesas (local_id) select $1::text::uuid from generate_series(1, 10)`, restaurant)
  const free = async () => {
    const given = { p_local_id: restaurant, p_fecha: inDays(7), p_hora: '14:00' }
    return (await callFunction<{ libres: number }>(db, nobody, 'get_public_mesas_libres', given)).libres
  }
  for (let i = 0; i < 9; i++) await send(booking(restaurant, { telefono_cliente: `600 ${i}` }))
  // Nine unconfirmed bookings from one address hold just three of the ten tables. One from a
  // second address takes another, leaving six. Once confirmed, all ten count in full and nothing
  // is free.
  expect(await free()).toBe(7)
  await send(booking(restaurant), '10.0.0.2')
  expect(await free()).toBe(6)
  await ask(`update reservas set estado = 'confirmada' where local_id = $1::text::uuid`, restaurant)
  expect(await free()).toBe(0)
})

test('guests at their table are there for the next hour', async () => {
  const restaurant = await aRestaurant(db)
  // The table is occupied without any booking, so its state alone must make it count as taken.
  await ask(`insert into mesas (local_id, estado) values ($1::text::uuid, 'ocupada')`, restaurant)
  // Date and times are read from the restaurant's clock in its own time zone, since the machine
  // that runs the test may be in another.
  const [at] = await ask<Record<'p_fecha' | 'soon' | 'later', string>>(
    `select here::date::text as p_fecha, to_char(here, 'HH24:MI') as soon, to_char(here + interval '3 hours', 'HH24:MI') as later
     from (select now() at time zone zona_horaria as here from locales where id = $1::text::uuid) r`,
    restaurant,
  )
  const free = (p_hora: string) =>
    callFunction(db, nobody, 'get_public_mesas_libres', {
      p_local_id: restaurant,
      p_fecha: at.p_fecha,
      p_hora,
    })
  expect(await free(at.soon)).toEqual({ total: 1, libres: 0 })
  expect(await free(at.later)).toEqual({ total: 1, libres: 1 })
})
