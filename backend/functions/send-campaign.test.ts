/** Campaigns that are written and launched: to whom they go, with which codes, and who may. */
import { randomUUID } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { aRestaurant, callFunction, nobody, staff } from '../../tests/support/callers.ts'
import { customer, draft, launch, saved, sql } from '../../tests/support/campaigns.ts'
import { openMailServer } from '../../tests/support/mail-server.ts'
import { testService } from '../../tests/support/service.ts'
import type { Caller } from '../server/database/index.ts'
import type { Service } from '../server/server.ts'
import leaveMails from './leave-mails.ts'
import saveCampaign from './save-campaign.ts'
import sendCampaign from './send-campaign.ts'

/**
 * The service and its mail server last for the whole run; the restaurant and its manager are new
 * for each test, so customers and campaigns of one test do not count in the next.
 */
let service: Service
let server: Awaited<ReturnType<typeof openMailServer>>
let restaurant: string
let manager: Caller

beforeAll(async () => {
  // The server turns away addresses that begin with "nadie". Tests use such a customer to get a
  // failed mail, which shows up as `fallidos: 1`.
  server = await openMailServer({ refuses: /^nadie/ })
  service = await testService({ settings: { MAIL_URL: server.url } })
})
afterAll(async () => {
  await service.close()
  server.close()
})
beforeEach(async () => {
  // Empties the array in place, since the mail server goes on filling the same one.
  server.taken.splice(0)
  restaurant = await aRestaurant(service.ground.db)
  manager = await staff(service.ground.db, restaurant, 'Manager')
})

// Follows one campaign from the editor to the bill: it is saved with both kinds of code, launched
// three times with one key, read as it reached the mail server, and its codes are redeemed at a
// table.
test('everybody in the segments gets one clean mail with codes of their own, which the till takes', async () => {
  const { ground } = service
  const { db } = ground
  // Ana is there twice but may get only one mail, so these four rows make two mails sent (ana,
  // eva) and one refused (nadie).
  for (const email of ['ana@casa.es', 'ana@casa.es', 'eva@casa.es', 'nadie@casa.es'])
    await customer(db, restaurant, email)
  // This customer and the next must get nothing: they count neither as sent nor as failed.
  await customer(db, restaurant, 'ayer@casa.es', 'now()')
  await sql(
    db,
    `insert into clientes (local_id, email) values ($1::text::uuid, 'callada@casa.es')`,
    restaurant,
  )
  const [{ id: dish }] = await sql<{ id: string }>(
    db,
    `insert into productos (local_id, nombre, es_premio) values ($1::text::uuid, 'Flan', true) returning id::text`,
    restaurant,
  )
  const id = await saved(ground, manager, {
    local_id: restaurant,
    email_html: `${draft.email_html}<b>{{codigo_descuento}}</b> <i>{{codigo_regalo}}</i>`,
    discount_enabled: true,
    discount_type: 'percent',
    discount_value: 15,
    discount_days: 7,
    reward_enabled: true,
    reward_producto_id: dish,
    reward_producto_nombre: 'Flan',
    reward_days: 30,
  })
  // One key stands for one launch. Repeating it must not send again, and the answer counts the
  // mails of that launch, so all three calls report the same numbers.
  const key = randomUUID()
  const done = { sent: 2, pendientes: 0, fallidos: 1 }
  // pressed twice, and once more when it has long been sent
  const twice = await Promise.all([launch(ground, manager, id, key), launch(ground, manager, id, key)])
  expect([...twice, await launch(ground, manager, id, key)]).toEqual([done, done, done])
  expect(server.taken.map(({ to }) => to).sort()).toEqual(['ana@casa.es', 'eva@casa.es'])

  const mail = server.taken.find(({ to }) => to === 'ana@casa.es')?.content ?? ''
  // Cuts off the headers and whatever else precedes the HTML, so that the checks for forbidden
  // words look at the page alone.
  const page = mail.slice(mail.indexOf('<!doctype'))
  expect(mail).toContain('From: Casa Paca <no-reply@localhost>')
  expect(page).toContain('<p>Hola, ana</p>')
  // The last alternative catches placeholders that were left unfilled.
  expect(page).not.toMatch(/script|onclick|form|input|\{\{/)

  // codes for whoever got no mail are gone
  const codes = await sql<{ codigo: string; tipo_regalo: string | null }>(
    db,
    `select codigo, tipo_regalo from tarjetas_regalo where local_id = $1::text::uuid and fecha_caducidad > now() + interval '6 days'`,
    restaurant,
  )
  // Two readers with one discount and one gift each make four. The discounts last 7 days and the
  // gifts 30, so both pass the filter of 6 days; codes made for the refused address would raise
  // the count.
  expect(codes).toHaveLength(4)
  const [{ table }] = await sql<{ table: string }>(
    db,
    `insert into mesas (local_id, numero_mesa, estado) values ($1::text::uuid, '1', 'libre') returning id::text as table`,
    restaurant,
  )
  // Codes are redeemed at a table with an open session, so one is opened first.
  const { sesion } = await callFunction<{ sesion: { id: string } }>(db, manager, 'rpc_abrir_mesa', {
    p_mesa_id: table,
    p_local_id: restaurant,
    p_pax: 2,
  })
  // Takes only the codes printed in Ana's mail, which proves that what she reads is what the till
  // accepts. Each redemption has a key of its own, so the second is not taken for a repeat of the
  // first.
  for (const { codigo } of codes.filter(code => page.includes(code.codigo)))
    await callFunction(db, manager, 'rpc_canjear_regalo', {
      p_mesa_id: table,
      p_sesion_id: sesion.id,
      p_codigo: codigo,
      p_clave: randomUUID(),
    })
  const [bill] = await sql<object>(
    db,
    `select valor_descuento_actual as off, (select items -> 0 ->> 'nombre' from comandas where mesa_id = m.id) as dish
     from mesas m where id = $1::text::uuid`,
    table,
  )
  // Both codes have worked on the same bill: the discount stands on the table, the gift as an
  // ordered dish.
  expect(bill).toEqual({ off: '-15%', dish: 'Flan (🎁 REGALO)' })
})

// Mail programs and scanners may fetch links by themselves. The test therefore first does
// everything that must change nothing, checks the state, and only then opens the picture and
// leaves the list.
test('whoever leaves the list gets no more mails, and only checking the links changes nothing', async () => {
  const { ground, url } = service
  const { db } = ground
  for (const email of ['ana@casa.es', 'eva@casa.es', 'nadie@casa.es']) await customer(db, restaurant, email)
  await launch(ground, manager, await saved(ground, manager, { local_id: restaurant }))
  const { content } = server.taken.find(({ to }) => to === 'eva@casa.es') ?? { content: '' }
  // Both tokens come from the mail that Eva got, so the test also shows that the links are in it.
  // An empty fallback makes the later checks fail instead of this line.
  const token = content.match(/baja\?c=([\w-]+)/)?.[1] ?? ''
  const picture = content.match(/\/correo\/([\w-]+\.gif)/)?.[1] ?? ''
  const state = async () =>
    (
      await sql<{ reads: boolean; opened: boolean }>(
        db,
        `select acepta_marketing as reads, abierto_el is not null as opened from clientes c
         join envios_campana on cliente_id = c.id where email = 'eva@casa.es' and c.local_id = $1::text::uuid`,
        restaurant,
      )
    )[0]
  // A HEAD request for the picture does not count as opening the mail, and a GET of the way out
  // does not unsubscribe.
  await fetch(`${url}/correo/${picture}`, { method: 'HEAD' })
  await fetch(`${url}/correo/baja/${token}`)
  // Without `baja` the token only tells which restaurant it belongs to.
  expect(await leaveMails({ token }, nobody, ground)).toEqual({ restaurante: 'Casa Paca' })
  // An unknown token gets null and no error, even when it asks to leave.
  expect(await leaveMails({ token: randomUUID(), baja: true }, nobody, ground)).toEqual({ restaurante: null })
  expect(await state()).toEqual({ reads: true, opened: false })

  // A real GET of the picture is what marks the mail as opened.
  expect((await fetch(`${url}/correo/${picture}`)).headers.get('content-type')).toBe('image/gif')
  // This is the one-click request that mail programs send by themselves for the List-Unsubscribe
  // header: a POST with a form body, without a page or a session.
  const left = await fetch(`${url}/correo/baja/${token}`, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: 'List-Unsubscribe=One-Click',
  })
  expect(left.status).toBe(200)
  expect(await state()).toEqual({ reads: false, opened: true })
  // The first launch has left its mails in the array, so only those after this point belong to the
  // second.
  const before = server.taken.length
  const id = await saved(ground, manager, { local_id: restaurant })
  // Eva is gone from the count altogether. Ana gets her mail, and the refused address is tried
  // again and fails again.
  expect(await launch(ground, manager, id)).toEqual({ sent: 1, pendientes: 0, fallidos: 1 })
  expect(server.taken.slice(before).map(({ to }) => to)).toEqual(['ana@casa.es'])
})

test('strangers and waiters launch nothing, and a mail without what it promises does not go out', async () => {
  const { ground } = service
  const waiter = await staff(ground.db, restaurant, 'Camarero')
  const id = await saved(ground, manager, { local_id: restaurant, estado: 'borrador' })
  // Each caller is refused all three ways in: launching, saving and the trial mail. The trial
  // needs its own check because it names a restaurant and no stored campaign.
  for (const caller of [nobody, waiter]) {
    await expect(launch(ground, caller, id)).rejects.toThrow()
    await expect(saved(ground, caller, { local_id: restaurant })).rejects.toThrow()
    const mail = { test_email: 'x@casa.es', local_id: restaurant, email_asunto: 'a', email_html: 'b' }
    await expect(sendCampaign(mail, caller, ground)).rejects.toThrow()
  }
  // These are refused on saving, before any launch: a gift code without a chosen dish, a
  // placeholder broken up by a tag, and a discount code in the subject. The expected text is the
  // part of the message that tells the editor what to put right.
  for (const [changes, refusal] of [
    [{ email_html: '{{codigo_regalo}}' }, 'de qué plato'],
    [{ email_html: 'Hola, {{<b>nombre</b>}}' }, 'pone {{nombre}}'],
    [{ email_asunto: '{{nombre}}, tu código: {{codigo_descuento}}' }, 'pone {{codigo_descuento}}'],
  ] as const)
    await expect(saved(ground, manager, { local_id: restaurant, ...changes })).rejects.toThrow(refusal)
})

// Consent belongs to an address and not to the customer's row, so it has to fall when the address
// changes.
test('nobody gets mails for somebody else who accepted them, nor because the staff says so', async () => {
  const { db } = service.ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  await customer(db, place, 'ana@casa.es')
  // Runs with the boss's own rights, as the staff's edits do. The refusal at the end depends on
  // that.
  const change = (set: string) => db.as(boss, query => query(`update clientes set ${set}`))
  const state = () =>
    sql(db, 'select email, acepta_marketing as reads from clientes where local_id = $1::text::uuid', place)
  // Only the case of the address differs. It is stored in small letters and counts as the same
  // one, so consent survives, also when the telephone changes with it.
  await change(`email = 'ANA@casa.es', telefono = '600 000 000'`)
  expect(await state()).toEqual([{ email: 'ana@casa.es', reads: true }])
  // a booking from the same phone, with the address of whoever books
  await change(`email = 'eva@casa.es'`)
  expect(await state()).toEqual([{ email: 'eva@casa.es', reads: false }])
  // The staff cannot give the consent back by hand: the database refuses the column itself.
  await expect(change('acepta_marketing = true')).rejects.toThrow('permission denied')
})

// An editor holds the whole row as it was when opened. The test saves such a copy before and after
// the launch, and then a fresh one.
test('what a colleague has launched is not launched again by an editor that was open', async () => {
  const { ground } = service
  const place = await aRestaurant(ground.db)
  const boss = await staff(ground.db, place, 'Manager')
  const id = await saved(ground, boss, { local_id: place, estado: 'borrador' })
  // Reads the row as JSON with the boss's rights, in the shape that `saveCampaign` takes back.
  const read = () =>
    ground.db.as(boss, query =>
      query<{ row: object }>('select to_jsonb(c) as row from campanas c where id = $1::text::uuid', [id]),
    )
  await customer(ground.db, place, 'ana@casa.es')
  const [{ row: opened }] = await read()
  const sent = { ...opened, estado: 'enviada' }
  // its first answer is lost on the way
  for (let time = 0; time < 2; time++) await saveCampaign(sent, boss, ground)
  expect(await launch(ground, boss, id)).toMatchObject({ sent: 1 })
  // The very content that was accepted twice before the launch is refused now, because the
  // campaign has moved on since this copy was read.
  await expect(saveCampaign(sent, boss, ground)).rejects.toThrow('ahora está enviada')
  // A copy read after the launch saves without complaint, so it is the stale copy that is refused
  // and not every change to a launched campaign.
  const [{ row: again }] = await read()
  await saveCampaign({ ...again, nombre: 'Otra vez' }, boss, ground)
})

test('an automatic campaign stops with the dish that it gives away', async () => {
  const { ground } = service
  const { db } = ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  const [{ id: dish }] = await sql<{ id: string }>(
    db,
    `insert into productos (local_id, nombre, es_premio) values ($1::text::uuid, 'Flan', true) returning id::text`,
    place,
  )
  const id = await saved(ground, boss, {
    local_id: place,
    tipo: 'automatica',
    estado: 'activa',
    email_html: '{{codigo_regalo}}',
    reward_enabled: true,
    reward_producto_id: dish,
    reward_days: 30,
  })
  // Only a row is deleted here and no function of the service is called, so the pause has to come
  // from the database.
  await sql(db, 'delete from productos where id = $1::text::uuid', dish)
  expect(await sql(db, 'select estado from campanas where id = $1::text::uuid', id)).toEqual([
    { estado: 'pausada' },
  ])
})

test('two people who open the view at once find the same three drafts', async () => {
  const { db } = service.ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  const open = () => callFunction(db, boss, 'primeras_campanas', { p_local_id: place })
  // Three calls at once must leave three drafts in all, not three for each call, which would be
  // nine.
  await Promise.all([open(), open(), open()])
  const found = await sql(db, `select estado from campanas where local_id = $1::text::uuid`, place)
  expect(found).toEqual(Array(3).fill({ estado: 'borrador' }))
})

test('without a mail server each mail is kept to be looked at', async () => {
  // Needs a service of its own, because the shared one has a mail server configured.
  const trial = await testService()
  const { db, settings } = trial.ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  const mail = {
    test_email: 'yo@casa.es',
    local_id: place,
    email_asunto: 'Hola',
    email_html: '<p>{{nombre}}: {{codigo_descuento}}</p>',
  }
  await sendCampaign(mail, boss, trial.ground)
  const folder = join(settings.dataDir, 'mail')
  const files = await readdir(folder)
  // The file is found by the end of its name, which holds the marked subject without its brackets.
  const page = files.find(name => name.endsWith('PRUEBA Hola.html')) ?? ''
  // The placeholders are filled with the sample reader's name and code, not with a customer's.
  expect(await readFile(join(folder, page), 'utf8')).toContain('Cliente de Prueba: DTO-DEMO42')
  await trial.close()
})
