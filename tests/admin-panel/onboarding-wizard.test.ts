/** The mock-up on which a new owner sees how a restaurant is set up. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { browser, service, startSite } from '../support/site.ts'

startSite()

/**
 * Each call makes its own browser context, so storage starts out empty. The count of zero at the
 * end of the tour relies on that.
 */
async function open(width = 1440, height = 900) {
  const context = await browser.newContext({ viewport: { width, height } })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/onboarding-wizard/`)
  return page
}

/**
 * The confirmation defaults to the PIN itself, so a caller passes a fourth argument when the two
 * should differ, as with 1234 and 1235.
 */
async function setPin(page: Page, name: string, pin: string, again = pin) {
  await page.getByLabel('Tu nombre').fill(name)
  await page.getByLabel('PIN (4 dígitos)').fill(pin)
  await page.getByLabel('Confirma el PIN').fill(again)
  await page.getByRole('button', { name: 'Guardar y empezar' }).click()
}

const press = (page: Page, name: string) => page.getByRole('button', { name }).click()
const bubble = (page: Page) => page.getByRole('dialog')

test('a name and a PIN of four digits are asked for', async () => {
  const page = await open()
  for (const [name, pin, again, refusal] of [
    [' ', '1234', '1234', 'Introduce tu nombre.'],
    ['Ana', '123', '123', 'El PIN debe ser de 4 dígitos.'],
    ['Ana', '12a4', '12a4', 'El PIN debe ser de 4 dígitos.'],
    ['Ana', '1234', '1235', 'Los dos PINs no coinciden.'],
  ]) {
    await setPin(page, name, pin, again)
    await page.getByRole('alert').getByText(refusal).waitFor()
  }
})

test('the tour leads through the office and back, and stores nothing', async () => {
  const page = await open()
  await setPin(page, ' Ana ', '1234')
  await page.getByText('Hola Ana. PIN activado.').waitFor()
  await bubble(page).getByText('1/7').waitFor()
  expect(await page.locator('#mock-add-btn').innerText()).toBe('+ Nuevo producto')
  // From 1/7, three clicks lead to step 4, the products of table 2, and one click back leads to
  // step 3, the printers. The next loop therefore clicks four times, from 3 to 7, where the button
  // reads «¡Listo!».
  for (let step = 2; step <= 4; step++) await press(page, 'Siguiente')
  await page.getByText('Productos en mesa 2').waitFor()
  await press(page, 'Atrás')
  await page.getByText('Aún no tienes impresoras.').waitFor()
  for (let step = 4; step <= 7; step++) await press(page, 'Siguiente')
  await press(page, '¡Listo!')
  await page.getByText('¡Tour completado!').waitFor()
  expect(await bubble(page).count()).toBe(0)
  // This is read before the reload, which then has to show the PIN form again.
  expect(await page.evaluate(() => localStorage.length + sessionStorage.length)).toBe(0)
  await page.reload()
  await page.getByText('Configura tu restaurante').waitFor()
})

test('on a phone a step whose menu is not shown stands in the middle; skipping the tour ends it quietly', async () => {
  const page = await open(360, 640)
  await setPin(page, 'Ana', '1234')
  await bubble(page).getByText('Crea tu carta').waitFor()
  // The bubble may still be moving, so its place is polled. 320 is half of the 640 px height: a
  // box at y 220 that is 200 high has its middle there. Without a box the result is null, and the
  // poll goes on.
  await expect
    .poll(async () => {
      const box = await bubble(page).boundingBox()
      return box && Math.abs(box.y + box.height / 2 - 320) < 2
    })
    .toBe(true)
  await press(page, 'Saltar tour')
  // The bubble has to be gone first, so that the count below is taken after the tour has ended.
  await bubble(page).waitFor({ state: 'detached' })
  expect(await page.getByText('¡Tour completado!').count()).toBe(0)
})
