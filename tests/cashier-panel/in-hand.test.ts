/** The till on phones and upright tablets: small houses have no other one. */
import type { Page } from 'playwright-core'
import { beforeAll, describe, expect, test } from 'vitest'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { sizes } from '../support/browser.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo } from '../support/waiter.ts'

// The group of screens at the end leans on the demo data: its tables, its dishes and the cashier's
// pin are taken as given and inserted by no test here. The food truck registers a house of its own
// beside them.
startSite({ demo: true })

/**
 * Each call opens a context of its own, so the cookies and storage of the food truck never mix
 * with those of the demo till. The texts looked up below are Spanish, and the context asks for
 * that language and time zone.
 */
async function newPage() {
  const context = await browser.newContext({
    viewport: sizes.handset,
    hasTouch: true,
    locale: 'es-ES',
    timezoneId: 'Europe/Madrid',
  })
  context.setDefaultTimeout(20_000)
  return context.newPage()
}

/**
 * A string has to be the whole name of the button, a pattern may match a part: '3' does not hit a
 * button called '13', while /^20€/ also takes a longer name that begins so. Of several matches the
 * first is clicked, where Playwright would otherwise refuse to choose.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

const hands = [
  { width: 360, height: 640 },
  sizes.handset,
  { width: 768, height: 1024 },
  { width: 820, height: 1180 },
]

/** What lies beyond the sides of the screen, and the buttons that end a dialog below it. Rooms, categories and courses may be drawn along. */
const cutOff = (page: Page) =>
  page.evaluate(() => {
    // Dialogs can lie upon each other, and the last open one in the document is taken for the
    // topmost. What it covers is not measured, as nobody can reach it; without a dialog the whole
    // document is.
    const shown = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document.documentElement
    // Elements that scroll sideways hide a part of what they hold. One pixel is left for rounding:
    // at a width of 360, content of 361 passes and 362 is reported.
    const wide = [shown, ...shown.querySelectorAll('*')].filter(
      element =>
        element.scrollWidth > element.clientWidth + 1 &&
        /auto|scroll/.test(getComputedStyle(element).overflowX),
    )
    // Controls with a width of one pixel or none are hidden on purpose and passed over. The lower
    // edge counts just for buttons in a dialog's footer, since other content may be scrolled down
    // to.
    const outside = [...shown.querySelectorAll('button, a, input, select, textarea')].filter(element => {
      const { left, right, width, bottom } = element.getBoundingClientRect()
      const isBelow = bottom > innerHeight + 1 && element.closest('.modal-box > footer')
      return width > 1 && (left < -1 || right > innerWidth + 1 || isBelow)
    })
    // Whatever lies inside a `nav` may be drawn along and is dropped. The rest becomes labels of
    // at most 40 letters when taken from the text, so that a failure names the culprits. The width
    // of the page itself is checked even while a dialog is open.
    return [...wide, ...outside]
      .filter(element => !element.closest('nav'))
      .map(element => element.ariaLabel || element.textContent?.trim().slice(0, 40))
      .concat(document.documentElement.scrollWidth > innerWidth ? ['la página'] : [])
  })

/**
 * The layout needs a moment after a change of size, hence the poll instead of a single look. An
 * empty list means that all fits, and the message tells which size did not.
 */
async function fits(page: Page) {
  for (const size of hands) {
    await page.setViewportSize(size)
    await expect.poll(() => cutOff(page), { message: `${size.width} × ${size.height}` }).toEqual([])
  }
  // The steps that follow a check go on at the size they began with.
  await page.setViewportSize(sizes.handset)
}

test('a food truck takes an order by name, charges it and closes its till on a phone', async () => {
  const phone = await newPage()
  await phone.goto(`${service.url}/registro`)
  await phone.getByLabel('Nombre del Local').fill('La Sabrosa')
  await phone.getByLabel('Correo electrónico').fill('rosa@sabrosa.es')
  await phone.getByLabel('Contraseña').fill('calamares')
  await press(phone, 'Crear cuenta y Continuar')
  await press(phone, 'Entrar')
  await phone.getByRole('link', { name: /Abrir la caja/ }).waitFor()
  await phone.goto(`${service.url}/admin-panel/index#settings/servicio`)
  // Without tables the till starts orders from 'Nuevo pedido' and asks for the name of the guest,
  // which is the way this test takes.
  await phone.getByRole('switch', { name: 'Salon / Mesa' }).uncheck()
  await press(phone, 'Guardar Servicio')
  // Leaving for the till before this text appears could cut off the saving.
  await phone.getByText('Configuración de servicio guardada').waitFor()
  // One statement does both: the new category hands its own id and that of the house to the dish.
  // The house is found by the name typed at registration, so the two must stay the same.
  await sql(`with menu as (insert into categorias (local_id, nombre) select id, 'Bocadillos' from locales where nombre = 'La Sabrosa' returning *)
    insert into productos (local_id, categoria_id, nombre, precio_base) select local_id, id, 'Bocadillo de calamares', 10 from menu`)

  await phone.goto(`${service.url}/cashier-panel/index`)
  await phone.getByRole('button', { name: 'Nuevo pedido' }).waitFor()
  await press(phone, /^Continuar de todas formas/)
  // No till is open yet, so this press leads to the opening count. The same button starts an order
  // further down, once 'Caja abierta' has been seen.
  await agreeTo(phone, () => press(phone, 'Nuevo pedido'))
  await press(phone, /^20€/)
  await press(phone, '3')
  await fits(phone)
  await press(phone, 'Confirmar Apertura')
  await phone.getByText('Caja abierta').waitFor()

  await press(phone, 'Nuevo pedido')
  await press(phone, /^Bocadillo de calamares/)
  await press(phone, /Pulsa para revisar pedido/)
  await phone.getByLabel('Nombre del cliente').fill('Marta')
  await phone.getByLabel('Teléfono').fill('600 100 200')
  await press(phone, 'PAGAR AHORA')
  await press(phone, 'Efectivo')
  await press(phone, '20€')
  await press(phone, 'Cobrar Efectivo')
  // The dish costs 10 and a note of 20 was given, which leaves 10.00€. A new price in the insert
  // above changes this sum, and the count at closing too.
  await phone.getByRole('dialog', { name: 'CAMBIO' }).getByText('10.00€').waitFor()
  await press(phone, 'HE ENTREGADO EL CAMBIO')
  await press(phone, 'No, gracias')
  await phone.getByRole('article', { name: /Marta/ }).getByText('Pagado').waitFor()

  await press(phone, /Caja$/)
  await press(phone, /^10€/)
  await press(phone, '1')
  await fits(phone)
  await press(phone, 'Confirmar Conteo')
  await press(phone, 'Siguiente')
  await phone.getByText('Caja cuadrada exactamente').waitFor()
  await fits(phone)
  await press(phone, 'Continuar')
  await press(phone, 'Guardar, Imprimir y Enviar')
  await phone.getByText(/^Cierre de caja —/).waitFor()
  await fits(phone)
}, 120_000)

describe('nothing lies beyond the sides of the screen:', () => {
  let till: Page
  beforeAll(async () => {
    // Names far longer than usual are what strains the layout. They are written before the till
    // opens, and the patterns `table` and `croquettes` below must match their beginnings.
    await sql(`update mesas set numero_mesa = 'Reservado del primer piso' where numero_mesa = '7'`)
    await sql(
      `update productos set nombre = 'Croquetas caseras de jamón ibérico de bellota' where nombre = 'Croquetas de jamón'`,
    )
    till = await newPage()
    await enterPin(till, `${service.url}/admin-panel/login?local=${restaurantId}`, pins.cashier)
    await till.waitForURL('**/cashier-panel/index')
    // Storage belongs to the origin, so it can be filled only once a page of the site is there.
    // `sessionStorage` lasts as long as the tab, and both outlive the `goto` with which each case
    // starts.
    await till.evaluate(() => {
      sessionStorage.setItem('cashier_mobile_ok', '1')
      localStorage.setItem('terminal_id', 'Caja 1')
      localStorage.setItem('zantivo_payment_methods', '["Bizum", "Transferencia bancaria"]')
    })
  })

  const table = /^Mesa Reservado/
  const [order, croquettes] = [/Pulsa para revisar/, /^Croquetas caseras/]

  // A row holds the title, the buttons to press in their order, and a text that proves the screen
  // has come. No buttons means the screen the till starts with.
  test.each<[screen: string, ways: (string | RegExp)[], shows: string | RegExp]>([
    ['the floor', [], 'Comedor'],
    ['dishes at the pass', [/Pase$/], 'Platos en el Pase'],
    ['a table', [table], 'Solomillo'],
    ['a divided bill', [table, 'Dividir'], 'DIVIDIR'],
    ['a discount', [table, 'Descuento'], 'Descuento %'],
    ['cash', [table, 'Efectivo', 'Cobrar igualmente'], 'COBRO EFECTIVO'],
    ['the menu', [table, 'Añadir productos', 'Para picar', croquettes], order],
    ['picked dishes', [table, 'Añadir productos', order], 'CONFIRMAR Y AÑADIR'],
    ['a set menu', [table, 'Añadir productos', 'MENÚS', /^Menú del día/, /^Añadir Lentejas/], 'AÑADIR MENÚ'],
    ['a member of the club', [table, /^Club:/], 'Cliente del Club'],
    ['orders that are taken along', [/Llevar$/], 'Nuevo pedido'],
    ['one that is being taken', [/Llevar$/, 'Nuevo pedido', 'Para picar', croquettes], order],
    ['whose it is', [/Llevar$/, 'Nuevo pedido', order], 'COBRAR AL RECOGER'],
    ['the ways of paying it', [/Llevar$/, 'COBRAR'], 'MÉTODO DE PAGO'],
    ['deliveries', [/Reparto$/], 'Nuevo pedido'],
    ['where one goes', [/Reparto$/, 'Nuevo pedido'], 'ENVIAR PEDIDO'],
    ['gift cards', ['Regalo'], 'Cobrar y Generar Tarjeta'],
    ['a withdrawal', ['Retirada'], 'Registrar Retirada'],
    ['what is still to be paid', [/Caja$/], 'No se puede cerrar caja'],
    ['settings', ['Ajustes'], 'Pausar servicios'],
    ['the printer', ['Ajustes', /Nombre e impresora/], 'Configurar este terminal'],
    ['closings', ['Ajustes', 'Historial de Cierres'], 'Clic en un cierre'],
    ['bookings', [/Reservas$/], 'Nueva Reserva'],
    ['a booking', [/Reservas$/, 'Nueva Reserva'], 'Confirmar Reserva'],
  ])('%s', async (_, ways, shows) => {
    // The page is shared, and loading it anew closes whatever the case before left open.
    await till.goto(`${service.url}/cashier-panel/index`)
    for (const way of ways) await press(till, way)
    // The same words may also stand in a hidden part of the page, so just a visible one counts.
    // Measuring earlier could pass on the screen before.
    await till.getByText(shows).filter({ visible: true }).first().waitFor()
    await fits(till)
  })
})
