/** Two parties at one table, one after the other: the second inherits nothing, and what the first has paid still comes out. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openDiner } from '../support/diner.ts'
import { openKitchen, openKitchenPage, stations } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { agreeTo, openWaiterPage } from '../support/waiter.ts'

// One restaurant and one database serve the three tests, which take tables 2, 4 and 3. The first
// also looks at the payments of the whole restaurant, so it has to stay ahead of the others that
// pay.
startSite()

let restaurant: string
beforeAll(async () => {
  restaurant = await openKitchen(service)
  // The prices are chosen so that a bill shows whose dishes it holds: 18 for the first party, 4.90
  // for the next, and 22.90 if the two were mixed. All dishes go to one station, whose screen the
  // test opens.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
     insert into productos (local_id, categoria_id, estacion_id, nombre, precio_base)
     select $1::text::uuid, id, $2::text::uuid, dish, price from menu,
       (values ('Lubina', 18), ('Bravas', 6.4), ('Flan', 4.9)) dishes (dish, price)`,
    restaurant,
    stations.grill,
  )
})

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()

/**
 * Meant for a guest who has nobody else to wait for at the table: the cart is confirmed at once,
 * and the function returns when the kitchen has the order.
 */
async function order(phone: Page, dish: string) {
  await press(phone, `Añadir ${dish}`)
  await press(phone, 'Mi Pedido')
  await press(phone, 'Confirmar Pedido')
  await phone.getByText('¡Pedido enviado a cocina!').waitFor()
}

test('who has paid by phone gets the dish, and who sits down next pays only the own one', async () => {
  const till = await openTill(browser, service, restaurant)
  const ana = await openDiner(browser, service, '2', 'Ana')
  await order(ana, 'Lubina')
  await press(ana, 'La Cuenta')
  await press(ana, /PAGAR TODO/)
  await ana.getByText('Pago de prueba').waitFor()
  await press(ana, 'Pagar')
  // Paying does not end the visit while the dish is still being cooked; the table stays with Ana
  // for now.
  await ana.getByText('La mesa sigue siendo vuestra').waitFor()
  await press(ana, 'Volver a la carta')

  const luis = await openDiner(browser, service, '2', 'Luis')
  // Luis sitting down is what ends her visit. Her phone says goodbye but goes on naming the dish
  // she has paid for.
  await ana.getByText('¡Gracias por visitarnos!').waitFor()
  await ana.getByText('1x Lubina (en cocina)').waitFor()
  expect(await luis.getByRole('button', { name: 'La Cuenta' }).count()).toBe(0)
  await order(luis, 'Flan')
  await press(luis, 'La Cuenta')
  await luis.getByRole('dialog').getByText('4.90€').first().waitFor()
  // Checked after the 4.90 has appeared, because counting does not wait and a bill still loading
  // would contain neither name.
  for (const hers of ['Ana', 'Lubina'])
    expect(await luis.getByRole('dialog').getByText(hers).count(), hers).toBe(0)

  // The till keeps the two parties apart: the amount of the table is the Flan alone, and the paid
  // dish is mentioned as still to be served.
  await press(till, /^Mesa 2, ocupada, 4.90€/)
  await till.getByText('ya pagada, falta por servir: 1x Lubina (en cocina)').waitFor()
  const kitchen = await openKitchenPage(browser, service, restaurant)
  await kitchen.locator('[id^=item-]', { hasText: 'LUBINA' }).click()
  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, 'Platos en el pase: 1')
  await press(waiter, 'Servido')
  // Her phone follows the dish to the end, although another party has the table by now; it may
  // take up to 30 seconds.
  await ana.getByText('1x Lubina').waitFor({ state: 'detached', timeout: 30_000 })

  await press(waiter, /^2 ocupada/)
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, 'COBRAR MESA')
  await press(waiter, 'Datáfono Banco')
  const [told] = await agreeTo(waiter, () => press(waiter, 'YA HA PAGADO'))
  expect(told).toContain('Mesa 2 cobrada con éxito')
  // Two payments in the order they were made. Had the waiter charged the whole table, the second
  // would be 22.90.
  expect(await sql('select importe::float as paid from pagos order by creado_el')).toEqual([
    { paid: 18 },
    { paid: 4.9 },
  ])
}, 120_000)

test('the waiter takes the next order where nobody hears of the guests who have paid: it is another bill', async () => {
  const ana = await openDiner(browser, service, '4', 'Ana')
  await order(ana, 'Lubina')
  await press(ana, 'La Cuenta')
  await press(ana, /PAGAR TODO/)
  await ana.getByText('Pago de prueba').waitFor()
  await press(ana, 'Pagar')
  await ana.getByText('La mesa sigue siendo vuestra').waitFor()
  await ana.context().close()
  // The page is closed first, otherwise it could report itself again and undo this. With the last
  // contact a minute back, Ana counts as gone, and no new guest has signed in to mark the change
  // of party.
  await sql(`update comensales set ultima_conexion = now() - interval '1 minute' where nombre = 'Ana'`)

  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, /^4 ocupada/)
  await press(waiter, 'Añadir Flan')
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, /^ENVIAR COMANDA/)
  await waiter.getByText('Pedido enviado a cocina').waitFor()
  await press(waiter, /^4 ocupada/)
  await press(waiter, /Pulsa para revisar pedido/)
  // The waiter's new order has opened a second bill, and the paid dish has moved to the one
  // before.
  await waiter.getByRole('region', { name: 'Cuenta anterior' }).getByText('Lubina').waitFor()

  const luis = await openDiner(browser, service, '4', 'Luis')
  await press(luis, 'La Cuenta')
  // Luis is asked for the Flan that the waiter entered, not for 22.90 with the Lubina of the
  // guests before.
  await luis.getByRole('dialog').getByText('4.90€').first().waitFor()
  expect(await luis.getByRole('dialog').getByText('Lubina').count()).toBe(0)
}, 120_000)

test('what somebody has chosen and left in the cart is not for the next guests, who say that they are others', async () => {
  const ana = await openDiner(browser, service, '3', 'Ana')
  await press(ana, 'Añadir Bravas')
  const inCart = () => sql(`select from carrito_compartido where item_data ->> 'nombre' = 'Bravas'`)
  // The dish must have reached the shared cart before the phone is closed, or there would be
  // nothing to inherit. The query selects no columns, as the number of rows is all that matters.
  await expect.poll(inCart).toHaveLength(1)
  await ana.context().close()
  await sql(`update comensales set ultima_conexion = now() - interval '1 minute' where nombre = 'Ana'`)

  // This phone is opened without a name: adding a dish brings up the question of who is sitting
  // here, and the name is asked for after that.
  const luis = await openDiner(browser, service, '3')
  await press(luis, 'Añadir Flan')
  await press(luis, 'Somos otros')
  await luis.getByText('dime tu nombre').waitFor()
  await luis.getByLabel('Tu nombre').fill('Luis')
  await press(luis, 'Siguiente')
  await press(luis, 'Mi Pedido')
  await press(luis, 'Más Flan')
  // The Flan chosen before the question is kept, and one more makes 2 × 4.90. With the forgotten
  // Bravas it would be 16.20.
  await luis.locator('#modal-cart-total', { hasText: '9.80€' }).waitFor()
  await press(luis, 'Confirmar Pedido')
  await luis.getByText('¡Pedido enviado a cocina!').waitFor()
  // Two pieces are one line of the order, so the name stands there once.
  expect(
    await sql(`select total::float, jsonb_path_query_array(items, '$[*].nombre') as dishes from comandas
      where mesa_id = (select id from mesas where numero_mesa = '3')`),
  ).toEqual([{ total: 9.8, dishes: ['Flan'] }])
}, 120_000)
