/** A telephone order on its whole road: taken at the till, cooked, carried to the door, and its cash counted at the closing. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openKitchen, openKitchenPage, stations } from './support/kitchen.ts'
import { ticketsOf } from './support/paper.ts'
import { signInRider } from './support/rider.ts'
import { browser, service, sql, startSite } from './support/site.ts'
import { openTill } from './support/till.ts'

startSite()

/**
 * One page for each person, opened before the test and kept open throughout, so that every step
 * has to reach the others without a reload.
 */
let till: Page
let kitchen: Page
let rider: Page
beforeAll(async () => {
  const restaurant = await openKitchen(service)
  // Clears away the opening of the till that is already there before `openTill` runs, so that the
  // closing at the end has only this order to account for.
  await sql('delete from apertura_caja')
  // Zone and rider are inserted although nothing reads from them: Postgres runs each insert in
  // `with` in any case. The prices make 9.5 + 14 = 23.5, above the minimum of 10, and the delivery
  // adds 2.5, which gives the 26 € followed from here on.
  await sql(
    `with menu as (
       insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id
     ), zone as (
       insert into zonas_reparto (local_id, nombre, km_max, coste_envio, pedido_minimo)
       values ($1::text::uuid, 'Centro', 2, 2.5, 10)
     ), person as (
       insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Ana', 'Repartidor', '9753')
     )
     insert into productos (local_id, categoria_id, estacion_id, nombre, precio_base)
     select $1::text::uuid, menu.id, $2::text::uuid, dish.* from menu, (values ('Croquetas', 9.5), ('Dorada', 14)) dish`,
    restaurant,
    stations.grill,
  )
  till = await openTill(browser, service, restaurant)
  kitchen = await openKitchenPage(browser, service, restaurant)
  rider = await signInRider(browser, service.url, restaurant, '9753')
})

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).click()
const field = (label: string) => till.getByRole('textbox', { name: label })
const sees = (page: Page, text: string) => page.getByText(text).first().waitFor()

test('what the customer is told, the bag says, the rider collects and the till counts is one amount', async () => {
  await press(till, /Reparto$/)
  await press(till, /Nuevo pedido/)
  // Typed key by key, as at a real till, instead of being filled in at once.
  await field('Teléfono').pressSequentially('600111222')
  await field('Nombre del cliente').fill('Marta')
  await field('Calle y número').fill('Calle Sol 3')
  await till.getByLabel('Zona de envío').selectOption({ index: 1 })
  for (const dish of [/^Croquetas/, /^Dorada/]) await press(till, dish)
  await field('Cliente paga con').fill('50')
  // 50 less 26. The rider's screen and the ticket on the bag must later name the same change.
  await sees(till, 'Cambio a devolver 24.00€')
  await press(till, 'ENVIAR PEDIDO')
  await sees(till, '✅ Domicilio · Marta · 26.00€')

  // The `s` flag lets the dot run over line breaks between the address and the number of articles.
  await press(rider, /Calle Sol 3.*artículos/s)
  await press(rider, 'ACEPTAR SERVICIO')
  // Each dish is ticked off by itself before the whole order is called ready, and only then can
  // the rider confirm the pickup.
  for (const dish of ['CROQUETAS', 'DORADA']) await kitchen.locator('[id^=item-]', { hasText: dish }).click()
  await press(kitchen, /TODO LISTO/)
  await press(rider, 'Entendido')
  await press(rider, 'Confirmar Recogida')
  await sees(rider, '26.00€')
  await sees(rider, 'Cambio: 24.00€')
  await press(rider, 'Marcar como Entregado')
  const bag = (await ticketsOf(service)).find(({ text }) => text.includes('CHECKLIST BOLSA'))
  // Accepts a comma or a point in the amounts, and any lines between the total and the change. If
  // no such ticket was printed, `bag` is undefined and the check fails.
  expect(bag?.text).toMatch(/26[.,]00[\s\S]*CAMBIO: 24[.,]00/)

  // The cash is still with the rider after the delivery; it is taken in at the till here, before
  // the drawer is counted.
  await press(till, /CONFIRMAR COBRO/)
  await till.getByRole('dialog', { name: 'Ana' }).getByText('26.00€').waitFor()
  await press(till, 'Confirmar')
  await sees(till, '✅ Cobro confirmado')

  // 100 € were in the drawer
  await press(till, 'Caja')
  // The drawer must hold 100 + 26 = 126: two notes of 50, one of 20, one of 5 and a coin of 1. The
  // euro sign in each pattern keeps `5€` from matching the 50.
  for (const face of [/^50€ /, /^20€ /, /^5€ /, /^1€ /]) {
    await press(till, face)
    // The count is typed on the keypad: 2 for the notes of 50, 1 for the rest.
    await press(till, face.source.includes('50') ? '2' : '1')
  }
  await press(till, 'Confirmar Conteo')
  await till.waitForTimeout(350)
  await press(till, 'Siguiente')
  await sees(till, 'Caja cuadrada exactamente')
  await till.waitForTimeout(350)
  await press(till, 'Continuar')
  await till.waitForTimeout(350)
  await press(till, /^Guardar/)
  // Asks again until the closing is stored, as the press does not wait for it. Exactly one closing
  // may exist, with the 26 € as delivery and nothing missing.
  await expect
    .poll(() =>
      sql('select total_domicilio::float as delivered, diferencia::float as missing from cierre_caja'),
    )
    .toEqual([{ delivered: 26, missing: 0 }])
})
