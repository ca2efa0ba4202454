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

/** The same for an owner who signs in with e-mail and password, and so reaches all the own restaurants. */
export async function openOwnOffice(
  { service, browser }: { service: Service; browser: Browser },
  view: string,
  { email, pin = '9999', size = 'office' }: { email: string; pin?: string; size?: keyof typeof sizes },
) {
  const password = 'croquetas'
  await fetch(`${service.url}/auth/sign-up`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email, password }),
  })
  await service.ground.db.withAllRights(query =>
    query('update private.accounts set confirmed_at = now() where email = $1', [email]),
  )
  const context = await browser.newContext({ viewport: sizes[size] })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/admin-panel/index${view}`)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Contraseña').fill(password)
  await page.getByRole('button', { name: 'Iniciar sesión' }).click()
  await page.getByText('Introduce tu PIN de empleado').waitFor()
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click()
  await page.waitForURL('**/index*')
  return page
}
