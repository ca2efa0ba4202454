/** A day of the register: opened in a restaurant that never had one, drawn from, counted and closed, with a second till. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { sendOrder } from '../support/kitchen.ts'
import { ticketsOf } from '../support/paper.ts'
import { enterPin } from '../support/pin.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo, openRestaurant } from '../support/waiter.ts'

startSite({ settings: { WHATSAPP_URL: 'https://chat.example' } })

let restaurant: string
let till: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  // The day has to begin with a register that is closed, so any opening is removed before the
  // first till signs in.
  await sql('delete from apertura_caja')
  await sql('update mesas set pos_x = 120 * numero_mesa::integer, pos_y = 100')
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ('${restaurant}', 'Carla', 'Cajero', '8642')`,
  )
  till = await signIn()
})

/** On a till that has no name yet. */
async function signIn() {
  // A context has storage and cookies of its own, so each call yields a separate till. Without
  // hasTouch the tap() calls in this file would throw.
  const context = await browser.newContext({ viewport: sizes.till, hasTouch: true })
  context.setDefaultTimeout(20_000)
  // the drawer is opened by printing, which would wait for a person
  await context.addInitScript(() => {
    // The replacement is installed in each page of this context before the page's own scripts run,
    // so it survives navigation.
    window.print = () => {}
  })
  // The route is set on the context rather than the page because the message opens in a new page,
  // which has to be answered from here too.
  await context.route('https://chat.example/**', route => route.fulfill({ body: 'WhatsApp' }))
  const page = await context.newPage()
  await enterPin(page, `${service.url}/admin-panel/login?local=${restaurant}`, '8642')
  await page.waitForURL('**/cashier-panel/index')
  await press(page, 'Más tarde')
  return page
}

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).tap()

/** The second of two taps at one spot is taken back when it comes at once: what follows is pressed as by a person. */
async function next(name: string) {
  await till.waitForTimeout(650)
  await press(till, name)
}

/**
 * The face is picked once, then the number of pieces is typed digit by digit: '12' is a tap on 1
 * and one on 2. The face stays selected afterwards, so a digit can still be erased.
 */
async function count(page: Page, face: string, pieces: string) {
  await page.getByRole('button', { name: new RegExp(`^${face} `) }).tap()
  for (const digit of pieces) await press(page, digit)
}

test('no table opens before the register, a second till takes up the open one, and the day is closed', async () => {
  const [closed] = await agreeTo(till, () => press(till, /^Mesa 1,/))
  expect(closed).toContain('¡Caja cerrada!')
  await count(till, '20€', '12')
  // Erasing turns 12 into 1, so the drawer holds 1 × 20 + 2 × 50 + 10 × 0.05 = 120.50.
  await press(till, 'Borrar la última cifra')
  await count(till, '50€', '2')
  await count(till, '5c', '10')
  await till.getByText('120.50€').waitFor()

  // The second till signs in and counts while the register is still closed. It therefore confirms
  // with outdated knowledge once the first till has opened.
  const other = await signIn()
  await press(other, 'Caja')
  await count(other, '10€', '1')
  await press(till, 'Confirmar Apertura')
  await till.getByText('Caja abierta — Caja 1 — Carla').waitFor()
  const [adopted] = await agreeTo(other, () => press(other, 'Confirmar Apertura'))
  expect(adopted).toContain('Ya había una caja abierta para "Caja 1"')
  await other.close()
  // There is one opening, with the first till's 120.50; the 10 counted on the second till is not
  // added and does not replace it.
  expect(await sql('select fondo_caja::float, cajero_nombre, activa from apertura_caja')).toEqual([
    { fondo_caja: 120.5, cajero_nombre: 'Carla', activa: true },
  ])

  // the closing: blind count, result, Z report, history
  await sendOrder(service, '1', [{ nombre: 'Paella', precio_unitario: 30 }])
  await press(till, 'Caja')
  await till.getByText('Total pendiente').waitFor()
  // An unpaid table holds up the closing, so the cashier goes back and takes the 30.00 in cash
  // first.
  await press(till, 'Entendido — volver a cobrar')
  await press(till, /^Mesa 1,/)
  await press(till, 'Efectivo')
  await press(till, '50€')
  await press(till, 'Cobrar Efectivo')
  await press(till, 'HE ENTREGADO EL CAMBIO')
  await press(till, 'No, gracias')

  await press(till, 'Retirada')
  await till.getByLabel('Importe Retirado').fill('20,50')
  // The amount alone is refused; a withdrawal needs a reason too. The comma in '20,50' is accepted
  // as the decimal sign, as the 20.50 in the later report shows.
  await press(till, 'Registrar Retirada')
  await till.getByText('Introduce un importe valido y un motivo.').waitFor()
  await till.getByLabel('Motivo').fill('Hielo & limones')
  await next('Registrar Retirada')
  await till.getByText('Retirada registrada correctamente.').waitFor()

  // The pickup time is written as the restaurant's local time without an offset, twenty minutes
  // ahead. The order is already paid and in no way part of the cash: the ticket below still shows
  // 30.00 of cash sales.
  await sql(`insert into comandas (local_id, tipo, estado, pagado, items, datos_cliente)
    select id, 'Domicilio', 'pendiente_pago', true, '[{"nombre": "Paella", "precio_unitario": 30}]', jsonb_build_object(
      'nombre', 'Marta', 'hora_recogida', to_char(now() at time zone zona_horaria + interval '20 minutes', 'YYYY-MM-DD"T"HH24:MI'))
    from locales`)
  await press(till, 'Caja')
  // the kitchen gets it although nobody is there any more
  await till
    .getByRole('listitem')
    .filter({ hasText: /:\d\d[\s\S]*Domicilio · Marta[\s\S]*pagado/ })
    .waitFor()
  await next('Cerrar de todos modos')
  await till.getByText('Paso 1').waitFor()
  // what should be there is not to be seen before the count is confirmed
  expect(await till.getByRole('dialog').innerText()).not.toContain('130.00')
  await count(till, '20€', '1')
  await press(till, 'Confirmar Conteo')
  await next('Siguiente')
  await till.getByText('Falta dinero').waitFor()
  await till.getByText('-9.50€').waitFor()
  await next('Continuar')
  await till.getByLabel('Teléfono del Jefe').fill('600 123 123')
  // The listener is set up before the tap and awaited only later; a page that opened before anyone
  // listened would be missed.
  const message = till.context().waitForEvent('page')
  await next('Guardar, Imprimir y Enviar')
  await till.getByText(/^Cierre de caja —/).waitFor()
  const sent = new URL((await message).url())
  expect(sent.origin + sent.pathname).toBe('https://chat.example/34600123123')
  // The reason contains an ampersand on purpose. Unless it is encoded in the address, the text
  // parameter would end at 'Hielo '.
  expect(sent.searchParams.get('text')).toContain('Hielo & limones: 20.50€')

  const [ticket] = await ticketsOf(service)
  // Runs of blanks that align the columns are reduced to one before comparing. The expected cash
  // is 120.50 + 30.00 − 20.50 = 130.00.
  expect(ticket.text.replace(/ +/g, ' ')).toContain(
    'EFECTIVO TEORICO 130.00 EUR\n + Fondo base 120.50 EUR\n - Retiradas 20.50 EUR',
  )
  expect(ticket.text).toMatch(/Efectivo \(ventas\) +30.00 EUR/)
  await till.keyboard.press('Escape')
  await press(till, 'Ajustes')
  await press(till, /Historial de Cierres/)
  // The s flag lets the dots run across line breaks, since name, sales and difference need not
  // stand on one line.
  await till.getByRole('button', { name: /Carla.*30.00€.*-9.50€/s }).waitFor()
})
