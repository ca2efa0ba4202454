/** The owner's list of sales and closings: each euro once, what was given back and corrected, and by whom it may be read. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Functions } from '../../../domain/rows.ts'
import type { Sale, SalesMark } from '../../../domain/sales/history.ts'
import { account, aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * These three are set anew before each test. The helpers below read them when called, so a helper
 * works only inside a test.
 */
let restaurant: string
let owner: Caller
let cashier: Caller

beforeEach(async () => {
  // The restaurant and the account get the same address, and that is what makes this caller its
  // owner. The cashier belongs to the staff and has narrower rights.
  const email = `${randomUUID()}@paca.test`
  restaurant = await aRestaurant(db, email)
  owner = await account(db, email)
  cashier = await staff(db, restaurant, 'Cajero')
  // The second test counts on this time zone: a day there begins at 06:00 UTC.
  await sql(
    `update locales set nif_fiscal = 'B12345678', zona_horaria = 'America/Mexico_City' where id = $here`,
  )
})

/**
 * Runs with all rights, so it can write rows that no caller could. `$here` becomes a quoted uuid
 * literal within the text, and nothing is passed as a parameter.
 */
const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))

/**
 * The name of the function decides the types of its arguments and of its answer. The default
 * caller is looked up at each call, so it is the cashier of the running test.
 */
const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args'], caller = cashier) =>
  callFunction<Functions[Name]['answer']>(db, caller, name, given)

type Wish = Partial<Functions['historial_ventas']['args']>

/**
 * The restaurants go as the text of a Postgres array, `{uuid}`, and the cast only satisfies the
 * type. `wish` is spread last and may replace even that.
 */
const page = (wish: Wish = {}, caller = owner) =>
  call('historial_ventas', { p_locales: `{${restaurant}}` as unknown as string[], ...wish }, caller)

/** Every page of it. */
async function read(wish: Wish = {}) {
  const sales: Sale[] = []
  let mark: SalesMark | null = null
  // The loop ends when there is no mark, not when a page is empty: a page without sales may still
  // say where to go on. Both parts of the mark go back together.
  do {
    // The type is written out because `mark` feeds the call and is then set from its answer, which
    // TypeScript cannot infer in a circle.
    const { ventas, sigue }: Awaited<ReturnType<typeof page>> = await page({
      ...wish,
      p_antes_de: mark?.antes_de,
      p_id: mark?.id,
    })
    sales.push(...ventas)
    mark = sigue
  } while (mark)
  return sales
}

/**
 * Cuts a ticket number down to its last four characters, so that expectations need not know the
 * series before them. What has no ticket shows null.
 */
const told = (sales: Sale[]) =>
  sales.map(({ clase, importe, numero_ticket }) => [clase, importe, numero_ticket?.slice(-4) ?? null])

async function openTill(terminal = 'Caja 1') {
  const [{ id }] = await sql<{ id: string }>(
    `insert into apertura_caja (local_id, terminal_id, fondo_caja) values ($here, '${terminal}', 100) returning id`,
  )
  return id
}

async function close(till: string) {
  // The closing is given the very totals that the summary has just told, so nothing may be paid
  // between the two calls.
  const { total_ventas: p_ventas, efectivo_teorico: p_efectivo } = await call('rpc_resumen_caja', {
    p_apertura_id: till,
  })
  return call('rpc_cerrar_caja', {
    p_id: randomUUID(),
    p_apertura_id: till,
    p_conteo: {},
    p_tarjeta: 0,
    p_otros: 0,
    p_ventas,
    p_efectivo,
  })
}

async function takeaway(amount: number, name = 'Paella') {
  const { comanda } = await call('rpc_guardar_pedido', {
    p_pedido: {
      local_id: restaurant,
      tipo: 'Para Llevar',
      datos_cliente: { nombre: 'Marta' },
      items: [{ nombre: name, precio_unitario: amount, cantidad: 1 }],
    },
    p_clave: randomUUID(),
  })
  return comanda.id
}

const pay = (id: string, amount: number) =>
  call('rpc_cobrar_pedido', {
    p_comanda_id: id,
    p_importe: amount,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })

/** Two orders of one table, paid together. */
async function table(...amounts: number[]) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id, numero_mesa) values ($here, '7') returning id`,
  )
  // Each amount becomes an order of its own, with one dish and no total given.
  for (const amount of amounts)
    await sql(`insert into comandas (local_id, mesa_id, items)
      values ($here, '${id}', '[{"nombre": "Pulpo", "precio_unitario": ${amount}}]')`)
  const bill = await call('rpc_cuenta_mesa', { p_mesa_id: id })
  // Session, open amount and orders are taken from the bill just asked for. For 12 and 8 that is
  // one payment of 20, and so a single sale in the list. The ids joined by commas within braces
  // make an array literal.
  await call('rpc_cobrar_mesa', {
    p_mesa_id: id,
    p_sesion_id: bill.sesion_id as string,
    p_importe: bill.pendiente,
    p_comandas: `{${bill.comandas.map(order => order.id)}}` as unknown as string[],
    p_metodo_pago: 'Tarjeta',
    p_idempotency_key: randomUUID(),
  })
}

/**
 * Refunds are negative and lower the sum by themselves. Cancelled orders show an amount that
 * nobody paid, so they are left out.
 */
const sum = (sales: Sale[]) =>
  sales.filter(({ clase }) => clase !== 'cancelada').reduce((all, { importe }) => all + importe, 0)

test('an evening shows each payment once, what was given back, and what was never paid', async () => {
  const till = await openTill()
  await table(12, 8)
  const order = await takeaway(30)
  await pay(order, 30)
  // This order had been paid, so cancelling gives 30 back under a ticket of its own. The next one
  // had not, and leaves neither money nor ticket.
  await call('rpc_cancelar_pedido', { p_comanda_id: order, p_pagado: true })
  await call('rpc_cancelar_pedido', { p_comanda_id: await takeaway(9), p_pagado: false })
  // An order marked as paid, but with no payment behind it. It has to count as a sale without a
  // ticket.
  await sql(`insert into comandas (local_id, tipo, estado, pagado, total, items) values
    ($here, 'Domicilio', 'pagada', true, 15, '[{"nombre": "Antiguo", "precio_unitario": 15}]')`)

  // Five entries at two a page need at least three pages, so an entry lost or doubled at a page's
  // edge would show here.
  const sales = await read({ p_filas: 2 })
  expect(told(sales)).toEqual([
    ['venta', 15, null],
    ['cancelada', 9, null],
    ['devolucion', -30, '0003'],
    ['venta', 30, '0002'],
    ['venta', 20, '0001'],
  ])
  // The amounts without 10 % of tax: 30 / 1.1 = 27.27 and 20 / 1.1 = 18.18. The refund has the
  // same base with a minus, and entries without a ticket have none.
  expect(sales.map(({ base_imponible }) => base_imponible)).toEqual([null, null, -27.27, 27.27, 18.18])
  expect(sales[3]).toMatchObject({ corregido_por: expect.stringMatching('/0003$'), cliente: 'Marta' })
  expect(sales[2]).toMatchObject({ motivo: 'Pedido cancelado', cajero: 'Cajero' })
  expect(sales[4]).toMatchObject({ numero_mesa: '7', tipo: 'Mesa', corregido_por: null })
  // The sale of 30, its refund and the cancelled order of 9 all come from takeaway orders.
  expect(told(await read({ p_tipo: 'Para Llevar' }))).toHaveLength(3)
  // Dishes are found whatever the case or accents. Both orders of the table have the dish, yet
  // their one payment is listed once.
  for (const p_texto of ['pulpo', 'PÚLPO'])
    expect(told(await read({ p_texto }))).toEqual([['venta', 20, '0001']])
  for (const typed of ['20.0', '20,00 €'])
    expect(told(await read({ p_texto: typed }))).toEqual([['venta', 20, '0001']])
  // An amount has to fit exactly, and a percent sign is plain text: taken as a pattern it would
  // find all five.
  expect(await read({ p_texto: '20,10' })).toEqual([])
  expect(await read({ p_texto: '%' })).toEqual([])

  // by its own number, by that of its correction, and by a part of it
  for (const p_numero of ['2', '/0003', '/000'])
    expect(
      told(
        await call('buscar_ticket', { p_locales: `{${restaurant}}` as unknown as string[], p_numero }, owner),
      ),
    ).toContainEqual(p_numero === '2' ? ['venta', 30, '0002'] : ['devolucion', -30, '0003'])

  // history, figures and closing say the same; a gift card that is sold is money for the till, and a sale when it pays
  const [figures] = await db.as(owner, query =>
    query<{ ventas: number }>(
      `select ventas::float from cifras_ventas(array['${restaurant}']::uuid[], 'today')`,
    ),
  )
  // Both give 15 - 30 + 30 + 20 = 35.
  expect(sum(sales)).toBe(figures.ventas)
  await call('rpc_registrar_pago', {
    p_local_id: restaurant,
    p_tipo_pago: 'giftcard',
    p_importe: 50,
    p_metodo_pago: 'Efectivo',
    p_items: [{ nombre: 'Regalo', precio_unitario: 50 }],
    p_idempotency_key: randomUUID(),
  })
  const closing = await close(till)
  // The list of the closing also holds the order of 15 and the gift card of 50, which its total
  // leaves out. 85 - 15 - 50 = 20, the table's payment, since the 30 came in and went out again.
  const { ventas } = await call('ventas_de_cierre', { p_cierre_id: closing.id }, owner)
  // the order without a payment was no business of the till
  expect(sum(ventas) - 15 - 50).toBe(closing.total_ventas)

  // Neither the cashier, who may close the till, nor the account of a stranger may read these
  // lists. 42501 is the Postgres code for missing rights.
  for (const caller of [cashier, await account(db, `${randomUUID()}@otra.test`)]) {
    await expect(page({}, caller)).rejects.toMatchObject({ code: '42501' })
    await expect(call('ventas_de_cierre', { p_cierre_id: closing.id }, caller)).rejects.toMatchObject({
      code: '42501',
    })
  }
})

test('days begin at the restaurant’s midnight, and a page reaches back over quiet years', async () => {
  // The first four stand a minute before and exactly at the two midnights that bound 10 March
  // there. The fifth comes almost two years later and leaves the quiet stretch.
  for (const moment of [
    '2024-03-10T05:59Z',
    '2024-03-10T06:00Z',
    '2024-03-11T05:59Z',
    '2024-03-11T06:00Z',
    '2026-01-05T12:00Z',
  ])
    await sql(`insert into comandas (local_id, estado, pagado, total, creado_el, items)
      values ($here, 'pagada', true, 5, '${moment}', '[{"nombre": "Café", "precio_unitario": 5}]')`)
  expect(await read()).toHaveLength(5)
  const count = (wish: Wish = {}) =>
    call('contar_ventas', { p_locales: `{${restaurant}}` as unknown as string[], ...wish }, owner)
  for (const wish of [{}, { p_texto: 'CAFE' }]) {
    let counted = 0
    let p_antes_de: string | null = null
    // Counting also comes in parts. Each part says before which date the next goes on, and only
    // the sum of all parts is the number of sales.
    do {
      const part: Awaited<ReturnType<typeof count>> = await count({ ...wish, p_antes_de })
      counted += part.ventas
      p_antes_de = part.sigue
    } while (p_antes_de)
    expect(counted).toBe(5)
  }
  // The last day is not included: 06:00 UTC on the 11th is already midnight there and falls out,
  // while 05:59 still belongs to the 10th.
  expect(await count({ p_desde: '2024-03-10', p_hasta: '2024-03-11' })).toEqual({ ventas: 2, sigue: null })
  const day = await read({ p_desde: '2024-03-10', p_hasta: '2024-03-11' })
  expect(day.map(sale => sale.movido_el.slice(0, 16))).toEqual(['2024-03-11T05:59', '2024-03-10T06:00'])
  // something rare is looked for month by month
  expect((await page({ p_texto: 'café', p_antes_de: '2026-01-04' })).ventas).toEqual([])
  expect(await read({ p_texto: 'cafe' })).toHaveLength(5)
})

test('what two tills have counted together stands once in the chart', async () => {
  const main = await openTill('Caja 1')
  await pay(await takeaway(10), 10)
  const second = await openTill('Caja 2')
  await pay(await takeaway(20), 20)
  // A till counts whatever is paid in the restaurant while it is open. The second saw only the 20;
  // the first was open throughout and has 10 + 20 + 40 = 70.
  const closings = [await close(second)]
  await pay(await takeaway(40), 40)
  closings.push(await close(main))
  expect(closings.map(closing => closing.total_ventas)).toEqual([20, 70])
  const here = { p_locales: `{${restaurant}}` as unknown as string[] }
  // The empty object accepts any closing but still asks for a second one. The latest closing
  // stands first.
  expect(await call('cierres_caja', here, owner)).toMatchObject({
    total: 2,
    cierres: [{ total_ventas: 70 }, {}],
  })
  const [year] = await db.as(owner, query =>
    query<{ importe: number }>(
      `select importe::float from ventas_cerradas(array['${restaurant}']::uuid[], '2020-01-01', '2090-01-01', 'year')`,
    ),
  )
  // The 20 lie within the 70 already, so adding up both closings would wrongly give 90.
  expect(year.importe).toBe(70)
})
