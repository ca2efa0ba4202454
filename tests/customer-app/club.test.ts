/** The club on guests' phones: joining with a mailed code, and spending what a member has from two phones at once. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openDiner } from '../support/diner.ts'
import { mailedCodes } from '../support/mail.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer, openRestaurant } from '../support/waiter.ts'

startSite({ settings: { GOOGLE_STAND_IN: '1' } })

beforeAll(async () => {
  await openRestaurant(service)
  // Arroz is an ordinary dish for 20. Flan is a prize as well and costs 100 points.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) select id, 'Platos' from locales returning id, local_id)
     insert into productos (local_id, categoria_id, nombre, precio_base, es_premio, puntos_coste)
     select local_id, id, dish.* from menu, (values ('Arroz', 20, false, null), ('Flan', 4, true, 100)) dish`,
  )
})

const press = (phone: Page, name: string | RegExp) =>
  phone.getByRole('button', { name, exact: true }).last().click()

async function joinClub(phone: Page) {
  await press(phone, 'Club')
  // The capital letter is on purpose. The member is stored in small letters, so both phones must
  // end up with one account.
  await phone.getByLabel('Tu email').fill('Eva@casa.es')
  // The number of mails before the request is the place of the next one in the list. So the second
  // phone, with the same address, gets its own code and not that of the first.
  const before = (await mailedCodes(service)).length
  await phone.getByRole('checkbox').check()
  await press(phone, 'Unirme al Club')
  // This describes the field and is looked up at each use, so it still fits after the sheet was
  // closed and opened again.
  const field = phone.getByLabel('Código')
  // the cursor is in it already
  await field.and(phone.locator(':focus')).fill('x000000')
  await press(phone, 'Verificar')
  await phone.getByText('Código incorrecto o expirado').waitFor()
  // closed by mistake, and the table does not answer at first: the code is still good
  await press(phone, 'Cerrar')
  await press(phone, 'Club')
  await field.fill((await mailedCodes(service))[before])
  // Only the first call fails. The second press must succeed with the code already typed in,
  // without another mail.
  await phone.route('**/rpc_entrar_club', route => route.abort(), { times: 1 })
  await press(phone, 'Verificar')
  await phone.getByText('Error al acceder al club').waitFor()
  await press(phone, 'Verificar')
  await phone.getByText('Saldo disponible').waitFor()
}

const member = async () =>
  (
    await sql(`select email, puntos, saldo_cashback::float as cashback, acepta_marketing from clientes
      where email = 'eva@casa.es'`)
  )[0]

test('a guest joins with a code, and two phones spend one balance once', async () => {
  // This phone gives no name, so that the test can see joining the club supply one.
  const one = await openDiner(browser, service, '1')
  const two = await openDiner(browser, service, '1', 'Eva')
  await joinClub(one)
  await joinClub(two)
  expect(await member()).toEqual({ email: 'eva@casa.es', puntos: 0, cashback: 0, acepta_marketing: true })
  // who had given no name yet has one now
  expect(
    await sql(`select nombre from comensales join mesas m on sesion_actual_id = sesion_id
      where numero_mesa = '1' order by nombre`),
  ).toEqual([{ nombre: 'Eva' }, { nombre: 'eva' }])

  // Enough for one of each but not for two: 12 covers 10 of cashback once, and 150 covers the
  // prize of 100 points once.
  await sql(`update clientes set saldo_cashback = 12, puntos = 150 where email = 'eva@casa.es'`)
  await press(one, 'Cerrar')
  // The cashback needs something to be taken from, and Arroz at 20 is more than the 10.
  await press(one, 'Añadir Arroz')
  await one.getByRole('button', { name: 'Mi Pedido' }).waitFor()
  await press(one, 'Club')
  for (const phone of [one, two]) {
    await phone.getByText('12.00€', { exact: true }).waitFor()
    await press(phone, '10€')
  }
  // Each of the two ways of spending loses an answer on a different phone, so that a repeated
  // request could spend twice.
  await loseNextAnswer(one, '**/rpc_cashback_en_carrito')
  await loseNextAnswer(two, '**/take-club-prize')
  await Promise.all([one, two].map(phone => press(phone, /^✦ Aplicar/)))
  // Which phone comes first is open, so each may report success or refusal. What counts is the
  // balance afterwards.
  await Promise.all([one, two].map(phone => phone.getByText(/añadido a tu carrito|Importe mayor/).waitFor()))
  // 12 - 10 = 2. Spent twice it would be below zero.
  expect(await member()).toMatchObject({ cashback: 2 })

  // the sheet of whoever was first closes by itself
  const open = async (phone: Page) => (await phone.getByRole('dialog').count()) > 0
  await expect.poll(async () => (await open(one)) && (await open(two))).toBe(false)
  // The prize needs the sheet on both phones, so whichever phone has lost it opens it again.
  for (const phone of [one, two]) if (!(await open(phone))) await press(phone, 'Club')
  await Promise.all([one, two].map(phone => press(phone, 'Canjear')))
  await Promise.all([one, two].map(phone => phone.getByText(/añadido gratis|Puntos insuficientes/).waitFor()))
  expect(await member()).toMatchObject({ puntos: 50 })
  // Three lines: the Arroz, one discount and one prize.
  expect(await sql(`select cantidad from carrito_compartido`)).toHaveLength(3)

  // whoever has them in the cart gives both back; the prize waits for another day
  for (const phone of [one, two]) {
    await press(phone, 'Cerrar')
    await press(phone, /Pedido/)
    await phone.getByRole('dialog', { name: 'Tu Pedido' }).getByText('Subtotal').waitFor()
    for (const line of [/^Quitar Descuento Saldo/, /^Quitar Flan/]) {
      const button = phone.getByRole('button', { name: line })
      // Either phone may have won the discount, the prize, both or neither, so each removes only
      // what it finds among its own lines.
      if (!(await button.count())) continue
      await button.click()
      await press(phone, 'Continuar')
      await button.waitFor({ state: 'detached' })
    }
  }
  // the phone shows it before the table has it
  await expect.poll(member).toMatchObject({ puntos: 50, cashback: 12 })
  // One open prize and no second one, whichever phone had taken it.
  await expect.poll(() => sql(`select estado from recompensas_clientes`)).toEqual([{ estado: 'Pendiente' }])

  // at the next visit the phone knows its member, who sits down with it and wants no more mails
  await sql(`update mesas set estado = 'libre' where numero_mesa = '1'`)
  await sql(`update clientes set acepta_marketing = false where email = 'eva@casa.es'`)
  // A new page in the same context shares the storage of the first phone, as a later visit with
  // the same browser would.
  const later = await one.context().newPage()
  const [{ token }] = await sql<{ token: string }>(
    `select qr_code_data as token from mesas where numero_mesa = '2'`,
  )
  await later.goto(`${service.url}/customer-app/?token=${token}`)
  await press(later, 'VER LA CARTA')
  await press(later, 'Ahora no')
  await press(later, 'Club')
  await later.getByText('12.00€', { exact: true }).waitFor()
  // Nobody has joined anew. The phone alone has tied its member to the second table.
  expect(
    await sql(`select estado, cliente_id is not null as has_member from mesas where numero_mesa = '2'`),
  ).toEqual([{ estado: 'ocupada', has_member: true }])
  // Being recognised must not switch the mails on again, although the member had agreed to them
  // when joining.
  expect(await member()).toMatchObject({ acepta_marketing: false })
})

test('who joins with a Google account comes back to the own table', async () => {
  const phone = await openDiner(browser, service, '3')
  // Kept for the comparison after the way through the account page, which leaves the table's page
  // altogether.
  const address = phone.url()
  await press(phone, 'Club')
  await phone.getByRole('checkbox').check()
  await press(phone, 'Continuar con Google')
  await phone.getByLabel('Correo').fill('bea@gmail.test')
  await phone.getByLabel('Nombre').fill('Bea Paz')
  await press(phone, 'Continuar')
  // Coming back loads the page anew, so the welcome has to be passed once more.
  await press(phone, 'VER LA CARTA')
  expect(phone.url()).toBe(address)
  await press(phone, 'Ahora no')
  await press(phone, 'Club')
  await phone.getByText('Saldo disponible').waitFor()
  // The diner had no name at the table and takes the one from the account.
  expect(
    await sql(
      `select nombre from comensales where cliente_id = (select id from clientes where email = 'bea@gmail.test')`,
    ),
  ).toEqual([{ nombre: 'Bea Paz' }])
})

test('inside the app the page stays under the one of Google, and a link signs the member in', async () => {
  const phone = await openDiner(browser, service, '4', 'Ana')
  // The script runs only when a page is loaded, hence the reload below. It puts in place what the
  // app would offer the page.
  await phone.context().addInitScript(() => {
    // Whatever event the page asks for, its listener is kept as a global, so that the test can
    // call it with a link later.
    const app = {
      addListener: (_: string, hear: (opened: { url: string }) => void) =>
        Object.assign(globalThis, { hear }),
    }
    // Opening an address only writes it down. The page underneath stays where it is, and the test
    // follows the address itself.
    const browser = {
      open: async ({ url }: { url: string }) => void Object.assign(globalThis, { shown: url }),
    }
    Object.assign(globalThis, { zvShell: { app, browser } })
  })
  await phone.reload()
  await press(phone, 'VER LA CARTA')
  await press(phone, 'Club')
  await phone.getByRole('checkbox').check()
  await press(phone, 'Continuar con Google')
  // The address appears only once the page has asked for it to be opened, so this waits until
  // there is one.
  const shown = await phone.waitForFunction(() => (globalThis as unknown as { shown?: string }).shown)
  // Redirects are not followed but read, one step for each call, as the last one is a link meant
  // for the app and not for fetch.
  const follow = async (address: string) =>
    (await fetch(new URL(address, service.url), { redirect: 'manual' })).headers.get('location') ?? ''
  // The inner call signs in with the account and yields the next address. The outer one asks there
  // and yields the link that the page has to hear.
  const link = await follow(await follow(`${await shown.jsonValue()}&email=ana@casa.es&name=Ana`))
  // without its answer, for which the page does not stay
  await phone.evaluate(
    url => void (globalThis as unknown as { hear: (opened: { url: string }) => void }).hear({ url }),
    link,
  )
  // The link has loaded the page again, so the welcome is back, and the balance can only come from
  // the member signed in by it.
  await press(phone, 'VER LA CARTA')
  await press(phone, 'Club')
  await phone.getByText('Saldo disponible').waitFor()
}, 120_000)
