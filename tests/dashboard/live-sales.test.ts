/** The owner is not in the restaurant: the phone shows what is sold there, and takes a sale back. */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { TillSummary } from '../../domain/till.ts'
import { sizes } from '../support/browser.ts'
import { callFunction, staff } from '../support/callers.ts'
import { openDiner, tableOf } from '../support/diner.ts'
import { dish, sendOrder, standingOf } from '../support/kitchen.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo, loseNextAnswer, openRestaurant, openWaiterPage } from '../support/waiter.ts'

// The tests run on one till and in this order: the second expects sales of 0.00€, which holds
// because the first gives back all that it took.
startSite()

let restaurant: string
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${restaurant}'`)
  await sql(`select private.set_pin('${restaurant}', null, '9999')`)
})

/**
 * Each call opens a context of its own and thus signs in anew, with the PIN that `beforeAll` has
 * set. It starts at the dashboard and not at the login, to see that the sign-in leads back there.
 */
async function ownersPhone() {
  const context = await browser.newContext({ viewport: sizes.handset, hasTouch: true, isMobile: true })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  // a bookmark of the page leads there after the sign-in
  await page.goto(`${service.url}/dashboard/`)
  await enterPin(page, `${service.url}/admin-panel/login?local=${restaurant}`, '9999')
  await page.waitForURL('**/dashboard/**')
  return page
}

/**
 * Looks for the value inside the box that bears the title, and waits until it is there, which lets
 * a test follow a figure as it changes. Both texts must match exactly, or `0.00€` would also be
 * found in `20.00€`.
 */
const shows = (page: Page, title: string, value: string) =>
  page
    .locator('dl > div')
    .filter({ has: page.getByText(title, { exact: true }) })
    .getByText(value, { exact: true })
    .waitFor()

test('a waiter’s bill is paid, the owner’s phone shows it, and takes it back once', async () => {
  const [{ id: till }] = await sql<{ id: string }>('select id from apertura_caja')
  // One order at a table and one to take away: both wait to be paid, but only the first makes a
  // table active, and only it is left when the search says `mesa`.
  await sql(`insert into comandas (local_id, mesa_id, items)
    select local_id, id, '[{"nombre": "Solomillo", "precio_unitario": 24, "cantidad": 1}]' from mesas where numero_mesa = '1'`)
  await sql(`insert into comandas (local_id, tipo, items)
    values ('${restaurant}', 'Para Llevar', '[{"nombre": "Flan", "precio_unitario": 5, "cantidad": 1}]')`)
  const phone = await ownersPhone()
  await shows(phone, 'Ventas', '0.00€')
  await shows(phone, 'Mesas activas', '1')
  await phone.getByText('Pendientes de cobro (2)').waitFor()
  await phone.getByLabel('Buscar comandas').fill('mesa')
  await phone.getByText('Pendientes de cobro (1)').waitFor()
  await phone.getByLabel('Buscar comandas').fill('')

  const waiter = await openWaiterPage(browser, service, restaurant)
  await waiter.getByRole('button', { name: /^1 ocupada/ }).tap()
  await waiter.getByRole('button', { name: /Pulsa para revisar pedido/ }).tap()
  await waiter.getByRole('button', { name: 'COBRAR MESA' }).tap()
  await waiter.getByRole('dialog', { name: 'Cobrar Mesa' }).getByText('24.00€').waitFor()
  await agreeTo(waiter, () => waiter.getByRole('button', { name: 'Efectivo' }).tap(), 2)

  // Only the bill that was paid counts, without the 5 € of the flan. The phone has not been
  // touched: the figure comes to it by itself.
  await shows(phone, 'Ventas', '24.00€')
  await shows(phone, 'Mesas activas', '0')
  await phone.getByRole('button', { name: /^Mesa 1 .*pagado/ }).tap()
  await phone.getByText('1× Solomillo').waitFor()
  await phone.getByRole('button', { name: 'Rectificar' }).tap()
  await phone.getByLabel(/^Motivo/).fill('Plato frío')
  await phone.getByText('No, se han ido').tap()
  // The sale is taken back on the server although the phone does not hear of it. What follows has
  // to show that it happened once.
  await loseNextAnswer(phone, '**/rpc_emitir_rectificativa*')
  await phone.getByRole('button', { name: 'Devolver 24.00€' }).tap()
  await phone.getByText('Devuelve al cliente: 24.00€ · Efectivo').waitFor()
  await phone.getByText(/^Rectificativa emitida: 001-\d{4}\/0002$/).waitFor()
  await phone.getByRole('button', { name: 'Hecho' }).tap()

  // 24 less 24. A second refund would push the sales below zero and the cancellations to 2.
  await shows(phone, 'Ventas', '0.00€')
  await shows(phone, 'Cancelaciones', '1')
  await phone.getByRole('button', { name: /^Mesa 1 .*-24.00€/ }).waitFor()
  await phone.getByRole('button', { name: /^Mesa 1 .*devuelto/ }).tap()
  await phone.getByText(/^Se devolvió el .* Ticket rectificativo 001-\d{4}\/0002\.$/).waitFor()
  // A bill that was given back offers no second way to do so. The text awaited before shows that
  // its details are open.
  expect(await phone.getByRole('button', { name: 'Rectificar' }).count()).toBe(0)

  const summary = await callFunction<TillSummary>(
    service.ground.db,
    await staff(service.ground.db, restaurant, 'Cajero'),
    'rpc_resumen_caja',
    { p_apertura_id: till },
  )
  // The till agrees with the phone: 24 came in as cash and 24 went out, so nothing is sold and the
  // cash expected is 100.
  expect(summary).toMatchObject({ total_ventas: 0, efectivo_teorico: 100 })
})

test('without a network the last figures stay, and say of when they are', async () => {
  const phone = await ownersPhone()
  await shows(phone, 'Ventas', '0.00€')
  // Cuts off the data only, not the page, which has to say itself that its figures are old.
  await phone.route('**/rest/**', route => route.abort())
  // The week cannot be loaded, so the figures of today stay, under their own name and time and not
  // under that of the week.
  await phone.getByRole('link', { name: 'Semana' }).tap()
  await phone.getByText(/^Se muestran las de «Hoy», \d\d:\d\d\.$/).waitFor()
  await shows(phone, 'Ventas', '0.00€')
  await phone.unroute('**/rest/**')
  await phone.getByRole('button', { name: 'Reintentar' }).first().tap()
  await phone.getByText('En vivo', { exact: true }).waitFor()
})

/** A bill of 20 €, charged in cash by a cashier who meant another table. */
async function chargeWrongly(table: string) {
  // The dish is already waiting at the pass, so that a refund which sent it back to the stove
  // would be noticed.
  const order = await sendOrder(service, table, [
    dish('Paella', { precio_unitario: 20, estado_item: 'en_pase' }),
  ])
  const { id, seating } = await tableOf(service, table)
  // Each call brings a new key, so a second one is a new payment and not a repetition of the
  // first. Table, seating and order stay those of the first time.
  const charge = async () =>
    callFunction(service.ground.db, await staff(service.ground.db, restaurant, 'Cajero'), 'rpc_cobrar_mesa', {
      p_mesa_id: id,
      p_sesion_id: seating,
      p_comandas: `{${order}}`,
      p_importe: 20,
      p_metodo_pago: 'Efectivo',
      p_idempotency_key: randomUUID(),
    })
  await charge()
  return { order, charge }
}

test('the wrong table was charged: its guests are asked for, owe their bill again, and nothing is cooked twice', async () => {
  // Ana sits down before the charge, for her phone has to follow both the payment and its undoing.
  const ana = await openDiner(browser, service, '2', 'Ana')
  const { order, charge } = await chargeWrongly('2')
  await ana.getByText('Cuenta Pagada').waitFor()

  const phone = await ownersPhone()
  await phone.getByRole('button', { name: /^Mesa 2 .*pagado/ }).tap()
  await phone.getByRole('button', { name: 'Rectificar' }).tap()
  await phone.getByText('¿Siguen los clientes en la mesa 2?').waitFor()
  // Pressed without an answer about the guests, on purpose: no money goes back until one of the
  // two is chosen.
  await phone.getByRole('button', { name: 'Devolver 20.00€' }).tap()
  await phone.getByText('Elige una de las dos').waitFor()
  await phone.getByText('La mesa sigue abierta: vuelve a deber este importe.').tap()
  await phone.getByRole('button', { name: 'Devolver 20.00€' }).tap()
  await phone.getByText('Devuelve al cliente: 20.00€ · Efectivo').waitFor()

  await ana.getByText('La cuenta de tu mesa vuelve a estar abierta').waitFor()
  await ana.getByRole('button', { name: 'La Cuenta' }).click()
  await ana.getByRole('button', { name: /PAGAR TODO.*20.00€/s }).waitFor()
  // The order is where it was before the charge, with its dish still at the pass.
  expect(await standingOf(service, order)).toBe('en_cocina: Paella en_pase')
  // The same seating and the same order can be charged again, which proves that the bill is truly
  // owed.
  await charge()
  await ana.getByText('Cuenta Pagada').waitFor()
})

test('others sit down at the table before the owner has answered: only the money goes back', async () => {
  await chargeWrongly('3')
  const phone = await ownersPhone()
  await phone.getByRole('button', { name: /^Mesa 3 .*pagado/ }).tap()
  await phone.getByRole('button', { name: 'Rectificar' }).tap()
  await phone.getByText('Sí, siguen ahí').tap()
  // Comes after the answer and before the refund, so the answer is out of date when the button is
  // pressed.
  const theirs = await sendOrder(service, '3', [dish('Café', { precio_unitario: 2 })])
  // This first press returns nothing: it only brings the news that others sit there. The owner has
  // to press again, knowing that the bill will not be opened.
  await phone.getByRole('button', { name: 'Devolver 20.00€' }).tap()
  await phone.getByText('En la mesa hay ya otros clientes').waitFor()
  await phone.getByText('La cuenta de la mesa no se abre otra vez.').waitFor()
  await phone.getByRole('button', { name: 'Devolver 20.00€' }).tap()
  await phone.getByText('Devuelve al cliente: 20.00€ · Efectivo').waitFor()
  const { id } = await tableOf(service, '3')
  // Only the coffee is owed at the table. The 20 € of those who left have not been put on the new
  // guests.
  expect(await sql(`select id from private.unpaid_orders where mesa_id = '${id}'`)).toEqual([{ id: theirs }])
})
