/** The owner looks for what was sold: last week's ticket, the month for the accountant, a till's closing. */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Rows } from '../../domain/rows.ts'
import { callFunction, staff } from '../support/callers.ts'
import { newRestaurant, openOffice } from '../support/office.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// The site is shared, but each test gets a new restaurant and a new office page. Counts such as 22
// sales therefore hold in every test, in whatever order they run.
startSite()

let id: string
let office: Page
// Leaves 22 sales: a paella for 22 paid a week ago, and 21 small ones for 2 paid now, one more
// than a page of the list holds. A till was open from eight to six days ago, so its closing covers
// the paella alone. The office opens last and finds all of it.
beforeEach(async () => {
  id = await newRestaurant(service)
  await sql(`update locales set nif_fiscal = 'B12345678', zona_horaria = 'Europe/Madrid',
    config_impresoras = '{"bar": "/impresora/barra", "bar_epos": true}' where id = '${id}'`)
  const sold = await sell('Marta Ruiz', 'Paella', 22)
  // Moves the payment back and leaves the order's own time alone.
  await sql(`update pagos set creado_el = now() - interval '7 days' where comanda_id = '${sold}'`)
  // One after the other, so the tickets are numbered in the order of the sales: the paella is 0001
  // and these follow.
  for (let more = 0; more < 21; more++) await sell('Otro', 'Caña', 2)
  await sql(`with till as (
      insert into apertura_caja (local_id, activa, fondo_caja, abierto_el, cerrado_el)
      values ('${id}', false, 100, now() - interval '8 days', now() - interval '6 days') returning *)
    insert into cierre_caja (local_id, apertura_id, terminal_id, cajero_nombre, fecha, cerrado_el, total_ventas, diferencia)
    select local_id, id, 'Barra', 'Carla', cerrado_el, cerrado_el, 22, -3.5 from till`)
  office = await openOffice({ service, browser }, '#dashboard', { id })
})
// The office may be missing if the preparation failed before it was opened.
afterEach(() => office?.context().close())

/**
 * Sells through the same database functions that a cashier calls: store the order, then take the
 * full price in cash. Each call gets a new key, so none counts as a repetition of another. The id
 * returned lets a test move the payment into the past.
 */
async function sell(nombre: string, dish: string, price: number) {
  const { db } = service.ground
  const cashier = await staff(db, id, 'Cajero')
  const { comanda } = await callFunction<{ comanda: Rows['comandas'] }>(db, cashier, 'rpc_guardar_pedido', {
    p_pedido: {
      local_id: id,
      tipo: 'Para Llevar',
      datos_cliente: { nombre, telefono: '+34 600 111 222' },
      items: [{ nombre: dish, precio_unitario: price, cantidad: 1 }],
    },
    p_clave: randomUUID(),
  })
  await callFunction(db, cashier, 'rpc_cobrar_pedido', {
    p_comanda_id: comanda.id,
    p_importe: price,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })
  return comanda.id
}

/**
 * The till of the preparation is closed, so tests that go on selling open another one first.
 */
const openDrawer = () => sql(`insert into apertura_caja (local_id, fondo_caja) values ('${id}', 100)`)

test('a sale of last week is found by its dish, and its ticket comes out once more', async () => {
  const history = office.locator('#dash-history')
  await history.scrollIntoViewIfNeeded()
  await history.getByText('Mostrando 1-20 de 22').waitFor()
  await history.getByRole('button', { name: 'Sig. →' }).click()
  await history.getByText('Mostrando 21-22 de 22').waitFor()
  // The accent is wrong on purpose; the search must find "Paella" without regard to accents and
  // capitals.
  await history.getByLabel('Buscar ventas').fill('paélla')
  await history.getByText('Mostrando 1-1 de 1').waitFor()
  await history.getByRole('button', { name: 'Marta Ruiz' }).click()

  const ticket = office.getByRole('dialog')
  await ticket.getByText('1× Paella').waitFor()
  // The amount without tax: 22.00 includes 10%, and 22 / 1.10 = 20.
  await ticket.getByText('20.00€').waitFor()
  const chat = await ticket.getByRole('link', { name: 'WhatsApp' }).getAttribute('href')
  // The number was stored as "+34 600 111 222" and must appear as digits alone. The s flag lets
  // the pattern run over the line breaks of the message.
  expect(decodeURIComponent(chat ?? '')).toMatch(/34600111222\?text=.*Total: 22\.00€/s)
  await ticket.getByRole('button', { name: 'Reimprimir' }).click()
  // The print arrives some time after the click, so the first ticket may not exist yet.
  await expect
    .poll(async () => (await ticketsOf(service))[0]?.text)
    .toMatch(/REIMPRESION.*\/0001.*1 Paella.*22\.00/s)
  await ticket.getByRole('button', { name: 'Cerrar' }).click()
  await ticket.waitFor({ state: 'detached' })
})

test('the sales of the month go into a spreadsheet, all its pages', async () => {
  const history = office.locator('#dash-history')
  // The search keeps the paella out, whether or not a week ago still falls in this month. That
  // leaves 21 sales, which need a second page.
  await history.getByLabel('Buscar ventas').fill('caña')
  await history.getByRole('button', { name: 'Mes', exact: true }).click()
  const saved = office.waitForEvent('download')
  await history.getByRole('button', { name: 'Exportar Excel' }).click()
  const file = await saved
  expect(file.suggestedFilename()).toMatch(/^tickets-mes-\d{4}\.csv$/)
  const csv = readFileSync(await file.path(), 'utf8')
  // The file begins with a byte order mark, by which spreadsheet programs recognise UTF-8.
  expect(csv).toMatch(/^\ufeff"Empresa";"Casa Paca"/)
  expect(csv.match(/"Para Llevar";"Otro"/g)).toHaveLength(21)
  // Tax is rounded for each ticket and then added up: 2.00 is 1.82 + 0.18, and 21 times that gives
  // 38.22 and 3.78. Taken from the whole 42.00 at once, the net sum would be 38.18.
  expect(csv).toMatch(/"42,00";"38,22";"3,78"$/)
})

test('a closing shows the tickets behind it; a number finds its ticket', async () => {
  const closings = office.locator('#dash-closings')
  await closings.getByText('1 cierre', { exact: true }).waitFor()
  await closings.getByRole('button', { name: /22\.00€\s*todo el restaurante.*Barra\s*Carla/s }).click()
  await closings.getByRole('button', { name: 'Marta Ruiz' }).waitFor()
  // The small sales were made after this till closed, so none of them may stand among its tickets.
  await expect.poll(() => closings.getByRole('button', { name: 'Otro' }).count()).toBe(0)
  const saved = office.waitForEvent('download')
  await closings.getByRole('button', { name: 'Excel' }).click()
  // The spreadsheet also holds sales from outside the opened closing.
  expect(readFileSync(await (await saved).path(), 'utf8')).toMatch(/"Marta Ruiz".*"Otro"/s)
  // The ninth sale is one of the small ones, and the number alone must lead to exactly one ticket.
  await closings.getByLabel('Buscar ticket por su número').fill('0009')
  await closings.getByText('Resultados (1)').waitFor()
  // the restaurant sells on, and what somebody reads stays open
  await openDrawer()
  await sell('Otro', 'Caña', 2)
  // 22 sales of 2 make 44.00, which shows that the page has heard of the new one. Only then does
  // it mean something that the closing is still open with its ticket.
  await office.getByText('44.00€').first().waitFor()
  await closings.getByRole('button', { name: 'Marta Ruiz' }).click()
  await office.getByRole('dialog').getByText('1× Paella').waitFor()
})

test('a customer of two years ago is found at once, and lists are up to date when one comes back to them', async () => {
  const history = office.locator('#dash-history')
  await openDrawer()
  const old = await sell('Rosa Lejana', 'Flan', 6)
  await sql(`update pagos set creado_el = now() - interval '700 days' where comanda_id = '${old}'`)
  await history.getByRole('button', { name: 'Todo', exact: true }).click()
  await history.getByLabel('Buscar ventas').fill('lejana')
  await history.getByRole('button', { name: 'Rosa Lejana' }).waitFor()

  await history.getByLabel('Buscar ventas').fill('')
  await history.getByText('Mostrando 1-20').waitFor()
  // The list is scrolled out of view while the next sale comes in. Coming back to it must show
  // that sale without a reload.
  await office.getByText('Dashboard General').scrollIntoViewIfNeeded()
  await sell('Recién Llegado', 'Caña', 1000)
  // Today's sum is 21 × 2 + 1000 = 1042.00, as the old sale no longer counts for today. Waiting
  // for it makes sure that the page knows of the sale before the list is looked at.
  await office
    .getByText(/^1\d{3}\.00€$/)
    .first()
    .waitFor()
  await history.scrollIntoViewIfNeeded()
  const row = history.getByRole('button', { name: 'Recién Llegado' })
  await row.click()

  // a corrected ticket says so wherever it stands
  const ticket = office.getByRole('dialog').filter({ hasText: 'Recién Llegado' })
  await ticket.getByRole('button', { name: 'Rectificar' }).click()
  await office.getByRole('button', { name: 'Devolver 1000.00€' }).click()
  await office.getByRole('button', { name: 'Hecho' }).click()
  // Looks in the row of the list, not in the dialog, so the mark must have reached the list as
  // well.
  await row.getByText('devuelto').waitFor()
})
