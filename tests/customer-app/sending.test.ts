/** Guests order from their phones: what they send reaches kitchen, till and waiter like a waiter's order, and once. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openDiner } from '../support/diner.ts'
import { openKitchen, openKitchenPage, stations } from '../support/kitchen.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { loseNextAnswer, openWaiterPage } from '../support/waiter.ts'

// The six tests share a restaurant and take the tables 1 to 6, one each, so the orders of a table
// are those of a single test.
startSite()

let restaurant: string
beforeAll(async () => {
  restaurant = await openKitchen(service)
  // Every dish costs 10, which makes totals easy to read as a number of dishes. The Flan is the
  // one dessert, and the third test expects it as a suggestion.
  await sql(
    `with menu as (
      insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos'), ($1::text::uuid, 'Postres')
      returning id, nombre
    )
    insert into productos (local_id, categoria_id, estacion_id, nombre, precio_base)
    select $1::text::uuid, menu.id, $2::text::uuid, dish, 10 from menu join (
      values ('Platos', 'Croquetas'), ('Platos', 'Gambas'), ('Platos', 'Solomillo'), ('Platos', 'Percebes'), ('Postres', 'Flan')
    ) dishes (category, dish) on category = menu.nombre`,
    restaurant,
    stations.grill,
  )
  // With its cheapest size the Flan comes to 11.50, the price under which it is suggested later.
  await sql(
    `with size as (insert into modificadores (local_id, nombre, opciones)
        values ($1::text::uuid, 'Tamaño', '[{"nombre": "Pequeño", "precio": 1.5}, {"nombre": "Grande", "precio": 3}]') returning id)
     update productos set modificadores_ids = array[size.id] from size where nombre = 'Flan'`,
    restaurant,
  )
})

const press = (phone: Page, name: string | RegExp) => phone.getByRole('button', { name }).click()

/** Puts a dish into the cart and opens it. */
async function choose(phone: Page, dish: string) {
  await press(phone, `Añadir ${dish}`)
  await press(phone, 'Mi Pedido')
  await phone.getByRole('dialog', { name: 'Tu Pedido' }).waitFor()
}

/** The screen is dark, and half a minute has passed. */
async function putAway(phone: Page, table: string, name: string) {
  // Names repeat from table to table, so the diner is looked up in the session that is open at the
  // given table. $1 is the name and $2 the table, in both statements below.
  const diner = 'nombre = $1 and sesion_id = (select sesion_actual_id from mesas where numero_mesa = $2)'
  await phone.evaluate(() => {
    // A property on the document itself covers the one the browser provides. Changing it raises no
    // event, so the event is sent by hand for the page to notice.
    Object.defineProperty(document, 'hidden', { value: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })
  // a request that was on its way still says that it is awake
  await expect
    .poll(async () => {
      // 31 seconds is just beyond the 30 that the query looks back. Each attempt sets the time
      // back, leaves 300 ms for a late request, and looks whether one has renewed it; the loop
      // ends when none has.
      await sql(
        `update comensales set ultima_conexion = now() - interval '31 seconds' where ${diner}`,
        name,
        table,
      )
      await phone.waitForTimeout(300)
      return sql(
        `select from comensales where ${diner} and ultima_conexion > now() - interval '30 seconds'`,
        name,
        table,
      )
    })
    .toEqual([])
}

/** What was ordered at a table, order by order. */
const ordersAt = async (table: string) => {
  // One text for each order, the oldest first, such as “Ana: Croquetas, Luis: Solomillo”. Two
  // dishes in one text were sent together; two texts mean two orders.
  const found = await sql<{ dishes: string }>(
    `select (select string_agg(concat(line ->> 'comensal_nombre', ': ', line ->> 'nombre'), ', ') from jsonb_array_elements(items) line)
      as dishes from comandas where mesa_id = (select id from mesas where numero_mesa = $1) order by creado_el`,
    table,
  )
  return found.map(({ dishes }) => dishes)
}

test('the last one to get ready sends for the table, and everybody at work hears of it', async () => {
  // The pages of the staff are open before anybody orders, so what they show later has come to
  // them while they were running.
  const kitchen = await openKitchenPage(browser, service, restaurant)
  const till = await openTill(browser, service, restaurant)
  const waiter = await openWaiterPage(browser, service, restaurant)
  const [ana, luis] = [
    await openDiner(browser, service, '1', 'Ana'),
    await openDiner(browser, service, '1', 'Luis'),
  ]
  await till.getByRole('button', { name: /^Mesa 1, ocupada/ }).click()

  await choose(ana, 'Croquetas')
  await choose(luis, 'Solomillo')
  await press(luis, '¡Listo!')
  // Watched from before the order is sent, and awaited further down, so a notice that shows only
  // for a moment is not missed.
  const noticed = till.getByText('Nuevo pedido recibido en Mesa 1').waitFor()
  await press(ana, 'Enviar Pedido a Cocina')
  await luis.getByText('¡Pedido enviado a cocina!').waitFor()
  // their phones are put away
  await Promise.all([ana.context().close(), luis.context().close()])

  const card = kitchen.getByRole('article', { name: 'Comanda 1' })
  await card.getByRole('button', { name: /CROQUETAS Por: Ana/ }).waitFor()
  await card.getByRole('button', { name: /SOLOMILLO Por: Luis/ }).waitFor()
  await noticed
  // Two dishes at 10 each, from two guests, on one bill.
  await till.getByRole('button', { name: /^Mesa 1, ocupada, 20.00€/ }).waitFor()
  await waiter.getByRole('button', { name: /^1 .*20.00€/s }).waitFor()
  const tickets = async () =>
    (await ticketsOf(service)).filter(({ text }) => /MESA 1.*1x Croquetas.*1x Solomillo/s.test(text))
  // One ticket must carry both dishes. Two separate ones, or the same one twice, would fail here.
  await expect.poll(tickets).toHaveLength(1)
  expect(await ordersAt('1')).toEqual(['Ana: Croquetas, Luis: Solomillo'])
}, 120_000)

test('two who get ready at the same moment make one order', async () => {
  const phones = [
    await openDiner(browser, service, '2', 'Ana'),
    await openDiner(browser, service, '2', 'Luis'),
  ]
  for (const phone of phones) await choose(phone, 'Gambas')
  // A gate for both phones: each request that says “ready” is held until the second has arrived,
  // then the two go on together. Without it one would nearly always be first, and the case of two
  // last ones would not occur.
  let both = () => {}
  const pressed = new Promise<void>(resolve => {
    both = resolve
  })
  let marks = 0
  for (const phone of phones) {
    // Both must know that the other is still missing before anyone presses; otherwise a phone
    // might think its guest alone and send a different request.
    await phone.getByText('Falta: ').waitFor()
    await phone.route('**/rpc/rpc_marcar_listo', async route => {
      if (++marks === 2) both()
      await pressed
      await route.continue()
    })
  }
  await Promise.all(phones.map(phone => press(phone, '¡Listo!')))
  await Promise.all(
    phones.map(phone => phone.getByRole('button', { name: 'La Cuenta', exact: true }).waitFor()),
  )
  // A single text with both names: neither phone has sent an order of its own, and no dish is in
  // twice.
  expect(await ordersAt('2')).toEqual(['Ana: Gambas, Luis: Gambas'])
}, 120_000)

test('nobody waits for a phone that sleeps; whoever is alone sends the own dishes, once though no answer comes', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '3', 'Ana'),
    await openDiner(browser, service, '3', 'Luis'),
  ]
  await choose(luis, 'Gambas')
  await choose(ana, 'Croquetas')
  await ana.getByText('Falta: Luis').waitFor()
  await putAway(luis, '3', 'Luis')
  // With Luis asleep Ana counts as alone, and the button speaks of one dish, her own.
  await press(ana, 'Confirmar Pedido (1 platos)')
  const suggested = ana.getByRole('dialog').locator('li', { hasText: 'Flan' })
  // The dessert is offered with its first size already chosen: 10 + 1.50.
  await expect.poll(() => suggested.textContent()).toMatch(/Pequeño\s+11.50€/)
  await suggested.getByRole('button', { name: 'Añadir Flan' }).click()
  // The order is taken but the phone does not hear of it, so it has to try again. The list below
  // shows that this makes no second order.
  await loseNextAnswer(ana, '**/rpc/confirmar_pedido_individual')
  await press(ana, 'Enviar Pedido')
  await ana.getByText('¡Pedido enviado a cocina!').waitFor()
  // The Gambas of Luis are not sent: he had chosen them but never said that he was ready.
  expect(await ordersAt('3')).toEqual(['Ana: Croquetas, Ana: Flan'])
  // 10 for the Croquetas and 11.50 for the Flan; the size has gone along as a note on its line.
  expect(await sql(`select total::float from comandas where items @> '[{"notas": "Pequeño"}]'`)).toEqual([
    { total: 21.5 },
  ])
  await ana.getByRole('button', { name: 'Mi Pedido' }).waitFor()
}, 120_000)

test('a dish that the kitchen has run out of holds the order back until its diner has chosen another one', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '4', 'Ana'),
    await openDiner(browser, service, '4', 'Luis'),
  ]
  await choose(luis, 'Percebes')
  await choose(ana, 'Croquetas')
  // Sold out while it lies in the cart. It is not put back on the menu, so tests further down
  // cannot order it.
  await sql(`update productos set activo = false where nombre = 'Percebes'`)
  await press(luis, '¡Listo!')
  await press(ana, 'Enviar Pedido a Cocina')
  for (const phone of [ana, luis]) await phone.getByText('Agotado en cocina: Percebes').waitFor()
  // The whole order waits, also the Croquetas, which are available.
  expect(await ordersAt('4')).toEqual([])

  await luis.getByRole('dialog').getByText('Agotado', { exact: true }).waitFor()
  await press(luis, 'Quitar Percebes')
  // Luis has nothing left in the cart, but his being ready is still needed: it releases the dish
  // of Ana.
  await press(luis, 'Enviar Pedido a Cocina')
  await ana.getByText('¡Pedido enviado a cocina!').waitFor()
  expect(await ordersAt('4')).toEqual(['Ana: Croquetas'])

  // who has paid looks at the ticket, and is not waited for
  await choose(luis, 'Solomillo')
  await press(luis, '¡Listo!')
  await luis.getByRole('button', { name: 'Esperando a compañeros' }).waitFor()
  // Written straight into the database as a payment of Ana. What ties it to her is the diner's id
  // in the customer data; the amount plays no part here.
  await sql(`insert into pagos (local_id, mesa_sesion_id, tipo_pago, metodo_pago, importe, datos_cliente)
    select c.local_id, c.sesion_id, 'parcial_por_items', 'Tarjeta (QR)', 1, jsonb_build_object('comensal_id', c.id)
    from comensales c join mesas m on m.sesion_actual_id = c.sesion_id where numero_mesa = '4' and c.nombre = 'Ana'`)
  // Nobody presses anything more: once Ana no longer counts, the order of Luis goes out by itself,
  // within 20 seconds.
  await expect.poll(() => ordersAt('4'), { timeout: 20_000 }).toEqual(['Ana: Croquetas', 'Luis: Solomillo'])
}, 120_000)

test('who is ready may put the phone away: the dishes go with those of the others', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '5', 'Ana'),
    await openDiner(browser, service, '5', 'Luis'),
  ]
  await choose(luis, 'Solomillo')
  await press(luis, '¡Listo!')
  await luis.getByText('Falta: Ana').waitFor()
  // The phone is put away after it shows that it waits for the others, so that its “ready” has
  // surely been taken in.
  await luis.getByRole('button', { name: 'Esperando a compañeros' }).waitFor()
  await putAway(luis, '5', 'Luis')
  await choose(ana, 'Croquetas')
  await ana.getByText('1 ACTIVOS / 2 TOTAL').waitFor()
  await press(ana, 'Enviar Pedido a Cocina')
  await ana.getByText('¡VUESTRO PEDIDO SE HA ENVIADO').waitFor()
  // Luis sleeps here as in the third test, but he had said that he was ready, so his dish goes
  // along with the order of Ana.
  expect(await ordersAt('5')).toEqual(['Luis: Solomillo, Ana: Croquetas'])
}, 120_000)

test('what guests have left in their phones’ cart is sent by the till, once', async () => {
  const ana = await openDiner(browser, service, '6', 'Ana')
  await choose(ana, 'Croquetas')
  const till = await openTill(browser, service, restaurant)
  await till.getByRole('button', { name: /^Mesa 6, ocupada/ }).click()
  await press(till, 'ENVIAR A COCINA')
  await till.getByText('1x Croquetas (Ana)').waitFor()
  // The till loses the answer as a phone did above, and its second attempt must find the cart
  // already sent.
  await loseNextAnswer(till, '**/rpc/rpc_enviar_carrito')
  // Anchored, because plain “Enviar” would also match “ENVIAR A COCINA”.
  await press(till, /^Enviar$/)
  await ana.getByText('¡Pedido enviado a cocina!').waitFor()
  await till.getByText('Carrito Detectado').waitFor({ state: 'detached' })
  await till.getByRole('region', { name: 'Resumen de Cuenta' }).getByText('Croquetas').waitFor()
  // Exactly one order, still under the name of the guest who chose the dish, though the till has
  // sent it.
  expect(await ordersAt('6')).toEqual(['Ana: Croquetas'])
}, 120_000)
