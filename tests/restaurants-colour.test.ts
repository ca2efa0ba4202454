/** A restaurant chooses any colour for its pages, and its guests can read them. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openDiner } from './support/diner.ts'
import { hardToRead } from './support/hard-to-read.ts'
import { browser, service, sql, startSite } from './support/site.ts'

// Gives the demo restaurant one difficult colour after another and lets a guest walk through menu,
// order, bill and menu of the day. At each stop, `look` waits for a known text and then expects
// hardToRead to come back empty.
startSite({ demo: true })

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

test.each(['#ffe600', '#ffffff', '#7fd6c2', '#e8590c'])('texts can be read in %s', async colour => {
  // Runs before the guest's page opens, so that the page loads with the new colour from the start.
  await sql('update locales set color_primario = $1', colour)
  const guest = await openDiner(browser, service, '7', 'Ana')
  /** What comes in is faint at first. */
  const look = async (sign: string) => {
    await guest.getByText(sign).first().waitFor()
    // Polls for up to five seconds, and names the stop in the message if some text stays hard to
    // read.
    await expect.poll(() => hardToRead(guest), { message: sign, timeout: 5000 }).toEqual([])
  }
  await look('Croquetas')
  await press(guest, /^Añadir Croquetas/)
  await press(guest, 'Mi Pedido')
  await look('Tu Pedido')
  await press(guest, 'La Cuenta')
  await look('PAGAR TODO')
  await press(guest, 'Cerrar')
  await press(guest, 'Volver a la carta')
  await press(guest, 'Menú Día')
  await look('Postre')
})
