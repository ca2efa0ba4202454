/** A restaurant chooses any colour for its pages, and its guests can read them. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openDiner } from './support/diner.ts'
import { hardToRead } from './support/hard-to-read.ts'
import { browser, service, sql, startSite } from './support/site.ts'

startSite({ demo: true })

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** What comes in has arrived: it is as faint as it stays. */
const stillness = (page: Page) =>
  page.evaluate(async () => {
    await new Promise(drawn => requestAnimationFrame(() => requestAnimationFrame(drawn)))
    const ending = document
      .getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY)
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })

test.each(['#ffe600', '#ffffff', '#7fd6c2', '#e8590c'])('texts can be read in %s', async colour => {
  await sql('update locales set color_primario = $1', colour)
  const guest = await openDiner(browser, service, '7', 'Ana')
  const faint: Record<string, string[]> = {}
  const look = async (where: string) => {
    await stillness(guest)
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
