/** Invoices of guests: what they cover, that there is one for each ticket, and what becomes of them when money goes back. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { invoiceLines } from '../../../domain/invoices/invoice.ts'
import type { Functions } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

/**
 * Set anew before each test, and read by the helpers below only when they are called. Each
 * restaurant starts without invoices, which is why the tests can expect the first number, 0001.
 */
let restaurant: string
let manager: Caller
const year = new Date().getFullYear()

startService()

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
  await sql(`update locales set nif_fiscal = 'B12345678', razon_social = 'Paca SL' where id = $here`)
  await sql('insert into apertura_caja (local_id, fondo_caja) values ($here, 100)')
})

/**
 * Puts the restaurant's id into the text as a quoted uuid in place of each $here. Other values are
 * written straight into the SQL too, so a single quote in one of them would end the string early.
 */
const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))
/**
 * The statement must give back a column called id. With no row at all this throws, so a failed
 * setup stops the test here.
 */
const idOf = async (text: string) => (await sql<{ id: string }>(text))[0].id

/**
 * The default caller is worked out at each call, so it is the manager of the running test. What a
 * guest does must name nobody instead.
 */
const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args'], caller = manager) =>
  callFunction<Functions[Name]['answer']>(db, caller, name, given)

/** A table with an order for each price, the oldest first. */
async function aTable(...prices: number[]) {
  const id = await idOf(`insert into mesas (local_id, numero_mesa) values ($here, '7') returning id`)
  // One insert after the other, because side by side they could arrive in another order than the
  // prices. Without prices the table stays empty and the test adds its own order.
  for (const price of prices)
    await sql(`insert into comandas (local_id, mesa_id, items)
      values ($here, '${id}', '[{"nombre": "Paella", "notas": "celiaca", "precio_unitario": ${price}}]')`)
  return id
}

/**
 * Reads the bill afresh and makes a new idempotency key each time, so two payments in a row count
 * as two and not as a repeat of the first.
 */
const billOf = async (p_mesa_id: string) => {
  const bill = await call('rpc_cuenta_mesa', { p_mesa_id })
  const given = { p_mesa_id, p_sesion_id: bill.sesion_id, p_metodo_pago: 'Tarjeta' }
  return { bill, given: { ...given, p_idempotency_key: randomUUID() } }
}

/**
 * The discount is taken off what is still owed: 10 + 12.10 with 10 percent off is paid as 19.89.
 * The order ids go in as the text of a Postgres array, {a,b}, which the declared type does not
 * accept, hence the cast.
 */
async function payAll(table: string, percentOff = 0) {
  const { bill, given } = await billOf(table)
  return call('rpc_cobrar_mesa', {
    ...given,
    p_comandas: `{${bill.comandas.map(({ id }) => id)}}` as never,
    p_importe: bill.pendiente * (1 - percentOff / 100),
    p_descuento_pct: percentOff,
  })
}

/** As the till prints it on the receipt. */
const linkOf = (sale: string | null) => call('rpc_enlace_factura', { p_venta_id: sale })
const behindLink = (link: string | null) =>
  call('get_comanda_para_factura', { p_comanda_id: link }, nobody) as Promise<
    Functions['get_comanda_para_factura']['answer']
  >
const behind = async (sale: string | null) => behindLink(await linkOf(sale))
/**
 * Two callers take part: the manager fetches the link, then a guest without any login asks for the
 * invoice with it. Use askWith directly when the link must be older than a change to the
 * restaurant.
 */
const ask = async (sale: string | null, ...customer: [name?: string, email?: string]) =>
  askWith(await linkOf(sale), ...customer)
/**
 * The spaces around the tax id are there on purpose: a test below expects it to be kept as
 * B87654323.
 */
const askWith = (link: string | null, name = 'Empresa Ñ, S.L.', email = '') =>
  call(
    'crear_factura_cliente',
    {
      p_comanda_id: link,
      p_cliente_nif: ' B87654323 ',
      p_cliente_nombre: name,
      p_cliente_email: email,
    },
    nobody,
  )
const takeBack = (payment: { ticket_fiscal_id: string | null }) =>
  call('rpc_emitir_rectificativa', { p_ticket_original_id: payment.ticket_fiscal_id })

/**
 * One line for each invoice, the oldest first: number, amount before tax, tax, total. Corrections
 * are among them, with negative amounts.
 */
const stored = async () =>
  (
    await sql<{ line: string }>(
      `select concat_ws(' ', numero_factura, total_bruto, iva_importe, total_con_iva) as line
       from facturas_clientes where local_id = $here order by creado_el`,
    )
  ).map(({ line }) => line)

test('an invoice tells the sizes of a pizza apart, and tells nobody what its guest must not eat', async () => {
  const table = await aTable()
  // The allergy and the size share the field notas, as in "ALERGIA: nueces | Grande". The invoice
  // has to show the one without letting the other through.
  const pizza = (price: number, nombre: string, note = '') => ({
    nombre: 'Margarita',
    precio_unitario: price,
    notas: `${note}${nombre}`,
    opciones: [{ grupo: 'size', nombre, precio: price }],
  })
  const items = [pizza(8, 'Pequeña'), pizza(12, 'Grande', 'ALERGIA: nueces | ')]
  await sql(
    `insert into comandas (local_id, mesa_id, items) values ($here, '${table}', '${JSON.stringify(items)}')`,
  )
  const payment = await payAll(table)
  const names = (lines: unknown) =>
    invoiceLines(lines as typeof items, { decimales: 2 }).map(({ name, amount }) => [name, amount])
  const { items: billed } = await ask(payment.id)
  expect(names(billed)).toEqual([
    ['Margarita · Pequeña', 8],
    ['Margarita · Grande', 12],
  ])
  expect(JSON.stringify(billed)).not.toContain('nueces')
  await takeBack(payment)
  // The correction has lines of its own, so the size is looked for there as well.
  const [correction] = await sql<{ items: unknown }>(
    'select items from facturas_clientes where rectifica_id is not null and local_id = $here',
  )
  expect(JSON.stringify(correction.items)).toContain('Grande')
})

test('a ticket has one invoice over the whole bill as it was paid, whichever of its orders is named and whoever asks', async () => {
  const table = await aTable(10, 12.1)
  const orders = (await billOf(table)).bill.comandas.map(({ id }) => id)
  // Before the bill is paid, its order leads to nothing.
  expect(await behind(orders[0])).toBeNull()
  const { numero_ticket } = await payAll(table, 10)

  const found = await behind(orders[1])
  expect(found).toMatchObject({
    comanda: { total: 19.89, datos_cliente: { numero_ticket } },
    local: { nombre: 'Casa Paca', datos_fiscales: { nif: 'B12345678' } },
  })
  expect(JSON.stringify(found)).not.toContain('celiaca')

  // Both orders of the one bill are asked for at the same moment under different names. One is
  // expected to be refused, so allSettled is needed to keep both results.
  const asked = await Promise.allSettled(orders.map((order, tab) => ask(order, `Empresa ${tab}`)))
  // Either may win the race. With two of them, 1 - winner is the one refused; had both failed,
  // winner would be -1 and the next check would find nothing and fail.
  const winner = asked.findIndex(({ status }) => status === 'fulfilled')
  expect(asked[1 - winner]).toMatchObject({
    reason: { message: `Este pedido ya tiene la factura F-${year}-0001` },
  })
  // whoever had no answer asks once more
  expect(await ask(orders[0], `Empresa ${winner}`)).toMatchObject({
    numero_factura: `F-${year}-0001`,
    cliente_nif: 'B87654323',
  })
  expect(await behind(orders[0])).toMatchObject({ factura_existente: `F-${year}-0001` })
  // The price includes 10 percent tax: 19.89 / 1.1 gives 18.08, and the remaining 1.81 is tax. The
  // single line also shows that asking again added no second invoice.
  expect(await stored()).toEqual([`F-${year}-0001 18.08 1.81 19.89`])
})

test('of a bill paid in parts every guest has an own invoice', async () => {
  const table = await aTable(25)
  await call('rpc_dividir_cuenta', {
    p_mesa_id: table,
    p_sesion_id: (await billOf(table)).bill.sesion_id,
    p_partes: 2,
  })
  for (const part of [1, 2]) {
    // Read again for each part, since every payment needs its own key.
    const { bill, given } = await billOf(table)
    const { pago } = await call('rpc_cobrar_parte', {
      ...given,
      p_division: bill.division?.id ?? '',
      p_parte: part,
      p_importe: 12.5,
    })
    // Both parts pay the same order, so the payment's id is used to tell their invoices apart.
    await ask(pago.id)
  }
  expect(await stored()).toEqual([`F-${year}-0001 11.36 1.14 12.50`, `F-${year}-0002 11.36 1.14 12.50`])
})

test('when the ticket is taken back, so is its invoice; the numbers of the others have no gap', async () => {
  const payment = await payAll(await aTable(11))
  await ask(payment.comanda_id)
  await takeBack(payment)
  await expect(behind(payment.comanda_id)).rejects.toThrow('Este ticket está anulado')
  await expect(ask(payment.comanda_id)).rejects.toThrow('Este ticket está anulado')
  await ask((await payAll(await aTable(22))).comanda_id)
  // The correction counts in the R series. That leaves F free to go from 0001 straight to 0002,
  // although the correction was issued in between.
  expect(await stored()).toEqual([
    `F-${year}-0001 10.00 1.00 11.00`,
    `R-${year}-0001 -10.00 -1.00 -11.00`,
    `F-${year}-0002 20.00 2.00 22.00`,
  ])
})

const dish = { nombre: 'Pollo', cantidad: 1, precio_unitario: 11 }
const flan = { ...dish, nombre: 'Flan', precio_unitario: 2.2 }

/**
 * With an id in more, the existing order is changed instead of a new one made. The items are then
 * its whole list, old ones included, not just what is added.
 */
const takeAlong = async (items: object[], more = {}) => {
  const order = { local_id: restaurant, tipo: 'Para Llevar', nombre_cliente: 'Ana', items, ...more }
  return (await call('rpc_guardar_pedido', { p_pedido: order, p_clave: randomUUID() })).comanda
}
const payFor = ({ id }: { id: string }, p_importe: number) =>
  call('rpc_cobrar_pedido', {
    p_comanda_id: id,
    p_importe,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })

test('invoices have a series of their own where the tickets have one', async () => {
  const paid = await payAll(await aTable(10))
  expect(await ask(paid.id)).toMatchObject({ numero_factura: `F-${year}-0001` })
  await sql(`update locales set config_fiscal = '{"serie": "002"}' where id = $here`)
  expect(await ask((await payAll(await aTable(10))).id)).toMatchObject({
    numero_factura: `F002-${year}-0001`,
  })
  // The ticket was invoiced before the series was changed, yet its correction takes the series in
  // force now: R002, not R.
  await call('rpc_emitir_rectificativa', { p_ticket_original_id: paid.ticket_fiscal_id })
  expect(
    await sql(`select numero_factura from facturas_clientes where serie like 'R%' and local_id = $here`),
  ).toEqual([{ numero_factura: `R002-${year}-0001` }])
})

test('what is added to an order that is taken along has an invoice of its own', async () => {
  const comanda = await takeAlong([dish])
  await payFor(comanda, 11)
  await ask(comanda.id)
  const payment = await idOf(`select id from pagos where comanda_id = '${comanda.id}'`)
  // Naming the payment instead of the order does not get round the rule, as both lead to the same
  // ticket.
  await expect(ask(payment, 'Otra')).rejects.toThrow('ya tiene la factura')
  await takeAlong([dish, flan], { id: comanda.id })
  await payFor(comanda, 2.2)
  const found = await behind(comanda.id)
  // All dishes are listed, and a negative line takes off what the first invoice covered: 11 + 2.20
  // - 11 = 2.20.
  expect(found && 'comanda' in found && found.comanda).toMatchObject({
    total: 2.2,
    items: [{ nombre: 'Pollo' }, { nombre: 'Flan' }, { nombre: 'Ya facturado', precio_unitario: -11 }],
  })
})

test('an order is cancelled while its guest asks for the invoice: nobody is refused, and nothing stays invoiced', async () => {
  // How the two calls overlap differs from run to run, so the race is repeated. The order is paid
  // in two parts, which gives the cancellation two tickets to take back.
  for (let turn = 0; turn < 8; turn++) {
    const comanda = await takeAlong([dish])
    await payFor(comanda, 11)
    await takeAlong([dish, flan], { id: comanda.id })
    await payFor(comanda, 2.2)
    // The guest may come first and get an invoice, or come too late and read that the ticket is
    // void. Any other message fails the test.
    const asked = ask(comanda.id).catch(({ message }) => expect(message).toContain('está anulado'))
    await Promise.all([asked, call('rpc_cancelar_pedido', { p_comanda_id: comanda.id, p_pagado: true })])
  }
  // Zero fits both endings: no invoice was made, or each one is balanced by its correction.
  // Without coalesce the sum over no rows would be null.
  expect(
    await sql(
      'select coalesce(sum(total_con_iva), 0)::int as total from facturas_clientes where local_id = $here',
    ),
  ).toEqual([{ total: 0 }])
})

test('what is sold by weight for pesos adds up to the total', async () => {
  await sql(`update locales set config_fiscal = config_fiscal || '{"moneda_decimales": 0}' where id = $here`)
  // 0.335 x 17017 is 5700.695, which without decimals is rounded to 5701. The line of the invoice
  // must come to the same amount as the payment.
  const comanda = await takeAlong([{ ...dish, cantidad: 0.335, precio_unitario: 17_017 }])
  await payFor(comanda, 5701)
  const { items, emisor } = await ask(comanda.id)
  expect(invoiceLines(items, emisor)).toMatchObject([{ units: 0.335, amount: 5701 }])
})

test('an invoice keeps the legal note of its day', async () => {
  await sql(
    `update locales set config_fiscal = config_fiscal || '{"nota_legal": "Sociedad limitada"}' where id = $here`,
  )
  const comanda = await takeAlong([dish])
  await payFor(comanda, 11)
  expect((await ask(comanda.id)).emisor.nota_legal).toBe('Sociedad limitada')
})

test('a restaurant without a tax id issues none, and nobody gets one without saying who it is', async () => {
  const { comanda_id } = await payAll(await aTable(11))
  // A name made only of spaces, a line break and an invisible direction mark counts as no name.
  await expect(ask(comanda_id, ' \u202e\n')).rejects.toThrow('son obligatorios')
  await expect(ask(comanda_id, 'Ana', 'ana@casa.es, eva@casa.es')).rejects.toThrow('El email no es correcto')
  // Fetched while the tax id is still there, because afterwards no link is given. This way the
  // refusal comes from asking for the invoice, as with a receipt already in the guest's hand.
  const printed = await linkOf(comanda_id)
  await sql('update locales set nif_fiscal = null where id = $here')
  await expect(askWith(printed)).rejects.toThrow('le falta su NIF')
  // its receipts promise none
  expect(await linkOf(comanda_id)).toBeNull()
})

test('only the receipt leads to the invoice, not an id that cooks and other phones read', async () => {
  const { id, comanda_id } = await payAll(await aTable(11))
  // Ids that exist and one that does not get the same empty answer, so it does not show which are
  // real.
  for (const known of [id, comanda_id, randomUUID()]) expect(await behindLink(known)).toBeNull()
  expect(await behind(id)).toMatchObject({ comanda: { total: 11 } })
  const cook = await staff(db, restaurant, 'Cocina')
  await expect(call('rpc_enlace_factura', { p_venta_id: comanda_id }, cook)).rejects.toThrow('permiso')
})

test.each([
  ['B87654323', false],
  ['b-87654321', true],
  ['12345678Z', false],
  ['12345678 A', true],
  ['ES X1234567L', false],
  ['X1234567M', true],
  ['P2807900B', false],
  ['P2807900C', true],
  // of other countries
  ['FR40303265045', false],
  ['123456789', false],
  ['XAXX010101000', false],
])('%s is an impossible Spanish tax id: %s', async (typed, is) => {
  // True means that the check character cannot be right: 12345678 leaves 14 when divided by 23,
  // which stands for Z, so A is impossible. Numbers in a foreign form are let through, and so is a
  // correct one with ES and a space before it.
  expect(await sql(`select private.is_impossible_nif('${typed}') as is`)).toEqual([{ is }])
})
