/** Phones that lose the network as soon as their first screen stands: what lies behind it has come already. */
import type { Page } from 'playwright-core'
import { beforeAll, test } from 'vitest'
import { pins, restaurantId } from '../backend/demo/restaurant.ts'
import { sizes } from './support/browser.ts'
import { openDiner } from './support/diner.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openWaiterPage } from './support/waiter.ts'

// These tests run on the demo restaurant, whose id and PINs come from its own module. Each closes
// its context at the end, and the network cut goes with it.
startSite({ demo: true })

beforeAll(async () => {
  // open at any hour at which the tests run
  await sql(`update locales set horarios_servicios = '{}', horarios = (
    select jsonb_object_agg(day, '{"inicio": "00:00", "fin": "23:59"}'::jsonb)
    from unnest('{lunes,martes,miercoles,jueves,viernes,sabado,domingo}'::text[]) day)`)
})

/**
 * The demo menu has many buttons that match, such as those to add a dish, so the first is taken.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/**
 * Waits until no request is under way, so that whatever the page fetches ahead has arrived, and
 * only then cuts the network. From there on, a screen whose code or data was not loaded yet cannot
 * open, and the test fails while waiting for it.
 */
async function loseNetwork(page: Page) {
  await page.waitForLoadState('networkidle')
  await page.context().setOffline(true)
}

test('a waiter opens a table and picks for its guests', async () => {
  const page = await openWaiterPage(browser, service, restaurantId, pins.waiter)
  await loseNetwork(page)
  // Four screens deep without the network: an occupied table, a dish for it, the cart, and the
  // button to charge.
  await press(page, / ocupada/)
  await press(page, /^Añadir /)
  await press(page, /en carrito/)
  await see(page, 'COBRAR MESA')
  await page.context().close()
})

test('a guest at the table reads what a dish is, and looks into the cart', async () => {
  const page = await openDiner(browser, service, '5')
  await loseNetwork(page)
  await press(page, 'Croquetas de jamón')
  // The button is sought inside the dialog, so that no other with the same name is pressed.
  await page
    .getByRole('dialog', { name: 'Croquetas de jamón' })
    .getByRole('button', { name: 'Cerrar' })
    .click()
  await press(page, /Pedido$/)
  await page.getByRole('dialog', { name: 'Tu Pedido' }).waitFor()
  await page.context().close()
})

test('a guest at home goes on to the checkout', async () => {
  // `newPage` makes a context for this page alone, so going offline does not touch the other
  // guests.
  const page = await browser.newPage({ viewport: sizes.handset })
  await page.goto(`${service.url}/llevar/?local=${restaurantId}`)
  // Text on the first screen, awaited so that the network is not cut before the page has been
  // drawn.
  await see(page, 'Powered by Zantivo')
  await loseNetwork(page)
  await press(page, /^Añadir /)
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  await see(page, 'Tus datos')
  await page.context().close()
})
