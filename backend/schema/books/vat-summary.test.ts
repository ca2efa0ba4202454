/** The VAT of a quarter: what tickets, receipts and suppliers' documents say, to the cent. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Functions } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Builds sales, tickets and suppliers' documents with chosen dates and rates, and compares the VAT
// summary of a period with amounts worked out by hand; the last test turns to expenses that fall
// due again and again. Calls go through call with a manager's rights, while sql has all rights and
// is used to set up rows, move dates and look at results. restaurant and manager are renewed
// before each test, and the helpers read them at the moment they run.
startService()

let restaurant: string
let manager: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
  // Mexico City is six hours behind UTC, so midnight there is 06:00Z, and a quarter cut in UTC
  // would give other sums.
  await sql(`update locales set zona_horaria = 'America/Mexico_City' where id = $here`)
})

/**
 * $here is replaced in the text by the quoted id and its cast, so it must stand without quotes in
 * a statement.
 */
const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))
const idOf = async (text: string) => (await sql<{ id: string }>(text))[0].id

const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args'], caller = manager) =>
  callFunction<Functions[Name]['answer']>(db, caller, name, given)

/**
 * Without dates the summary covers all that the restaurant has.
 */
const summary = (p_desde?: string, p_hasta?: string, caller = manager) =>
  call('resumen_iva', { p_local_id: restaurant, p_desde, p_hasta }, caller)

/** Something taken along and paid for. */
async function sell(at: string, ...items: object[]) {
  const { comanda } = await call('rpc_guardar_pedido', {
    p_clave: randomUUID(),
    p_pedido: { local_id: restaurant, tipo: 'Para Llevar', items, datos_cliente: { nombre: 'Eva' } } as never,
  })
  await call('rpc_cobrar_pedido', {
    p_comanda_id: comanda.id,
    p_importe: comanda.total,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })
  // The payment is made now and its time moved afterwards. That time decides the quarter, as the
  // order itself is left as it was.
  await sql(`update pagos set creado_el = '${at}' where comanda_id = '${comanda.id}'`)
}

test('without tickets, a quarter ends at midnight in the restaurant, and lines may name their rate', async () => {
  // A line without a rate takes 10 %, so 11 holds 1 of VAT. The two wines cost 24.2 at 21 % and
  // hold 4.2.
  const dish = { nombre: 'Mole', precio_unitario: 11, cantidad: 1 }
  const wine = { nombre: 'Vino', precio_unitario: 12.1, cantidad: 2, iva_pct: 21 }
  // One second before midnight in the restaurant: still 31 March there, though April in UTC.
  await sell('2026-04-01T05:59:59Z', dish, wine)
  await sell('2026-04-01T06:00:00Z', dish)
  const off = { nombre: 'Descuento', precio_unitario: -17.6, es_descuento: true }
  // The discount is half of 35.2. This order is written straight into the table and has no
  // payment, so pagado_el places it in the third quarter.
  await sql(`insert into comandas (local_id, estado, pagado, pagado_el, items) values
    ($here, 'pagada', true, '2026-08-01', '${JSON.stringify([dish, wine, off])}')`)
  await sql(`insert into facturas_gastos (local_id, fecha_factura, total, iva_total, deducible) values
    ($here, '2026-03-31', 121, 21, true), ($here, '2026-03-31', 12.1, 2.1, false), ($here, '2026-04-01', 110, 10, true)`)

  // Both documents of 31 March count as expenses, 121 + 12.1, and in the VAT borne, 21 + 2.1. The
  // result takes off the deductible part alone: 5.2 - 21 = -15.8.
  expect(await summary('2026-01-01', '2026-03-31')).toMatchObject({
    facturas: 2,
    gastos: 133.1,
    soportado: 23.1,
    deducible: 21,
    cobros: 1,
    ventas: 35.2,
    repercutido: 5.2,
    resultado: -15.8,
  })
  expect(await summary('2026-04-01', '2026-06-30')).toMatchObject({ repercutido: 1, resultado: -9 })
  // half off is half off at each rate
  expect(await summary('2026-07-01', '2026-09-30')).toMatchObject({
    cobros: 1,
    ventas: 17.6,
    repercutido: 2.6,
  })
  // The three quarters together: 5.2 + 1 + 2.6 = 8.8.
  expect(await summary()).toMatchObject({ facturas: 3, cobros: 3, repercutido: 8.8 })
  await expect(summary(undefined, undefined, await staff(db, restaurant, 'Cajero'))).rejects.toThrow(
    'No tienes permiso',
  )
})

test('what is charged is what the tickets say: of a bill in parts, of one taken back, of several rates', async () => {
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const table = await idOf('insert into mesas (local_id) values ($here) returning id')
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ($here, '${table}', '[{"nombre": "Paella", "precio_unitario": 100}]')`)
  const { sesion_id: p_sesion_id } = await call('rpc_cuenta_mesa', { p_mesa_id: table })
  await call('rpc_dividir_cuenta', { p_mesa_id: table, p_sesion_id, p_partes: 3 })
  const tickets: string[] = []
  for (const p_parte of [1, 2, 3]) {
    // The bill is read again for each part, so that the division's id and the amount are the
    // current ones. Parts count from 1, the array from 0.
    const { division } = await call('rpc_cuenta_mesa', { p_mesa_id: table })
    const { pago } = await call('rpc_cobrar_parte', {
      p_mesa_id: table,
      p_sesion_id,
      p_parte,
      p_division: division?.id ?? '',
      p_importe: division?.partes[p_parte - 1].importe ?? 0,
      p_metodo_pago: 'Tarjeta',
      p_idempotency_key: randomUUID(),
    })
    tickets.push(pago.ticket_fiscal_id ?? '')
  }
  // The rate changes once the tickets are out. At 21 % the 100 would hold 17.36; the 9.09 expected
  // below is three times 3.03, as the tickets have it.
  await sql(`update locales set config_fiscal = '{"iva": 21}' where id = $here`)
  // 33.34, 33.33 and 33.33, each rounded on its own ticket, at the rate of then
  expect(await summary()).toMatchObject({ cobros: 1, ventas: 100, repercutido: 9.09, tipo: 10 })
  await call('rpc_emitir_rectificativa', { p_ticket_original_id: tickets[0] })
  // The first part is gone with its VAT: 100 - 33.34 and 9.09 - 3.03.
  expect(await summary()).toMatchObject({ ventas: 66.66, repercutido: 6.06 })

  // paid without a ticket, which comes later
  const order = await idOf(`insert into comandas (local_id, items, estado, pagado)
    values ($here, '[{"nombre": "Cesta", "precio_unitario": 23.1}]', 'pagada', true) returning id`)
  // Without a ticket the present rate applies: 23.1 at 21 % holds 4.01, on top of 6.06. With two
  // rates in the period there is no single tipo, hence null.
  expect(await summary()).toMatchObject({ ventas: 89.76, repercutido: 10.07, tipo: null })
  await call('rpc_emitir_ticket_fiscal', {
    p_local_id: restaurant,
    p_codigo_serie: '001',
    p_ejercicio: 2026,
    p_total: 23.1,
    p_base_imponible: 20,
    p_cuota_iva: 3.1,
    p_iva_desglose: [
      { tipo: 10, base: 10, cuota: 1 },
      { tipo: 21, base: 10, cuota: 2.1 },
    ],
    p_items: [{ nombre: 'Cesta', precio_unitario: 23.1 }] as never,
    p_comandas_ids: `{${order}}` as never,
  })
  // The ticket's own rates replace that reckoning: 6.06 + 1 + 2.1 = 9.16. Sales stay as they were,
  // so the order is not counted twice.
  expect(await summary()).toMatchObject({ ventas: 89.76, repercutido: 9.16 })
})

test('an expense that comes back is entered once when it is due, whoever looks', async () => {
  const rent = await idOf(`insert into gastos_recurrentes (local_id, nombre, dia_del_mes, importe_base)
    values ($here, 'Alquiler', 31, 1000) returning id`)
  // A null goes into the statement as the bare word, a date with quotes around it.
  const next = (since: string, last: string | null, every = 'mensual') =>
    sql<{ day: string }>(
      `select private.next_expense('${since}', ${last && `'${last}'`}, 31, '${every}')::text as day`,
    ).then(([row]) => row.day)
  // The day found lies after since, and after last if there is one. Day 31 becomes the last day of
  // a short month and is 31 again in the next long one.
  expect(await next('2026-01-31', null)).toBe('2026-02-28')
  expect(await next('2026-01-31', '2026-02-28')).toBe('2026-03-31')
  expect(await next('2026-06-05', '2026-02-28')).toBe('2026-06-30')
  expect(await next('2026-01-31', '2026-02-28', 'trimestral')).toBe('2026-05-31')
  // The rhythm holds: counted from February, 31 May is not after 30 June, so 31 August is next.
  expect(await next('2026-06-30', '2026-02-28', 'trimestral')).toBe('2026-08-31')
  expect(await next('2026-01-31', '2026-02-28', 'anual')).toBe('2027-02-28')

  // paused for three months: nothing is made up for, as it is when the service was off
  await sql(`update gastos_recurrentes set activo = false, dia_del_mes = 1, ultimo_generado_en =
    date_trunc('month', now() at time zone 'America/Mexico_City') - interval '3 months' where id = '${rent}'`)
  // Resuming is a statement of its own, after the pause. Nothing is due then, although the last
  // entry is three months old.
  await sql(`update gastos_recurrentes set activo = true where id = '${rent}'`)
  await sql('select private.enter_due_expenses($here)')
  expect(await sql('select from facturas_gastos where local_id = $here')).toEqual([])
  // With the start back in 2020, the last entry decides. The first day of the two months since and
  // of this one are due, three expenses on whatever day the test runs.
  await sql(`update gastos_recurrentes set activo_desde = '2020-01-01' where id = '${rent}'`)
  // Three callers at once must still enter each of the three a single time.
  await Promise.all([1, 2, 3].map(() => sql('select private.enter_due_expenses($here)')))
  const p_clave = randomUUID()
  // The same key sent twice enters one expense, which makes 3 + 1 = 4 below, each of 1000 plus 21
  // %.
  for (let tries = 0; tries < 2; tries++) await call('rpc_generar_gasto', { p_recurrente_id: rent, p_clave })
  expect(
    await sql(
      `select tipo, proveedor, base_21::float, iva_21::float, total::float from facturas_gastos where local_id = $here`,
    ),
  ).toEqual(
    Array(4).fill({ tipo: 'recurrente', proveedor: 'Alquiler', base_21: 1000, iva_21: 210, total: 1210 }),
  )
})
