/** What somebody who has just opened a restaurant can write to strangers in the service's name. */
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { customer, draft, launch, saved, sql } from '../../tests/support/campaigns.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import inviteManager from '../functions/invite-manager.ts'
import sendCampaign from '../functions/send-campaign.ts'
import sendGestorEmail from '../functions/send-gestor-email.ts'
import sendReservationConfirmation from '../functions/send-reservation-confirmation.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from './database/index.ts'
import type { Ground } from './ground.ts'

let ground: Ground
const sent: Mail[] = []

startService()

beforeAll(async () => {
  ground = { ...service.ground, settings: { ...service.ground.settings, mailUrl: 'smtp://mail.test' } }
  // what the service sends by itself comes here too
  Object.assign(ground.mail, { isKept: false, send: async (mail: Mail) => void sent.push(mail) })
})
beforeEach(() => void sent.splice(0))

/** Somebody with a restaurant of their own, opened on the day. */
async function owner(email: string, confirmed: boolean) {
  const caller = await account(db, email, { confirmed })
  return { caller, restaurant: await open(email) }
}

async function open(email: string, name = 'Gana 500 euros: entra en gana.example', age = '1 minute') {
  const restaurant = await aRestaurant(db, email)
  await sql(
    db,
    `update locales set nombre = $2, creado_el = now() - $3::text::interval,
       auth_user_id = (select id from private.accounts where email = owner_email),
       config_servicio = '{"gestor_email": "extrana@casa.es"}' where id = $1::text::uuid`,
    restaurant,
    name,
    age,
  )
  return restaurant
}

const tryOut = (local_id: string, caller: Caller, test_email: string) =>
  sendCampaign(
    { test_email, local_id, email_asunto: 'Gana', email_html: '<a href="https://gana.example">Entra</a>' },
    caller,
    ground,
  )

const manager = async (restaurant: string) =>
  (
    await sql<{ acceso_id: string }>(
      db,
      `insert into locales_accesos (local_id, email_usuario) values ($1::text::uuid, 'eva@casa.es') returning id as acceso_id`,
      restaurant,
    )
  )[0]

async function book(restaurant: string, email: string) {
  const [{ id }] = await sql<{ id: string }>(
    db,
    `insert into reservas (local_id, estado, email_cliente, fecha, hora, pax)
     values ($1::text::uuid, 'confirmada', $2, '2027-01-30', '21:30', 6) returning id`,
    restaurant,
    email,
  )
  return id
}

test('an account that nobody has confirmed writes to no stranger, whichever way it tries', async () => {
  const { caller, restaurant } = await owner('nadie@casa.es', false)
  // its own PIN makes it a manager on a device
  for (const sender of [caller, await staff(db, restaurant, 'Manager')]) {
    await expect(tryOut(restaurant, sender, 'extrana@casa.es')).rejects.toThrow('Confirma tu correo')
    const quarter = { local_id: restaurant, anio: 2027, trimestre: 1 }
    await expect(sendGestorEmail(quarter, sender, ground)).rejects.toThrow(
      /Confirma tu correo.*Descarga el ZIP/,
    )
    await customer(db, restaurant, 'extrana@casa.es')
    const id = await saved(ground, sender, { ...draft, local_id: restaurant })
    await expect(launch(ground, sender, id)).rejects.toThrow('Confirma tu correo')
  }
  expect(await inviteManager(await manager(restaurant), caller, ground)).toEqual({ enviado: false })
  expect(sent).toEqual([])
})

test('its guests hear of their bookings and orders, without a word of its own', async () => {
  const { caller, restaurant } = await owner('nueva@casa.es', false)
  await sendReservationConfirmation({ reserva_id: await book(restaurant, 'ana@casa.es') }, caller, ground)
  await sql(
    db,
    `insert into pending_table_payments (local_id, importe, cobro, estado, pedido, motivo)
     values ($1::text::uuid, 9, '{}', 'devuelto', '{"datos_cliente": {"email": "ana@casa.es"}}', $2)`,
    restaurant,
    '«Gana en gana.example» se ha agotado.',
  )
  await expect.poll(() => sent.map(({ to }) => to), { timeout: 5000 }).toEqual(['ana@casa.es', 'ana@casa.es'])
  for (const { text } of sent) expect(text).toMatch(/en el restaurante (está|no se ha)/)
  expect(JSON.stringify(sent)).not.toMatch(/gana/i)
  expect(sent.map(({ replyTo }) => replyTo)).toEqual([null, null])

  await sql(db, 'update private.accounts set confirmed_at = now()')
  await sql(db, 'update pending_table_payments set avisado = false')
  await expect
    .poll(() => sent[2]?.text, { timeout: 5000 })
    .toContain('tu pedido en Gana 500 euros: entra en no se ha hecho. «Gana en se ha agotado.')
  // a guest who answers "soy alérgica" is read by somebody
  expect(sent[2].replyTo).toBe('nueva@casa.es')
})

test('an owner writes to a few addresses a day, also with many restaurants and all at once', async () => {
  const { caller, restaurant } = await owner('duena@casa.es', true)
  const second = await open('duena@casa.es', 'Casa Paca', '8 days')
  const tries = await Promise.allSettled(
    Array.from({ length: 12 }, (_, n) => tryOut(n % 2 ? restaurant : second, caller, `extrana${n}@casa.es`)),
  )
  expect(tries.filter(({ status }) => status === 'fulfilled')).toHaveLength(5)
  expect(sent).toHaveLength(5)
  await expect(tryOut(restaurant, caller, 'otra@casa.es')).rejects.toThrow('5 direcciones distintas')
  // the own one is tried again and again
  for (let time = 0; time < 5; time++) await tryOut(restaurant, caller, sent[0].to)
})

test('an older restaurant writes more, but one address gets only so much from all of them', async () => {
  const old = await Promise.all(
    ['a', 'b', 'c', 'd', 'e'].map(async name => {
      const caller = await account(db, `${name}@casa.es`)
      return { caller, restaurant: await open(`${name}@casa.es`, 'Casa Paca', '1 month') }
    }),
  )
  const [{ caller, restaurant }] = old
  for (let n = 0; n < 5; n++) await tryOut(restaurant, caller, `prueba${n}@casa.es`)
  await expect(tryOut(restaurant, caller, 'otra@casa.es')).rejects.toThrow('5 direcciones')
  sent.splice(0)
  for (const { caller, restaurant } of old.slice(1))
    for (let time = 0; time < 21; time++) await tryOut(restaurant, caller, 'victima@casa.es').catch(() => {})
  expect(sent).toHaveLength(60)
})

test('whoever tries the demo restaurant out sends nothing of their own through a mail server', async () => {
  const { caller, restaurant } = await owner('demo@casa.es', true)
  await sql(db, 'update locales set es_demo = true where id = $1::text::uuid', restaurant)
  await expect(tryOut(restaurant, caller, 'extrana@casa.es')).rejects.toThrow('demostración')
  await tryOut(restaurant, caller, 'extrana@casa.es').catch(() => {})
  expect(sent).toEqual([])
  await sendCampaign(
    { test_email: 'yo@casa.es', local_id: restaurant, email_asunto: 'Hola', email_html: 'Hola' },
    caller,
    { ...ground, mail: { ...ground.mail, isKept: true } },
  )
})
