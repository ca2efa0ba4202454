/** Ordering from home: from the restaurant's web button to the card payment, on a telephone in another time zone. */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { linkOf, type WebButton } from '../../domain/web-buttons.ts'
import { sizes } from '../support/browser.ts'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'

startSite({ demo: true })

beforeAll(async () => {
  // open at any hour at which the tests run
  await change(`horario_reparto = null, horarios_servicios = '{}', horarios = (
    select jsonb_object_agg(day, '{"inicio": "00:00", "fin": "23:59"}'::jsonb)
    from unnest('{lunes,martes,miercoles,jueves,viernes,sabado,domingo}'::text[]) day)`)
})

/**
 * The text is put into the statement as it stands, so callers pass fixed SQL from this file. Only
 * the restaurant's id is bound as a parameter.
 */
const change = (what: string) => sql(`update locales set ${what} where id = $1::text::uuid`, restaurantId)

/** Until the test is over. */
async function changeNow(what: string, back: string) {
  await change(what)
  // Registered once the change has gone through, and run even if the test fails, so the tests
  // after it find the restaurant as usual. The way back is a fixed statement, not the value that
  // stood there before.
  onTestFinished(async () => {
    await change(back)
  })
}

async function openPage(button: WebButton) {
  // Auckland is ten to twelve hours ahead of Madrid, so for a good part of the day the telephone
  // already shows another date. Days or hours reckoned by its clock instead of the restaurant's
  // would come out wrong. The new context also keeps the storage of the tests apart.
  const context = await browser.newContext({ viewport: sizes.handset, timezoneId: 'Pacific/Auckland' })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(linkOf(button, service.url, restaurantId))
  return page
}

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()

/**
 * Takes the first suggestion; the click waits until the list has appeared. An address counts only
 * when chosen from the list, which is why typing alone is not enough here.
 */
async function searchStreet(page: Page, typed: string) {
  await page.locator('zv-trial-streets input').fill(typed)
  await page.locator('zv-trial-streets li button').first().click()
}

/** From the menu, with something in the cart. */
async function goToCardPage(page: Page, name = 'Eva Soler') {
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  await page.getByLabel('Nombre').fill(name)
  await page.getByLabel('Teléfono').fill('600 111 222')
  await page.getByLabel('Email').fill('eva@casa.test')
  await press(page, 'Pagar con tarjeta')
  await see(page, 'Pago de prueba')
}

test('a delivery goes where the restaurant delivers, from its least order on, and outlives a reload', async () => {
  const page = await openPage('domicilio')
  await searchStreet(page, 'isaac peral 4')
  await see(page, 'no llegamos a esa dirección (8.66 km)')
  // The text and the button may change one after the other, so the state of the button is polled
  // rather than read once.
  await expect.poll(() => page.getByRole('button', { name: 'Continuar' }).isDisabled()).toBe(true)
  await searchStreet(page, 'ancha 5')
  await see(page, 'Repartimos a tu zona Centro')
  await press(page, 'Continuar')

  await press(page, 'Añadir Croquetas de jamón')
  await press(page, 'Ver carrito')
  // One portion costs 9.50€, and 12.00 − 9.50 leaves 2.50. The second portion makes 19.00 and
  // lifts the order over the minimum.
  await see(page, 'Faltan 2.50€ para el mínimo (12.00€)')
  await expect.poll(() => page.getByRole('button', { name: 'Continuar' }).isDisabled()).toBe(true)
  // The menu behind the cart has a button of the same name, so the search is limited to the
  // dialog.
  await page.locator('dialog').getByRole('button', { name: 'Añadir Croquetas de jamón' }).click()
  await press(page, 'Continuar')
  // A name with markup in it has to come back as the very text that was typed, see the check after
  // the reload.
  await page.getByLabel('Nombre').fill('Ana <b>Ruiz</b>')

  // After the reload the guest passes the steps again, but zone, cart and name must have been
  // kept.
  await page.reload()
  await see(page, 'Repartimos a tu zona Centro')
  await press(page, 'Continuar')
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  await expect.poll(() => page.getByLabel('Nombre').inputValue()).toBe('Ana <b>Ruiz</b>')
  // Two portions at 9.50 make 19.00, the delivery adds 2.00, and the total is 21.00.
  await expect.poll(() => page.locator('dialog dd').allTextContents()).toEqual(['19.00€', '2.00€', '21.00€'])
  await press(page, 'Pagar con tarjeta')
  // The telephone number was left empty on purpose, so the order is refused before any card page.
  await see(page, 'Nombre y telefono son obligatorios')
})

test('who lives too far away picks up what is in the cart', async () => {
  const page = await openPage('domicilio')
  await searchStreet(page, 'ancha 5')
  await press(page, 'Continuar')
  await press(page, 'Añadir Pulpo a la brasa')
  // Leads back to the choice of the address while the cart stays filled.
  await press(page, 'Cambiar')
  await searchStreet(page, 'isaac peral 4')
  await see(page, 'no llegamos a esa dirección')
  await page.getByText('Pedir para llevar en su lugar').click()
  // The cart has come along to takeaway: its button still shows the price of the octopus, with no
  // delivery added.
  await page.getByRole('button', { name: 'Ver carrito' }).getByText('19.50€').waitFor()
})

test('the rider learns the house where the map knows only the street; takeaway that is off is not offered', async () => {
  // Other tests order takeaway without setting this key, so removing it again brings the offer
  // back.
  await changeNow(
    `config_servicio = config_servicio || '{"takeaway": false}'`,
    `config_servicio = config_servicio - 'takeaway'`,
  )
  const page = await openPage('domicilio')
  await searchStreet(page, 'isaac peral')
  await see(page, 'no llegamos a esa dirección')
  // Read only after the refusal has appeared: before that the words would be missing just because
  // the page was not ready.
  expect(await page.getByText(/para llevar/i).count()).toBe(0)
  // The suggestion has no house number this time, so the first press on Continuar does not lead on
  // but asks for one.
  await searchStreet(page, 'ancha')
  await press(page, 'Continuar')
  await see(page, 'Escribe el número de la casa')
  await page.getByLabel('Número').fill('12')
  await press(page, 'Continuar')
  await press(page, 'Añadir Tortilla de patatas')
  await press(page, 'Añadir Tortilla de patatas')
  // The house number was typed by hand and not found on the map, so it has to be kept on its own
  // over the reload and reach the order.
  await page.reload()
  await see(page, 'Repartimos a tu zona Centro')
  await press(page, 'Continuar')
  await goToCardPage(page)
  await press(page, 'Pagar')
  await see(page, '¡Pedido recibido!')
  // Other tests leave orders too, so the newest delivery is taken.
  const [{ direccion }] = await sql<{ direccion: string }>(
    `select datos_cliente ->> 'direccion' as direccion from comandas where tipo = 'Domicilio' order by creado_el desc limit 1`,
  )
  expect(direccion).toContain('Calle Ancha, 12, 11540')
})

test('a member’s saved address leads straight to the menu and goes with the order, also after the way back from the card page', async () => {
  const page = await openPage('domicilio')
  await press(page, 'Iniciar sesión')
  await press(page, 'Crear cuenta del Club')
  const sheet = page.locator('dialog')
  await sheet.getByLabel('Nombre').fill('Luz Vega')
  await sheet.getByLabel('Email').fill('luz@casa.test')
  await sheet.getByLabel('Teléfono').fill('600 111 333')
  await sheet.locator('zv-trial-streets input').fill('ancha 7')
  await sheet.locator('zv-trial-streets li button').first().click()
  await sheet.getByLabel('Contraseña (mín. 6)').fill('ensaladilla')
  await press(page, 'Crear cuenta')
  await see(page, 'Confirma tu correo')
  // Confirms the account in the database, in place of the link in the mail.
  await sql(`update private.accounts set confirmed_at = now() where email = 'luz@casa.test'`)

  // on another day, with an empty cart
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage))
      if (key.startsWith('zv_po_cart')) localStorage.removeItem(key)
  })
  await page.reload()
  // No address is chosen after the reload: the dishes can be added at once because the member's
  // saved one is used.
  await press(page, 'Añadir Tortilla de patatas')
  await press(page, 'Añadir Tortilla de patatas')
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  // Name, telephone and email are not typed either; they come from the account.
  await press(page, 'Pagar con tarjeta')
  await page.getByText('Volver al restaurante').click()
  // Going back cancels the first payment. The second attempt has to carry the address again, which
  // the check of the stored order proves at the end.
  await see(page, 'Pago cancelado. Puedes volver a intentarlo.')
  await press(page, 'Pagar con tarjeta')
  await see(page, 'Pago de prueba')
  await press(page, 'Pagar')
  await see(page, '¡Pedido recibido!')
  const [{ direccion }] = await sql<{ direccion: string }>(
    `select datos_cliente ->> 'direccion' as direccion from comandas where datos_cliente ->> 'nombre' = 'Luz Vega'`,
  )
  expect(direccion).toContain('Calle Ancha, 7')
})

test('an order for later is for a day and a time of the restaurant', async () => {
  const page = await openPage('llevar')
  await press(page, 'Añadir Croquetas de jamón')
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  await press(page, 'Programar pedido')
  // The list of today may offer 21:15 as well. Waiting for 00:15 makes sure that the times of
  // tomorrow are shown before one is pressed.
  await press(page, 'Mañana')
  // its times take the place of today's
  await see(page, '00:15')
  await press(page, '21:15')
  // Looks for the entry by its content, so the test does not depend on the name of its key. If
  // nothing was kept, JSON.parse throws and the test fails here.
  const { fechaProgramada, horaProgramada } = await page.evaluate(() =>
    JSON.parse(Object.values(localStorage).find(kept => kept.includes('fechaProgramada')) as string),
  )
  // The Swedish format writes a date as 2030-06-03. The day is that of Madrid: at 23:30 UTC on 1
  // June it is already 2 June there, so tomorrow is the 3rd.
  const tomorrow = new Date(Date.now() + 86_400_000).toLocaleDateString('sv-SE', {
    timeZone: 'Europe/Madrid',
  })
  expect([fechaProgramada, horaProgramada]).toEqual([tomorrow, '21:15'])
})

test('a day that the restaurant has closed meanwhile is refused, and offered no longer', async () => {
  const page = await openPage('llevar')
  await press(page, 'Añadir Croquetas de jamón')
  await press(page, 'Ver carrito')
  await press(page, 'Continuar')
  await page.getByLabel('Nombre').fill('Eva Soler')
  await page.getByLabel('Teléfono').fill('600 111 222')
  await page.getByLabel('Email').fill('eva@casa.test')
  await press(page, 'Programar pedido')
  await press(page, 'Mañana')
  // The day is closed after the guest has chosen it, so the page still offers it and the service
  // has to refuse. The date is reckoned in the restaurant's time zone, to hit the same day as the
  // button.
  await changeNow(
    `dias_cerrados = jsonb_build_array(jsonb_build_object('cerrado_completo', true,
       'fecha', (now() at time zone zona_horaria)::date + 1))`,
    `dias_cerrados = '[]'`,
  )
  await press(page, 'Pagar con tarjeta')
  await see(page, 'Ese día no está disponible')
  // The refusal must also renew the list of days, or the guest could choose the closed one again.
  await expect.poll(() => page.getByRole('button', { name: 'Mañana' }).count()).toBe(0)
})

test('a guest whose browser translates the page reads the right total', async () => {
  const page = await openPage('llevar')
  await press(page, 'Añadir Croquetas de jamón')
  const cart = page.getByRole('button', { name: 'Ver carrito' })
  await cart.getByText('9.50€').waitFor()
  // as browsers do it: each text gives way to an element with its translation
  await cart.evaluate(button => {
    // The texts are collected first and replaced afterwards. A walker standing on a node that has
    // just been taken out of the tree would find no next one, and the rest would stay
    // untranslated.
    const texts = document.createTreeWalker(button, NodeFilter.SHOW_TEXT)
    const found: Text[] = []
    while (texts.nextNode()) found.push(texts.currentNode as Text)
    for (const text of found) {
      const translation = document.createElement('font')
      translation.textContent = text.data
      text.replaceWith(translation)
    }
  })
  await press(page, 'Añadir Croquetas de jamón')
  // The page's own text nodes are no longer in the button. If it merely wrote the new total into
  // the old node, the guest would go on reading 9.50€.
  await cart.getByText('19.00€').waitFor()
})

test('who turns back at the card page loses nothing; what is paid is at the till, and its customer hears when it is ready', async () => {
  const page = await openPage('llevar')
  await press(page, 'Añadir Croquetas de jamón')
  await press(page, 'Añadir Croquetas de jamón')
  await press(page, 'Ver carrito')
  // the phone's way back leads to the menu, not away
  await page.waitForFunction(() => history.state?.within)
  await page.goBack()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await goToCardPage(page)
  await page.goBack()
  await see(page, 'Pago cancelado. Puedes volver a intentarlo.')
  // Pressed without filling in the form again, so the details have to have outlived the trip to
  // the card page.
  await press(page, 'Pagar con tarjeta')
  await see(page, 'Pago de prueba')
  await press(page, 'Pagar')
  await see(page, '¡Pedido recibido!')
  await press(page, 'Hacer otro pedido')
  await page.reload()
  // The menu has to be drawn before the cart button is counted, otherwise its absence would say
  // nothing.
  await page.getByRole('button', { name: 'Añadir Croquetas de jamón' }).waitFor()
  expect(await page.getByRole('button', { name: 'Ver carrito' }).count()).toBe(0)

  const till = await openTill(browser, service, restaurantId)
  await press(till, 'Llevar')
  const order = till.getByRole('article', { name: /Eva Soler/ })
  await expect.poll(() => order.textContent()).toContain('Pagado')
  // the card has its money back without the cashier
  await order.getByRole('button', { name: 'Editar' }).click()
  // One of the two portions is taken off after the payment, so its price has to go back to the
  // card.
  await press(till, 'Menos Croquetas de jamón')
  await press(till, 'GUARDAR PEDIDO')
  await see(till, 'Vuelve solo a la tarjeta del cliente')
  await press(till, 'Entendido')
  await order.getByRole('button', { name: 'Marcar Listo' }).click()
  // Each mail leaves a file whose name holds the receiver and the subject, so the names in the
  // directory are enough. It may be written some time after the press, hence the longer wait.
  await expect
    .poll(() => readdirSync(join(service.ground.settings.dataDir, 'mail')).join(), { timeout: 10_000 })
    .toMatch(/eva@casa.test Tu pedido está listo/)
})

test('whoever pays and closes the tab has ordered once, whatever the other tabs show, and can order the same again', async () => {
  // The name is used in this test alone, so the orders counted are its own.
  const mine = `from comandas where local_id = '${restaurantId}' and nombre_cliente = 'Luis Gil'`
  const orders = async () => (await sql(`select id ${mine}`)).length
  const first = await openPage('llevar')
  const openTab = async () => {
    // A tab of the same context shares its storage with the first one, whereas openPage would
    // begin a separate browser.
    const tab = await first.context().newPage()
    await tab.goto(linkOf('llevar', service.url, restaurantId))
    return tab
  }
  await press(first, 'Añadir Croquetas de jamón')
  const second = await openTab()
  await goToCardPage(first, 'Luis Gil')

  // what is changed in another tab takes the place of the payment that is open
  await press(second, 'Añadir Croquetas de jamón')
  await press(second, 'Ver carrito')
  await press(second, 'Continuar')
  // The form is not filled in here: this tab uses the details that were typed in the first one.
  await press(second, 'Pagar con tarjeta')
  await see(second, 'Pago de prueba')
  // The second tab has sent the larger cart, which makes the payment that is open in the first one
  // void.
  await first.reload()
  await see(first, 'Este pago ha caducado.')
  // it asks how the order stands that was sent, and hears that it waits for its payment
  const answer = first.context().waitForEvent('response', heard => /confirm-order-payment/.test(heard.url()))
  const third = await openTab()
  await see(third, '19.00€')
  await answer
  expect(await third.getByText('Pago cancelado').count()).toBe(0)

  // Settles the payment from within the page but leaves the tab where it is, as when somebody pays
  // and closes it before being led back. The payment is the one named in the tab's address.
  const pay = (tab: Page) =>
    tab.evaluate(() =>
      fetch(`/tarjeta/pagos/${new URLSearchParams(location.search).get('pago')}`, { method: 'PUT' }),
    )
  await pay(second)
  await press(third, 'Ver carrito')
  await press(third, 'Continuar')
  // This tab does not know yet that the order is paid. Sending the same cart again must lead to
  // the confirmation, not to a second payment, and the count below stays at one.
  await press(third, 'Pagar con tarjeta')
  await see(third, '¡Pedido recibido!')
  // a tab that comes to the front asks by itself: not before the third one has pressed
  await second.close()
  expect(await orders()).toBe(1)
  const fourth = await openTab()
  await fourth.getByRole('button', { name: 'Añadir Croquetas de jamón' }).waitFor()
  expect(await fourth.getByRole('button', { name: 'Ver carrito' }).count()).toBe(0)

  await press(fourth, 'Añadir Croquetas de jamón')
  // The fourth tab has meanwhile put a dish in the shared cart. Starting over in the third must
  // show that dish and not clear it away.
  await press(third, 'Hacer otro pedido')
  await see(third, 'Ver carrito')
  await goToCardPage(fourth, 'Luis Gil')
  await pay(fourth)
  await fourth.close()
  await see(await openTab(), '¡Pedido recibido!')
  // The same dish for the same name is a second order this time, because the first one was
  // finished before.
  expect(await orders()).toBe(2)
  // The third tab was not reloaded: it has to learn by itself that the cart was paid for
  // elsewhere.
  await third.getByRole('button', { name: 'Ver carrito' }).waitFor({ state: 'detached' })
})

test('who comes back from the card page hears that a dish has sold out meanwhile', async () => {
  const page = await openPage('llevar')
  await press(page, 'Añadir Boquerones fritos')
  await goToCardPage(page)
  // Sold out while the guest is on the card page. This is not undone, so the tests after it cannot
  // order this dish.
  await sql(`update productos set activo = false where nombre = 'Boquerones fritos'`)
  await page.getByText('Volver al restaurante').click()
  await see(page, '«Boquerones fritos» se ha agotado.')
  await see(page, 'No se te ha cobrado nada.')
})

test('a dish comes in the size and at the price that its customer reads, also when these change before the payment', async () => {
  // Each call adds a new set of sizes and makes it the dish's only one. The base price is 0, so
  // the size alone decides what is paid.
  const offerSizes = (first: string, price: number) =>
    sql(
      `with size as (insert into modificadores (local_id, nombre, opciones) values ($1::text::uuid, 'Tamaño', $2::text::jsonb) returning id)
       update productos set precio_base = 0, modificadores_ids = array[size.id] from size where nombre = 'Patatas bravas'`,
      restaurantId,
      JSON.stringify([
        { nombre: first, precio: price },
        { nombre: 'Para compartir', precio: 15 },
      ]),
    )
  await offerSizes('Media ración', 5)
  const page = await openPage('llevar')
  await press(page, 'Añadir Patatas bravas, Media ración, 5.00€')
  await press(page, 'Ver carrito')
  await see(page, 'Media ración')
  await press(page, 'Continuar')
  await page.getByLabel('Nombre').fill('Pía Luz')
  await page.getByLabel('Teléfono').fill('600 111 222')
  await page.getByLabel('Email').fill('pia@casa.test')
  // Between filling in the form and paying, the first size gets another name and goes from 5 to 9.
  // The cart still holds the old one, so the first attempt must stop and tell the new price.
  await offerSizes('Ración', 9)
  await press(page, 'Pagar con tarjeta')
  await see(page, '«Patatas bravas» ha cambiado. Mira cómo viene ahora. Ahora son 9.00€.')
  await press(page, 'Volver al carrito')
  // Without exact the search would also accept the old "Media ración", since it ignores case and
  // looks at parts.
  await page.getByRole('dialog').getByText('Ración', { exact: true }).waitFor()
  await press(page, 'Continuar')
  await press(page, 'Pagar con tarjeta')
  await see(page, 'Pago de prueba')
  await press(page, 'Pagar')
  await see(page, '¡Pedido recibido!')
  // Total and note show that the order was stored with the new size, not the one first put in the
  // cart.
  expect(
    await sql(
      `select total::float, items -> 0 ->> 'notas' as note from comandas where nombre_cliente = 'Pía Luz'`,
    ),
  ).toEqual([{ total: 9, note: 'Ración' }])
})

test('a dish shows its picture where that of another one could not be loaded', async () => {
  await sql(`update productos set imagen_url = '/gone.png' where nombre = 'Croquetas de jamón'`)
  const page = await openPage('llevar')
  await see(page, 'Croquetas de jamón')
  // The locator means whichever picture comes first at that moment. In the other category that is
  // a different dish, and the hiding of the broken one must not stick to it.
  const first = page.locator('#products img').first()
  await first.waitFor({ state: 'hidden' })
  await press(page, 'Fríos')
  await first.waitFor({ state: 'visible' })
})

test('ways of paying that are saved as they stand still take orders from the web', async () => {
  const office = await openOffice({ service, browser }, '#payments', { id: restaurantId, pin: '1111' })
  // Nothing is edited before saving: what the form writes by itself must not switch off ordering
  // from the web.
  await press(office, 'Guardar Cambios')
  await see(office, 'Integraciones actualizadas con éxito.')
  await (await openPage('llevar')).getByRole('button', { name: 'Añadir Croquetas de jamón' }).waitFor()
})

test('a paused service says so, and takes nothing', async () => {
  await changeNow(
    `pausa_servicios = '{"llevar": {"pausado": true, "motivo": "Sin gas", "hasta": null}}'`,
    `pausa_servicios = '{}'`,
  )
  const page = await openPage('llevar')
  await see(page, 'Sin gas')
  // The reason for the pause is awaited first, so the missing buttons are not those of a page that
  // is still loading.
  expect(await page.getByRole('button', { name: /Añadir/ }).count()).toBe(0)
})
