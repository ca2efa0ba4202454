/** Takeaway and deliveries from the order to the money, with several tills, riders and processes at once. */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { CustomerBag, OrderLine } from '../../../domain/orders/order-line.ts'
import { staff } from '../../../tests/support/callers.ts'
import {
  aDelivery,
  call,
  close,
  dish,
  type Order,
  openCounter,
  openTill,
  pay,
  payments,
  register,
  restaurant,
  ride,
  rider,
  save,
  sql,
  step,
} from '../../../tests/support/counter.ts'
import { db } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Takes orders through saving, cooking, payment, delivery, change and cancellation, and checks
// after it what the order, its payments, the till, the tickets and the member's balance say. A
// call answers with the order as it then stands; step judges by the state in the object it is
// given, so tests hand on the newest answer, or an old one on purpose to play a till that is
// behind. Where several callers act at once, settled collects their results. Tests that look at
// fiscal tickets give the restaurant its NIF first.
openCounter()

/**
 * Waits for all calls, also after one has failed, and turns them into 'done' or the error's
 * message. So a test can compare winners and losers without knowing which call came first.
 */
const settled = async (calls: Promise<unknown>[]) => {
  const answers = await Promise.allSettled(calls)
  return answers.map(answer => (answer.status === 'fulfilled' ? 'done' : answer.reason.message))
}

// ---------------------------------------------------------------- its life

test('an order sent twice is one, with what it costs, what the channel keeps and the change for the rider', async () => {
  const [{ id: channel }] = await sql<{ id: string }>(
    `insert into canales_reparto (local_id, nombre, comision_pct) values ($here, 'Moto', 30) returning id`,
  )
  // The total is 20 less 10 %, plus 1.5 tip and 2.5 delivery: 22, so the change for 50 is 28. The
  // channel's 30 % are taken from the 20 before the discount, hence 6 and 14.
  const bag = { canal_reparto: channel, descuento_pct: 10, propina: 1.5, coste_envio: 2.5, cambio_de: 50 }
  const send = () => save({ tipo: 'Domicilio', datos_cliente: bag }, 'one send')
  // Both sends carry the same key, so the second one gets the first one's answer and no second row
  // is made.
  const [first, second] = await Promise.all([send(), send()])
  expect(second).toEqual(first)
  expect(first.comanda).toMatchObject({
    estado: 'en_cocina',
    total: 22,
    pagado: false,
    datos_cliente: { canal_nombre: 'Moto', comision_importe: 6, neto_restaurante: 14, cambio: 28 },
  })
  expect(await sql('select from comandas where local_id = $here')).toHaveLength(1)
  await expect(save({ items: [] })).rejects.toThrow('no tiene productos')
  await expect(save({ datos_cliente: { canal_reparto: 'web' } })).rejects.toThrow('página web')
})

test('tills that move an order at once move it one step, and none moves it from a state that it has left', async () => {
  const { comanda: order } = await save({})
  // Asking for a state that the order has reached meanwhile counts as done, so all four succeed
  // though only one moves it.
  expect(await settled([1, 2, 3, 4].map(() => step(order, 'listo')))).toEqual(Array(4).fill('done'))
  expect(await sql(`select estado from comandas where id = '${order.id}'`)).toEqual([{ estado: 'listo' }])
  const late = 'El pedido ya está listo.'
  // order still says 'en_cocina' here, and other targets from a state that is past are refused
  // with the state it really has.
  expect(await settled([step(order, 'abierta'), step(order, 'pagada')])).toEqual([late, late])
})

test.each([
  ['Para Llevar', ['listo', 'en_cocina', 'abierta', 'en_cocina', 'listo'], 'en_reparto'],
  ['Domicilio', ['listo', 'en_reparto'], 'en_cocina'],
])('%s goes %j, and not on to %s', async (tipo, road, wrong) => {
  let { comanda: order } = await save({ tipo })
  // Each answer replaces order, because the next step has to start from the state just reached.
  for (const next of road) order = await step(order, next)
  expect(order.estado).toBe(road.at(-1))
  await expect(step(order, wrong)).rejects.toThrow('Un pedido no pasa de')
  await expect(step(order, 'pagada')).rejects.toThrow('Faltan 20.00 por cobrar')
})

// ---------------------------------------------------------------- for later

/** The restaurant's clock, so many minutes from now. */
const clock = async (minutes: number, form = 'YYYY-MM-DD"T"HH24:MI') =>
  (
    await sql<{ at: string }>(
      `select to_char(now() at time zone zona_horaria + interval '${minutes} minutes', '${form}') as at
       from locales where id = $here`,
    )
  )[0].at

test('an order for later goes to the kitchen once, 15 minutes before its hour, whoever looks', async () => {
  // A zone far from the server's shows that the hour is read by the restaurant's own clock; read
  // by another one, it would be hours off.
  await sql(`update locales set zona_horaria = 'Pacific/Auckland' where id = $here`)
  const planned = async (hora_recogida: string) =>
    (await save({ estado: 'pendiente_pago', datos_cliente: { nombre: 'Eva', hora_recogida } })).comanda
  const till = await openTill()
  // 17 minutes lie just outside the 15, with two to spare for a slow run, so the order has to
  // wait.
  const later = await planned(await clock(17))
  const soon = await planned(await clock(60))
  expect([later.estado, soon.estado]).toEqual(['pendiente_pago', 'pendiente_pago'])
  // nobody has to cancel tomorrow's orders to close the till
  const { pendientes } = await register(till)
  // The waiting orders are no obstacle to closing and are not swept away by it either: later is
  // still 'pendiente_pago' at the end of the test.
  await call('rpc_cancelar_pendientes', { p_apertura_id: till, p_visto: pendientes })
  await close(till)
  // begun early, it stays in the kitchen when a dish is added
  const early = await step(await planned(await clock(90)), 'en_cocina')
  const { datos_cliente } = early
  // The page still sends 'pendiente_pago' with the unchanged hour. Were that taken at its word, an
  // order already cooking would go back to waiting.
  const more = {
    id: early.id,
    estado: 'pendiente_pago',
    datos_cliente,
    items: [dish('Paella', 20), dish('Flan', 5)],
  }
  expect((await save(more)).comanda).toMatchObject({ estado: 'en_cocina', total: 25 })
  // An hour that cannot be read must neither send the order to the kitchen nor stop the run that
  // sends the others.
  const nonsense = await planned('25:99')
  expect((await planned(await clock(10))).estado).toBe('en_cocina')

  // its hour comes
  const [{ version }] = await sql<{ version: number }>(
    `update comandas set datos_cliente = datos_cliente || '{"hora_recogida": "${await clock(14)}"}'
     where id = '${soon.id}' returning version`,
  )
  await sql('select private.send_due_order(id) from private.due_orders() id')
  const stand = async ({ id }: Order) => (await sql(`select * from comandas where id = '${id}'`))[0]
  // The version has risen by exactly one, so the order was sent a single time, although reading
  // and saving other orders went on around it.
  expect(await stand(soon)).toMatchObject({
    estado: 'en_cocina',
    kds_archivada: false,
    en_cocina_el: expect.anything(),
    version: version + 1,
  })
  for (const waiting of [later, nonsense])
    expect(await stand(waiting)).toMatchObject({ estado: 'pendiente_pago', en_cocina_el: null })
})

test('what was sent by hand before its hour is not cooked twice; what is taken back after it stays back', async () => {
  const customer = { nombre: 'Eva', hora_recogida: await clock(60) }
  const { comanda: early } = await save({ estado: 'pendiente_pago', datos_cliente: customer })
  const change = async (datos_cliente: CustomerBag) =>
    (await save({ id: early.id, estado: 'pendiente_pago', datos_cliente })).comanda.estado
  await step(early, 'en_cocina')
  // Same hour, other phone number: no reason to take the order from the cooks, though the page
  // says 'pendiente_pago'.
  expect(await change({ ...customer, telefono: '600 111 222' })).toBe('en_cocina')
  // the kitchen has time again
  const later = { ...customer, hora_recogida: await clock(90) }
  // A later hour does take it back, as long as it is only cooking. Once it is 'listo', as in the
  // next change, moving the hour leaves it there.
  expect(await change(later)).toBe('pendiente_pago')
  await step(await step(early, 'en_cocina'), 'listo')
  expect(await change({ ...later, hora_recogida: await clock(120) })).toBe('listo')

  const { comanda: due } = await save({ datos_cliente: { hora_recogida: await clock(5) } })
  await step(due, 'abierta')
  // The order is due, but somebody has taken it back to 'abierta' by hand, and the run must
  // respect that.
  await sql('select private.send_due_order(id) from private.due_orders() id')
  expect(await sql(`select estado from comandas where id = '${due.id}'`)).toEqual([{ estado: 'abierta' }])
})

// ---------------------------------------------------------------- money

test('an order is paid once, where it stands; what is handed over is closed', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const { comanda: order } = await save({})
  await expect(pay(order, 19)).rejects.toThrow('El pedido cuesta ahora 20')
  // 20 less 10 % is 18, and with 1 tip 19. The key makes the second call a repetition that gets
  // the same answer; without it the same payment is refused as already made.
  const twice = () => pay(order, 19, { p_clave: 'same', p_descuento_pct: 10, p_propina: 1 })
  expect(await twice()).toMatchObject({ estado: 'en_cocina', pagado: true, total: 19 })
  expect(await twice()).toMatchObject({ total: 19 })
  await expect(pay(order, 19)).rejects.toThrow('ya está cobrado')
  const closed = await step(await step(order, 'listo'), 'pagada')
  expect(closed).toMatchObject({ estado: 'pagada', entregado_el: expect.anything(), total: 19 })
  expect(await payments(order)).toEqual([
    { importe: 19, metodo: 'Efectivo', tipo: 'takeaway', estado: 'confirmado' },
  ])

  // it waited for nothing but its payment
  const paidFirst = (await save({ estado: 'pendiente_pago' })).comanda
  // An order waiting only for its money goes to the kitchen with the payment, which also sets
  // en_cocina_el.
  expect(await pay(paidFirst, 20)).toMatchObject({ estado: 'en_cocina', en_cocina_el: expect.anything() })

  const ready = await step((await save({})).comanda, 'listo')
  // Cash and card arrive at once for the same order. One payment is booked, and since the food was
  // ready it also closes the order.
  expect(await settled([pay(ready, 20), pay(ready, 20, { p_metodo_pago: 'Tarjeta' })])).toContain('done')
  expect(await payments(ready)).toHaveLength(1)
  expect(await sql(`select estado from comandas where id = '${ready.id}'`)).toEqual([{ estado: 'pagada' }])
})

test('a paid order keeps its payment when it is changed: only the difference is taken or given back', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const [{ id: member }] = await sql<{ id: string }>(
    `insert into clientes (local_id, nombre) values ($here, 'Eva') returning id`,
  )
  const balance = () =>
    sql(`select puntos, saldo_cashback::float as cashback, visitas from clientes where id = '${member}'`)
  const till = await openTill()
  const wine = dish('Vino', 15)
  const { comanda: order } = await save({ items: [dish('Paella', 20), wine], cliente_id: member })
  const paid = await pay(order, 35)
  // The member gets 10 points per euro and 5 % cashback: 350 and 1.75 for 35.
  expect(await balance()).toEqual([{ puntos: 350, cashback: 1.75, visitas: 1 }])
  // The Paella is marked as served behind the order's back, to see that adding a dish does not
  // reset it.
  await sql(
    `update comandas set items = jsonb_set(items, '{0,estado_item}', '"servido"') where id = '${order.id}'`,
  )

  // The payment of 35 and its ticket number stay; only the 5 for the Flan are open, noted as
  // por_cobrar. That is why the next payment is refused at 40 and accepted at 5.
  const dearer = await save({ id: order.id, items: [dish('Paella', 20), wine, dish('Flan', 5)] })
  expect(dearer).toMatchObject({
    diferencia: 5,
    comanda: {
      pagado: true,
      total: 40,
      numero_ticket: paid.numero_ticket,
      items: [{ estado_item: 'servido' }, { estado_item: 'en_cocina' }, { nombre: 'Flan' }],
      datos_cliente: { metodo_pago: 'Efectivo', numero_ticket: paid.numero_ticket, por_cobrar: 5 },
    },
  })
  await expect(pay(order, 40)).rejects.toThrow('cuesta ahora 5')
  await pay(order, 5, { p_metodo_pago: 'Tarjeta' })

  // a prize for 200 of the 400 points waits for another day
  await sql(
    `insert into recompensas_clientes (local_id, cliente_id, producto_nombre, puntos) values ($here, '${member}', 'Tarta', 200)`,
  )
  // Of the 400 points now earned, 200 went into the prize, so the member holds 200 and a prize not
  // yet collected.
  await sql(`update clientes set puntos = puntos - 200 where id = '${member}'`)
  const prizes = () => sql(`select producto_nombre from recompensas_clientes where cliente_id = '${member}'`)

  const cheaper = { id: order.id, items: [dish('Paella', 20), dish('Flan', 5)] }
  const answer = await save(cheaper, 'cheaper')
  expect(answer).toMatchObject({ diferencia: -15, comanda: { pagado: true, total: 25 } })
  // The 15 go back to the ways they came in: the 5 paid by card in full, and 10 of the 35 in cash.
  expect(answer.comanda.datos_cliente.devuelto).toEqual([
    { metodo: 'Efectivo', importe: 10 },
    { metodo: 'Tarjeta', importe: 5 },
  ])
  // The repeated key gives back the stored answer; a second run would pay out the 15 again.
  expect(await save(cheaper, 'cheaper')).toEqual(answer)
  // 15 euros less cost 150 of the 200 points. The 50 left are enough, so the prize is not touched
  // yet.
  expect(await balance()).toEqual([{ puntos: 50, cashback: 1.25, visitas: 1 }])
  expect(await prizes()).toHaveLength(1)
  expect(await register(till)).toMatchObject({ total_ventas: 25, ventas_efectivo: 25, total_takeaway: 25 })

  await expect(call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: false })).rejects.toThrow(
    'se ha cobrado mientras tanto',
  )
  // p_pagado says what the caller believes. With false the call is refused, so nobody cancels a
  // paid order without knowing that money has to go back. Pressed twice it succeeds twice and
  // gives back once.
  const cancel = () => call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  expect(await settled([cancel(), cancel()])).toEqual(['done', 'done'])
  // 25 euros are 250 points, but the member holds 50. The prize is withdrawn for its 200, which
  // brings the balance to exactly 0.
  expect(await balance()).toEqual([{ puntos: 0, cashback: 0, visitas: 0 }])
  expect(await prizes()).toEqual([])
  expect(await register(till)).toMatchObject({ total_ventas: 0, efectivo_teorico: 100 })
  // every ticket is still there, each with the one that corrects it
  expect(
    await sql(`select sum(total)::float as sum, count(*) filter (where rectifica_id is null)::int as issued,
      count(rectifica_id)::int as corrected from tickets_fiscales where local_id = $here`),
  ).toEqual([{ sum: 0, issued: 3, corrected: 3 }])
})

test('of an order that is given back no ticket is left, whichever replaced the one of its payment', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const { comanda: order } = await save({})
  const { datos_cliente } = await pay(order, 20)
  // earlier versions corrected a ticket and left its payment as it was
  await sql(`select private.correct_ticket(t, 'Otro NIF') from tickets_fiscales t
    where id = '${datos_cliente.ticket_fiscal_id}'`)
  // A second ticket is issued for the order while its payment still refers to the corrected one.
  // The cancellation therefore has to find tickets by the order itself, or these 20 would stay
  // valid.
  await call('rpc_emitir_ticket_fiscal', {
    p_local_id: restaurant,
    p_codigo_serie: '001',
    p_ejercicio: 2026,
    p_total: 20,
    p_items: order.items,
    p_base_imponible: 18.18,
    p_cuota_iva: 1.82,
    p_iva_desglose: [{ tipo: 10, base: 18.18, cuota: 1.82 }],
    p_comandas_ids: `{${order.id}}` as unknown as string[],
  })
  await call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  expect(await sql('select sum(total)::float as sum from tickets_fiscales where local_id = $here')).toEqual([
    { sum: 0 },
  ])
})

test('a dish that is taken off a paid order again leaves nothing to collect', async () => {
  const { comanda: order } = await save({})
  await pay(order, 20)
  const { comanda: dearer } = await save({ id: order.id, items: [dish('Paella', 20), dish('Flan', 5)] })
  // the page sends the customer's data as it has read them
  const { datos_cliente } = dearer
  // datos_cliente still carries the por_cobrar of 5 from before the Flan was taken off. What is
  // owed must come from total and payments: 20 against 20, so nothing.
  expect(await save({ id: order.id, datos_cliente })).toMatchObject({ diferencia: 0 })
  await expect(pay(order, 5)).rejects.toThrow('ya está cobrado')
})

test('a discount given at the checkout comes off what is left of the order, and off nothing more', async () => {
  await openTill()
  const { comanda: order } = await save({ items: [dish('Paella', 30), dish('Vino', 9.95)] })
  // The total is turned into a number before it is compared, and comes back with the difference
  // that the till has to take or return.
  const change = async (...items: Partial<OrderLine>[]) => {
    const { comanda, diferencia } = await save({ id: order.id, items })
    return [Number(comanda.total), diferencia]
  }
  // Half of 39.95 is 19.975; the order is paid with 19.97.
  await pay(order, 19.97, { p_descuento_pct: 50 })
  // The discount shrinks with the dishes: half of 9.95 makes 4.97, so 15 go back. With the Paella
  // there again the total is the same 19.97 as before, without a cent lost in between.
  expect(await change(dish('Vino', 9.95))).toEqual([4.97, -15])
  expect(await change(dish('Paella', 30), dish('Vino', 9.95))).toEqual([19.97, 15])
  await pay(order, 15)
  // The Flan was added after the discount and costs its full 10. The 10 % given with the second
  // payment belong to it alone, so taking it off returns 9 and not 10.
  expect(await change(dish('Paella', 30), dish('Vino', 9.95), dish('Flan', 10))).toEqual([29.97, 10])
  await pay(order, 9, { p_descuento_pct: 10 })
  expect(await change(dish('Paella', 30), dish('Vino', 9.95))).toEqual([19.97, -9])
})

test('nobody changes an order over what a colleague has changed', async () => {
  const { comanda: order } = await save({})
  // The items as this till saw them. After the colleague's change they no longer match, and saving
  // over them would silently drop the Flan.
  const visto = order.items
  await save({ id: order.id, items: [dish('Paella', 20), dish('Flan', 5)], visto })
  await expect(save({ id: order.id, items: [dish('Pizza', 9)], visto })).rejects.toThrow('Ábrelo otra vez')
})

test('money given back after a closing is missing in the till that is open then', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const yesterday = await openTill()
  const { comanda: order } = await save({})
  await pay(order, 20)
  const closing = await close(yesterday)
  expect(closing).toMatchObject({ total_ventas: 20, total_takeaway: 20 })
  // it is still to be cooked
  expect(await sql(`select kds_archivada from comandas where id = '${order.id}'`)).toEqual([
    { kds_archivada: false },
  ])
  const today = await openTill()
  // The new till takes 11 for a Pizza and gives back 8 of yesterday's Paella: 3 sold, and 103 in
  // cash with the opening 100.
  await pay((await save({ items: [dish('Pizza', 11)] })).comanda, 11)
  await save({ id: order.id, items: [dish('Paella', 12)] })
  expect(await register(today)).toMatchObject({ total_ventas: 3, efectivo_teorico: 103 })
  await call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  // The cancellation returns the remaining 12, so 11 - 8 - 12 = -9. Tax follows with the same
  // sign: -8.18 and -0.82. The closing of the day before keeps its 20.
  expect(await register(today)).toMatchObject({
    pagos_count: 1,
    total_ventas: -9,
    efectivo_teorico: 91,
    total_takeaway: -9,
    iva_desglose: [{ tipo: 10, base: -8.18, cuota: -0.82 }],
  })
  expect(await sql('select total_ventas::float as sold from cierre_caja where local_id = $here')).toEqual([
    { sold: 20 },
  ])
})

test('a gift card pays with the order or not at all, and has its balance again after a cancellation', async () => {
  await sql(`insert into tarjetas_regalo (local_id, codigo, saldo_actual) values ($here, 'RG-1', 30)`)
  const card = () =>
    sql('select estado, saldo_actual::float as left from tarjetas_regalo where local_id = $here')
  const orders = [(await save({})).comanda, (await save({})).comanda]
  const withCard = { p_metodo_pago: 'Tarjeta Regalo', p_tarjeta: 'RG-1' }
  // The wrong amount is refused before the card is touched; the 10 left further down are 30 less a
  // single payment of 20.
  await expect(pay(orders[0], 19, withCard)).rejects.toThrow('cuesta ahora')
  // The card covers one of the two orders. The messages are sorted because either may win, and a
  // capital letter sorts before 'done'.
  expect((await settled(orders.map(order => pay(order, 20, withCard)))).sort()).toEqual([
    'Esta tarjeta regalo ya no tiene saldo o está desactivada.',
    'done',
  ])
  expect(await card()).toEqual([{ estado: 'activa', left: 10 }])
  // Since the winner is not known, the database is asked which order was paid.
  const [{ id: paid }] = await sql<{ id: string }>(
    'select id from comandas where local_id = $here and pagado',
  )
  // From 20 to 12 the card gets 8 back, so 10 become 18; cancelling the order later adds the last
  // 12 and makes 30.
  expect(await save({ id: paid, items: [dish('Pizza', 12)] })).toMatchObject({ diferencia: -8 })
  expect(await card()).toEqual([{ estado: 'activa', left: 18 }])
  for (const { id } of orders) {
    // Whether it is paid is read for each order, because the cancellation is refused when p_pagado
    // is false for a paid one.
    const [{ pagado }] = await sql<{ pagado: boolean }>(`select pagado from comandas where id = '${id}'`)
    await call('rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: pagado })
  }
  expect(await card()).toEqual([{ estado: 'activa', left: 30 }])
})

test('orders of one member are paid and cancelled at several tills, with one gift card', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  await sql(`insert into tarjetas_regalo (local_id, codigo, saldo_actual) values ($here, 'RG-1', 1000)`)
  const [{ id: member }] = await sql<{ id: string }>(
    `insert into clientes (local_id, nombre) values ($here, 'Eva') returning id`,
  )
  // The six cashiers exist before the race starts, so that only payments, changes and
  // cancellations compete for the member and the card.
  const tills = await Promise.all([1, 2, 3, 4, 5, 6].map(() => staff(db, restaurant, 'Cajero')))
  const evening = async (till: Caller) => {
    for (let round = 0; round < 6; round++) {
      const { id: p_comanda_id } = (await save({ cliente_id: member })).comanda
      const card = { p_metodo_pago: 'Tarjeta Regalo', p_tarjeta: 'RG-1', p_clave: randomUUID() }
      // Each payment has a key of its own; with a shared one the later rounds would be taken for
      // repetitions of the first.
      await call('rpc_cobrar_pedido', { p_comanda_id, p_importe: 20, ...card }, till)
      if (round % 3 === 2)
        await call(
          'rpc_guardar_pedido',
          {
            p_pedido: { id: p_comanda_id, tipo: 'Para Llevar', items: [dish('Pizza', 12)] },
            p_clave: randomUUID(),
          },
          till,
        )
      // Rounds 1, 3 and 5 are cancelled; round 5 has also been changed to 12 before, so both kinds
      // of return meet on one order.
      if (round % 2) await call('rpc_cancelar_pedido', { p_comanda_id, p_pagado: true }, till)
    }
  }
  // A deadlock or a lost lock would show here as a message in place of 'done'.
  expect(await settled(tills.map(evening))).toEqual(tills.map(() => 'done'))
  // Per till, rounds 0, 2 and 4 remain with 20 + 12 + 20 = 52. Six tills make 312: 3120 points, 18
  // visits, and 1000 - 312 = 688 on the card. An update lost between two tills would change one of
  // these numbers.
  expect(
    await sql(`select puntos, visitas, saldo_actual::float as left from clientes c join tarjetas_regalo using (local_id)
      where c.id = '${member}'`),
  ).toEqual([{ puntos: 3120, visitas: 18, left: 688 }])
})

// ---------------------------------------------------------------- riders

test('of two riders one has the delivery, and the other one neither sees nor moves it', async () => {
  const order = await aDelivery()
  const other = await staff(db, restaurant, 'Repartidor')
  await expect(ride('recoger', order)).rejects.toThrow('Acepta antes')
  const answers = await settled([ride('aceptar', order), ride('aceptar', order, other, 'Ana')])
  expect(answers.filter(answer => answer === 'done')).toHaveLength(1)
  // Either rider may win, so the roles are dealt out after the answers; the rest of the test works
  // for both outcomes.
  const [mine, theirs] = answers[0] === 'done' ? [rider, other] : [other, rider]
  expect(answers.find(answer => answer !== 'done')).toBe(
    `Este pedido lo lleva ${mine === rider ? 'Iván' : 'Ana'}.`,
  )
  // The same query runs under each rider's own rights, so the database itself has to hide the
  // order from the other one.
  const seen = (caller: Caller) => db.as(caller, query => query('select id from comandas'))
  expect([await seen(mine), await seen(theirs)]).toEqual([[{ id: order.id }], []])
  await expect(ride('entregar', order, theirs)).rejects.toThrow('lo lleva')

  await ride('recoger', order, mine)
  const delivered = await ride('entregar', order, mine)
  expect(delivered).toMatchObject({
    estado: 'entregado',
    entregado_el: expect.anything(),
    datos_cliente: { nombre: 'Marta', estado_reparto: 'en_camino', cobrado_por_rider: true },
  })
  // Handing the money in closes the order but leaves the time of delivery as it was. The rider had
  // it down as cash; what is booked is the card that the till names.
  expect(await pay(order, 20, { p_metodo_pago: 'Tarjeta' })).toMatchObject({
    estado: 'pagada',
    metodo_pago: 'Tarjeta',
    entregado_el: delivered.entregado_el,
    datos_cliente: { efectivo_recibido_el: expect.anything() },
  })
  expect(await payments(order)).toMatchObject([{ tipo: 'domicilio', metodo: 'Tarjeta' }])
  await expect(ride('entregar', order, mine)).rejects.toThrow('El pedido ya está cerrado.')
})

test('another address reaches the rider; another dish goes to the kitchen', async () => {
  const order = await aDelivery({ direccion: 'Calle Ancha 1' })
  await ride('aceptar', order)
  await ride('recoger', order)
  const change = (items: Partial<OrderLine>[]) =>
    save({ id: order.id, tipo: 'Domicilio', items, datos_cliente: { direccion: 'Calle Larga 2' } })
  // Same dish, new address: the order stays on its way with its rider and its pick-up time, and
  // only the address changes.
  expect((await change([dish('Paella', 20)])).comanda).toMatchObject({
    estado: 'en_reparto',
    datos_cliente: { direccion: 'Calle Larga 2', repartidor_nombre: 'Iván', recogido_el: expect.anything() },
  })
  await ride('entregar', order)
  // The Flan sends a delivered order back to the kitchen. The rider stays assigned but has to
  // collect again, and the 20 he took before stay noted.
  const { comanda: again } = await change([dish('Paella', 20), dish('Flan', 5)])
  expect(again).toMatchObject({ estado: 'en_cocina', entregado_el: null })
  expect(again.datos_cliente).toMatchObject({
    repartidor_nombre: 'Iván',
    estado_reparto: 'asignado',
    cobrado_en_puerta: 20,
  })
  expect(again.datos_cliente).not.toHaveProperty('recogido_el')
  // the next rider brings only what he has collected himself
  const handedOn = await call('rpc_soltar_reparto', { p_comanda_id: order.id, p_repartidor: 'Iván' })
  // After Iván is released the sum keeps his name in cobrado_por, so it is not laid at the next
  // rider's door.
  expect(handedOn.datos_cliente).toMatchObject({ cobrado_en_puerta: 20, cobrado_por: 'Iván' })
})

test('a delivery that is paid at the till on its way still gets to its door; what it costs more the rider collects', async () => {
  const till = await openTill()
  const order = await aDelivery()
  await ride('aceptar', order)
  await ride('recoger', order)
  // An order that is ready closes with its payment, but one on its way must not: the rider could
  // no longer deliver it.
  expect(await pay(order, 20, { p_metodo_pago: 'Tarjeta' })).toMatchObject({
    estado: 'en_reparto',
    pagado: true,
  })
  await save({ id: order.id, tipo: 'Domicilio', datos_cliente: { coste_envio: 2.5 } })
  const delivered = await ride('entregar', order)
  expect(delivered).toMatchObject({ estado: 'entregado', datos_cliente: { cobrado_por_rider: true } })
  // it is not closed over the rider's cash
  expect((await register(till)).pendientes).toMatchObject({ pedidos: [{ tipo: 'Domicilio' }], total: 2.5 })
  // Only the delivery fee of 2.5 was still open. The payment after the delivery is booked as
  // 'domicilio', while the 20 paid on the way stay 'takeaway'.
  expect(await pay(order, 2.5)).toMatchObject({ estado: 'pagada', total: 22.5 })
  expect(await payments(order)).toMatchObject([
    { importe: 20, tipo: 'takeaway' },
    { importe: 2.5, tipo: 'domicilio' },
  ])
})

test('of a delivered order that costs less by now the customer has paid the rider more than is booked', async () => {
  await openTill()
  const lines = [dish('Paella', 20), dish('Vino', 9)]
  const { comanda: order } = await save({ tipo: 'Domicilio', items: lines })
  for (const what of ['aceptar', 'recoger', 'entregar'] as const) await ride(what, order)
  const change = async (...items: Partial<OrderLine>[]) =>
    (await save({ id: order.id, tipo: 'Domicilio', items })).comanda
  // The customer gave the rider 29 and the order costs 20 now. The 29 must stay visible, because 9
  // of it belong to the customer; saving the same again must not lower it.
  const less = { estado: 'entregado', total: 20, datos_cliente: { cobrado_en_puerta: 29 } }
  expect(await change(lines[0])).toMatchObject(less)
  // said again with another note for the rider, it is no less
  expect(await change(lines[0])).toMatchObject(less)
  // with another dish he comes to the door once more, and gives back there what is too much
  await change(lines[0], dish('Flan', 5))
  // No 'aceptar' is needed: the rider still has the order. After this visit what he holds matches
  // the new price of 25, and with the payment the note disappears.
  for (const what of ['recoger', 'entregar'] as const) await ride(what, order)
  expect((await change(lines[0], dish('Flan', 5))).datos_cliente).toMatchObject({ cobrado_en_puerta: 25 })
  expect((await pay(order, 25)).datos_cliente).not.toHaveProperty('cobrado_en_puerta')
})

test('a delivery goes to another rider when its own one leaves, or when the till says so', async () => {
  const [waiting, collected] = [await aDelivery(), await aDelivery()]
  for (const order of [waiting, collected]) await ride('aceptar', order)
  await ride('recoger', collected)
  const free = (order: Order, p_repartidor = 'Iván') =>
    call('rpc_soltar_reparto', { p_comanda_id: order.id, p_repartidor })
  // The new rider is added after this line, since the delete takes all riders of the restaurant.
  await sql(`delete from employees where local_id = $here and rol = 'Repartidor'`)
  const other = await staff(db, restaurant, 'Repartidor')
  const accept = (order: Order) => ride('aceptar', order, other, 'Ana')
  // Iván had only accepted this one, so with him gone Ana can take it over directly. The other one
  // he has picked up, and it stays his until the till releases it.
  expect(await accept(waiting)).toMatchObject({ datos_cliente: { repartidor_nombre: 'Ana' } })
  await expect(accept(collected)).rejects.toThrow('lo lleva Iván')
  // it still cooks, and Iván has not been told
  expect(await free(collected)).toMatchObject({ estado: 'en_cocina' })
  await accept(collected)
  // pressed twice, it takes nothing from the next one
  await expect(free(collected)).rejects.toThrow('lo lleva Ana')
  await ride('recoger', collected, other)
  await ride('entregar', collected, other)
  // After the delivery there is nothing to hand on, and the rider's name has to stay with the
  // money he took.
  await expect(free(collected, 'Ana')).rejects.toThrow('ya está entregado')
})

test('a tip bears no tax: not on the ticket, nor on that of what is added later, nor on the invoice', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678', razon_social = 'Paca SL' where id = $here`)
  const till = await openTill()
  const { comanda: order } = await save({ datos_cliente: { propina: 2 } })
  // 20 for the Paella, the 2 of tip noted before and 3 given now make 25.
  await pay(order, 25, { p_propina: 3 })
  // The 5 repeat the tip paid so far, so only the 11 for the Flan are new; with 1 more tip the
  // second payment is 12.
  await save({ id: order.id, datos_cliente: { propina: 5 }, items: [dish('Paella', 20), dish('Flan', 11)] })
  await pay(order, 12, { p_propina: 1 })
  const taxed = (base: number, cuota: number) => ({ tipo: 10, base, cuota })
  const tip = (base: number) => ({ tipo: 0, base, cuota: 0 })
  expect(
    await sql(`select total::float, cuota_iva::float, iva_desglose as rates from tickets_fiscales
      where local_id = $here order by numero_ticket`),
  ).toEqual([
    { total: 25, cuota_iva: 1.82, rates: [taxed(18.18, 1.82), tip(5)] },
    { total: 12, cuota_iva: 1, rates: [taxed(10, 1), tip(1)] },
  ])
  const [{ link }] = await sql<{ link: string }>(`select private.invoice_link('${order.id}') as link`)
  const [{ draft }] = await sql<{ draft: object }>(
    `select to_jsonb(private.invoice_draft('${link}')) as draft`,
  )
  // The invoice leaves out all 6 of tip: 31 for the dishes, or 28.18 without tax. The closing
  // counts them as sold: 37, with an untaxed base of 28.18 + 6 = 34.18.
  expect(draft).toMatchObject({
    total_con_iva: 31,
    total_bruto: 28.18,
    items: [{ nombre: 'Paella' }, { nombre: 'Flan' }],
  })
  expect(await close(till)).toMatchObject({ total_ventas: 37, base_imponible_total: 34.18 })
})

test('what a paid order lacks since it was changed it lacks until it is charged, and keeps a till open but once', async () => {
  const till = await openTill()
  const { comanda: order } = await save({})
  await pay(order, 20)
  const withFlan = (price: number) => save({ id: order.id, items: [dish('Paella', 20), dish('Flan', price)] })
  const unpaid = async () => (await register(till)).pendientes
  // What the till saw is read just before it is given up, so the call names exactly the open
  // amounts of that moment.
  const forget = async () => call('rpc_cancelar_pendientes', { p_apertura_id: till, p_visto: await unpaid() })
  await withFlan(5)
  await expect(close(till)).rejects.toThrow('pendientes de cobro')
  // This frees the till from the amount but does not waive it: the order pays its 6 in a later
  // till. Any change of the order, such as the other price below, makes it count as open again.
  await forget()
  expect(await unpaid()).toMatchObject({ pedidos: [], total: 0 })
  // somebody has it in hand again
  await withFlan(6)
  expect(await unpaid()).toMatchObject({ pedidos: [{ id: order.id, pagado: true }], total: 6 })
  await forget()

  // what a rider has been given for it is no ghost
  const delivery = await aDelivery()
  // Paid by card in advance, the delivery owes only the fee of 2 added afterwards. It is given up
  // at the till first, and counts again once the rider has delivered and taken the money.
  await pay(delivery, 20, { p_metodo_pago: 'Tarjeta' })
  await save({ id: delivery.id, tipo: 'Domicilio', datos_cliente: { coste_envio: 2 } })
  await forget()
  for (const step of ['aceptar', 'recoger', 'entregar'] as const) await ride(step, delivery)
  expect(await unpaid()).toMatchObject({ pedidos: [{ id: delivery.id, repartidor: 'Iván' }], total: 2 })
  await pay(delivery, 2)
  // 20 for each of the two orders and the fee of 2; the 6 for the Flan are missing here and appear
  // in the next till.
  expect(await close(till)).toMatchObject({ total_ventas: 42 })

  const next = await openTill()
  expect(await pay(order, 6)).toMatchObject({ total: 26, pagado: true })
  expect(await close(next)).toMatchObject({ total_ventas: 6 })
})
