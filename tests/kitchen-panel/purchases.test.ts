/** The cook and the owner fill one order, which goes to the suppliers and comes. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { openKitchen, openKitchenPage } from '../support/kitchen.ts'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

let restaurant: string

startSite()
beforeAll(async () => {
  restaurant = await openKitchen(service)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, restaurant)
  // Both products come from one supplier with a usual amount of 4 kg, but only Harina is
  // recurrent, through the comparison name = 'Harina'.
  await sql(
    `with market as (
       insert into proveedores (local_id, nombre, telefono) values ($1::text::uuid, 'Huerta', '+34 600 100 201') returning *
     )
     insert into ingredientes (local_id, nombre, unidad_medida, cantidad_habitual, es_recurrente, proveedor_id)
     select local_id, name, 'kg', 4, name = 'Harina', id from market, unnest(array['Tomate', 'Harina']) name`,
    restaurant,
  )
})

// Orders are cleared before each test, while the supplier and the products stay.
beforeEach(() => sql('delete from pedidos_cocina'))

/**
 * The last match is taken because a dialog can repeat the name of a button on the page, as
 * «Añadir» does: the first press opens the form, the second confirms it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const says = (page: Page, words: string | RegExp) => page.getByText(words).first().waitFor()

/** The addresses of the conversations that the page opens from now on. */
async function conversations(page: Page) {
  // Replaces the page's own open, so that no window appears and each address is written down
  // instead. It has to run before the button is pressed, and a reload of the page would undo it.
  await page.evaluate(() => {
    Object.assign(globalThis, { written: [], open: (address: string) => void written.push(address) })
  })
  return () => page.evaluate(() => written.map(address => decodeURIComponent(address)))
}
/**
 * Declared for the type checker alone; the function that uses the name runs inside the browser
 * page, where the array was put.
 */
declare const written: string[]

test('two people on one order, until it is received', async () => {
  const cook = await openKitchenPage(browser, service, restaurant)
  await press(cook, 'Cocina')
  await cook.getByRole('button', { name: /Pedidos/ }).click()
  await says(cook, /Pedido vacío/)

  // refused, then stored with the answer lost on the way: in the end it is there once
  const adding = '**/rpc_anadir_al_pedido_cocina'
  await cook.route(
    adding,
    route => route.fulfill({ status: 403, json: { message: 'No puedes', code: '42501' } }),
    {
      times: 1,
    },
  )
  await press(cook, 'Añadir')
  await cook.getByLabel('Producto').fill('Tomate')
  // The usual amount appears after the product is chosen. Waiting for it keeps it from overwriting
  // the amount that is typed next.
  await expect.poll(() => cook.getByLabel('Cantidad').inputValue()).toBe('4')
  await cook.getByLabel('Cantidad').fill('1.250')
  await press(cook, 'Añadir')
  await says(cook, /No puedes/)
  // The request reaches the service and is carried out, then the page is told that the connection
  // failed.
  await cook.route(adding, route => route.fetch().then(() => route.abort()), { times: 1 })
  await press(cook, 'Añadir')
  // The lookahead passes over the earlier refusal, which may still be on the screen, and waits for
  // a different error.
  await says(cook, /Error al guardar: (?!No puedes)/)
  await press(cook, 'Añadir')
  await says(cook, '1.25 kg')
  // Still one line after three attempts: one refused, one stored without an answer, one repeated.
  await says(cook, '1 línea')

  const owner = await openOffice({ service, browser }, '#cocina/pedidos', { id: restaurant })
  await says(owner, '1.25 kg')
  await press(owner, 'Recurrentes')
  await says(owner, '2 líneas')

  // the cook does not send what was not on the screen, and the message has all that was sent
  await press(cook, 'Avanzar →')
  // The first press sends nothing, because the owner's Harina had come in since. It brings the new
  // line to the screen, and the second press further down sends.
  await says(cook, /Alguien ha añadido/)
  await says(cook, 'Harina')
  const messages = await conversations(cook)
  await press(cook, 'WhatsApp')
  const [message] = await messages()
  // The phone was stored as +34 600 100 201; the address needs it in digits alone.
  expect(message).toMatch(/\/34600100201\?text=🛒 \*PEDIDO - /)
  expect(message).toContain('Proveedor: Huerta\n\n• Tomate: 1.25 kg\n• Harina: 4 kg')
  await press(cook, 'Avanzar →')
  await says(cook, 'enviado')

  // the owner, who still sees the draft, does not take it for received
  await press(owner, 'Avanzar →')
  // On the owner's page this press was meant to send the draft. Taken as a plain step forward, it
  // would have marked the sent order as received.
  await says(owner, /El pedido está ya enviado/)
  await says(owner, 'Pedido vacío')
  await owner.getByRole('navigation', { name: 'Otros pedidos' }).getByRole('button').click()
  await says(owner, '2 líneas')
  await press(owner, 'Avanzar →')
  await says(owner, /Recibido\. Nuevo borrador/)

  await press(cook, 'Avanzar →')
  await says(cook, /El pedido está ya recibido/)
  await says(cook, /Pedido vacío/)
  await press(cook, 'Historial')
  await says(cook, /Recibido: /)
  // One row, so the new draft that was announced is not stored yet while it is empty.
  expect(await sql('select estado from pedidos_cocina')).toEqual([{ estado: 'recibido' }])
})

test('what runs out and what always comes is added in two taps; a step too far is taken back', async () => {
  // A stock of 1 against a minimum of 2 puts Tomate, and not Harina, on the list of what runs
  // short.
  await sql(`update ingredientes set stock_actual = 1, stock_minimo = 2 where nombre = 'Tomate'`)
  const cook = await openKitchenPage(browser, service, restaurant)
  await press(cook, 'Cocina')
  await cook.getByRole('button', { name: /Pedidos/ }).click()
  await says(cook, '1 producto bajo mínimo:')
  await press(cook, 'Añadir al pedido')
  await says(cook, '1 línea')
  await press(cook, 'Recurrentes')
  const offered = cook.getByRole('dialog', { name: 'Productos recurrentes' })
  await offered
    .getByLabel(/Harina/)
    .first()
    .fill('0')
  await press(cook, 'Añadir todos')
  // An amount of 0 is refused and the dialog stays open, so that the amount can be corrected in
  // place. A comma is then read as a decimal point: «2,5» becomes 2.5 kg.
  await says(cook, /Pon cantidad > 0/)
  await offered
    .getByLabel(/Harina/)
    .first()
    .fill('2,5')
  await press(cook, 'Añadir todos')
  await says(cook, '2.5 kg')

  await press(cook, 'Avanzar →')
  await says(cook, 'enviado')
  await press(cook, 'Avanzar →')
  await says(cook, 'Pedido completado ✓')

  // it is taken back after a look at something else, too
  await press(cook, 'Libro de platos')
  await cook.getByRole('button', { name: /Pedidos/ }).click()
  // Each press goes back one state, from received to sent and from sent to draft.
  await press(cook, 'Deshacer estado')
  await says(cook, 'Deshecho a enviado')
  await press(cook, 'Deshacer estado')
  await says(cook, 'Deshecho a borrador')
  // The dates go together with the state; a draft that kept them would still look sent or
  // received.
  expect(
    await sql('select enviado_el, recibido_el from pedidos_cocina order by creado_el desc limit 1'),
  ).toEqual([{ enviado_el: null, recibido_el: null }])
})
