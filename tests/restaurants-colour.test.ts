/** A restaurant chooses any colour for its pages, and its guests can read them. */
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Service } from '../backend/server/server.ts'
import { openBrowser } from './support/browser.ts'
import { openDiner } from './support/diner.ts'
import { hardToRead } from './support/hard-to-read.ts'
import { testService } from './support/service.ts'

let service: Service
let browser: Browser
beforeAll(async () => {
  ;[service, browser] = await Promise.all([testService({ demo: true, pages: true }), openBrowser()])
})
afterAll(() => Promise.all([browser?.close(), service?.close()]))

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

test.each(['#ffe600', '#ffffff', '#7fd6c2', '#e8590c'])('texts can be read in %s', async colour => {
  await service.ground.db.withAllRights(query => query('update locales set color_primario = $1', [colour]))
  const guest = await openDiner(browser, service, '7', 'Ana')
  const faint: Record<string, string[]> = {}
  const look = async (where: string) => {
    await guest.waitForTimeout(400)
    faint[where] = await hardToRead(guest)
  }
  await look('menu')
  await press(guest, /^Añadir Croquetas/)
  await press(guest, 'Mi Pedido')
  await look('cart')
  await press(guest, 'La Cuenta')
  await look('bill')
  await press(guest, 'Cerrar')
  await press(guest, 'Volver a la carta')
  await press(guest, 'Menú Día')
  await look('set menu')
  expect(faint).toEqual({ menu: [], cart: [], bill: [], 'set menu': [] })
})
