/** The back office in the tests: a restaurant of its own, entered with its master PIN. */
import type { Browser } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import { sizes } from './browser.ts'
import { enterPin } from './pin.ts'

/** An empty restaurant whose master PIN is 9999. */
export async function newRestaurant({ ground }: Service, nombre = 'Casa Paca') {
  const [{ id }] = await ground.db.withAllRights(query =>
    query<{ id: string }>(`insert into public.locales (nombre) values ($1) returning id`, [nombre]),
  )
  await ground.db.withAllRights(query => query(`select private.set_pin($1::text::uuid, null, '9999')`, [id]))
  return id
}

/** The back office on one of its views, such as `#menu/zonas`, as whoever holds the master PIN sees it. */
export async function openOffice(
  { service, browser }: { service: Service; browser: Browser },
  view: string,
  { id, pin = '9999', size = 'office' }: { id: string; pin?: string; size?: keyof typeof sizes },
) {
  const context = await browser.newContext({ viewport: sizes[size] })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await enterPin(page, `${service.url}/admin-panel/login?local=${id}`, pin)
  await page.waitForURL('**/index')
  await page.goto(`${service.url}/admin-panel/index${view}`)
  return page
}
