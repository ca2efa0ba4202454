/** A quarter as it is played in the restaurant, and all that its owner and the accountant read of it: each report says the same. */
import { randomUUID } from 'node:crypto'
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import { quarterOf, quarterRange } from '../../../domain/quarters.ts'
import type { Functions } from '../../../domain/rows.ts'
import { buildTicketsCsv } from '../../../domain/sales/csv.ts'
import type { Sale } from '../../../domain/sales/history.ts'
import type { Share } from '../../../domain/till.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { staff } from '../../../tests/support/callers.ts'
import {
  aDelivery,
  aPlatform,
  call,
  close,
  dish,
  openCounter,
  openTill,
  pay,
  restaurant,
  save,
  sql,
} from '../../../tests/support/counter.ts'
import { db, service } from '../../../tests/support/site.ts'
import generateAeatBook from '../../functions/generate-aeat-book.ts'

// Plays two evenings in a restaurant through the database's own calls, closes the tills, and then
// holds each report against one figure, the sum of the sales history. The helpers build on each
// other: aTable fills a table, checkout reads its bill, charge turns that into a payment and
// chargeAll sends it. All rows belong to the one restaurant behind $here, so order counts: the
// sale of the quarter before is moved back in time before the first evening is played.
openCounter()

/**
 * Floating-point sums leave crumbs, as 0.1 + 0.2 does, so the total is rounded to the cent before
 * toEqual compares it exactly. Nothing to add gives 0.
 */
const sum = (amounts: Iterable<number>) =>
  Math.round([...amounts].reduce((one, other) => one + other, 0) * 100) / 100

const today = () => momentOf(new Date(), 'Europe/Madrid').date

/**
 * Each price becomes an order of its own with a Caña of 2.15 beside it, so two prices make one
 * bill out of two orders.
 */
async function aTable(...prices: number[]) {
  const [{ id }] = await sql<{ id: string }>('insert into mesas (local_id) values ($here) returning id')
  for (const price of prices)
    await sql(
      `insert into comandas (local_id, mesa_id, items) values ($here, '${id}', '${JSON.stringify([dish('Arroz', price), dish('Caña', 2.15)])}')`,
    )
  return id
}

/**
 * The bill is read afresh and the key is new on each call, so two payments at one table are not
 * taken for a repeat of the first.
 */
async function checkout(p_mesa_id: string, p_metodo_pago: string) {
  const bill = await call('rpc_cuenta_mesa', { p_mesa_id })
  return {
    bill,
    who: { p_mesa_id, p_sesion_id: bill.sesion_id, p_metodo_pago, p_idempotency_key: randomUUID() },
  }
}

/**
 * Pays what is still open at this moment, which after chargeOne is the rest. The ids join with
 * commas inside the braces into a Postgres array literal, cast because the argument's type does
 * not fit a string.
 */
async function charge(table: string, method: string, more: { p_propina?: number } = {}) {
  const { bill, who } = await checkout(table, method)
  return {
    ...who,
    p_comandas: `{${bill.comandas.map(({ id }) => id)}}` as never,
    p_importe: bill.pendiente,
    ...more,
  }
}

const chargeAll = async (table: string, method: string, more = {}) =>
  call('rpc_cobrar_mesa', await charge(table, method, more))

/** One dish by one guest, before the others pay the rest. */
async function chargeOne(table: string, method: string) {
  const { bill, who } = await checkout(table, method)
  const [line] = billLines(bill.comandas)
  await call('rpc_cobrar_lineas', { ...who, p_lineas: linesToPay([line]), p_importe: line.amount })
}

/** Two tills; guests who pay apart, with tips and discounts; a platform; a gift card that is sold and pays; and what is taken back. */
async function anEvening(canal_reparto: string) {
  const tills = [await openTill('Barra')]
  const apart = await aTable(18.9, 7.35)
  await chargeOne(apart, 'Efectivo')
  await chargeAll(apart, 'Datáfono Banco', { p_propina: 2 })
  // Terraza opens after the first table has paid, so until here Barra is the one till open.
  tills.push(await openTill('Terraza'))
  const reduced = await aTable(33.33)
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where id = '${reduced}'`,
  )
  await chargeAll(reduced, 'Bizum')
  // No payment is made here for the platform's order, yet it is one of the six bills that count,
  // beside two tables, the delivery, the order paid with Bizum and the table paid by gift card.
  await save({ tipo: 'Domicilio', items: [dish('Paella', 27.45)], datos_cliente: { canal_reparto } })
  await pay(await aDelivery({ coste_envio: 2.5 }), 22.5, { p_terminal: 'Terraza' })
  await pay((await save({})).comanda, 20.5, { p_propina: 1.5, p_descuento_pct: 5, p_metodo_pago: 'Bizum' })

  // The card's 50 is not counted as a sale; the bill that it pays later is. Counting both would
  // count the same money twice.
  const { tarjeta } = await call('rpc_vender_tarjeta_regalo', {
    p_local_id: restaurant,
    p_id: randomUUID(),
    p_importe: 50,
    p_metodo_pago: 'Efectivo',
  })
  const invited = await aTable(12.4)
  await call('rpc_cobrar_con_tarjeta_regalo', {
    p_mesa_id: invited,
    p_codigo: tarjeta.codigo,
    p_cobro: await charge(invited, ''),
  })

  // Three ways of taking back: a paid order is cancelled, a table's ticket is corrected, and an
  // order is cancelled before it was paid.
  const { comanda: regretted } = await save({ items: [dish('Fideuá', 14.2)] })
  await pay(regretted, 14.2)
  await call('rpc_cancelar_pedido', { p_comanda_id: regretted.id, p_pagado: true })
  const wrong = await chargeAll(await aTable(9.99), 'Datáfono Banco')
  await call('rpc_emitir_rectificativa', { p_ticket_original_id: wrong.ticket_fiscal_id })
  await call('rpc_cancelar_pedido', { p_comanda_id: (await save({})).comanda.id, p_pagado: false })
  return tills
}

/** The numbers of a book's last row. */
function totalsOf(workbook: string) {
  // A workbook is a zip, and its first sheet is read as plain text. The split needs row tags
  // without attributes; the numbers come out in the order of the columns.
  const sheet = strFromU8(unzipSync(Buffer.from(workbook, 'base64'))['xl/worksheets/sheet1.xml'])
  return [...(sheet.split('<row>').at(-1) ?? '').matchAll(/<v>(.*?)<\/v>/g)].map(([, value]) => Number(value))
}

test('figures, history, closings, spreadsheet and tax books of a quarter agree to the cent', async () => {
  const canal_reparto = await aPlatform()
  // of the quarter before, and its money is given back in this one
  const { comanda: old } = await save({ items: [dish('Gazpacho', 6.6)] })
  await pay(old, 6.6)
  const { from, to } = quarterRange(Number(today().slice(0, 4)), quarterOf(today()))
  // These two updates touch each payment and order of the restaurant, so they must run while the
  // old sale is the only one. After an evening they would carry its sales out of the quarter too.
  await sql(`update pagos set creado_el = '${from}'::date - interval '1 day' where local_id = $here`)
  await sql(`update comandas set pagado_el = '${from}'::date - interval '1 day' where local_id = $here`)
  await sql(`update locales set nif_fiscal = 'B12345674' where id = $here`)

  const closings = []
  for (let evening = 0; evening < 2; evening++) {
    const [bar, terrace] = await anEvening(canal_reparto)
    // The refund is made in this quarter, with the tills still open, while its sale lies in the
    // one before. The reports have to treat it alike.
    if (evening) await call('rpc_cancelar_pedido', { p_comanda_id: old.id, p_pagado: true })
    await close(terrace)
    closings.push(await close(bar))
  }

  const manager = await staff(db, restaurant, 'Manager')
  const ask = <Name extends keyof Functions>(name: Name, given: object) =>
    call(name, { p_locales: `{${restaurant}}`, ...given } as Functions[Name]['args'], manager)
  // resumen_iva takes the quarter's last day, the history and the chart the day after: 2026-06-30
  // gives 2026-07-01. A date alone is parsed as UTC, so no change of clocks disturbs the 24 hours
  // added.
  const next = new Date(Date.parse(to) + 86_400_000).toISOString().slice(0, 10)
  const quarter = { p_desde: from, p_hasta: next }

  const tax = (await call(
    'resumen_iva',
    { p_local_id: restaurant, p_desde: from, p_hasta: to },
    manager,
  )) as unknown as Functions['resumen_iva']['answer'][number]
  // Today can stand for the quarter because both evenings are played during the test and the old
  // sale was moved out of it.
  const figures = (await ask('cifras_ventas', {
    p_rango: 'today',
  })) as unknown as Functions['cifras_ventas']['answer'][number]
  const { ventas: rows } = await ask('historial_ventas', { ...quarter, p_filas: 1000 })
  const sales = (rows as Sale[]).filter(
    ({ clase, tipo }) => clase !== 'cancelada' && tipo !== 'Tarjeta Regalo',
  )

  const sold = sum(sales.map(({ importe }) => importe))
  // The mean has to come with more than two decimals: over 12 bills, half a cent lost in it would
  // be 6 cents in the product.
  expect({
    figures: figures.ventas,
    ways: sum([
      figures.efectivo,
      figures.tarjeta,
      figures.bizum,
      figures.web,
      figures.plataforma,
      figures.tarjeta_regalo,
      figures.otros,
    ]),
    mean: sum([figures.ticket_medio * figures.comandas]),
    tax: tax.ventas,
    closings: sum(closings.map(closing => closing.total_ventas ?? 0)),
    closingsByWay: sum(
      closings.flatMap(({ por_metodo }) => (por_metodo as unknown as Share[]).map(({ importe }) => importe)),
    ),
    chart: ((await ask('ventas_cerradas', { ...quarter, p_por: 'year' })) as unknown as { importe: number })
      .importe,
  }).toEqual({
    figures: sold,
    ways: sold,
    mean: sold,
    tax: sold,
    closings: sold,
    closingsByWay: sold,
    chart: sold,
  })
  // six bills of each evening stay: what was taken back is none
  expect([tax.cobros, figures.comandas, sum(closings.map(closing => closing.num_comandas ?? 0))]).toEqual(
    Array(3).fill(12),
  )
  // Counted before the filter above, so cancelled orders and gift cards are in it. The page of
  // 1000 has to hold the whole history for the two to match.
  expect(await ask('contar_ventas', quarter)).toEqual({ ventas: rows.length, sigue: null })

  const [year, place] = [Number(from.slice(0, 4)), quarterOf(from)]
  const { stats, emitidas_b64 } = (await generateAeatBook(
    { local_id: restaurant, anio: year, trimestre: place },
    manager,
    service.ground,
  )) as { stats: { ventas: number; iva_repercutido: number }; emitidas_b64: string }
  const [base, charged, untaxed, total] = totalsOf(emitidas_b64)
  expect([stats.ventas, stats.iva_repercutido, charged]).toEqual([sold, tax.repercutido, tax.repercutido])
  // The two gift cards of 50 stand in the book as 100 without VAT. Base and VAT make up the sales,
  // and the total is the sales plus 100.
  expect([sum([base, charged]), untaxed, total]).toEqual([sold, 100, sold + 100])

  const csv = buildTicketsCsv(
    sales,
    { company: 'Casa Paca', period: '', money: { symbol: '€', taxName: 'IVA', taxPct: 10 } },
    new Date(),
  )
  const written = (amount: number) => `"${amount.toFixed(2).replace('.', ',')}"`
  // The totals are the last line, with no line break after it. Amounts are quoted and take a
  // decimal comma: 1234.5 is written "1234,50".
  expect(csv.split('\r\n').at(-1)).toContain([sold, base, charged].map(written).join(';'))
})
