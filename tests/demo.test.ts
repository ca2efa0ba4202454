/** A visitor tries the service out, on a device that belongs to a restaurant. */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { browser, service, sql, startSite } from './support/site.ts'

startSite({ settings: { GOOGLE_STAND_IN: '1' } })

/**
 * A string must equal the whole button name, while a pattern may match part of it. `first()`
 * settles on one button where several match, because Playwright refuses to click an ambiguous
 * locator.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

/**
 * Both pages live in one browser context, so they share localStorage while each tab keeps its own
 * sessionStorage. The second page is the means to write and read the device's memory from outside
 * the demo.
 */
async function openPage(device: Record<string, string> = {}) {
  const context = await browser.newContext({
    viewport: { width: 1366, height: 768 },
    // whoever signs up is not asked for the country
    locale: 'es-ES',
    timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(`${service.url}/demo`)
  // the page itself has the tab's memory in its place
  const other = await context.newPage()
  await other.goto(`${service.url}/registro`)
  // Storage belongs to an origin, so this has to wait until the second page has loaded an address
  // of the service.
  await other.evaluate(given => Object.assign(localStorage, given), device)
  // A function, not a snapshot: each call reads the storage as it is then. The spread turns the
  // Storage object into a plain one that can be handed back from the browser.
  return { page, remembered: () => other.evaluate(() => ({ ...localStorage })) }
}

/**
 * Exact labels are needed because 'Nombre' would otherwise also match 'Nombre del restaurante'.
 */
async function fillIn(page: Page, answers: Record<string, string>) {
  for (const [label, text] of Object.entries(answers))
    await page.getByLabel(label, { exact: true }).fill(text)
}

const eva = {
  Nombre: 'Eva',
  Email: 'eva@casa.es',
  'Nombre del restaurante': 'Casa Eva',
  'Localidad / Ciudad': 'Jerez',
}

/** To the end, and answers at which steps something of the page was shown. */
async function takeTour(page: Page) {
  const shown: boolean[] = []
  // The number of steps is not fixed here. The loop ends after the bubble that says '¡Empezar!',
  // so the length of the answer is part of what the callers compare.
  for (let isLast = false; !isLast; ) {
    await page.locator('#zv-tour-bubble').waitFor()
    // `count()` does not wait, which is why the bubble is awaited first. Both counts must be taken
    // before the press, as that press moves the tour on.
    shown.push((await page.locator('[data-hole]').count()) === 1)
    isLast = (await page.getByText('¡Empezar!').count()) === 1
    await press(page, isLast ? /Empezar/ : 'Siguiente →')
  }
  await page.locator('#zv-tour-overlay').waitFor({ state: 'detached' })
  return shown
}

async function goOn(page: Page, app: string) {
  await press(page, /cambiar de panel/)
  await page.getByRole('link', { name: app }).click()
}

test('the tour leads from the back office to a first order, the kitchen and the till; the device forgets nothing', async () => {
  // The restaurant goes straight into the database, since the device needs its id before the
  // visitor arrives.
  const [{ id }] = await sql<{ id: string }>(`insert into locales (nombre) values ('Casa Real') returning id`)
  const device = { admin_local_id: id, current_local_id: id, zv_device_local_id: id, terminal_id: 'Barra' }
  const { page, remembered } = await openPage(device)
  // Pressed once with the form still empty: this has to bring up the message about required fields
  // instead of starting the demo.
  await press(page, 'Empezar demo ahora')
  await see(page, 'rellena todos los campos obligatorios')
  await fillIn(page, eva)
  await press(page, 'Empezar demo ahora')
  await page.waitForURL('**/admin-panel/index')
  // by itself
  expect(await takeTour(page)).toEqual([false, true, true, true, true, false])

  await goOn(page, 'Comandero')
  await press(page, /Guía/)
  // Six steps, of which only the second points at something on the page.
  expect(await takeTour(page)).toEqual([false, true, false, false, false, false])
  await press(page, /^1 libre/)
  await press(page, '2 comensales')
  await press(page, 'ABRIR MESA')
  await page.getByText('Entrantes').first().click()
  await press(page, 'Añadir Ensaladilla')
  await press(page, /Pulsa para revisar pedido/)
  await press(page, 'ENVIAR COMANDA')
  await goOn(page, 'Cocina KDS')
  // The count is polled because `count()` reports what is there at that instant, and the order may
  // take a while to show up.
  await expect.poll(() => page.getByRole('button', { name: /1x.*ensaladilla/i }).count()).toBe(2)
  await press(page, /Guía/)
  expect(await takeTour(page)).toEqual([false, true, true, true, false, false])

  await goOn(page, 'Caja')
  await page.getByRole('button', { name: /^Mesa 4,/ }).click()
  await press(page, /Guía/)
  expect(await takeTour(page)).toEqual([false, true, true, true, false])
  for (const way of ['Efectivo', 'Tarjeta', 'Bizum', 'TARJETA REGALO'])
    await page
      .getByRole('group', { name: 'MÉTODO DE PAGO' })
      .getByRole('button', { name: way })
      .first()
      .waitFor()

  // Further keys are allowed here, but the four that were set must still have their old values
  // after the whole tour.
  expect(await remembered()).toMatchObject(device)
  // localStorage outlasts the tab, so a sign-in of the demo that was kept there would reach the
  // restaurant's own device.
  expect(Object.keys(await remembered()).filter(key => key.startsWith('zantivo-auth'))).toEqual([])
  await press(page, /cambiar de panel/)
  await press(page, /Cerrar sesión/)
  // Signing out must lead back to the PIN prompt of the restaurant whose id the device has held
  // all along.
  await see(page, 'Casa Real')
  await see(page, 'Introduce tu PIN de empleado')
  // sessionStorage survives moving between pages of a tab, so this key goes away only if it is
  // removed; null means that it is absent.
  expect(await page.evaluate(() => sessionStorage.getItem('zv_demo_mode'))).toBeNull()
}, 120_000)

test('whoever likes it signs up in the same tab, and is in the own restaurant', async () => {
  const { page } = await openPage()
  await fillIn(page, eva)
  await press(page, 'Empezar demo ahora')
  await press(page, 'Saltar tour')
  // nothing there leads out of the demo
  await page.getByRole('link', { name: 'Panel Multi-Sede' }).click()
  await see(page, 'En esta demo solo hay uno.')
  await press(page, /^Gestionando/)
  await see(page, 'Aquí pasas de un restaurante tuyo a otro')
  expect(await page.getByRole('link', { name: 'Iniciar sesión' }).count()).toBe(0)
  // The same tab is used on purpose: its sessionStorage comes along from the demo into the
  // sign-up.
  await page.goto(`${service.url}/registro`)
  await fillIn(page, {
    'Nombre del Local / Restaurante *': 'Casa Eva',
    'Correo electrónico': 'eva@casa.es',
    Contraseña: 'croquetas',
  })
  await press(page, 'Crear cuenta y Continuar')
  await see(page, 'Casa Eva ya está en marcha')
  await press(page, 'Entrar')
  await see(page, 'Casa Eva')
  // The demo was filled in as 'Casa Eva' too, so the name alone does not tell the two apart. Hence
  // this element has to be gone as well.
  expect(await page.locator('#zv-dbar').count()).toBe(0)
}, 60_000)

test('with Google only the restaurant is asked for; when the demo is over its tab says so', async () => {
  const { page } = await openPage()
  await press(page, 'Continuar con Google')
  await page.getByLabel('Correo').fill('dora@casa.es')
  await page.getByLabel('Nombre').fill('Dora Gil')
  await page.getByRole('button').first().click()
  await see(page, 'Un último paso')
  await fillIn(page, { 'Nombre del restaurante': 'Casa Dora', 'Localidad / Ciudad': 'Rota' })
  await press(page, 'Entrar al panel demo')
  await page.waitForURL('**/admin-panel/index')
  await press(page, 'Saltar tour')
  // The name comes from the form before the last step, which asked only for restaurant and town;
  // no phone was ever given, so it is null.
  const [lead] = await sql(`select nombre, telefono from demo_leads where email = 'dora@casa.es'`)
  expect(lead).toEqual({ nombre: 'Dora Gil', telefono: null })
  // as long as the page on privacy says
  const left = 'select email from demo_leads where email = $1'
  // The order matters, as the second round deletes the row: at 89 days it is still found once, at
  // 91 days no longer.
  for (const [days, count] of [
    [89, 1],
    [91, 0],
  ]) {
    await sql(`update demo_leads set creado_el = now() - $1::text::interval`, `${days} days`)
    await sql('select private.tidy_leads()')
    expect(await sql(left, 'dora@casa.es')).toHaveLength(count)
  }

  // The end is moved to the present first, then `remove_demo` runs once for each row of the table.
  await sql('update private.demos set ends_at = now()')
  await sql('select private.remove_demo(local_id) from private.demos')
  await page.reload()
  await see(page, 'Tu demo ha terminado')

  const { settings } = service.ground
  // Registered before the setting is changed, so it is put back even if an expectation below
  // fails.
  onTestFinished(() => {
    settings.visitorDemos = true
  })
  settings.visitorDemos = false
  await page.reload()
  await see(page, 'La demo no está abierta')
}, 60_000)
