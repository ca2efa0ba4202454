/** A guest's phone at a table: the diners' page, opened with the QR code, and what a phone asks of the service. */
import type { Browser } from 'playwright-core'
import { expect } from 'vitest'
import type { Service } from '../../backend/server/server.ts'
import { nobody, sendCart } from './callers.ts'
import { followFeeds } from './waiter.ts'

/** A table by its number, its seating, and as `caller` whoever has scanned its QR code. */
export async function tableOf({ ground }: Service, number: string) {
  const [table] = await ground.db.withAllRights(query =>
    query<{ token: string; id: string; seating: string }>(
      `select qr_code_data as token, id::text, sesion_actual_id::text as seating from mesas where numero_mesa = $1`,
      [number],
    ),
  )
  return { ...table, caller: { ...nobody, tableToken: table.token } }
}

/** The table's cart goes to the kitchen without a press on its phones. */
export async function sendCartAt(service: Service, number: string) {
  const { id } = await tableOf(service, number)
  expect(await sendCart(service.ground.db, id)).toBe('OK')
}

/** `table` is its number. Past the welcome; without a name the guest has not joined yet. */
export async function openDiner(browser: Browser, service: Service, table: string, name?: string) {
  const { token } = await tableOf(service, table)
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
