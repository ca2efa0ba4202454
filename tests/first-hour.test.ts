/** The first hour of an owner on an empty installation, without mail, printers or keys: from the account to a paid bill. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sizes } from './support/browser.ts'
import { browser, service, startSite } from './support/site.ts'
import { agreeTo } from './support/waiter.ts'

startSite({ settings: { TRIAL_PRINTERS: '0' } })

/**
 * Every call makes a context with its own storage, so the phone, the office and the waiter behave
 * as separate devices that meet only through the service.
 */
async function open(address: string, size: keyof typeof sizes = 'office') {
  const context = await browser.newContext({
    viewport: sizes[size],
    hasTouch: size === 'handset',
    locale: 'es-ES',
    timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(20_000)
  // Init scripts run before the page's own scripts and again after every navigation, so both
  // changes hold for the whole visit.
  await context.addInitScript(() => {
    // the drawer is opened by printing, which would wait for a person
    window.print = () => {}
    // as on a page that is not opened over HTTPS
    Object.defineProperty(navigator, 'clipboard', { value: undefined })
  })
  const page = await context.newPage()
  await page.goto(address)
  return page
}

const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()
const go = (page: Page, name: string | RegExp) => page.getByRole('link', { name }).first().click()
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
/**
 * Labels match by part here, so a shortened one is enough as long as it fits a single field.
 */
const typed = async (page: Page, fields: Record<string, string>) => {
  for (const [label, text] of Object.entries(fields)) await page.getByLabel(label).fill(text)
}

/**
 * The names are exact, so '2' cannot hit a button that merely contains a 2. No press follows the
 * last digit: the page has to go on by itself.
 */
async function enterPin(page: Page, pin: string) {
  await see(page, 'Introduce tu PIN de empleado')
  for (const digit of pin) await press(page, digit)
}

/** On a phone, where the account is made between two errands. */
async function signUp() {
  const phone = await open(service.url, 'handset')
  await go(phone, 'Crear cuenta gratis')
  await typed(phone, {
    'Nombre del Local': 'Casa Sol',
    'Correo electrónico': 'sol@casa.es',
    Contraseña: 'croquetas',
  })
  await press(phone, 'Crear cuenta y Continuar')
  // The PIN is found by its form, a text of exactly four digits, and has to be read before
  // 'Entrar' leaves the page.
  const pin = (await phone.getByText(/^\s*\d{4}\s*$/).innerText()).trim()
  await press(phone, 'Entrar')
  return { phone, pin }
}

test('an owner who knows nothing gets from the account to the first paid bill', async () => {
  const { phone, pin } = await signUp()
  await see(phone, '0/7')
  await go(phone, /Crear tu carta/)
  await press(phone, 'Crear la primera categoría')
  await phone.getByPlaceholder('Escribe el nombre').fill('Entrantes')
  await press(phone, 'Nueva categoría')
  // Looks inside the dialog only, so that the name elsewhere on the page does not count.
  await phone.getByRole('dialog').getByText('Entrantes').waitFor()
  await press(phone, 'Cerrar')
  await go(phone, 'Resumen')

  // the next day at the laptop it goes on from there, while the phone follows
  const office = await open(service.url)
  await go(office, 'Iniciar sesión')
  await typed(office, { Email: 'sol@casa.es', Contraseña: 'croquetas' })
  await press(office, 'Iniciar sesión')
  // The laptop shares no storage with the phone, so it needs the account's password and then the
  // PIN.
  await enterPin(office, pin)
  await see(office, 'faltan los platos')
  await go(office, /Crear tu carta/)
  await press(office, 'Añadir producto')
  // Typed with a decimal comma; the till shows the same price as 9.50 further down.
  await typed(office, { 'Nombre del Plato': 'Croquetas', 'Precio Base': '9,5' })
  await press(office, 'Guardar Producto')
  await go(office, 'Siguiente: Configurar mesas')
  await press(office, '+ Mesa')
  // Waiting for the first table before the next press makes sure that the second one is made on
  // top of it and gets number 2.
  await office.getByRole('group', { name: 'Mesa 1' }).waitFor()
  await press(office, '+ Mesa')
  await office.getByRole('group', { name: 'Mesa 2' }).waitFor()
  // The phone was left on its summary and is not reloaded, so the new count has to reach it by
  // itself.
  await see(phone, '2/7')

  await go(office, 'Siguiente: Añadir a tu equipo')
  await press(office, 'Añadir primer empleado')
  await typed(office, { 'Nombre Completo': 'Eva', 'PIN de Acceso': '2468' })
  // `force` skips Playwright's checks for visibility and for other elements lying on top, which a
  // styled checkbox may fail.
  await office.getByRole('checkbox', { name: 'Camarero' }).check({ force: true })
  await press(office, 'Guardar')
  await press(office, 'Enviar acceso por WhatsApp')
  // There is no clipboard in these pages, so the link must be offered as text that can be copied
  // by hand.
  const link = await office.getByRole('textbox', { name: 'Copia este enlace:' }).inputValue()
  await press(office, 'Cerrar')

  const waiter = await open(link, 'handset')
  await press(waiter, /Acceso de empleados/)
  await enterPin(waiter, '2468')
  await press(waiter, /^1 libre/)
  await press(waiter, '2 comensales')
  // Exactly one message may come up. The table stays chosen on this handset, so the same button
  // can be pressed again once the till is open.
  expect(await agreeTo(waiter, () => press(waiter, 'ABRIR MESA'))).toEqual([
    expect.stringContaining('LA CAJA ESTÁ CERRADA'),
  ])

  await go(office, 'Siguiente: Poner tus datos fiscales')
  await press(office, 'Configurar datos fiscales')
  // The last digit is a check digit: 2 + 4 + 6 is 12, and 1, 3, 5 and 7 doubled give 2 + 6 + 1 + 5
  // = 14 by digit sum. Together that is 26, which is 4 short of 30.
  await office.getByRole('dialog').getByLabel('NIF / CIF').fill('B12345674')
  await press(office, 'Guardar datos')
  await go(office, 'Siguiente: Abrir la caja')
  await press(office, 'Guardar configuración')
  await agreeTo(office, () => press(office, /^Mesa 1,/))
  await press(office, 'Confirmar Apertura')
  await see(office, 'Caja abierta')

  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'Añadir Croquetas')
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, 'ENVIAR COMANDA')
  await see(phone, '6/7')
  await press(phone, /cambiar de panel/)
  await go(phone, 'Cocina KDS')
  // by a key: on a busy machine a tap may last as long as a long press, which means something else
  await phone.getByRole('button', { name: /1x.*croquetas/i }).press('Enter')
  // The kitchen's key press on the phone must arrive here: the waiter's page counts one dish to be
  // fetched.
  await press(waiter, 'Platos en el pase: 1')
  await press(waiter, 'Servido: Croquetas')

  await press(office, /^Mesa 1, .*9\.50/)
  await press(office, 'Efectivo')
  // 10 given for a bill of 9.50 leaves the 0.50 of change that the dialog shows.
  await press(office, '10€')
  await press(office, 'Cobrar Efectivo')
  await office.getByRole('dialog', { name: 'CAMBIO' }).getByText('0.50€').waitFor()
  await press(office, 'HE ENTREGADO EL CAMBIO')
  await press(office, 'No, gracias')
  // The table must become free on the waiter's handset too, again without a reload.
  await waiter.getByRole('button', { name: /^1 libre/ }).waitFor()
}, 120_000)
