/** The kitchen's board follows what happens in the dining room. */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Service } from '../backend/server/server.ts'
import { openBrowser } from './support/browser.ts'
import { listen, openKitchen, openKitchenPage, sendOrder, stations } from './support/kitchen.ts'
import { testService } from './support/service.ts'

let service: Service
let browser: Browser
let page: Page
// Service and browser do not need each other and start together; the page needs both, so it comes
// after. The tests then share this one page, and each starts from the board the one before has
// left.
beforeAll(async () => {
  ;[service, browser] = await Promise.all([testService({ dev: true }), openBrowser()])
  page = await openKitchenPage(browser, service, await openKitchen(service))
})
// If the start failed, either may be undefined; the question marks let the other one still be
// closed.
afterAll(() => Promise.all([browser?.close(), service?.close()]))

/**
 * Writes straight to the database, past every page, so the board has to learn of it by message or
 * by poll.
 */
const change = (text: string, values: string[] = []) => service.ground.db.own(query => query(text, values))

/**
 * Without `exact`, table 1 would also match the card of table 12.
 */
const card = (table: string) => page.getByRole('article', { name: `Comanda ${table}`, exact: true })
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

const steak = { nombre: 'Solomillo', estacion_id: stations.grill }
const salad = { nombre: 'Ensaladilla', estacion_id: stations.cold }

test('an order stands on the board as soon as it is sent, with its sound and the dishes of the station', async () => {
  const heard = await listen(page)
  await press('Fríos')
  // nothing can be read meanwhile: the order comes with the message that tells of it
  await page.route('**/rest/comandas?*', route => route.abort())
  await sendOrder(service, '1', [steak])
  // Sent after the first order, so once its salad is in sight, the absence of the steak means that
  // the station's filter hid it and not that it is still on its way.
  await sendOrder(service, '2', [steak, salad])
  await card('2').getByText('ENSALADILLA').waitFor()
  expect(await heard()).toBeGreaterThan(0)
  expect(await page.getByText('SOLOMILLO').count()).toBe(0)
  await page.unroute('**/rest/comandas?*')
  await press('TODOS')
  await card('1').getByText('SOLOMILLO').waitFor()
})

test('a cancelled order becomes a red card until the kitchen has taken note', async () => {
  // The dish sits inside a menu, and the red card has to name it, not the menu's heading.
  const order = await sendOrder(service, '3', [{ nombre: 'Menú', isMenuHeader: true, subItems: [salad] }])
  await card('3').waitFor()
  await change(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, [order])
  await page.getByRole('alert').filter({ hasText: 'MESA 3 — ANULADA' }).getByText('1x ENSALADILLA').waitFor()
  expect(await card('3').count()).toBe(0)
  await press('ENTENDIDO')
  await page.getByText('MESA 3 — ANULADA').waitFor({ state: 'detached' })
})

test('what a lost message would have told is found by the poll', async () => {
  const order = await sendOrder(service, '3', [salad])
  await card('3').waitFor()
  // With the trigger off, the work changes the table without telling anybody; it is on again
  // before the test looks at the board.
  const silently = async (work: () => Promise<unknown>) => {
    await change('alter table comandas disable trigger tell_change')
    await work()
    await change('alter table comandas enable trigger tell_change')
  }
  // the read that follows every message is over
  await page.waitForTimeout(500)
  await silently(async () => {
    await sendOrder(service, '4', [steak])
    await change('delete from comandas where id = $1::text::uuid', [order])
  })
  await card('4').waitFor()
  await page.getByText('MESA 3 — ANULADA').waitFor()
  // The page is shared, so a red card left open would stand in the next test's board.
  await press('ENTENDIDO')
})

test('the board keeps its place while orders come and go before what is in sight', async () => {
  for (const table of ['5', '6', '5', '6', '5', '6']) await sendOrder(service, table, [steak, salad])
  const last = card('6').last()
  await last.scrollIntoViewIfNeeded()
  const before = await last.boundingBox()
  // The last argument makes the order urgent, which puts it before the others. It may be scrolled
  // out of view, hence the wait for `attached` instead of visible.
  await sendOrder(service, '4', [salad], true)
  await page.getByText('URGENTE / REPETICIÓN').waitFor({ state: 'attached' })
  // The box is measured from the window's edge, so a card pushed down by the new one would show
  // here even if the board had not scrolled.
  expect(await last.boundingBox()).toEqual(before)
  await change(`update comandas set kds_archivada = true where urgente`)
  await page.getByText('URGENTE / REPETICIÓN').waitFor({ state: 'detached' })
  expect(await last.boundingBox()).toEqual(before)
})

test('a screen whose own clock is days ahead shows the same board', async () => {
  // Three days of 86,400,000 milliseconds each. The reload makes the page start under this clock,
  // and the age of a fresh order must still be counted in minutes.
  await page.clock.setSystemTime(Date.now() + 3 * 86_400_000)
  await page.reload()
  await card('1').getByText('SOLOMILLO').waitFor()
  await card('1').getByText('0m').waitFor()
})
