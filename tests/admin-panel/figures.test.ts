/** What owners see of their sales while the restaurants are open. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { newRestaurant, openOwnOffice } from '../support/office.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

// Sales are written straight into the database as paid tickets, while one owner's page stays open
// and has to follow them without a reload. The amounts add up through the test: first one
// restaurant today, then its week, then both together. Later steps rely on the period and
// restaurant chosen before them.
startSite()

const email = 'ana@casa.es'

/**
 * The address is what ties a restaurant to the owner whose page is opened, so it must be set
 * before that page is.
 */
async function ownRestaurant(name: string) {
  const id = await newRestaurant(service, name)
  await sql('update locales set owner_email = $2 where id = $1::text::uuid', id, email)
  return id
}

/**
 * The ticket gets no total of its own: the figures have to come from the price in its items. The
 * last argument moves the payment into the past, as '3 days' does.
 */
const sell = (restaurant: string, price: number, ago = '0 days') =>
  sql(
    `insert into comandas (local_id, tipo, estado, pagado, items, pagado_el, metodo_pago)
     select $1::text::uuid, 'Para Llevar', 'pagada', true, $2::text::jsonb, now() - $3::text::interval, 'Bizum'`,
    restaurant,
    JSON.stringify([{ nombre: '<b>Caldo</b>', precio_unitario: price }]),
    ago,
  )

const figure = (page: Page, title: string) =>
  page.locator('dl > div').filter({ has: page.getByText(title, { exact: true }) })
/**
 * Exact text matters here, since 35.00€ is also the end of 135.00€.
 */
const shows = (page: Page, title: string, text: string) =>
  figure(page, title).getByText(text, { exact: true }).waitFor()

test('sales show by themselves, of one restaurant and of all, and what was read stays when the line breaks', async () => {
  const [first, second] = [await ownRestaurant('Casa Ana'), await ownRestaurant(`L'Ana <b>`)]
  await sell(first, 20)
  // Outside today, so it must not show until the week is chosen.
  await sell(first, 100, '3 days')
  await sell(second, 7)
  const page = await openOwnOffice({ service, browser }, '#dashboard', { email })
  await shows(page, 'Ventas', '20.00€')
  await page.getByText('<b>Caldo</b>').waitFor()
  await page.getByRole('img', { name: /^Métodos de pago: .*Bizum 20.00€/ }).waitFor()
  await sell(first, 15)
  // 20 + 15 = 35 without a reload, and over two tickets that is 17.50 each.
  await shows(page, 'Ventas', '35.00€')
  await shows(page, 'Ventas', 'Ticket medio: 17.50€')

  // Just the figures fail. The period changes to the week, yet the numbers of today must stay and
  // be named as such.
  await page.route('**/rpc/cifras_ventas', route => route.abort())
  await page.getByRole('link', { name: 'Semana' }).click()
  await page.getByText('No se han podido leer las cifras').waitFor()
  await page.getByText('Se muestran las de «Hoy».').waitFor()
  await shows(page, 'Ventas', '35.00€')
  await page.unroute('**/rpc/cifras_ventas')
  await page.getByRole('button', { name: 'Reintentar' }).click()
  // The ticket of three days ago joins in: 35 + 100 = 135.
  await shows(page, 'Ventas', '135.00€')

  await page.getByRole('button', { name: /^Gestionando/ }).click()
  await page.getByRole('button', { name: 'Vista Global' }).click()
  // The week stays chosen when the view widens: 135 + 7 = 142, and the next sale of 8 makes 150.
  await shows(page, 'Ventas', '142.00€')
  await sell(second, 8)
  await shows(page, 'Ventas', '150.00€')

  // closings and tickets stand in the currency of their restaurant
  await sql(
    `update locales set config_fiscal = '{"moneda_simbolo": "$"}',
       config_impresoras = '{"bar": "/impresora/barra", "bar_epos": true}' where id = $1::text::uuid`,
    second,
  )
  // 15 is what the second restaurant has sold, 7 + 8. The row names no currency, so the sign in
  // the report has to come from the settings written just before.
  await sql(
    `insert into cierre_caja (local_id, cajero_nombre, fecha, cerrado_el, total_ventas)
     select $1::text::uuid, 'Carla', now(), now(), 15`,
    second,
  )
  await page.getByRole('button', { name: 'Filtrar' }).click()
  await page.locator('#dash-closings').getByText(`L'Ana <b>`, { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Carla' }).click()
  await page.getByRole('button', { name: 'Informe Z' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('15.00$').first().waitFor()
  await dialog.getByRole('button', { name: 'Cerrar' }).click()
  const history = page.locator('#dash-history')
  await history.scrollIntoViewIfNeeded()
  await history.getByRole('button', { name: '8.00$' }).click()
  await dialog.getByRole('button', { name: 'Reimprimir' }).click()
  // Polled because the ticket reaches the printer some time after the click, and until then the
  // list may be empty.
  await expect.poll(async () => (await ticketsOf(service))[0]?.text).toMatch(/TOTAL +8\.00 \$/)
  await dialog.getByRole('button', { name: 'Cerrar' }).click()

  await page.getByRole('link', { name: 'Panel Multi-Sede' }).click()
  const row = page.getByRole('row', { name: `L'Ana <b>` })
  await row.getByText('15.00$').waitFor()
  // Reads the rows anew at each call, so that a poll sees the order after sorting.
  const places = () => page.getByRole('rowheader').allInnerTexts()
  await page.getByRole('columnheader', { name: 'Ventas' }).getByRole('button').click()
  // The first click puts the highest sales on top, and the second turns the order round. Casa Ana
  // has sold more than the 15 of the other, be it today or in the week.
  await expect.poll(places).toEqual(['Casa Ana', `L'Ana <b>`])
  await page.getByRole('columnheader', { name: 'Ventas' }).getByRole('button').click()
  await expect.poll(places).toEqual([`L'Ana <b>`, 'Casa Ana'])
  await row.getByRole('button', { name: 'Gestionar' }).click()
  await expect.poll(() => page.locator('#current-local-name').innerText()).toBe(`L'Ana <b>`)
})
