/** Riders on their phones: who gets an order, and what becomes of their steps where there is no signal. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { CustomerBag } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'
import { signInRider } from '../support/rider.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openRestaurant } from '../support/waiter.ts'
import { wireTo } from '../support/wire.ts'

// Plays riders on their phones against one restaurant, with orders put straight into `comandas`
// and changed there as till, kitchen and customer would. The phones reach the service through
// `wire`, which can take the signal from one context and give it back. A typical test accepts
// orders with a signal, works without it, changes the rows meanwhile, and then compares page and
// database once the signal returns. Restaurant and riders are shared by the tests, so orders are
// cleared before each one, and changed settings are put back.
startSite()

/**
 * Both are set in beforeAll, so they can be used inside tests and helpers but not while the file
 * is being loaded.
 */
let wire: Awaited<ReturnType<typeof wireTo>>
let restaurant: string
beforeAll(async () => {
  wire = await wireTo(service)
  restaurant = await openRestaurant(service)
  for (const [name, pin] of [
    ['Ana', '1357'],
    ['Iván', '9753'],
  ])
    await sql(
      `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, $2, 'Repartidor', $3)`,
      ...[restaurant, name, pin],
    )
})
// If beforeAll failed, `wire` is still undefined; the question mark keeps this step from adding a
// second error to the first.
afterAll(() => wire?.close())

const stored = async (id: string) =>
  (await sql<Rows['comandas']>('select * from comandas where id = $1::text::uuid', id))[0]

/**
 * The single dish costs 20, and the sums expected below rest on it: 50 in hand gives 30 in change,
 * and 10 leaves 10 missing. `more` is spread last, so it may replace the name or the address.
 */
async function aDelivery(direccion: string, more: Partial<CustomerBag> = {}, estado = 'listo') {
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, tipo, estado, items, datos_cliente)
     values ($1::text::uuid, 'Domicilio', $3, '[{"nombre": "Paella", "precio_unitario": 20}]', $2::text::jsonb)
     returning id`,
    ...[restaurant, JSON.stringify({ nombre: 'Marta', direccion, ...more }), estado],
  )
  return id
}

/**
 * Another restaurant, to which an order can be moved to take it out of the rider's reach.
 */
async function elsewhere() {
  const [{ id }] = await sql<{ id: string }>(`insert into locales (nombre) values ('Casa Luis') returning id`)
  return id
}

// a rider has only the deliveries of one test before him
beforeEach(() => sql(`update comandas set estado = 'cancelada' where estado not in ('pagada', 'cancelada')`))

/** A rider at his list of deliveries. */
const signIn = (pin: string, how?: { live: boolean }) => signInRider(browser, wire.url, restaurant, pin, how)

/**
 * The name is matched in part, so an address is enough to find the button of its order.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name }).click()
const sees = (page: Page, text: string) => page.getByText(text).first().waitFor()

test('of two riders who accept one order one has it; the other one hears who, and sees it no more', async () => {
  const order = await aDelivery('Calle Sol 3')
  // Each rider has a page of his own. Both open the order before either accepts it, so both see it
  // as free.
  const [ana, ivan] = await Promise.all([signIn('1357'), signIn('9753', { live: false })])
  for (const page of [ana, ivan]) await press(page, 'Calle Sol 3')
  // he hears of nothing until he presses
  let isDeaf = true
  // The flag is read at each request, so the one route first cuts Iván's reads and later lets them
  // pass.
  await ivan.route('**/rest/comandas*', route => (isDeaf ? route.abort() : route.continue()))
  // The reads open again as soon as the accept call leaves, so that his page can learn who has the
  // order.
  ivan.on('request', request => {
    if (request.url().includes('rpc_aceptar')) isDeaf = false
  })
  await press(ana, 'ACEPTAR SERVICIO')
  // Ana's success must be on the screen before Iván presses; otherwise either of them could win.
  await sees(ana, 'Pedido Aceptado')
  await press(ivan, 'ACEPTAR SERVICIO')
  await sees(ivan, 'Este pedido lo lleva Ana.')
  await press(ivan, 'Entendido')
  await press(ivan, 'Volver al inicio')
  await sees(ivan, 'No hay pedidos pendientes.')
  expect((await stored(order)).datos_cliente).toMatchObject({
    repartidor_nombre: 'Ana',
    estado_reparto: 'asignado',
  })
  await Promise.all([ana, ivan].map(page => page.context().close()))
})

test('what is done without a signal outlives the page, and is stored in its order when the signal is back', async () => {
  // Two orders for two endings: one is delivered without a signal, the other is cancelled while
  // the rider cannot hear of it.
  const [paid, cancelled] = [
    await aDelivery('Calle Luna 5', { cambio_de: 50 }),
    await aDelivery('Plaza Mayor 1'),
  ]
  const page = await signIn('1357')
  const context = page.context()
  await press(page, 'Plaza Mayor 1')
  await press(page, 'ACEPTAR SERVICIO')
  await press(page, 'Todos los pedidos')
  await press(page, 'Calle Luna 5')
  await press(page, 'ACEPTAR SERVICIO')
  await sees(page, 'Pedido Aceptado')
  // the phone has the page by now
  await page.waitForFunction(async () => {
    // Without a cache there is no name, the result is falsy and the wait goes on. The page must be
    // stored in it, because the reload without a signal has nothing else to load from.
    const [name] = await caches.keys()
    return name && (await (await caches.open(name)).match('/rider-panel/index'))
  })

  await wire.loseSignal(context)
  // `left` and `done` enclose the offline steps, so that the stored times can be checked against
  // them at the end.
  const left = Date.now()
  await press(page, 'Confirmar Recogida')
  await press(page, 'Marcar como Entregado')
  await sees(page, '¡Pedido Entregado!')
  await press(page, 'Volver al inicio')
  await press(page, 'Plaza Mayor 1')
  await press(page, 'Confirmar Recogida')
  // Three steps are waiting, two for one order and one for the other. The notice counts orders, so
  // it says 2.
  await sees(page, 'Sin enviar todavía: 2 pedidos.')
  const done = Date.now()
  // Changed in the database while the phone has no signal, so the rider's pick-up meets an order
  // that is already cancelled.
  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, cancelled)

  await page.reload()
  await sees(page, 'Sin enviar todavía: 2 pedidos.')
  await press(page, 'Calle Luna 5')
  await sees(page, '¡Pedido Entregado!')
  // The customer pays with 50 for an order of 20. The sum must survive the reload without a
  // signal.
  await sees(page, 'Cambio: 30.00€')
  // The page says delivered while the database still has the old state, which proves that nothing
  // has slipped through yet.
  expect((await stored(paid)).estado).toBe('listo')

  await wire.findSignal(context)
  await sees(page, 'El pedido ya está cancelado.')
  const { estado, datos_cliente: bag } = await stored(paid)
  expect([estado, bag.cobrado_por_rider]).toEqual(['entregado', true])
  // Pick-up and delivery must lie between `left` and `done`. Times taken at sending would come
  // after `done`, since the signal returned later, and would break the order.
  const times = [left, bag.recogido_el, bag.entregado_el, done].map(time => +new Date(time as string))
  expect(times).toEqual([...times].sort((a, b) => a - b))
  // A step for a cancelled order is dropped, and leaves no pick-up time in it.
  expect((await stored(cancelled)).datos_cliente.recogido_el).toBeUndefined()
  await press(page, 'Entendido')
  // The notice goes when neither order has steps left, the refused one included.
  await page.getByText('Sin enviar todavía').first().waitFor({ state: 'detached' })
})

test('a customer pays at the door in another way than was said, of those that the restaurant takes', async () => {
  // Two methods are allowed, so that the card can be shown to be missing from the choice.
  await sql(
    `update locales set config_servicio = '{"metodos_pago_domicilio": ["Efectivo", "Bizum"]}' where id = '${restaurant}'`,
  )
  const order = await aDelivery('Calle Luna 5', { metodo_pago_cliente: 'Efectivo', cambio_de: 10 })
  const page = await signIn('1357')
  await press(page, 'Calle Luna 5')
  // 10 in hand for an order of 20 leaves 10 missing, and the rider is told before he accepts.
  await sees(page, 'No llega: faltan 10.00€')
  await press(page, 'ACEPTAR SERVICIO')
  await press(page, 'Confirmar Recogida')
  await press(page, 'Bizum')
  await sees(page, 'Cobrar con Bizum')
  // count() does not wait, so it comes after the text for Bizum, when the choice is surely on the
  // page.
  expect(await page.getByRole('button', { name: 'Tarjeta' }).count()).toBe(0)
  await press(page, 'Marcar como Entregado')
  await sees(page, '¡Pedido Entregado!')
  expect((await stored(order)).datos_cliente).toMatchObject({
    metodo_pago_cliente: 'Bizum',
    cobrado_por_rider: true,
  })
  // The next tests use the same restaurant and expect its usual settings.
  await sql(`update locales set config_servicio = '{}' where id = '${restaurant}'`)
  await page.context().close()
})

test('a customer who pays at the till and at the door, and one whose order is cancelled, are told with their money', async () => {
  const [paid, cancelled] = [await aDelivery('Calle Luna 5'), await aDelivery('Plaza Mayor 1')]
  const page = await signIn('1357')
  for (const address of ['Calle Luna 5', 'Plaza Mayor 1']) {
    await press(page, address)
    await press(page, 'ACEPTAR SERVICIO')
    // Each acceptance must be answered before the rider goes on, because the signal is cut right
    // after this loop.
    await sees(page, 'Pedido Aceptado')
    await press(page, 'Todos los pedidos')
  }
  await wire.loseSignal(page.context())
  for (const address of ['Calle Luna 5', 'Plaza Mayor 1']) {
    await press(page, address)
    await press(page, 'Confirmar Recogida')
    await press(page, 'Marcar como Entregado')
    await press(page, 'Volver al inicio')
  }
  // Both changes are stored before the signal comes back, so the waiting steps run into them. Here
  // the sum due falls from 20 to 0, although the rider has collected 20.
  await sql('update comandas set pagado = true where id = $1::text::uuid', paid)
  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, cancelled)
  await wire.findSignal(page.context())
  await sees(page, 'había que cobrar 0.00€, no 20.00€. Dilo en caja.')
  await press(page, 'Entendido')
  await sees(page, 'El pedido ya está cancelado. Si has cobrado 20.00€ en la puerta, dilo en caja.')
  await press(page, 'Entendido')
  // Payment at the till changes the money and not the delivery, which is stored all the same.
  expect((await stored(paid)).estado).toBe('entregado')
  await page.context().close()
})

test('the rider calls the customer, and hears of another address on the way', async () => {
  const order = await aDelivery('Calle Luna 5', { telefono: '600 111 222' })
  const page = await signIn('1357')
  await press(page, 'Calle Luna 5')
  await press(page, 'ACEPTAR SERVICIO')
  await sees(page, 'Pedido Aceptado')
  // The spaces in the stored number are taken out for the link.
  expect(await page.getByRole('link', { name: 'Llamar' }).getAttribute('href')).toBe('tel:600111222')
  // `||` replaces the address inside the JSON and keeps the other keys, among them those that say
  // who has the order.
  await sql(
    `update comandas set datos_cliente = datos_cliente || '{"direccion": "Calle Sol 9"}' where id = $1::text::uuid`,
    order,
  )
  await sees(page, 'Ahora se entrega en: Calle Sol 9')
  await press(page, 'Entendido')
  // the customer comes for it himself
  await sql(
    `update comandas set tipo = 'Para Llevar', datos_cliente = datos_cliente - '{repartidor_nombre,repartidor_id}'::text[]
     where id = $1::text::uuid`,
    order,
  )
  // The update above removes the rider's name and id and makes the order one for collection, so
  // his page must let go of it.
  await sees(page, 'Ya no entregas tú el pedido de Marta.')
  await page.context().close()
})

test("the phone's way back leads from an order to the list, and never to the PIN pad", async () => {
  await aDelivery('Calle Sol 3')
  const page = await signIn('1357')
  await press(page, 'Calle Sol 3')
  await sees(page, 'Punto de Entrega')
  // Going back three times asks for more than the one step he took, so the list has to hold its
  // place.
  for (let once = 0; once < 3; once++) {
    await page.goBack()
    await sees(page, '1 pedido')
  }
  await page.context().close()
})

test('new and ready deliveries are told; a link opens one, but none of another restaurant', async () => {
  const page = await signIn('9753')
  // Waits until the page is online, since an order stored earlier could be part of the first list
  // and not be announced.
  await sees(page, 'Online')
  // one for later is told when the kitchen begins with it
  const later = await aDelivery('Calle Ancha 9', { hora_recogida: '21:30' }, 'pendiente_pago')
  // Silence gives nothing to wait for, so a short fixed pause gives a wrong announcement time to
  // appear.
  await page.waitForTimeout(300)
  expect(await page.getByText(/^Nuevo pedido/).count()).toBe(0)
  await sql(`update comandas set estado = 'en_cocina' where id = $1::text::uuid`, later)
  // An order is called by the last four characters of its id.
  await sees(page, `Nuevo pedido #${later.slice(-4)}`)
  await sees(page, 'Entrega: 21:30')
  const order = await aDelivery('Calle Ancha 7', { tipo_cobro: 'plataforma' }, 'en_cocina')
  await sees(page, `Nuevo pedido #${order.slice(-4)}`)
  await sql(`update comandas set estado = 'listo' where id = $1::text::uuid`, order)
  await sees(page, 'El pedido de Marta está listo para recoger.')
  await press(page, 'Entendido')

  await page.goto(`${wire.url}/rider-panel/index?oid=${order}`)
  // The order was charged by a platform, so the rider has nothing to collect.
  await sees(page, 'Pagado')
  await press(page, 'ACEPTAR SERVICIO')
  await sees(page, 'Pedido Aceptado')
  // The address keeps the order's id, and the rider has even accepted it. After the move to
  // another restaurant the reload must still refuse it.
  await sql(
    `update comandas set local_id = $2::text::uuid where id = $1::text::uuid`,
    order,
    await elsewhere(),
  )
  await page.reload()
  await sees(page, 'El pedido solicitado no existe o ya no está disponible.')
})
