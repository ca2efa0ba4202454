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
import { faceOfKnown } from './restaurant-mails.ts'

/**
 * Filled in before the tests, because the service it is taken from has to be running first.
 */
let ground: Ground
const sent: Mail[] = []

startService()

beforeAll(async () => {
  // This copy is shallow: the settings are new, but the mail object is still the one of the
  // running service. Its send is therefore exchanged inside that object; a new mail object here
  // would miss the mails that the service sends without being called by a test.
  ground = { ...service.ground, settings: { ...service.ground.settings, mailUrl: 'smtp://mail.test' } }
  // what the service sends by itself comes here too
  Object.assign(ground.mail, { isKept: false, send: async (mail: Mail) => void sent.push(mail) })
})
// Emptied in place, because the exchanged send goes on writing to this same array.
beforeEach(() => void sent.splice(0))

/** Somebody with a restaurant of their own, opened on the day. */
async function owner(email: string, confirmed: boolean) {
  // The account has to come first: opening the restaurant looks up its owner's account by this
  // email.
  const caller = await account(db, email, { confirmed })
  return { caller, restaurant: await open(email) }
}

/**
 * By default the name is an advertisement with a web address, so that tests can see how much of it
 * gets into a mail, and the restaurant is one minute old. The accountant's address in its settings
 * is a stranger's too.
 */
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

/** A week old, and somebody has paid there. */
const becomeKnown = (restaurant: string) =>
  sql(
    db,
    `with older as (update locales set creado_el = creado_el - interval '7 days' where id = $1::text::uuid returning id)
     insert into pagos (local_id, tipo_pago, importe, metodo_pago) select id, 'otro', 9, 'Efectivo' from older`,
    restaurant,
  )

/**
 * A campaign's test mail lets the sender choose address, subject and content freely, which is why
 * most limits below are tried with it.
 */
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

/**
 * Each call makes a new booking, so several confirmations can go to one address without being the
 * same booking twice.
 */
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
    // The accountant's address comes from the restaurant's own settings, so it could be anybody's.
    // The error gives the reason first and then what to do instead, here downloading the ZIP.
    const quarter = { local_id: restaurant, anio: 2027, trimestre: 1 }
    await expect(sendGestorEmail(quarter, sender, ground)).rejects.toThrow(
      /Confirma tu correo.*Descarga el ZIP/,
    )
    await customer(db, restaurant, 'extrana@casa.es')
    // Saving a campaign is still allowed; only launching it is refused.
    const id = await saved(ground, sender, { ...draft, local_id: restaurant })
    await expect(launch(ground, sender, id)).rejects.toThrow('Confirma tu correo')
  }
  // The invitation does not fail like the others: it answers that nothing was sent.
  expect(await inviteManager(await manager(restaurant), caller, ground)).toEqual({ enviado: false })
  expect(sent).toEqual([])
})

/** Its customer is told of it within a second. */
const orderOnline = (restaurant: string, email: string, importe: number, member: string | null = null) =>
  sql(
    db,
    `insert into pending_table_payments (local_id, importe, cobro, estado, pedido, motivo, cliente_id)
     values ($1::text::uuid, $2::text::numeric, '{}', 'devuelto',
       jsonb_build_object('datos_cliente', jsonb_build_object('email', $3::text)), $4, nullif($5, '')::uuid)`,
    restaurant,
    String(importe),
    email,
    '«Gana en gana.example» se ha agotado.',
    member ?? '',
  )

test('guests hear of their bookings and orders without a word of a restaurant that nobody knows yet', async () => {
  const { caller, restaurant } = await owner('nueva@casa.es', false)
  await sendReservationConfirmation({ reserva_id: await book(restaurant, 'ana@casa.es') }, caller, ground)
  await orderOnline(restaurant, 'ana@casa.es', 9)
  // The confirmation was sent by the call above, but the order's mail is sent by the service
  // itself some time after the row appears, so the test has to wait for it.
  await expect.poll(() => sent.map(({ to }) => to), { timeout: 5000 }).toEqual(['ana@casa.es', 'ana@casa.es'])
  for (const { text } of sent) expect(text).toMatch(/en el restaurante (está|no se ha)/)
  // Looks through the whole mails, not just their text, as the name could also slip in through a
  // subject or the order's reason.
  expect(JSON.stringify(sent)).not.toMatch(/gana/i)
  expect(sent.map(({ replyTo }) => replyTo)).toEqual([null, null])

  // From here the owner is confirmed but the restaurant is still new: its name may appear, its
  // other texts and its logo may not.
  await sql(db, `update private.accounts set confirmed_at = now() where email = 'nueva@casa.es'`)
  await sql(
    db,
    `update locales set logo_url = '/files/regalos/carta.png' where id = $1::text::uuid`,
    restaurant,
  )
  // Marks the order as not yet told, so that the service writes about it again under the rules
  // that hold by then. The list is emptied before the update, or the new mail could be lost.
  const tellAgain = async () => {
    sent.splice(0)
    await sql(
      db,
      'update pending_table_payments set avisado = false where local_id = $1::text::uuid',
      restaurant,
    )
    await expect.poll(() => sent.length, { timeout: 5000 }).toBe(1)
    return sent[0]
  }
  const named = await tellAgain()
  // The web address is cut out of the name: "entra en gana.example" ends as "entra en".
  expect(named.text).toContain('tu pedido en Gana 500 euros: entra en no se ha hecho.')
  expect(named.text).not.toContain('agotado')
  expect(named.face?.logo).toBeNull()
  // a guest who answers "soy alérgica" is read by somebody
  expect(named.replyTo).toBe('nueva@casa.es')
  // A missing face would be undefined and fail here, so this also shows that the face exists and
  // lacks only its logo.
  expect((await faceOfKnown(ground, restaurant))?.logo).toBeNull()

  await becomeKnown(restaurant)
  const known = await tellAgain()
  // Now the order's reason is quoted, but still without its web address, which takes the closing
  // quotation mark with it.
  expect(known.text).toContain('«Gana en se ha agotado.')
  expect(known.face?.logo).toContain('carta.png')
  expect((await faceOfKnown(ground, restaurant))?.logo).toContain('carta.png')
})

test('an order that costs nothing is told to its member alone, until the restaurant is known', async () => {
  const { restaurant } = await owner('regala@casa.es', true)
  await account(db, 'socia@casa.es')
  // The member is tied to an account through auth_user_id, copied from the account with the same
  // email, which therefore has to exist already.
  const [{ id: member }] = await sql<{ id: string }>(
    db,
    `insert into clientes (local_id, nombre, email, auth_user_id)
     select $1::text::uuid, 'Eva', email, id from private.accounts where email = 'socia@casa.es' returning id::text`,
    restaurant,
  )
  // Both free orders name the same member, but only one goes to that member's own address. The
  // other is held back, so with the paid order two mails are expected.
  for (const to of ['extrana@casa.es', 'socia@casa.es']) await orderOnline(restaurant, to, 0, member)
  await orderOnline(restaurant, 'paga@casa.es', 9)
  await expect.poll(() => sent.length, { timeout: 5000 }).toBe(2)
  await becomeKnown(restaurant)
  await orderOnline(restaurant, 'extrana@casa.es', 0, member)
  await expect.poll(() => sent.length, { timeout: 5000 }).toBe(3)
  expect(sent.map(({ to }) => to).sort()).toEqual(['extrana@casa.es', 'paga@casa.es', 'socia@casa.es'])
})

test('many new accounts fill no mailbox together, while a known restaurant writes there as before', async () => {
  // Every fifth owner is confirmed, 5 of 25, so both sorts of new restaurant count towards the
  // same mailbox.
  const strangers = await Promise.all(
    Array.from({ length: 25 }, (_, n) => owner(`nueva${n}@casa.es`, n % 5 === 0)),
  )
  const confirm = async ({ caller, restaurant }: (typeof strangers)[number]) =>
    sendReservationConfirmation({ reserva_id: await book(restaurant, 'victima@casa.es') }, caller, ground)
  // Each of the 25 tries twice, all at once: 50 bookings for one address, of which 10 mails get
  // out. Refusals reject, so they are collected rather than thrown.
  await Promise.allSettled([...strangers, ...strangers].map(confirm))
  expect(sent).toHaveLength(10)
  await becomeKnown(strangers[0].restaurant)
  await confirm(strangers[0])
  expect(sent).toHaveLength(11)
})

test('an owner writes to a few addresses a day, also with many restaurants and all at once', async () => {
  const { caller, restaurant } = await owner('duena@casa.es', true)
  const second = await open('duena@casa.es', 'Casa Paca', '8 days')
  // Odd numbers write from one restaurant and even ones from the other, to 12 different addresses.
  // Just 5 may succeed across both, even though the tries run side by side and could each see a
  // count that is not yet full.
  const tries = await Promise.allSettled(
    Array.from({ length: 12 }, (_, n) => tryOut(n % 2 ? restaurant : second, caller, `extrana${n}@casa.es`)),
  )
  expect(tries.filter(({ status }) => status === 'fulfilled')).toHaveLength(5)
  expect(sent).toHaveLength(5)
  // The limit counts different addresses, not mails, so a new one is refused while one that was
  // already written to still works.
  await expect(tryOut(restaurant, caller, 'otra@casa.es')).rejects.toThrow('5 direcciones distintas')
  // the own one is tried again and again
  for (let time = 0; time < 5; time++) await tryOut(restaurant, caller, sent[0].to)
})

test('an older restaurant writes more, but one address gets only so much from all of them', async () => {
  const old = await Promise.all(
    ['a', 'b', 'c', 'd', 'e'].map(async name => {
      const caller = await account(db, `${name}@casa.es`)
      const restaurant = await open(`${name}@casa.es`, 'Casa Paca', '1 month')
      await becomeKnown(restaurant)
      return { caller, restaurant }
    }),
  )
  const [{ caller, restaurant }] = old
  for (let n = 0; n < 5; n++) await tryOut(restaurant, caller, `prueba${n}@casa.es`)
  await expect(tryOut(restaurant, caller, 'otra@casa.es')).rejects.toThrow('5 direcciones')
  sent.splice(0)
  // The first restaurant has used up its addresses, so the other four write: 4 times 21 makes 84
  // tries to one mailbox, and 60 arrive. Refusals are swallowed, as only the total matters.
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
  // With isKept set, the same restaurant may try its campaign out, and the test passes if this
  // does not reject. The mail object is copied for it, so the shared one stays as it was.
  await sendCampaign(
    { test_email: 'yo@casa.es', local_id: restaurant, email_asunto: 'Hola', email_html: 'Hola' },
    caller,
    { ...ground, mail: { ...ground.mail, isKept: true } },
  )
})
