/** The back office in the tests: a restaurant of its own, entered with its master PIN. */
import type { Browser, Page } from 'playwright-core'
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

/** What the accounts of the tests sign in with. */
export const password = 'croquetas'

/** An account whose address is confirmed. */
export async function newAccount({ url, ground }: Service, email: string) {
  await fetch(`${url}/auth/sign-up`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email, password }),
  })
  await ground.db.withAllRights(query =>
    query('update private.accounts set confirmed_at = now() where email = $1', [email]),
  )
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

/** The same for an owner who signs in with e-mail and password, and so reaches all the own restaurants. */
export async function openOwnOffice(
  { service, browser }: { service: Service; browser: Browser },
  view: string,
  { email }: { email: string },
) {
  await newAccount(service, email)
  const context = await browser.newContext({ viewport: sizes.office })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/admin-panel/index${view}`)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Contraseña').fill(password)
  await page.getByRole('button', { name: 'Iniciar sesión' }).click()
  await page.getByText('Introduce tu PIN de empleado').waitFor()
  for (const digit of '9999') await page.getByRole('button', { name: digit, exact: true }).click()
  await page.waitForURL(/\/admin-panel\/index/)
  return page
}

/** A restaurant of the tests as its owner sees it, who alone changes the tax id and the accounts for card payments. */
export async function openAsOwner(
  parts: { service: Service; browser: Browser },
  view: string,
  { id }: { id: string },
) {
  const email = `owner-${id}@casa.es`
  await parts.service.ground.db.withAllRights(query =>
    query('update public.locales set owner_email = $2 where id = $1::text::uuid', [id, email]),
  )
  return openOwnOffice(parts, view, { email })
}

/** The backend is out of reach for changes of the restaurant, until the answer is called. */
export async function refuseChanges(page: Page) {
  const restaurants = /\/rest\/locales\?/
  await page.route(restaurants, route =>
    route.request().method() === 'PATCH' ? route.abort() : route.continue(),
  )
  return () => page.unroute(restaurants)
}

/** No dialog lies over the page any more; one that was closed may still fade. */
export const formGone = (page: Page) => page.locator('dialog[open]').first().waitFor({ state: 'detached' })
