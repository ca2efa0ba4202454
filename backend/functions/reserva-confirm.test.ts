/*
 * Runs the booking link over real HTTP against a started service. Each case inserts a booking in a
 * given state, asks the endpoint with the token that the database made for it, then compares the
 * answer and the row left behind. The first table holds requests that are answered with the
 * booking, the second those that must get an error and leave the state as it was.
 */
import { beforeAll, expect, test } from 'vitest'
import { aRestaurant } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'

startService()

let restaurant: string
beforeAll(async () => {
  restaurant = await aRestaurant(db)
})

/** A booking in that state, `days` from now; whoever holds its link asks for the action. */
async function answerTo(estado: string, action: string, days = 3) {
  const [{ token }] = await sql<{ token: string }>(
    `insert into reservas (local_id, estado, fecha, hora, pax)
       values ($1::text::uuid, $2, current_date + $3::text::int, '21:00', 2) returning confirmation_token as token`,
    restaurant,
    estado,
    String(days),
  )
  // An empty action spreads no key, so the parameter is absent and the function only shows the
  // booking.
  const query = new URLSearchParams({ token, ...(action && { action }) })
  const answer = await fetch(`${service.url}/functions/v1/reserva-confirm?${query}`)
  const [stored] = await sql<{ estado: string }>(
    'select estado from reservas where confirmation_token = $1',
    token,
  )
  return { ...(await answer.json()), stored: stored.estado }
}

test.each([
  ['pendiente', 'confirm', 'confirmada'],
  ['confirmada', 'confirm', 'confirmada'],
  ['confirmada', 'cancel', 'cancelada'],
  ['cancelada', 'cancel', 'cancelada'],
  ['no_show', '', 'no_show'],
])('%s, asked to "%s", is %s', async (estado, action, after) => {
  const { reserva, stored } = await answerTo(estado, action)
  expect([reserva.estado, stored]).toEqual([after, after])
  expect(Object.keys(reserva).sort()).toEqual([
    'color_primario',
    'estado',
    'fecha',
    'hora',
    'pax',
    'restaurant',
  ])
})

// 'constructor' would be found on a plain object, but not in the function's Map. The past booking
// lies two days back because the restaurant's time zone may still be a day behind the database's
// date.
test.each([
  ['who sits at the table', 'sentada', 'confirm', 3],
  ['who sits at the table', 'sentada', '', 3],
  ['who has cancelled', 'cancelada', 'confirm', 3],
  ['whose day is over', 'pendiente', 'cancel', -2],
  ['who wants something else', 'pendiente', 'constructor', 3],
])('a guest %s changes nothing (%s, "%s")', async (_, estado, action, days) => {
  const { error, reserva, stored } = await answerTo(estado, action, days)
  expect([reserva, stored]).toEqual([undefined, estado])
  expect(error).toMatch(/ya no se puede cambiar|Enlace inválido/)
})
