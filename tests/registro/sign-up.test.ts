/** The sign-up page leads into the new restaurant, in whatever order things happen. */
import type { BrowserContext, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { browser, service, sql, startSite } from '../support/site.ts'

// Drives the registration page in a browser and compares what it shows with the rows stored in
// `locales`. openSignUp brings a page to the form, signUp fills and sends it, seeInside reads the
// session once the panel has opened, and ownerOf asks the database who owns a restaurant. The
// tests use different restaurant names, so ownerOf finds the rows of its own test and an empty
// result means that nothing was created.
startSite({ settings: { GOOGLE_STAND_IN: '1' } })

const password = 'croquetas'
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/**
 * A new context has storage and cookies of its own, so it stands for another device. The 20
 * seconds apply to each action or wait; the tests themselves may take 60.
 */
async function newBrowser() {
  const context = await browser.newContext({
    viewport: { width: 360, height: 640 },
    locale: 'es-MX',
    timezoneId: 'America/Mexico_City',
  })
  context.setDefaultTimeout(20_000)
  return context
}

async function openSignUp(context: BrowserContext) {
  const page = await context.newPage()
  await page.goto(`${service.url}/registro`)
  // The name field is still empty, so the page asks for the name instead of leaving for Google.
  // Seeing that request also proves that the page reacts to presses before a test fills the form.
  await press(page, 'Continuar con Google')
  await see(page, 'introduce el nombre del local')
  return page
}

/**
 * Returns once the form is sent and waits for no outcome, because callers expect different ones: a
 * welcome, the panel or a refusal.
 */
async function signUp(page: Page, restaurant: string, email: string, secret = password) {
  await page.getByLabel('Nombre del Local').fill(restaurant)
  await page.getByLabel('Correo electrónico').fill(email)
  await page.getByLabel('Contraseña').fill(secret)
  await press(page, 'Crear cuenta y Continuar')
}

async function seeInside(page: Page, restaurant: string) {
  await page.waitForURL('**/admin-panel/index')
  // A missing session becomes an empty object, so the comparison below fails with a readable
  // message instead of a type error.
  const session = await page.evaluate(() => JSON.parse(sessionStorage.getItem('zv_session') ?? '{}'))
  expect(session.restaurant).toBe(restaurant)
}

const ownerOf = (restaurant: string) =>
  sql('select owner_email, pais, config_fiscal from locales where nombre = $1', restaurant)

test('the new restaurant is that of the new account, whoever was signed in before and however often it is sent', async () => {
  const context = await newBrowser()
  const page = await openSignUp(context)
  await signUp(page, 'Casa Ana', 'ana@casa.mx')
  await see(page, 'Casa Ana ya está en marcha')
  await press(page, 'Entrar')
  await seeInside(page, 'Casa Ana')
  expect(await ownerOf('Casa Ana')).toMatchObject([
    { owner_email: 'ana@casa.mx', pais: 'México', config_fiscal: { moneda: 'MXN' } },
  ])

  // in the same tab, where Ana is still signed in, on a device that has her restaurant's PIN pad
  await page.evaluate(() =>
    localStorage.setItem('zv_device_local_id', localStorage.getItem('admin_local_id') ?? ''),
  )
  // No new context here: Ana's session and the device's tie to her restaurant must still be
  // present when the form is sent for Bea.
  await page.goto(`${service.url}/registro`)
  await signUp(page, 'Casa Bea', 'bea@casa.mx')
  await see(page, 'Casa Bea ya está en marcha')
  expect(await ownerOf('Casa Bea')).toMatchObject([{ owner_email: 'bea@casa.mx' }])
  // The device was tied to Casa Ana a moment ago. That the PIN pad now names Casa Bea shows that
  // the sign-up has moved the device too.
  await page.reload()
  await see(page, 'Introduce tu PIN de empleado')
  await see(page, 'Casa Bea')

  // back, and again: there is one restaurant
  await page.goBack()
  // The address differs from the first in its capitals alone, so one row in the end also shows
  // that case makes no second account.
  await signUp(page, 'Casa Bea', 'BEA@casa.mx')
  await seeInside(page, 'Casa Bea')
  expect(await ownerOf('Casa Bea')).toHaveLength(1)

  // it has a restaurant, and another name makes no second one
  await page.goto(`${service.url}/registro`)
  await signUp(page, 'Casa Cid', 'bea@casa.mx')
  await see(page, 'así que no hemos creado Casa Cid')
  await press(page, 'Entrar')
  await seeInside(page, 'Casa Bea')
  expect(await ownerOf('Casa Cid')).toEqual([])

  const other = await openSignUp(context)
  // A known address with a different password must be refused before any restaurant is stored.
  await signUp(other, 'Robo', 'ana@casa.mx', 'otra cosa')
  await see(other, 'Ya hay una cuenta con este correo')
  expect(await ownerOf('Robo')).toEqual([])
}, 60_000)

test('an account whose restaurant was never made gets it days later, on any device', async () => {
  const first = await openSignUp(await newBrowser())
  // The account is made but the call for its restaurant fails. The route belongs to this page
  // alone, so the second device below can finish the work.
  await first.route('**/functions/create-free-restaurant', route => route.abort())
  await signUp(first, 'Casa Carlos', 'carlos@casa.mx')
  await see(first, 'No se pudo crear tu restaurante')

  // This context shares no storage with the first, so the name Casa Carlos must come from the
  // service. The old entry for another restaurant, put into localStorage below, must not win over
  // it.
  const page = await (await newBrowser()).newPage()
  await page.goto(`${service.url}/admin-panel/login`)
  await page.evaluate(() =>
    localStorage.setItem('pendingCheckout', '{"restaurantName":"De otro","timestamp":1}'),
  )
  await page.getByLabel('Email').fill('carlos@casa.mx')
  await page.getByLabel('Contraseña').fill(password)
  await press(page, 'Iniciar sesión')
  await see(page, 'Casa Carlos ya está en marcha')
}, 60_000)

test('with Google it is the same road; whoever turns back there has lost nothing', async () => {
  const page = await openSignUp(await newBrowser())
  await page.getByLabel('Nombre del Local').fill('Casa Dora')
  await press(page, 'Continuar con Google')
  await page.waitForURL(url => !url.pathname.startsWith('/registro'))
  await page.goBack()
  // The page may fill the field again a moment after going back, so the value is polled rather
  // than read once.
  await expect.poll(() => page.getByLabel('Nombre del Local').inputValue()).toBe('Casa Dora')
  await press(page, 'Continuar con Google')
  // both pages ask for an address
  await page.waitForURL(url => !url.pathname.startsWith('/registro'))
  await page.getByLabel('Correo').fill('dora@casa.mx')
  await page.getByLabel('Nombre').fill('Dora')
  await page.getByRole('button').first().click()
  await see(page, 'Casa Dora ya está en marcha')
  expect(await ownerOf('Casa Dora')).toMatchObject([{ owner_email: 'dora@casa.mx' }])
}, 60_000)
