/** A restaurant chooses any colour for its pages: all of them can be read, and what colours mean stays the same. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openDiner } from '../support/diner.ts'
import { hardToRead } from '../support/hard-to-read.ts'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openWaiterPage } from '../support/waiter.ts'

// The demo data provides what the tests look for: the dishes, the tables and the PINs 1111 and
// 2222. All tests share it, so each chooses its colour before it opens a page.
startSite({ demo: true })

/** Gives the restaurant's id. */
async function choose(colour: string) {
  const [{ id }] = await sql<{ id: string }>('update locales set color_primario = $1 returning id', colour)
  return id
}

/**
 * A text matches any button whose name contains it, and the first one is pressed. Give a pattern
 * with ^ where the beginning has to fit.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()

/** Looks at the page once it shows this text. What comes in is faint at first. */
async function look(page: Page, text: string) {
  await page.getByText(text).first().waitFor()
  // Polls until the list of hard-to-read parts is empty, so text that is still fading in does not
  // fail the test. The text looked for serves as the message, which tells the step that failed.
  await expect.poll(() => hardToRead(page), { message: text, timeout: 5000 }).toEqual([])
}

// Light colours are the hard case for white text, and white itself for anything drawn in the
// brand's colour. Each runs as a test of its own and follows one guest through the card, the
// order, the bill and the menu of the day.
test.each(['#ffe600', '#ffffff', '#7fd6c2', '#e8590c'])('guests can read their pages in %s', async colour => {
  await choose(colour)
  const guest = await openDiner(browser, service, '7', 'Ana')
  await look(guest, 'Croquetas')
  // Something has to be in the order first, so that the order and the bill have contents to look
  // at.
  await press(guest, /^Añadir Croquetas/)
  await press(guest, 'Mi Pedido')
  await look(guest, 'Tu Pedido')
  await press(guest, 'La Cuenta')
  await look(guest, 'PAGAR TODO')
  await press(guest, 'Cerrar')
  await press(guest, 'Volver a la carta')
  await press(guest, 'Menú Día')
  await look(guest, 'Postre')
})

// One light colour, followed through three views of the same page by its own links, with no new
// load in between.
test('so can the office', async () => {
  const id = await choose('#ffe600')
  const office = await openOffice({ service, browser }, '#gestor-digital', { id, pin: '1111' })
  await look(office, 'A liquidar a Hacienda')
  await office.getByRole('link', { name: 'Botones Web' }).click()
  await look(office, 'Vista previa')
  await office.getByRole('link', { name: 'KDS Estaciones' }).click()
  await look(office, 'Plancha')
})

test('a table that waits for its bill has the same colour everywhere', async () => {
  // The colour is computed by the browser, so both calls give it in the same notation and the
  // texts can be compared.
  const markIn = async (colour: string) => {
    const floor = await openWaiterPage(browser, service, await choose(colour), '2222')
    return floor
      .getByRole('img', { name: 'espera para pagar' })
      .first()
      .evaluate(mark => getComputedStyle(mark).backgroundColor)
  }
  // The second call starts after the first has finished. Run side by side, one colour could
  // replace the other in the database before its page was read.
  expect(await markIn('#d50000')).toBe(await markIn('#00c853'))
})
