/** A cashier at work: the till's page on its touch screen, signed in by PIN, with its register open. */
import type { Browser, Page } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import { sizes } from './browser.ts'
import { enterPin } from './pin.ts'
import { followFeeds } from './waiter.ts'

const pin = '8642'

/** `restaurant` is that of `openRestaurant`. Each call is a till of its own; name a second one "Caja 2". */
export async function openTill(browser: Browser, service: Service, restaurant: string, terminal = 'Caja 1') {
  await service.ground.db.withAllRights(async query => {
    await query(
      `insert into employees (local_id, nombre, rol, pin)
      select $1::text::uuid, 'Carla', 'Cajero', $2
      where not exists (select from employees where local_id = $1::text::uuid and nombre = 'Carla')`,
      [restaurant, pin],
    )
    await query(
      `insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($1::text::uuid, $2, 100)
      on conflict do nothing`,
      [restaurant, terminal],
    )
    // side by side on the floor plan
    await query(
      `update mesas set pos_x = 120 * substring(numero_mesa from '\\d+')::integer, pos_y = 0
      where local_id = $1::text::uuid and pos_x is null`,
      [restaurant],
    )
  })
  const context = await browser.newContext({ viewport: sizes.till, hasTouch: true })
  context.setDefaultTimeout(20_000)
  await context.addInitScript(name => {
    localStorage.setItem('terminal_id', name)
    // the drawer is opened by printing, which would wait for a person
    window.print = () => {}
  }, terminal)
  await followFeeds(context)
  const page = await context.newPage()
  await enterPin(page, `${service.url}/admin-panel/login?local=${restaurant}`, pin)
  await page.waitForURL('**/cashier-panel/index')
  await page.getByText('Comedor').first().waitFor()
  await page.getByRole('img', { name: 'En línea' }).waitFor()
  return page
}

/** Whatever lay open on these tills is closed: they show the floor, as when they have just been switched on. */
export async function switchOn(...tills: Page[]) {
  await Promise.all(
    tills.map(async till => {
      const floor = new URL('/cashier-panel/index', till.url()).href
      await till.unrouteAll()
      // only the hash may differ, which would load nothing
      await till.goto('about:blank')
      await till.goto(floor)
      await till.getByText('Comedor').first().waitFor()
      await till.getByRole('img', { name: 'En línea' }).waitFor()
    }),
  )
}
