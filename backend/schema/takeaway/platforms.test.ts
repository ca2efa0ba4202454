/** Orders whose money a delivery platform collects: sold when they are entered, whatever becomes of them at the till. */
import { beforeEach, expect, test } from 'vitest'
import { staff } from '../../../tests/support/callers.ts'
import {
  aPlatform,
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
  save,
  sql,
  step,
} from '../../../tests/support/counter.ts'
import { db } from '../../../tests/support/site.ts'

// Enters orders on a channel whose platform collects the money, and follows them through changes,
// cancellations, closings and settlements. An order counts as paid from its first save, so the
// tests look at what follows from that: payments booked as 'Plataforma', tickets that are
// corrected with the amount, and a till whose cash stays at its opening 100. Sales are read
// through register or close, tickets through ticketed, which adds up originals and corrections.
openCounter()

/**
 * A fresh platform for each test, since one of them deletes it. It is called Moto and keeps 30 %,
 * as the 12 on an order of 40 show further down.
 */
let canal_reparto: string
beforeEach(async () => {
  canal_reparto = await aPlatform()
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
})

/**
 * Corrections are tickets with negative amounts, so the sums give what is still valid: 0 after a
 * cancellation. Without any ticket coalesce gives 0 too, where sum alone would give null.
 */
const ticketed = () =>
  sql(`select coalesce(sum(total), 0)::float as total, coalesce(sum(cuota_iva), 0)::float as tax from tickets_fiscales
    where local_id = $here`)

const stored = async ({ id }: Order) => (await sql<Order>(`select * from comandas where id = '${id}'`))[0]

test('it is paid as it is entered, also for later; its changes correct the amount, and nobody hands out cash', async () => {
  const till = await openTill()
  // An hour in the year 2999 keeps the order waiting in 'pendiente_pago', which shows that being
  // paid does not depend on being cooked.
  const { comanda: order, diferencia } = await save({
    tipo: 'Domicilio',
    estado: 'pendiente_pago',
    datos_cliente: { canal_reparto, hora_recogida: '2999-01-01T13:00' },
  })
  expect(order).toMatchObject({
    estado: 'pendiente_pago',
    pagado: true,
    total: 20,
    metodo_pago: 'Plataforma',
  })
  expect([diferencia, order.numero_ticket]).toEqual([0, expect.stringMatching(/0001$/)])
  // Prices include 10 % tax: 20 / 1.1 = 18.18, which leaves 1.82.
  expect(await ticketed()).toEqual([{ total: 20, tax: 1.82 }])
  await expect(pay(order, 20)).rejects.toThrow('ya está cobrado')

  const change = (price: number) =>
    save({
      id: order.id,
      tipo: 'Domicilio',
      items: [dish('Paella', price)],
      datos_cliente: { canal_reparto },
    })
  // The 13 more are not for the till to collect, so diferencia stays 0 and the order stays paid.
  // Down from 33 to 11 it is -22, given back as 'Plataforma' and not in cash.
  expect(await change(33)).toMatchObject({ diferencia: 0, comanda: { pagado: true, total: 33 } })
  const cheaper = await change(11)
  expect(cheaper).toMatchObject({ diferencia: -22, comanda: { pagado: true, total: 11 } })
  expect(cheaper.comanda.datos_cliente.devuelto).toEqual([{ metodo: 'Plataforma', importe: 22 }])
  expect(await ticketed()).toEqual([{ total: 11, tax: 1 }])
  expect(await register(till)).toMatchObject({ total_ventas: 11, total_domicilio: 11, efectivo_teorico: 100 })

  const cancelled = await call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  expect(cancelled.datos_cliente.devuelto).toEqual([{ metodo: 'Plataforma', importe: 11 }])
  expect(await ticketed()).toEqual([{ total: 0, tax: 0 }])
  expect(await register(till)).toMatchObject({ total_ventas: 0, efectivo_teorico: 100 })
})

test('while every till is closed it is sold and given back all the same, and the next till counts it', async () => {
  await close(await openTill())
  const [kept, wrong] = [
    (await save({ datos_cliente: { canal_reparto } })).comanda,
    (await save({ datos_cliente: { canal_reparto } })).comanda,
  ]
  await call('rpc_cancelar_pedido', { p_comanda_id: wrong.id, p_pagado: true })
  const till = await openTill()
  // Both orders were sold with no till open. The cancelled one leaves no trace here: one payment
  // and 20 remain.
  expect(await register(till)).toMatchObject({ total_ventas: 20, pagos_count: 1 })
  await close(till)
  await call('rpc_cancelar_pedido', { p_comanda_id: kept.id, p_pagado: true })
  // The sale of 20 was counted in the till before, so this one sees only the money going back.
  expect(await register(await openTill())).toMatchObject({ total_ventas: -20 })
})

test('nobody says that it was handed over: it is sold, and in the settlement of its platform', async () => {
  const till = await openTill()
  const { comanda: order } = await save({ datos_cliente: { canal_reparto } })
  expect(await close(till)).toMatchObject({ total_ventas: 20, total_takeaway: 20 })
  // Settlements cover periods that are over, so the order is moved 40 days back; made today, it
  // would not be due yet.
  await sql(`update comandas set creado_el = now() - interval '40 days' where id = '${order.id}'`)
  await call('rpc_generar_liquidaciones', { p_local_id: restaurant }, await staff(db, restaurant, 'Manager'))
  expect(
    await sql(
      'select num_pedidos, total_bruto::float as sold from liquidaciones_plataforma where local_id = $here',
    ),
  ).toEqual([{ num_pedidos: 1, sold: 20 }])
})

test('whoever has taken the wrong channel corrects it: the money goes back to whom it came from', async () => {
  const till = await openTill()
  const { comanda: order } = await save({ datos_cliente: { canal_reparto } })
  // Saved without a channel, the order loses the platform's payment and its ticket number, and its
  // 20 are open for the till to collect.
  const direct = await save({ id: order.id })
  expect(direct.comanda).toMatchObject({ pagado: false, numero_ticket: null, total: 20 })
  expect(direct.comanda.datos_cliente).not.toHaveProperty('numero_ticket')
  await pay(order, 20)
  const again = await save({ id: order.id, datos_cliente: { canal_reparto } })
  expect(again).toMatchObject({ diferencia: -20, comanda: { pagado: true, metodo_pago: 'Plataforma' } })
  expect(again.comanda.datos_cliente.devuelto).toEqual([{ metodo: 'Efectivo', importe: 20 }])
  // Payments are annulled and not deleted, so both changes of channel can still be read: platform,
  // cash, platform again. Only the last one counts, which is why the till has sold 20 and holds no
  // more than its opening cash.
  expect(await payments(order)).toMatchObject([
    { metodo: 'Plataforma', estado: 'anulado' },
    { metodo: 'Efectivo', estado: 'anulado' },
    { metodo: 'Plataforma', estado: 'confirmado' },
  ])
  expect(await register(till)).toMatchObject({ total_ventas: 20, efectivo_teorico: 100 })
})

test('a platform that the office has deleted still collects for its orders, and takes no new ones', async () => {
  const { comanda } = await save({ datos_cliente: { canal_reparto } })
  await sql('delete from canales_reparto where local_id = $here')
  // The bag claims a direct channel without commission. For an order already on the platform the
  // stored terms win: 30 % of 40 is 12, and 28 remain.
  const bag = { canal_reparto, tipo_cobro: 'directo' as const, comision_pct: 0 }
  const changed = await save({ id: comanda.id, items: [dish('Paella', 40)], datos_cliente: bag })
  expect(changed.comanda).toMatchObject({ pagado: true, total: 40 })
  expect(changed.comanda.datos_cliente).toMatchObject({
    canal_nombre: 'Moto',
    tipo_cobro: 'plataforma',
    comision_importe: 12,
    neto_restaurante: 28,
  })
  await expect(save({ datos_cliente: { canal_reparto, tipo_cobro: 'plataforma' } })).rejects.toThrow(
    'ya no existe',
  )
  // what a page says of the payment proves nothing
  expect((await save({ datos_cliente: { tipo_cobro: 'plataforma' } })).comanda.pagado).toBe(false)
})

test('it is never the rider’s cash; one that an earlier version has left unpaid is booked when it is closed', async () => {
  const [{ id: member }] = await sql<{ id: string }>(
    `insert into clientes (local_id, nombre, puntos) values ($here, 'Eva', 500) returning id`,
  )
  const points = () => sql(`select puntos from clientes where id = '${member}'`)
  // Written with SQL, because save would book the payment at once and this test needs a platform
  // order that is still unpaid.
  const [{ id }] = await sql<Order>(`insert into comandas (local_id, tipo, items, cliente_id, datos_cliente)
    values ($here, 'Domicilio', '[{"nombre": "Paella", "precio_unitario": 20}]', '${member}', '{"tipo_cobro": "plataforma"}')
    returning id`)
  const order = { id } as Order
  await ride('aceptar', order)
  const delivered = await ride('entregar', order)
  expect(delivered.datos_cliente.cobrado_por_rider).toBe(false)
  // it is no ghost
  await close(await openTill())
  expect((await stored(order)).estado).toBe('entregado')
  // Closing the order books the missing payment. It brings the member 10 points per euro, so 500
  // become 700, and the cancellation takes exactly those 200 again.
  expect(await step(delivered, 'pagada')).toMatchObject({ estado: 'pagada', pagado: true })
  expect(await payments(order)).toMatchObject([{ importe: 20, metodo: 'Plataforma', tipo: 'takeaway' }])
  // the member earns with it, and loses no more than that when it is cancelled
  expect(await points()).toEqual([{ puntos: 700 }])
  await call('rpc_cancelar_pedido', { p_comanda_id: order.id, p_pagado: true })
  expect(await points()).toEqual([{ puntos: 500 }])
})
