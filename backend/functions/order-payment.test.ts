/** Guests order on the restaurant's web page and pay on the trial card page, whose part is played here. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { WebReceipt } from '../../domain/web-orders.ts'
import { account, aDemo, callFunction, nobody, staff } from '../../tests/support/callers.ts'
import { mails } from '../../tests/support/mail.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import confirmOrderPayment from './confirm-order-payment.ts'
import createOrderPayment from './create-order-payment.ts'

startService()

/**
 * Filled anew before each test. The dish costs 10, and the prize costs 100 points.
 */
let restaurant: string
let dish: string
let prize: string

beforeEach(async () => {
  restaurant = await aDemo(db)
  const week = 'lunes martes miercoles jueves viernes sabado domingo'.split(' ')
  // Open all day on each weekday, so that the tests do not depend on the hour at which they run.
  // Those about closing change these hours themselves.
  const hours = Object.fromEntries(week.map(day => [day, { inicio: '00:00', fin: '23:59' }]))
  await sql(`update locales set nif_fiscal = 'B12345678', horarios = '${JSON.stringify(hours)}',
    config_servicio = '{"delivery": true, "tarifa_envio": 3, "minimo_delivery": 5, "codigos_postales_permitidos": ["11001"]}' where id = '${restaurant}'`)
  ;[{ id: dish }, { id: prize }] = await sql<{ id: string }>(
    `insert into productos (local_id, nombre, precio_base, es_premio, puntos_coste, orden)
     values ('${restaurant}', 'Croquetas', 10, false, 0, 1), ('${restaurant}', 'Flan', 4, true, 100, 2) returning id::text`,
  )
})

interface Answer {
  url: string
  redirect_url?: string
}

/**
 * By default a guest without an account orders two dishes at 10 each to take away, which makes the
 * total of 20. Each call has a new id, and whatever is passed in more replaces the defaults, the
 * id included.
 */
const send = (more: object = {}, caller: Caller = nobody) =>
  createOrderPayment(
    {
      id: randomUUID(),
      local_id: restaurant,
      tipo: 'Para Llevar',
      items: [{ producto_id: dish, cantidad: 2, es_canje: false }],
      total: 20,
      nombre: 'Ana',
      telefono: '600111222',
      email: 'ana@casa.test',
      return_url: `${service.url}/llevar/?local=${restaurant}`,
      ...more,
    },
    caller,
    service.ground,
  ) as Promise<Answer>

/**
 * The card page gets its session in the address to which the guest is sent. Tests use it to pay,
 * to ask how the order stands and to find its row.
 */
const sessionOf = ({ url }: Answer) => new URL(url).searchParams.get('pago') as string
/**
 * GET reads how the payment stands, and PUT pays it as the guest would.
 */
const onCardPage = (session: string, method = 'GET') =>
  fetch(`${service.url}/tarjeta/pagos/${session}`, { method }).then(answer => answer.json())
const confirm = (session_id: string) => confirmOrderPayment({ session_id }, nobody, service.ground)

/**
 * Payments are counted for each order, but tickets for the whole restaurant, so a second ticket
 * would show even if it belonged to no order in the list.
 */
const orders = () =>
  sql(
    `select tipo, estado, pagado, total::float, metodo_pago, (select count(*)::int from pagos where comanda_id = o.id) as payments,
       (select count(*)::int from tickets_fiscales where local_id = o.local_id) as tickets
     from comandas o where local_id = '${restaurant}'`,
  )

/**
 * The Swedish locale writes dates as 2025-03-09, the form that the order takes. The day is that of
 * Madrid, which around midnight can differ from the day in UTC.
 */
const dayAhead = (days: number) =>
  new Date(Date.now() + days * 86_400_000).toLocaleDateString('sv-SE', { timeZone: 'Europe/Madrid' })

/** Keeps the service from asking by itself, so that things happen in the order of the test. */
const holdOff = () =>
  sql(
    `update pending_table_payments set preguntar_el = now() + interval '1 hour' where preguntar_el is not null`,
  )

test('who pays and never comes back has ordered, once, with every till closed', async () => {
  const session = sessionOf(await send())
  // The till was opened nine hours ago and is closed now, so there is none to which the payment
  // could belong.
  await sql(`insert into apertura_caja (local_id, fondo_caja, activa, abierto_el, cerrado_el)
    values ('${restaurant}', 100, false, now() - interval '9 hours', now())`)
  await onCardPage(session, 'PUT')
  const placed = {
    tipo: 'Para Llevar',
    estado: 'en_cocina',
    pagado: true,
    total: 20,
    metodo_pago: 'Tarjeta (Web)',
    payments: 1,
    tickets: 1,
  }
  // Nothing has called confirm so far: the service itself finds out that the session was paid and
  // places the order.
  await expect.poll(orders, { timeout: 8000 }).toEqual([placed])
  // Three confirmations at once find the order already placed. The list afterwards still has one
  // order, one payment and one ticket.
  const answers = await Promise.all([confirm(session), confirm(session), confirm(session)])
  expect(answers[0]).toMatchObject({ estado: 'recibido', importe: 20 })
  expect(await orders()).toEqual([placed])
  // nobody cooks any more for those who come later
  await expect(send()).rejects.toThrow('La cocina ha cerrado')

  // the next till that opens counts it, and one that opens beside it does not
  for (const name of ['Caja 1', 'Caja 2'])
    await sql(
      `insert into apertura_caja (local_id, fondo_caja, terminal_id) values ('${restaurant}', 100, '${name}')`,
    )
  const tills = await sql<{ sales: number }>(
    `select (private.takings(a) ->> 'total_ventas')::float as sales from apertura_caja a
     where local_id = '${restaurant}' and activa order by terminal_id`,
  )
  // The tills come in the order of their names, so Caja 1 has the 20 that were paid while none was
  // open, and Caja 2 has nothing.
  expect(tills.map(({ sales }) => sales)).toEqual([20, 0])
})

test('who has paid knows what was ordered, where it waits and whom to call, and has ticket and invoice: there and by mail', async () => {
  await sql(`update locales set datos_fiscales = '{"address": "Calle Ancha 5, 11540 Sanlúcar", "phone": "956 36 10 20"}'
    where id = '${restaurant}'`)
  // An address used by this test alone, by which its mail is found among those of the others.
  const email = `${randomUUID().slice(0, 8)}@casa.test`
  const session = sessionOf(await send({ email }))
  await onCardPage(session, 'PUT')
  const { recibo } = (await confirm(session)) as unknown as { recibo: WebReceipt }
  expect(recibo).toMatchObject({
    restaurante: { direccion: 'Calle Ancha 5, 11540 Sanlúcar', telefono: '956 36 10 20' },
    ticket: { numero_ticket: expect.stringMatching(/^001-/), importe: 20, items: [{ nombre: 'Croquetas' }] },
  })
  // The receipt carries the key with which a guest, without signing in, fetches the order to have
  // an invoice made.
  const invoiced = { p_comanda_id: recibo.factura }
  expect(await callFunction(db, nobody, 'get_comanda_para_factura', invoiced)).toMatchObject({
    comanda: { total: 20 },
  })
  // who cooks it has no receipt of it
  const cook = await staff(db, restaurant, 'Cocina')
  // Kitchen staff can read this key from the order. Used as the id of a payment it must not open
  // the guest's receipt, which names the customer's ticket and invoice.
  const [{ key }] = await db.as(cook, query =>
    query<{ key: string }>('select idempotency_key as key from comandas'),
  )
  await expect(confirmOrderPayment({ id: key }, nobody, service.ground)).rejects.toMatchObject({
    code: 'not_understood',
  })
  // The mail is sent some time after the confirmation, so it is looked for until it is there. An
  // empty text stands for no mail yet.
  const told = async () => (await mails(service)).find(mail => mail.includes(email)) ?? ''
  await expect.poll(told, { timeout: 8000 }).not.toBe('')
  for (const words of [
    '2 x Croquetas',
    'Recógelo en: Calle Ancha 5, Sanlúcar',
    '956 36 10 20',
    `/llevar/?local=${restaurant}&pedido=`,
  ])
    expect(await told()).toContain(words)
})

test('what is sold out or paused while the guest types the card number is not charged, or goes back', async () => {
  const [early, late] = [sessionOf(await send()), sessionOf(await send())]
  // This has to come before the payment: otherwise the service could place the paid order while
  // the dish is still on sale, and there would be nothing left to refuse.
  await holdOff()
  await onCardPage(late, 'PUT')
  await sql(`update productos set activo = false where id = '${dish}'`)
  // The early guest has not paid, so the order is cancelled and its card page closed. The late one
  // has paid, and all 20 go back.
  expect(await confirm(early)).toMatchObject({ estado: 'cancelado', motivo: '«Croquetas» se ha agotado.' })
  expect(await onCardPage(early)).toMatchObject({ state: 'over' })
  expect(await confirm(late)).toMatchObject({ estado: 'devuelto', motivo: '«Croquetas» se ha agotado.' })
  expect(await onCardPage(late)).toMatchObject({ returned: 20 })
  expect(await orders()).toEqual([])
})

test('what is ordered for tonight is not charged once the restaurant has closed early, or for another hour', async () => {
  // it is noon there, so that the evening is still to come
  const behind = new Date().getUTCHours() - 12
  // The signs of these zones are the reverse of the usual ones: Etc/GMT+3 is three hours behind
  // UTC. A negative number brings its own sign, so a plus is added only to the others.
  await sql(
    `update locales set zona_horaria = 'Etc/GMT${behind < 0 ? '' : '+'}${behind}' where id = '${restaurant}'`,
  )
  // The date is taken in UTC, which is right here because it is noon at the restaurant and both
  // clocks show the same day.
  const wait = (days: number) =>
    send({ fecha: new Date(Date.now() + days * 86_400_000).toJSON().slice(0, 10), hora: '23:45' }).then(
      sessionOf,
    )
  const [tonight, tomorrow] = [await wait(0), await wait(1)]
  await holdOff()
  // Closing the till ends today's service, so the order for tonight is cancelled while the one for
  // tomorrow stays open.
  await sql(`insert into apertura_caja (local_id, fondo_caja, activa, abierto_el, cerrado_el)
    values ('${restaurant}', 100, false, now() - interval '9 hours', now())`)
  const gone = { estado: 'cancelado', motivo: 'A las 23:45 el restaurante ya no sirve pedidos.' }
  expect(await confirm(tonight)).toMatchObject(gone)
  expect(await confirm(tomorrow)).toMatchObject({ estado: 'pendiente' })
  // With the closing time moved to 22:00, 23:45 is too late tomorrow as well. That guest pays all
  // the same, so the money is given back instead of the order being merely cancelled.
  await sql(
    `update locales set horarios = replace(horarios::text, '23:59', '22:00')::jsonb where id = '${restaurant}'`,
  )
  await onCardPage(tomorrow, 'PUT')
  expect(await confirm(tomorrow)).toMatchObject({ ...gone, estado: 'devuelto' })
})

test('a real restaurant without a key at the card provider takes no orders, whatever the demo does', async () => {
  await sql(`update locales set es_demo = false where id = '${restaurant}'`)
  await expect(send()).rejects.toThrow('Pedidos online temporalmente no disponibles')
})

test('nobody sets a price, and nobody pays twice', async () => {
  // The dishes cost 20. The total that the page sends is only compared with the price that the
  // server works out.
  await expect(send({ total: 1 })).rejects.toThrow('Los precios han cambiado')
  const id = randomUUID()
  const first = await send({ id })
  // The same id gives the same answer with the same session, so a request that is repeated opens
  // no second payment.
  expect(await send({ id })).toEqual(first)
  await onCardPage(sessionOf(first), 'PUT')
  // The page names its earlier orders, and one that is unknown does no harm. Since one of them is
  // paid, the guest is sent to its success page and no new order is made, although this request
  // has an id of its own.
  const again = await send({ anteriores: [randomUUID(), id], nombre: 'Ana Ruiz' })
  expect(again.url).toContain(`payment=success&session_id=${sessionOf(first)}`)
  expect(await orders()).toHaveLength(1)
})

test('a delivery costs what its zone says, wherever else the page puts the address', async () => {
  await sql(`update locales set delivery_lat = 36.7787, delivery_lng = -6.3536 where id = '${restaurant}'`)
  // Up to 1 km the delivery costs 1, and from there to 3 km it costs 4.
  await sql(`insert into zonas_reparto (local_id, nombre, km_min, km_max, coste_envio) values
    ('${restaurant}', 'Centro', 0, 1, 1), ('${restaurant}', 'Playa', 1, 3, 4)`)
  // The point sent along is always the restaurant itself. If it counted, each address would be at
  // distance 0 and cost 21, so the different results below show that the chosen place decides.
  const deliver = (lugar: string | null, total: number) =>
    send({
      tipo: 'Domicilio',
      lugar,
      total,
      direccion: 'Calle Ancha 5',
      punto: { lat: 36.7787, lng: -6.3536 },
    })
  await deliver('prueba Calle Ancha 5', 21)
  // This place lies in the second zone, so 20 for the dishes and 4 for the way make 24, and 21 is
  // refused.
  await expect(deliver('prueba Avenida de Bajo de Guía 3', 21)).rejects.toThrow('Los precios han cambiado')
  await deliver('prueba Avenida de Bajo de Guía 3', 24)
  await expect(deliver('prueba Calle Isaac Peral', 21)).rejects.toThrow('no llegamos a esa dirección')
  await expect(deliver(null, 21)).rejects.toThrow('Elige una dirección')
  // A place that cannot be found is treated like none at all: the guest has to choose an address.
  await expect(deliver('prueba Calle Mayor 1', 21)).rejects.toThrow('Elige una dirección')
  const sent = await sql<{ direccion: string }>(
    `select pedido -> 'datos_cliente' ->> 'direccion' as direccion from pending_table_payments
     where local_id = '${restaurant}' order by creado_el`,
  )
  // Just the two accepted orders were kept. Their addresses come from the chosen place, since the
  // typed one was "Calle Ancha 5" in both.
  expect(sent.map(({ direccion }) => direccion)).toEqual([
    'Calle Ancha, 5, 11540 Sanlúcar de Barrameda',
    'Avenida de Bajo de Guía, 3, 11540 Sanlúcar de Barrameda',
  ])
})

test('who leaves orders unpaid closes the shop to nobody else, and not for long', async () => {
  // The limit goes by the network address of the caller, so each test guest gets one.
  const from = (address: string) => send({}, { ...nobody, address })
  const sessions = []
  // One after the other, so that exactly twenty unpaid orders are there when the next one is
  // refused.
  for (let i = 0; i < 20; i++) sessions.push(sessionOf(await from('10.0.0.1')))
  await expect(from('10.0.0.1')).rejects.toThrow('demasiados pedidos')
  await from('10.0.0.2')
  await onCardPage(sessions[0], 'PUT')
  // A paid order no longer counts: 19 are left, one more is let in, and the one after that is
  // refused again.
  await confirm(sessions[0])
  await from('10.0.0.1')
  await expect(from('10.0.0.1')).rejects.toThrow('demasiados pedidos')
  // Unpaid orders older than this stop counting, so the same address may order again without
  // having paid any of them.
  await sql(`update pending_table_payments set creado_el = creado_el - interval '11 minutes'`)
  await from('10.0.0.1')
})

test('with a closed kitchen an order comes when the guest has read that it does', async () => {
  // The kitchen is open from 00:00 to 00:02, which is over at almost any time the test runs.
  await sql(
    `update locales set horarios = replace(horarios::text, '23:59', '00:02')::jsonb where id = '${restaurant}'`,
  )
  await expect(send()).rejects.toThrow('La cocina ha cerrado')
  // The day of the next opening, which the page sends once the guest has been told of it. The
  // order is then taken and paid, but waits instead of going to the kitchen.
  const abre = dayAhead(1)
  await onCardPage(sessionOf(await send({ abre })), 'PUT')
  await expect.poll(orders, { timeout: 8000 }).toMatchObject([{ estado: 'pendiente_pago', pagado: true }])
})

test('an order for later waits for its time; changed and cancelled, its money goes back to the card', async () => {
  const tomorrow = dayAhead(1)
  // Two dishes at 10 and the delivery fee of 3 from the settings make 23.
  const delivery = { tipo: 'Domicilio', direccion: 'Calle Sol 3', cp: '11001', piso: '2º A', total: 23 }
  const session = sessionOf(await send({ ...delivery, fecha: tomorrow, hora: '14:00' }))
  await onCardPage(session, 'PUT')
  await confirm(session)
  expect(await orders()).toMatchObject([{ estado: 'pendiente_pago', pagado: true, total: 23 }])
  const [order] = await sql<{ id: string; items: object[]; datos_cliente: { display_at: string } }>(
    `select id::text, items, datos_cliente from comandas where local_id = '${restaurant}'`,
  )
  expect(order.datos_cliente).toMatchObject({ direccion: 'Calle Sol 3, 2º A, 11001', coste_envio: 3 })
  // The kitchen is shown the order a quarter of an hour before its time, 13:45 for 14:00, read
  // here on the clock of Madrid.
  expect(
    new Date(order.datos_cliente.display_at).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' }),
  ).toBe(`${tomorrow} 13:45:00`)

  const cashier = await staff(db, restaurant, 'Cajero')
  // The till takes one of the two dishes off. The rest of the order is sent back as it was read,
  // so nothing else changes.
  await callFunction(db, cashier, 'rpc_guardar_pedido', {
    p_pedido: {
      ...order,
      tipo: 'Domicilio',
      estado: 'pendiente_pago',
      items: [{ ...order.items[0], cantidad: 1 }],
    },
    p_clave: randomUUID(),
  })
  // The 10 for the dish go back without anybody confirming, so the card page is watched until they
  // arrive. Of the 23 paid, 13 are left.
  await expect.poll(() => onCardPage(session), { timeout: 8000 }).toMatchObject({ returned: 10 })
  // the customer still has an order, and pays for no other one in its place
  const left = { estado: 'recibido', hora: `${tomorrow}T14:00`, recibo: { ticket: { importe: 13 } } }
  expect(await confirm(session)).toMatchObject(left)
  // Earlier orders are named by the id of their payment, which is neither the session nor the id
  // of the order.
  const [{ id }] = await sql<{ id: string }>(
    `select id::text from pending_table_payments where session_id = '${session}'`,
  )
  expect((await send({ anteriores: [id] })).url).toContain(`payment=success&session_id=${session}`)
  await callFunction(db, cashier, 'rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  expect(await confirm(session)).toMatchObject({ estado: 'devuelto' })
  // The card page adds up what was returned: the 10 from before and the remaining 13.
  await expect.poll(() => onCardPage(session), { timeout: 8000 }).toMatchObject({ returned: 23 })
})

test('what the card does not take back is promised by the restaurant, on the page and by mail', async () => {
  const email = `${randomUUID().slice(0, 8)}@casa.test`
  const session = sessionOf(await send({ email }))
  await onCardPage(session, 'PUT')
  await confirm(session)
  const told = async () => (await mails(service)).filter(mail => mail.includes(email)).join('\n')
  // The first mail has to be there before the session is changed, so that what is found later can
  // be told apart from it.
  await expect.poll(told, { timeout: 8000 }).toContain('está pagado')
  // the restaurant has left the account with which it was paid
  const elsewhere = `cs_${randomUUID()}`
  // The card page does not know this session, so the return is bound to fail. From here on the
  // payment is found under the new name.
  await sql(`update pending_table_payments set session_id = '${elsewhere}' where session_id = '${session}'`)
  const cashier = await staff(db, restaurant, 'Cajero')
  await sql(`insert into apertura_caja (local_id, fondo_caja) values ('${restaurant}', 100)`)
  const [{ id }] = await sql<{ id: string }>(`select id::text from comandas where local_id = '${restaurant}'`)
  await callFunction(db, cashier, 'rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: true })
  await expect.poll(told, { timeout: 8000 }).toContain('No hemos podido devolver 20.00€ a tu tarjeta')
  // The mails must not promise money on the card that will not arrive there. The customer is told
  // to expect it from the restaurant instead.
  expect(await told()).not.toContain('Te devolvemos')
  expect(await confirm(elsewhere)).toMatchObject({ estado: 'devuelto', en_caja: true })
})

test('a pizza comes in the size, and for the price, that the menu has named', async () => {
  const pia = await account(db, 'pia@casa.test')
  // The member has 100 points, just enough for the one prize that is ordered below.
  await sql(`insert into clientes (local_id, nombre, email, puntos, auth_user_id)
    select '${restaurant}', 'Pia', email, 100, id from private.accounts where email = 'pia@casa.test'`)
  // Makes a new list of sizes and gives it to all products of the restaurant, the prize included,
  // with a base price of 0. Both sizes cost 8.5, so a swap of their order cannot be noticed by the
  // price.
  const offerSizes = (first: string, second: string) =>
    sql(`with size as (
        insert into modificadores (local_id, nombre, opciones) values ('${restaurant}', 'Tamaño',
          '[{"nombre": "${first}", "precio": 8.5}, {"nombre": "${second}", "precio": 8.5}]') returning id
      ) update productos set precio_base = 0, modificadores_ids = array[size.id] from size where local_id = '${restaurant}'`)
  await offerSizes('Mediana', 'Grande')
  const menu = await sql(
    `select id::text, precio_base::float, opciones from get_public_products('${restaurant}')`,
  )
  const pizza = { producto_id: dish, cantidad: 2, es_canje: false }
  const free = { producto_id: prize, cantidad: 1, es_canje: true, opciones: ['Mediana'] }
  // The menu shows the first size together with its price, as this is what a guest gets who
  // chooses nothing.
  expect(menu).toContainEqual({ id: dish, precio_base: 8.5, opciones: ['Mediana'] })

  // a page from before the menu named them
  await expect(send({ items: [pizza], total: 0 })).rejects.toThrow('Los precios han cambiado')
  // Two at 8.5 make 17. No size is named in this order, and the right total is enough.
  await send({ items: [pizza], total: 17 })
  await offerSizes('Grande', 'Mediana')
  const asNamed = { items: [{ ...pizza, opciones: ['Mediana'] }, free], total: 17 }
  // The total would still be 17, but the page has promised Mediana and the first size is now
  // Grande. The order is refused rather than sent out in another size.
  await expect(send(asNamed, pia)).rejects.toMatchObject({ code: 'changed' })
  await offerSizes('Mediana', 'Grande')
  const session = sessionOf(await send(asNamed, pia))
  await onCardPage(session, 'PUT')
  await confirm(session)
  const [{ items }] = await sql<{ items: OrderLine[] }>(
    `select items from comandas where local_id = '${restaurant}'`,
  )
  // The size is written on both lines, and on the prize it follows the note about the points.
  expect(items.map(({ notas }) => notas)).toEqual(['Mediana', '🎁 Canjeado por 100 puntos | Mediana'])
})

test('members pay with points and cashback, and have them again when the order is cancelled', async () => {
  const ana = await account(db, 'ana@casa.test')
  await sql(`insert into clientes (local_id, nombre, email, puntos, saldo_cashback, auth_user_id)
    select '${restaurant}', 'Ana', email, 150, 30, id from private.accounts where email = 'ana@casa.test'`)
  const balance = async () =>
    (
      await sql(
        `select puntos, saldo_cashback::float as cashback from clientes where local_id = '${restaurant}'`,
      )
    )[0]
  const items = [
    { producto_id: dish, cantidad: 2, es_canje: false },
    { producto_id: prize, cantidad: 1, es_canje: true },
  ]
  // Nobody is signed in, so there are no points to pay the prize with.
  await expect(send({ items })).rejects.toThrow('Tienes 0 y necesitas 100')
  // The page still believes that the prize costs 90 points. The member could pay 100, but is not
  // charged more than the page has shown.
  const cheaper = items.map(item => ({ ...item, puntos: 90 }))
  await expect(send({ items: cheaper }, ana)).rejects.toThrow('cuesta ahora 100 puntos')
  // The cashback covers the full 20, so there is no card page, and the order goes to the kitchen
  // at once.
  expect(await send({ items, cashback: 20, total: 0 }, ana)).toMatchObject({
    no_payment_required: true,
    redirect_url: expect.stringContaining('payment=success&free=1'),
  })
  // 150 points less 100 for the prize, and 30 of cashback less the 20 that were used.
  expect(await balance()).toEqual({ puntos: 50, cashback: 10 })
  expect(await orders()).toMatchObject([{ total: 0, pagado: true, estado: 'en_cocina' }])
  const cashier = await staff(db, restaurant, 'Cajero')
  const [{ id }] = await sql<{ id: string }>(`select id::text from comandas where local_id = '${restaurant}'`)
  await callFunction(db, cashier, 'rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: true })
  expect(await balance()).toEqual({ puntos: 150, cashback: 30 })

  // spent elsewhere while the card page was open
  const session = sessionOf(await send({ items, cashback: 5, total: 15 }, ana))
  // The balance has to change before the payment is looked at, so the service must not place the
  // order in between.
  await holdOff()
  await sql(`update clientes set puntos = 50 where local_id = '${restaurant}'`)
  await onCardPage(session, 'PUT')
  expect(await confirm(session)).toMatchObject({
    estado: 'devuelto',
    motivo: 'Tu saldo del Club ha cambiado mientras pagabas.',
  })
  // The 50 points are too few for the prize. The card is paid back, and the failed order has cost
  // neither points nor cashback.
  expect(await balance()).toEqual({ puntos: 50, cashback: 30 })
})

test('an order without a sign-in earns for the e-mail that it names, and for nobody who wrote its telephone on a card', async () => {
  const thief = await account(db, 'ladron@casa.test')
  const card = { p_local_id: restaurant, p_telefono: '600111222' }
  // A stranger puts the telephone that the test orders carry on a card of their own. That must not
  // bring them the points of other people's orders.
  await callFunction(db, thief, 'claim_cliente_row', card)
  const orderFor = async (email: string) => {
    const session = sessionOf(await send({ email, sumar_puntos: true }))
    await onCardPage(session, 'PUT')
    await confirm(session)
    // Lists whoever has points by now, so the result grows from one order to the next.
    return sql(`select nombre from clientes where local_id = '${restaurant}' and puntos > 0 order by nombre`)
  }
  expect(await orderFor('luz@casa.test')).toEqual([])
  // Ana's card has the e-mail of the next order but another telephone. Luz's has no e-mail, and
  // the telephone of the orders written with prefix and spaces.
  await sql(`insert into clientes (local_id, nombre, email, telefono) values
    ('${restaurant}', 'Ana', 'ana@casa.test', '699'), ('${restaurant}', 'Luz', null, '+34 600 11 12 22')`)
  expect(await orderFor('ana@casa.test')).toEqual([{ nombre: 'Ana' }])
  // Luz's card has no e-mail that could match, so it is found by its telephone. Ana is still
  // listed for the order before.
  expect(await orderFor('luz@casa.test')).toEqual([{ nombre: 'Ana' }, { nombre: 'Luz' }])
})

test('a member has again what the till takes off: the points of a prize, and cashback beyond what is left to pay', async () => {
  const eva = await account(db, 'eva@casa.test')
  await sql(`insert into clientes (local_id, nombre, email, puntos, saldo_cashback, auth_user_id)
    select '${restaurant}', 'Eva', email, 300, 30, id from private.accounts where email = 'eva@casa.test'`)
  // what it earns is another matter
  await sql(`insert into config_marketing (local_id, puntos_por_euro, porcentaje_cashback) values ('${restaurant}', 0.001, 0.001)
    on conflict (local_id) do update set puntos_por_euro = 0.001, porcentaje_cashback = 0.001`)
  // Two dishes cost 20, of which cashback pays 15 and the card 5. Three prizes take all 300
  // points, so 0 points and 15 of cashback are left.
  const items = [
    { producto_id: dish, cantidad: 2, es_canje: false },
    { producto_id: prize, cantidad: 3, es_canje: true },
  ]
  const session = sessionOf(await send({ items, cashback: 15, total: 5 }, eva))
  await onCardPage(session, 'PUT')
  await confirm(session)
  const cashier = await staff(db, restaurant, 'Cajero')
  const read = async () =>
    (
      await sql<{ order: { id: string; items: { cantidad: number }[] }; balance: number[]; total: number }>(
        `select to_jsonb(o) as order, o.total::float, jsonb_build_array(c.puntos, c.saldo_cashback) as balance
         from comandas o join clientes c on c.id = o.cliente_id where o.local_id = '${restaurant}'`,
      )
    )[0]
  // Saves the order with these quantities, as the till would. A quantity of 0 drops the line, and
  // a dropped line cannot come back, because the lines are taken from the order as it stands.
  const leave = async (dishes: number, prizes: number) => {
    const { order } = await read()
    const lines = [dishes, prizes].flatMap((cantidad, place) =>
      cantidad ? [{ ...order.items[place], cantidad }] : [],
    )
    await callFunction(db, cashier, 'rpc_guardar_pedido', {
      p_pedido: { ...order, items: lines },
      p_clave: randomUUID(),
    })
    return read()
  }
  // the till may add one for nothing: it gives no points for it later
  expect(await leave(2, 4)).toMatchObject({ total: 5, balance: [0, 15] })
  // Of four prizes the member had paid three. With two left, one goes back, which is 100 points
  // and not 200.
  expect(await leave(2, 2)).toMatchObject({ total: 5, balance: [100, 15] })
  // The last two prizes bring the points back to 300. One dish costs 10, which the cashback
  // covers, so 5 of its 15 return and the balance rises from 15 to 20.
  expect(await leave(1, 0)).toMatchObject({ total: 0, balance: [300, 20] })
  // The second dish is added again, but what was given back is not taken a second time: its 10 are
  // to be collected.
  const { order } = await leave(2, 0)
  expect(order).toMatchObject({ total: 10, datos_cliente: { por_cobrar: 10 } })
  await callFunction(db, cashier, 'rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  // Cancelling returns the last 10 of cashback, so the member has the same balance as before the
  // order.
  expect((await read()).balance).toEqual([300, 30])
  await expect.poll(() => onCardPage(session), { timeout: 8000 }).toMatchObject({ returned: 5 })
})

test('of an order that was never paid nothing is known after a day', async () => {
  const [old, fresh] = [await send(), await send()]
  const wanted = () =>
    sql(
      `select estado, pedido is null as forgotten from pending_table_payments where local_id = '${restaurant}' order by creado_el`,
    )
  // Only the old order is moved past a day. The fresh one shows that others are left alone.
  await sql(
    `update pending_table_payments set creado_el = creado_el - interval '25 hours' where session_id = '${sessionOf(old)}'`,
  )
  await confirm(sessionOf(old))
  await sql(`select private.forget_unmade_orders('${restaurant}')`)
  // The row itself stays, as expired, but what was ordered and by whom is erased from it.
  expect(await wanted()).toEqual([
    { estado: 'caducado', forgotten: true },
    { estado: 'pendiente', forgotten: false },
  ])
  expect(await onCardPage(sessionOf(fresh))).toMatchObject({ state: 'open' })
})

// Needs two transactions at once, one of them waiting for the other's lock, so it runs only where
// a database is named in the environment.
test.runIf(process.env.TEST_DATABASE_URL)(
  'an order that is cancelled while the money for its change goes back gives back the rest too',
  async () => {
    const session = sessionOf(await send({ fecha: dayAhead(1), hora: '14:00' }))
    await onCardPage(session, 'PUT')
    await confirm(session)
    // The way from the payment on the card page to its order leads through the registered payment.
    const [{ id, order, items }] = await sql<{ id: string; order: string; items: object[] }>(
      `select c.id::text, o.id::text as order, o.items from pending_table_payments c join pagos p on p.id = c.pago_id
       join comandas o on o.id = p.comanda_id where o.local_id = '${restaurant}'`,
    )
    const cashier = await staff(db, restaurant, 'Cajero')
    // One of the two dishes stays, so 10 of the 20 go back first. These fields are laid over the
    // full order as it was read.
    const half = { id: order, tipo: 'Para Llevar', items: [{ ...items[0], cantidad: 1 }] }
    const [{ before }] = await sql<{ before: object }>(
      `select to_jsonb(o) as before from comandas o where id = '${order}'`,
    )
    await callFunction(db, cashier, 'rpc_guardar_pedido', {
      p_pedido: { ...before, ...half },
      p_clave: randomUUID(),
    })
    await expect.poll(() => onCardPage(session), { timeout: 8000 }).toMatchObject({ returned: 10 })
    // as it is between the provider's answer and the note of it
    await sql(
      `update pending_table_payments set estado = 'por_devolver', preguntar_el = null where id = '${id}'`,
    )
    // Kept outside the transaction so that it can be awaited after it. Awaited inside, it would
    // wait for a lock that is released only when the transaction ends, and neither would finish.
    let noted: Promise<unknown> | undefined
    await db.as(cashier, async query => {
      await query(`select rpc_cancelar_pedido('${order}', true)`)
      noted = sql(`select private.checkout_given_back('${id}', 10)`)
      const waiting = () =>
        sql(`select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`)
      // Only when the note is seen waiting for a lock may the cancellation be committed. Otherwise
      // the two could simply run one after the other, and the test would show nothing.
      await expect.poll(waiting).toHaveLength(1)
    })
    await noted
    // The 10 for the change and the 10 for the rest: the late note has not made the service forget
    // the second return.
    await expect.poll(() => onCardPage(session), { timeout: 8000 }).toMatchObject({ returned: 20 })
  },
)
