/** A guest's phone at a table: the diners' page, opened with the QR code. */
import type { Browser } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import { followFeeds } from './waiter.ts'

/** `table` is its number. Past the welcome; without a name the guest has not joined yet. */
export async function openDiner(browser: Browser, service: Service, table: string, name?: string) {
  const [{ token }] = await service.ground.db.withAllRights(query =>
    query<{ token: string }>('select qr_code_data as token from mesas where numero_mesa = $1', [table]),
  )
  const context = await browser.newContext({
    viewport: { width: 360, height: 640 },
    hasTouch: true,
    isMobile: true,
  })
  context.setDefaultTimeout(20_000)
  await followFeeds(context)
  const page = await context.newPage()
  await page.goto(`${service.url}/customer-app/?token=${token}`)
  await page.getByRole('button', { name: 'VER LA CARTA' }).click()
  const dialog = page.getByRole('dialog', { name: '¡Bienvenido!' })
  if (name) {
    await dialog.getByLabel('Tu nombre').fill(name)
    await dialog.getByRole('button', { name: 'Siguiente' }).click()
  } else await dialog.getByRole('button', { name: 'Ahora no' }).click()
  await dialog.waitFor({ state: 'hidden' })
  return page
}
