/*
 * Creates restaurants through the real function and a real database, then reads them back as the
 * owner would meet them: stored settings, a PIN that opens the door and the one restaurant the
 * account can see. Further tests ask twice at once, after a deletion and without signing in. The
 * last ones swap the mail server for a fake to check what the owner is told about the mail and
 * what the mail says. Each test uses an account of its own, because an account is told its PIN
 * only the first time.
 */
import { expect, test } from 'vitest'
import { account, nobody } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Mail } from '../outside/mail.ts'
import type { Caller } from '../server/database/index.ts'
import create from './create-free-restaurant.ts'

startService()

/**
 * The double cast flattens the possible answers into one record of texts, so a test can read
 * pin_maestro although not each answer has it.
 */
const make = (caller: Caller, given = {}) =>
  create(given, caller, service.ground) as Promise<object> as Promise<Record<string, string>>

test('the first restaurant has its settings, its owner and a master PIN that works', async () => {
  // not confirmed: the restaurant belongs to the account itself
  const owner = await account(db, 'ana@casa.es', { confirmed: false })
  // The email in the body is somebody else's: the stored owner must still be the account's own
  // address.
  const made = await make(owner, {
    nombre: 'Casa Ana',
    localidad: 'Calle Mayor 1',
    pais: 'Colombia',
    geo_city: 'Bogotá',
    moneda_codigo: 'COP',
    moneda_simbolo: '$',
    moneda_decimales: 0,
    impuesto_pct: 0,
    zona_horaria: 'America/Bogota',
    email: 'somebody@else.es',
  })
  // Tax and decimals stay 0 as given instead of falling back to the usual figures of the country.
  // The name of the tax was not given and comes from there, and the country is stored by its code.
  expect(made.config_fiscal).toEqual({
    serie: '001',
    pais: 'CO',
    iva: 0,
    moneda: 'COP',
    moneda_simbolo: '$',
    impuesto_nombre: 'IVA',
    moneda_decimales: 0,
  })
  // The city was sent only as geo_city, yet it has to appear in the fiscal data as well.
  const [stored] = await sql('select * from public.locales where id = $1::text::uuid', made.id)
  expect(stored).toMatchObject({
    owner_email: 'ana@casa.es',
    zona_horaria: 'America/Bogota',
    geo_country: 'Colombia',
    datos_fiscales: { cif: '', direccion: 'Calle Mayor 1', ciudad: 'Bogotá', pais: 'Colombia', telefono: '' },
  })
  const [entered] = await sql(
    'select * from public.rpc_verificar_pin($1::text::uuid, $2)',
    made.id,
    made.pin_maestro,
  )
  expect(entered.es_master).toBe(true)
  // Read with the owner's own rights, so this also proves that an unconfirmed account can see its
  // restaurant, and no other.
  expect(await db.as(owner, query => query('select id from public.locales'))).toEqual([{ id: made.id }])
})

test('an account gets one restaurant, however often it asks; the PIN is told once', async () => {
  const owner = await account(db, 'twice@casa.es')
  // Both requests run at the same time, so neither can count on the other having finished.
  const made = await Promise.all([make(owner), make(owner)])
  expect(new Set(made.map(restaurant => restaurant.id)).size).toBe(1)
  // The request that did not create the restaurant answers without a PIN, since the one it drew
  // was never stored.
  expect(made.filter(restaurant => restaurant.pin_maestro)).toHaveLength(1)
  // A deleted restaurant still counts as the first one: the account is refused and gets no new
  // one.
  await sql('update public.locales set eliminado_el = now() where id = $1::text::uuid', made[0].id)
  await expect(make(owner)).rejects.toThrow('suspendida')
  await expect(make(nobody)).rejects.toThrow('Inicia sesión')
})

// Each row gives the state, the address of the mail server, how sending ends and what pin_enviado
// must say. In the middle row sending succeeds but there is no server, so the answer has to be
// false.
test.each([
  ['down', 'smtp://mail', () => Promise.reject(new Error('down')), false],
  ['missing, so that mails are only kept', null, async () => {}, false],
  ['there', 'smtp://mail', async () => {}, true],
])('the owner is told the PIN, and truly whether it was mailed: the mail server is %s', async (...given) => {
  const [state, mailUrl, send, pin_enviado] = given
  // The first four letters of the state make a different address for each row: down, miss and
  // ther. A shared account would get no PIN from the second row on.
  const owner = await account(db, `${state.slice(0, 4)}@casa.es`)
  const settings = { ...service.ground.settings, mailUrl }
  expect(
    await create({}, owner, { ...service.ground, settings, mail: { isKept: false, send } }),
  ).toMatchObject({
    pin_enviado,
    pin_maestro: expect.stringMatching(/^\d{4}$/),
  })
})

test('the mail has no words that whoever signs up has chosen', async () => {
  const sent: Mail[] = []
  const mail = { isKept: false, send: async (one: Mail) => void sent.push(one) }
  const stranger = await account(db, 'victim@casa.es', { confirmed: false })
  await create({ nombre: 'PREMIO llama al 900' }, stranger, { ...service.ground, mail })
  // The restaurant's name was chosen by someone who may not own the address, so it must not appear
  // in the text.
  expect(sent).toMatchObject([{ to: 'victim@casa.es', text: expect.not.stringContaining('PREMIO') }])
})
