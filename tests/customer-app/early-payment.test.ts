/** A guest pays by phone between two courses: the next one is released, cooked and carried to the same table. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { callFunction, staff } from '../support/callers.ts'
import { openDiner } from '../support/diner.ts'
import { dish, openKitchen, openKitchenPage, sendOrder, standingOf } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { agreeTo, openWaiterPage } from '../support/waiter.ts'

// The tests below share one restaurant and its database, and nothing is wiped between them. That
// is why they use tables 2, 3 and 4: a table used twice would bring along the orders and payments
// of the test before.
startSite()

let restaurant: string
beforeAll(async () => {
  restaurant = await openKitchen(service)
})

/**
 * A string matches every button whose name contains it, in any case. Playwright refuses to click
 * when several match, hence the anchored patterns such as /^Cancelar$/ further down.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()

const atPass = (till: Page) => till.getByLabel('Platos en el Pase')

/**
 * Needs a phone that is past the welcome and a table with something to pay. It returns when the
 * receipt shows, so the steps after it can count on the payment.
 */
async function payByPhone(phone: Page) {
  await press(phone, 'La Cuenta')
  await press(phone, /PAGAR TODO/)
  await phone.getByText('Pago de prueba').waitFor()
  await press(phone, 'Pagar')
  await phone.getByText('Pago recibido').waitFor()
}

test('a course that was paid before it was released is cooked and served, and then the table is free', async () => {
  const ana = await openDiner(browser, service, '2', 'Ana')
  // The soup is already served and the second course is still held, so after the payment the
  // Lubina alone keeps the table from being finished.
  const order = await sendOrder(service, '2', [
    dish('Sopa', { pase: 1, precio_unitario: 6, estado_item: 'servido' }),
    dish('Lubina', { pase: 2, precio_unitario: 18, estado_item: 'en_espera' }),
  ])
  await payByPhone(ana)
  await ana.getByText('1x Lubina (saldrá después)').waitFor()

  const till = await openTill(browser, service, restaurant)
  await press(till, /^Mesa 2, ocupada/)
  await till.getByText('Todo pagado. Falta por servir: 1x Lubina (en espera)').waitFor()
  // a gift lets nobody go
  await press(till, 'TARJETA REGALO')
  await till.getByRole('dialog').getByRole('textbox').waitFor()
  await press(till, /^Cancelar$/)
  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, /^2 /)
  await press(waiter, /Pulsa para revisar pedido/)
  // The list holds this one message: there is nothing left to charge, although the table still
  // counts as occupied.
  expect(await agreeTo(waiter, () => press(waiter, 'COBRAR MESA'))).toEqual([
    'No hay comandas activas en esta mesa.',
  ])
  await press(waiter, 'Marchar Pase 2º')
  const kitchen = await openKitchenPage(browser, service, restaurant)
  await kitchen.locator('[id^=item-]', { hasText: 'LUBINA' }).click()
  // Cooking does not reopen the bill: the order stays paid while its dish moves on to the pass.
  await expect.poll(() => standingOf(service, order)).toBe('pagada: Sopa servido, Lubina en_pase')

  await press(till, /Pase$/)
  await atPass(till).getByText('MESA 2').waitFor()
  await waiter.getByTitle('Marcar como servido').click()
  // Serving the last dish ends the visit without anybody closing the table. The phone gets up to
  // 30 seconds to learn of it.
  await ana.getByText('¡Gracias por visitarnos!').waitFor({ timeout: 30_000 })
  await till.getByRole('button', { name: /^Mesa 2, libre/ }).waitFor()
}, 120_000)

test('guests who leave before the dessert give their table back with one tap; the last closing clears the pass', async () => {
  const luis = await openDiner(browser, service, '3', 'Luis')
  await sendOrder(service, '3', [
    dish('Flan', { precio_unitario: 4, estado_item: 'en_espera' }),
    dish('Sopa', { precio_unitario: 6, estado_item: 'en_pase' }),
  ])
  const till = await openTill(browser, service, restaurant)
  await press(till, /^Mesa 3, ocupada/)
  // The till is watched from before the payment starts, so its message counts even if it has gone
  // again by the time the phone is done.
  await Promise.all([till.getByText('Cuenta saldada por completo').waitFor(), payByPhone(luis)])
  await press(till, 'Liberar')
  await till.getByRole('button', { name: /^Mesa 3, libre/ }).waitFor()

  await press(till, /Pase$/)
  // Giving the table back does not take the soup off the pass; that happens when the order is
  // archived. The update has no condition and archives the orders of all tables, so the next test
  // has to create its own afterwards.
  await atPass(till).getByText('MESA 3').waitFor()
  await sql('update comandas set kds_archivada = true')
  await atPass(till).getByText('MESA 3').waitFor({ state: 'detached' })
})

test('a held course goes out an hour after it was paid, and although its money was given back', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678'`)
  const eva = await openDiner(browser, service, '4', 'Eva')
  const order = await sendOrder(service, '4', [
    dish('Sopa', { pase: 1, precio_unitario: 6 }),
    dish('Lubina', { pase: 2, precio_unitario: 18, estado_item: 'en_espera' }),
  ])
  await payByPhone(eva)
  const till = await openTill(browser, service, restaurant)
  const { db } = service.ground
  // If the payment had left no row, taking the ticket out of the empty result would throw here,
  // before anything is corrected.
  const [{ ticket }] = await sql<{ ticket: string }>(
    `select ticket_fiscal_id as ticket from pagos where comanda_id = $1::text::uuid`,
    order,
  )
  const given = { p_ticket_original_id: ticket, p_motivo: 'Fría' }
  await callFunction(db, await staff(db, restaurant, 'Cajero'), 'rpc_emitir_rectificativa', given)
  // Instead of waiting an hour, the times are moved back, creation and payment by the same amount
  // so that their order stays true. The session of the table has its own time of payment and is
  // moved next.
  await sql(
    `update comandas set creado_el = creado_el - interval '1 hour', pagado_el = pagado_el - interval '1 hour'
     where id = $1::text::uuid`,
    order,
  )
  await sql(`update mesa_sesiones set pagada_el = pagada_el - interval '1 hour' where pagada_el is not null`)
  await eva.getByText('1x Lubina (saldrá después)').waitFor()

  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, /^4 libre/)
  const before = waiter.getByRole('region', { name: 'Cuenta anterior' })
  await before.getByText('Lubina').waitFor()
  // Counting does not wait, so it comes after the Lubina has appeared; on a region still empty,
  // zero would prove nothing.
  expect(await before.getByText('Sopa').count()).toBe(0)
  await press(waiter, 'Marchar Pase 2º')
  // The refund has turned the order into a cancelled one, and still the held course can be
  // released and reaches the kitchen.
  await expect.poll(() => standingOf(service, order)).toBe('cancelada: Sopa en_cocina, Lubina en_cocina')
  await before.getByText('COCINA').first().waitFor()
  await press(till, /^Mesa 4, libre/)
  await till.getByText('1x Lubina (en cocina)').waitFor()
}, 120_000)
