/** Wet hands on the kitchen's board, while others change the same orders: no press counts for what was not meant. */
import type { Locator, Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { LineState } from '../../domain/orders/order-line.ts'
import { dish, emptyBoards, openKitchen, openKitchenPage, sendOrder, standingOf } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

let page: Page
beforeAll(async () => {
  page = await openKitchenPage(browser, service, await openKitchen(service))
})
beforeEach(async () => {
  // Undoes the clock that the test before may have stopped, before the board is emptied.
  await page.clock.setSystemTime(Date.now())
  await emptyBoards(service, page)
})

const row = (name: string) => page.locator('[id^=item-]', { hasText: name.toUpperCase() })
const button = (name: string) => page.getByRole('button', { name, exact: true })

/** Where one puts the finger now; it comes down there whatever has come to that place. */
async function fingerOn(aim: Locator) {
  const box = await aim.boundingBox()
  if (!box) throw new Error('This is not in sight')
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  return () => page.touchscreen.tap(x, y)
}

/** Time stands still until `pass` lets some go by: the hand is there as long as the test needs it. */
async function stopClock() {
  // Begins a minute ahead, so that whatever the page noted before lies well in the past. A fixed
  // time stops the dates the page reads, while its timers run on.
  let now = Date.now() + 60_000
  await page.clock.setFixedTime(now)
  return async (milliseconds: number) => {
    now += milliseconds
    await page.clock.setFixedTime(now)
  }
}

test('whoever presses "Marchar" again, up to two seconds later, starts no other course', async () => {
  const held = (name: string, pase: number) => dish(name, { pase, estado_item: 'en_espera' })
  // Three courses, two of them waiting. The first press serves the soup and starts the octopus;
  // one press too many would start the flan.
  const order = await sendOrder(service, '1', [dish('Sopa', { pase: 1 }), held('Pulpo', 2), held('Flan', 5)])
  await row('Sopa').waitFor()
  const press = await fingerOn(button('Marchar Pase 2º y Servir Resto'))
  const pass = await stopClock()
  await press()
  // Presses fall at 0, 300 and 2000 milliseconds. The test waits in real time too, so the page can
  // redraw between them.
  for (const pause of [300, 1700]) {
    await page.waitForTimeout(pause)
    await pass(pause)
    await press()
  }
  await expect
    .poll(() => standingOf(service, order))
    .toContain('Sopa servido, Pulpo en_cocina, Flan en_espera')
})

test('after "TODO LISTO" the next dish is where it was', async () => {
  // The page is shared, so the last line of this test leads back to the compact layout.
  await button('Columnas').click()
  await sendOrder(service, '1', [dish('Sopa', atPass)])
  const order = await sendOrder(service, '2', [dish('Pan', atPass), dish('Pulpo', atPass)])
  await row('Pulpo').waitFor()
  // Aimed before the first order is finished: if its card vanished at once, another dish would lie
  // under this point.
  const pressNext = await fingerOn(row('Pan'))
  const pass = await stopClock()
  await button('TODO LISTO').first().tap()
  await row('Sopa').getByText('SERVIDO').waitFor()
  await pass(1000)
  await pressNext()
  await expect.poll(() => standingOf(service, order)).toBe('en_cocina: Pan servido, Pulpo en_pase')
  await button('Compacto').click()
})
/**
 * Used by tests above and below; their bodies run after the whole module has been read, so the
 * late declaration does no harm.
 */
const atPass = { estado_item: 'en_pase' as LineState }

test('nothing moves under a hand: what comes stands behind, what goes leaves when the hand is gone', async () => {
  const first = await sendOrder(service, '1', [dish('Sopa', atPass), dish('Pan')])
  const second = await sendOrder(service, '2', [dish('Pulpo')])
  await sendOrder(service, '3', [dish('Lubina')])
  await row('Lubina').waitFor()
  const places = () => Promise.all([row('Pan'), row('Lubina')].map(each => each.boundingBox()))
  const before = await places()
  const pass = await stopClock()
  // This tap is the hand on the board. All that follows happens while the clock stands still, so
  // the hand counts as present.
  await row('Sopa').tap()
  await row('Sopa').getByText('SERVIDO').waitFor()
  await sendOrder(service, '4', [dish('Flan')], true)
  await row('Flan').waitFor()
  // Gives the bread, at place 1, a new note and adds another dish at the end, both in one change.
  await sql(
    `update comandas set items = jsonb_set(items, '{1,notas}', '"SIN SAL"') || $2::text::jsonb where id = $1::text::uuid`,
    first,
    JSON.stringify(dish('Arroz')),
  )
  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, second)
  // The cancelled dish is marked where it stands; its card does not leave yet.
  await row('Pulpo').getByText('ANULADO').waitFor()
  expect(await places()).toEqual(before)
  // The bread still shows its old label, as the mark for the change waits until the hand is gone.
  expect(await row('Pan').textContent()).toContain('COCINA')

  // Three seconds without a touch, and all that was held back happens: the served and cancelled
  // orders leave, the changes appear, and the urgent order moves to the front.
  await pass(3000)
  await row('Sopa').waitFor({ state: 'detached' })
  await page.getByText('MESA 2 — ANULADA').waitFor()
  await row('Arroz').waitFor()
  await row('Pan').getByText('CAMBIO').waitFor()
  await expect.poll(() => page.getByRole('article').first().textContent()).toContain('FLAN')
})

test('a finger that was on its way counts for nothing on what has come under it', async () => {
  const order = await sendOrder(service, '1', [dish('Sopa'), dish('Pan')])
  await row('Sopa').waitFor()
  const pass = await stopClock()
  // Aimed at the soup before the urgent order arrives and takes the first place.
  const press = await fingerOn(row('Sopa'))
  const urgent = await sendOrder(service, '2', [dish('Flan')], true)
  await expect.poll(() => page.getByRole('article').first().textContent()).toContain('FLAN')
  await press()
  // Long enough for the page to take the next tap as a new one, not as part of the last.
  await pass(5000)

  // a colleague has just taken the dish to the pass: the same tap would serve it
  await sql(
    `update comandas set items = jsonb_set(items, '{1,estado_item}', '"en_pase"')
    where id = $1::text::uuid`,
    order,
  )
  await row('Pan').getByText('EN PASE').waitFor()
  // Too soon after the colleague's change, so this tap must not count: the bread stays at the
  // pass.
  await row('Pan').tap()
  await pass(5000)
  await row('Sopa').tap()
  // a knuckle that bounces
  await row('Sopa').tap()
  // Of the two quick taps on the soup one has counted, otherwise it would be served already.
  await expect.poll(() => standingOf(service, order)).toBe('en_cocina: Sopa en_pase, Pan en_pase')
  // The early finger did nothing to the flan either, though it had come to the front.
  expect(await standingOf(service, urgent)).toBe('en_cocina: Flan en_cocina')

  await pass(5000)
  // The same tap as before, now that the change has been in sight for five seconds: this time it
  // serves the bread.
  await row('Pan').tap()
  await expect.poll(() => standingOf(service, order)).toBe('en_cocina: Sopa en_pase, Pan servido')
})
