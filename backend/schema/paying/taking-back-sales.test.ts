/** A corrected ticket: what becomes of the money, the orders, the member, and of the owner's figures. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Functions } from '../../../domain/rows.ts'
import type { SalesPage } from '../../../domain/sales/history.ts'
import { account, aRestaurant, callFunction, nobody, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * These are filled anew before each test. The helpers below read them at the moment they are
 * called, so a helper acts on the restaurant of the running test, and one test has to put a new id
 * into `till` after closing the first.
 */
let restaurant: string
let manager: Caller
let owner: Caller
let member: string
let till: string

// The random address gives each test a restaurant of its own, so the totals and `where local_id =
// $here` queries below count nothing from another test. The same address goes to the restaurant
// and to the owner's account, so it has to be made once and shared.
beforeEach(async () => {
  const email = `${randomUUID()}@paca.test`
  restaurant = await aRestaurant(db, email)
  owner = await account(db, email)
  manager = await staff(db, restaurant, 'Manager')
  await sql(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  // The float of 100 is the base for the cash figures further down: a refund of 20 in cash has to
  // leave 80.
  till = await idOf('insert into apertura_caja (local_id, fondo_caja) values ($here, 100) returning id')
  // The member starts at 7 points instead of 0, so that a test can tell giving back exactly what a
  // sale earned from merely emptying the balance.
  member = await idOf(`insert into clientes (local_id, nombre, puntos) values ($here, 'Eva', 7) returning id`)
})

/**
 * `$here` becomes a quoted and cast uuid, so it must stand in the SQL as a bare value and never
 * inside quotes of its own. The statement runs with all rights, which lets tests arrange and
 * inspect rows without going through a caller's permissions.
 */
const sql = <Row = Record<string, unknown>>(text: string) =>
  db.withAllRights(query => query<Row>(text.replaceAll('$here', `'${restaurant}'::uuid`)))
/**
 * Takes the column `id` of the first row, so the statement must return or alias one. With no row
 * at all it throws instead of giving undefined.
 */
const idOf = async (text: string) => (await sql<{ id: string }>(text))[0].id

/**
 * The default caller is evaluated at each call, so it is the manager of the current test. A
 * database function that raises an error rejects here, which the `rejects` checks rely on.
 */
const call = <Name extends keyof Functions>(name: Name, given: Functions[Name]['args'], caller = manager) =>
  callFunction<Functions[Name]['answer']>(db, caller, name, given)

/** A table at which the member sits, with an order for each price. */
async function aTable(...prices: number[]) {
  const id = await idOf(
    `insert into mesas (local_id, numero_mesa, cliente_id) values ($here, '7', '${member}') returning id`,
  )
  for (const price of prices)
    await sql(`insert into comandas (local_id, mesa_id, items)
      values ($here, '${id}', '[{"nombre": "Paella", "precio_unitario": ${price}}]')`)
  // The member is set once more after the orders are in, so that the table shows them to the
  // payment helpers whatever the inserts did to its row.
  await sql(`update mesas set cliente_id = '${member}' where id = '${id}'`)
  return id
}

const billOf = (p_mesa_id: string) => call('rpc_cuenta_mesa', { p_mesa_id })

/** The member of the club whom the till shows. */
const shownAt = (table: string) => idOf(`select cliente_id as id from mesas where id = '${table}'`)

/**
 * Pays what is still due, with the session, orders and amount of a bill read just before. After a
 * part or a dish was paid this is therefore only the rest. The key is new each time, so two calls
 * are two payments and not a repeat of one.
 */
async function payAll(table: string) {
  const { sesion_id: p_sesion_id, comandas, pendiente } = await billOf(table)
  return call('rpc_cobrar_mesa', {
    p_mesa_id: table,
    p_sesion_id,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
    p_socio_id: await shownAt(table),
    p_comandas: `{${comandas.map(({ id }) => id)}}` as never,
    p_importe: pendiente,
  })
}

/**
 * Parts count from 1 while the array counts from 0, hence `part - 1`. The bill must have been
 * divided first; otherwise an empty division and an amount of 0 are sent.
 */
async function payPart(table: string, part: number) {
  const { sesion_id: p_sesion_id, division } = await billOf(table)
  const { pago } = await call('rpc_cobrar_parte', {
    p_mesa_id: table,
    p_sesion_id,
    p_metodo_pago: 'Tarjeta',
    p_idempotency_key: randomUUID(),
    p_socio_id: await shownAt(table),
    p_division: division?.id ?? '',
    p_parte: part,
    p_importe: division?.partes[part - 1].importe ?? 0,
  })
  return pago
}

/**
 * `order` is an index from 0 into the orders of the bill as it stands now. One unit of that
 * order's first line is paid at its full price, so an order with several lines or units stays
 * partly unpaid.
 */
async function payDish(table: string, order: number) {
  const { sesion_id: p_sesion_id, comandas } = await billOf(table)
  const { id: comanda_id, items } = comandas[order]
  const { pago } = await call('rpc_cobrar_lineas', {
    p_mesa_id: table,
    p_sesion_id,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
    p_socio_id: await shownAt(table),
    p_lineas: [{ comanda_id, position: 0, line: items[0], unidades: 1 }],
    p_importe: items[0].precio_unitario ?? 0,
  })
  return pago
}

/**
 * The last argument says whether the guests are still at the table and shall owe the bill again.
 * It is false by default, and the owner makes the call, unlike the other calls here, which default
 * to the manager.
 */
const takeBack = (ticket: string | null, p_siguen_en_mesa = false) =>
  call(
    'rpc_emitir_rectificativa',
    { p_ticket_original_id: ticket ?? '', p_motivo: 'Plato frío', p_siguen_en_mesa },
    owner,
  )
/** What becomes of the table's bill then, as the question says it. */
const foretold = ({ ticket_fiscal_id }: { ticket_fiscal_id: string | null }) =>
  call('rpc_cuenta_tras_rectificar', { p_ticket_original_id: ticket_fiscal_id })

/**
 * The cast to float makes the result a JavaScript number that `toBe` can compare.
 */
const points = async () =>
  (await sql<{ puntos: number }>(`select puntos::float from clientes where id = '${member}'`))[0].puntos

/** What figures, history and till say of today; they have to agree. */
async function told() {
  // Refunds are rows with a negative amount, so the plain sum of the history has to equal the
  // day's net sales: 30 and -30 give 0. This holds only while all sales of the day belong to the
  // till in `till`; after a change of till the day and the till differ, so that test reads the
  // till alone.
  const here = { p_locales: `{${restaurant}}` as never }
  const sales = (await call('cifras_ventas', { ...here, p_rango: 'today' })) as unknown as {
    ventas: number
    comandas: number
  }
  const { ventas } = (await call('historial_ventas', here)) as SalesPage
  const rows = ventas.map(({ clase, importe }) => [clase, importe])
  expect(ventas.reduce((sum, { importe }) => sum + importe, 0)).toBe(sales.ventas)
  expect((await call('rpc_resumen_caja', { p_apertura_id: till })).total_ventas).toBe(sales.ventas)
  return { rows, bills: sales.comandas }
}

test('the sale of a table is taken back once, with its money and what the member earned', async () => {
  const paid = await payAll(await aTable(20, 10))
  // A euro earns 10 points: 20 + 10 euros give 300, and with the 7 from the start 307. The two
  // orders still count as one bill.
  expect(await points()).toBe(307)
  expect(await told()).toEqual({ rows: [['venta', 30]], bills: 1 })
  // Both requests start without waiting for each other, and either may win, so the outcomes are
  // sorted before they are compared. A double refund would show as two fulfilled calls here, and
  // later as -60 in the history.
  const both = await Promise.allSettled([takeBack(paid.ticket_fiscal_id), takeBack(paid.ticket_fiscal_id)])
  expect(both.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected'])
  await expect(takeBack(paid.ticket_fiscal_id)).rejects.toThrow('El ticket ya está rectificado.')
  expect(await points()).toBe(7)
  expect(await told()).toEqual({
    rows: [
      ['devolucion', -30],
      ['venta', 30],
    ],
    bills: 0,
  })
})

// ---------------------------------------------------------------- the wrong table was charged

/** A table's discount by a code, and cashback of its member. */
async function giveBenefits(p_mesa_id: string) {
  await sql(`insert into tarjetas_regalo (local_id, codigo, tipo_descuento, valor_descuento)
    values ($here, 'DIEZ', 'percent', 10)`)
  await sql(`update clientes set saldo_cashback = 5 where id = '${member}'`)
  const { sesion_id: p_sesion_id } = await billOf(p_mesa_id)
  // `at` has a key of its own, but the spread of `cashback` comes later and replaces it. The two
  // redemptions thus have different keys and cannot be taken for one repeated request.
  const at = { p_mesa_id, p_sesion_id, p_clave: randomUUID() }
  await call('rpc_canjear_regalo', { ...at, p_codigo: 'DIEZ' })
  const cashback = { p_clave: randomUUID(), p_cliente_id: member, p_tipo: 'cashback', p_importe: 4 }
  await call('rpc_canjear_club', { ...at, ...cashback })
}

test('guests whose bill somebody else was charged owe it again, as it was, and can be charged once more', async () => {
  const table = await aTable(20, 10)
  await sql(`update mesas set pax = 3 where id = '${table}'`)
  await giveBenefits(table)
  // A snapshot of everything a payment touches, to be compared whole. The orders are left out of
  // the bill and read from their table instead, sorted by id, so that columns the bill may not
  // show are compared too and the order of rows cannot matter.
  const standing = async () => {
    const bill = await billOf(table)
    const dishes = `select id, items, total, estado, pagado, cliente_id, datos_cliente, impresa, sin_papel_desde, listo_el, kds_archivada
      from comandas where mesa_id = '${table}' order by id`
    return {
      bill: { ...bill, comandas: null },
      orders: await sql(dishes),
      table:
        await sql(`select estado, pax, cliente_id, valor_descuento_actual, tipo_descuento, sesion_actual_id
        from mesas where id = '${table}'`),
      member: await sql(
        `select puntos, saldo_cashback, visitas, total_gastado from clientes where id = '${member}'`,
      ),
      code: await sql('select estado from tarjetas_regalo where local_id = $here'),
    }
  }
  const before = await standing()
  // Ten percent off 30 leaves 27, and the 4 euros of cashback bring it to 23.
  expect(before.bill).toMatchObject({ pendiente: 23 })
  // The second round shows that a reopened bill is an ordinary one: its new payment has a ticket
  // of its own, which can be taken back just like the first. The refused repeat comes before the
  // comparison, so it must not have changed anything either.
  for (const _ of ['the wrong table', 'and again']) {
    const paid = await payAll(table)
    expect(await foretold(paid)).toBe('preguntar')
    await takeBack(paid.ticket_fiscal_id, true)
    await expect(takeBack(paid.ticket_fiscal_id, true)).rejects.toThrow('El ticket ya está rectificado.')
    expect(await standing()).toEqual(before)
    expect((await told()).bills).toBe(0)
  }
  // a dessert has the discount, too
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ($here, '${table}', '[{"nombre": "Flan", "precio_unitario": 5}]')`)
  // 20 + 10 + 5 is 35, less ten percent 31.5, less the same 4 euros of cashback 27.5. The
  // percentage therefore applies to the bill as it is now and is not frozen at the 3 euros of
  // before.
  expect(await payAll(table)).toMatchObject({ importe: 27.5 })
  expect((await told()).bills).toBe(1)
  expect(await sql(`select estado from mesas where id = '${table}'`)).toEqual([{ estado: 'libre' }])
})

test('what a gift card had paid of a bill comes off again when the rest was charged to others', async () => {
  const card = await idOf(`insert into tarjetas_regalo (local_id, codigo, importe_inicial, saldo_actual)
    values ($here, 'RG-1', 12, 12) returning id`)
  const table = await aTable(20, 10)
  const { sesion_id, comandas } = await billOf(table)
  // The card pays 12 of the 30 on account, so the bill stays open with 18 due.
  const { pago } = await call('rpc_cobrar_con_tarjeta_regalo', {
    p_mesa_id: table,
    p_codigo: 'RG-1',
    p_cobro: {
      p_sesion_id: sesion_id,
      p_comandas: comandas.map(({ id }) => id),
      p_importe: 12,
      p_idempotency_key: randomUUID(),
      p_socio_id: member,
      p_a_cuenta: true,
    },
  })
  const rest = await payAll(table)
  expect(await points()).toBe(307)
  await takeBack(rest.ticket_fiscal_id, true)
  // All 300 points go with the closing payment, although the 12 euros from the card remain paid.
  // Paying the 18 again brings all 300 back.
  expect(await points()).toBe(7)
  expect(await billOf(table)).toMatchObject({ pendiente: 18, pagado_en_partes: 12 })
  await payAll(table)
  expect(await points()).toBe(307)
  // The id is looked up by state because a first, corrected payment of the same kind exists as
  // well; only the first row found is used.
  const [{ id }] = await sql<{ id: string }>(
    `select ticket_fiscal_id as id from pagos where local_id = $here and estado = 'confirmado' and tipo_pago = 'completo'`,
  )
  await takeBack(id, true)
  // The bill is already open when the card's own ticket is taken back, so there is nothing to ask,
  // and the default without `true` is enough. The 12 euros are due again, 18 + 12 = 30, and are
  // also back on the card.
  expect(await foretold(pago)).toBe('abierta')
  await takeBack(pago.ticket_fiscal_id)
  expect(await billOf(table)).toMatchObject({ pendiente: 30 })
  expect(await sql(`select saldo_actual::float as left from tarjetas_regalo where id = '${card}'`)).toEqual([
    { left: 12 },
  ])
})

test('the till was closed in between: the next one gives the money back, and takes it from those who have eaten', async () => {
  const table = await aTable(20)
  const paid = await payAll(table)
  // The till is closed with the very figures it reports, so they must be read after the payment
  // and before the closing.
  const { total_ventas, efectivo_teorico } = await call('rpc_resumen_caja', { p_apertura_id: till })
  await call('rpc_cerrar_caja', {
    p_id: randomUUID(),
    p_apertura_id: till,
    p_conteo: {},
    p_tarjeta: 0,
    p_otros: 0,
    p_ventas: total_ventas,
    p_efectivo: efectivo_teorico,
  })
  till = await idOf('insert into apertura_caja (local_id, fondo_caja) values ($here, 100) returning id')
  const inTill = () => call('rpc_resumen_caja', { p_apertura_id: till })
  await takeBack(paid.ticket_fiscal_id, true)
  // The first till keeps its sale of 20. The refund falls into the new one, which shows -20 in
  // sales, 100 - 20 = 80 in cash and the 20 due at the table. Paying again evens it out to 0 and
  // 100.
  expect(await inTill()).toMatchObject({
    total_ventas: -20,
    efectivo_teorico: 80,
    pendientes: { mesas: [{ importe: 20 }] },
  })
  await payAll(table)
  expect(await inTill()).toMatchObject({ total_ventas: 0, efectivo_teorico: 100, pendientes: { mesas: [] } })
})

test('who has scanned again to order a coffee owes it together with the dinner that others were charged', async () => {
  const table = await aTable(20)
  const tableToken = randomUUID()
  await sql(`update mesas set qr_code_data = '${tableToken}' where id = '${table}'`)
  // Guests scan without an account; only the token of the table lets them in. The device id tells
  // one phone from another, and the second scan below uses the same one.
  const scan = (p_device_id: string, p_nombre: string) =>
    call('rpc_unirse_mesa', { p_nombre, p_device_id }, { ...nobody, tableToken })
  const [rosa, tom] = [randomUUID(), randomUUID()]
  await scan(rosa, 'Rosa')
  await scan(tom, 'Tom')
  const dinner = await payAll(table)
  // The dinner is paid by now, so this scan begins a new visit, and the coffee is ordered under
  // the guest id it returns.
  const again = await scan(rosa, 'Rosa')
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ($here, '${table}', '[{"nombre": "Café", "precio_unitario": 2, "comensal_id": "${again}"}]')`)
  expect(await foretold(dinner)).toBe('preguntar')
  await takeBack(dinner.ticket_fiscal_id, true)
  const bill = await billOf(table)
  // 20 for dinner and 2 for the coffee make 22. Two guests are counted, not three: the phone that
  // scanned twice is one person.
  expect(bill).toMatchObject({ pendiente: 22, comensales: 2 })
  // The guest is looked up by device in the reopened session instead of relying on `again`, so the
  // check is that the coffee belongs to whoever that phone is in this session. The dinner was
  // entered without a guest and stays so.
  const phones = await sql<{ id: string }>(
    `select id::text from comensales where sesion_id = '${bill.sesion_id}' and device_id = '${rosa}'`,
  )
  expect(bill.comandas.map(({ items }) => items[0].comensal_id)).toEqual([undefined, phones[0].id])
  expect(await payAll(table)).toMatchObject({ importe: 22 })
})

/**
 * An order with nobody's name on it, which stands for the next party at the table.
 */
const sitDown = (table: string) =>
  sql(`insert into comandas (local_id, mesa_id, items)
    values ($here, '${table}', '[{"nombre": "Café", "precio_unitario": 2}]')`)

test.each<{ when: string; happens: (table: string) => Promise<unknown> }>([
  { when: 'others sit there by now', happens: sitDown },
  { when: 'others have eaten there since', happens: table => sitDown(table).then(() => payAll(table)) },
  {
    when: 'it was yesterday',
    // Moving the payments back a day makes the sale one of yesterday without touching the clock.
    happens: () => sql(`update pagos set creado_el = creado_el - interval '1 day' where local_id = $here`),
  },
  { when: 'the table is gone', happens: table => sql(`delete from mesas where id = '${table}'`) },
])('a bill stays closed when $when', async ({ happens }) => {
  const table = await aTable(20)
  const paid = await payAll(table)
  await happens(table)
  expect(await foretold(paid)).toBe('cerrada')
  // Reopening is refused as a whole: the points are still there afterwards, and the ticket can
  // still be taken back without the table. The limit is 200 and not exactly 207 because the coffee
  // paid in one of the cases may add some.
  await expect(takeBack(paid.ticket_fiscal_id, true)).rejects.toMatchObject({ detail: 'table_taken' })
  expect(await points()).toBeGreaterThan(200)
  await takeBack(paid.ticket_fiscal_id)
  // The order is found by its own id, since in one case its table no longer exists.
  expect(await sql(`select estado from comandas where '${paid.comanda_id}' = id`)).toEqual([
    { estado: 'cancelada' },
  ])
})

// ---------------------------------------------------------------- parts and dishes

test('one part of a bill: owed again while the guests are there, and later off what was sold', async () => {
  const table = await aTable(30, 10)
  const { sesion_id } = await billOf(table)
  // 40 in two parts is 20 each. Taken back while the bill is open, the first part simply becomes
  // pending again, with no need to say that the guests are still there.
  await call('rpc_dividir_cuenta', { p_mesa_id: table, p_sesion_id: sesion_id, p_partes: 2 })
  const first = await payPart(table, 1)
  await takeBack(first.ticket_fiscal_id)
  expect(await billOf(table)).toMatchObject({
    pendiente: 40,
    division: { partes: [{ estado: 'pendiente' }, {}] },
  })
  const parts = [await payPart(table, 1), await payPart(table, 2)]
  expect(await points()).toBe(407)
  // Each part earned 200 points and gives back only its own. The sale counts as a bill until its
  // last part is gone.
  await takeBack(parts[0].ticket_fiscal_id)
  expect(await points()).toBe(207)
  expect((await told()).bills).toBe(1)
  await takeBack(parts[1].ticket_fiscal_id)
  expect(await points()).toBe(7)
  expect((await told()).bills).toBe(0)
})

test.each([
  { when: 'while its guests are still there', haveLeft: false },
  { when: 'after they have moved and left', haveLeft: true },
])('a part whose dishes were deleted is taken back $when: their other sale stays', async ({ haveLeft }) => {
  const table = await aTable(12)
  const divide = async () => {
    const { sesion_id: p_sesion_id } = await billOf(table)
    await call('rpc_dividir_cuenta', { p_mesa_id: table, p_sesion_id, p_partes: 2 })
  }
  // The first division is made before the cake is ordered, so its parts are two of 6 and settle
  // the 12. The second one splits the 20 of the cake into two of 10, of which one is paid.
  await divide()
  await sql(`insert into comandas (local_id, mesa_id, items)
    values ($here, '${table}', '[{"nombre": "Tarta", "precio_unitario": 20}]')`)
  await payPart(table, 1)
  await payPart(table, 2)
  await divide()
  const part = await payPart(table, 1)
  // Deletes the cake, which is only half paid, and spares the dish of 12 that the first two parts
  // settled.
  await sql(`update comandas set estado = 'cancelada' where mesa_id = '${table}' and not pagado`)
  if (haveLeft) {
    const p_mesa_destino = await idOf(
      `insert into mesas (local_id, numero_mesa) values ($here, '8') returning id`,
    )
    await call('rpc_cambiar_mesa', { p_mesa_origen: table, p_mesa_destino, p_juntar: false })
    await call('rpc_liberar_mesa', { p_mesa_id: p_mesa_destino, p_modo: 'estricto' })
  }
  await takeBack(part.ticket_fiscal_id)
  // Only the 10 paid for the cake may go. If the refund also reached the orders of the earlier
  // division, less than 12 would be left.
  const kept = await sql('select sum(total)::float as kept from comandas where local_id = $here and pagado')
  expect(kept).toEqual([{ kept: 12 }])
})

test('a dish that was paid apart is owed again, and whoever earned with it loses that', async () => {
  const table = await aTable(20, 10)
  const paid = await payDish(table, 1)
  expect((await billOf(table)).pendiente).toBe(20)
  // With no member at the table any more, the 100 points can be taken only from the one whom the
  // payment itself recorded.
  await sql(`update mesas set cliente_id = null where id = '${table}'`)
  await takeBack(paid.ticket_fiscal_id)
  expect((await billOf(table)).pendiente).toBe(30)
  expect(await points()).toBe(7)
  await payAll(table)
  expect((await told()).bills).toBe(1)
})

test('every payment takes along just what it gave, and to whom, whatever has changed since', async () => {
  const ana = await idOf(`insert into clientes (local_id, nombre) values ($here, 'Ana') returning id`)
  const table = await aTable(10.05, 20)
  const other = await idOf(`insert into mesas (local_id, numero_mesa) values ($here, '8') returning id`)
  const balances = () =>
    sql(`select nombre, puntos, saldo_cashback::float as cashback, visitas, total_gastado::float as spent
      from clientes where local_id = $here order by nombre`)
  const before = await balances()
  // The dish takes 20 of the 30.05, and the remaining 10.05 is divided into three parts of 3.35.
  // The first is paid by one member, the others at another table after a second member has taken
  // the place.
  const dish = await payDish(table, 1)
  const { sesion_id: p_sesion_id } = await billOf(table)
  await call('rpc_dividir_cuenta', { p_mesa_id: table, p_sesion_id, p_partes: 3 })
  const parts = [await payPart(table, 1)]
  await call('rpc_cambiar_mesa', {
    p_mesa_origen: table,
    p_mesa_destino: other,
    p_juntar: false,
    p_sesion_id,
  })
  await sql(`update mesas set cliente_id = '${ana}' where id = '${other}'`)
  parts.push(await payPart(other, 2), await payPart(other, 3))
  // Points and cashback are rounded for each payment: 3.35 gives 34 points and 0.17, so two parts
  // give 68 and 0.34, where 6.70 in one sum would give 67 points. The first member has 7 + 200 +
  // 34 = 241.
  expect(await balances()).toEqual([
    { nombre: 'Ana', puntos: 68, cashback: 0.34, visitas: 1, spent: 6.7 },
    { nombre: 'Eva', puntos: 241, cashback: 1.17, visitas: 2, spent: 23.35 },
  ])
  // The rate changes to one point per euro before anything is taken back. Computing the points
  // anew would take 3 instead of 34, so the refunds must use what was stored with each payment.
  // They also run in another order than the payments.
  await sql('insert into config_marketing (local_id, puntos_por_euro) values ($here, 1)')
  for (const { ticket_fiscal_id } of [parts[2], dish, parts[0]]) await takeBack(ticket_fiscal_id)
  expect((await balances())[0]).toMatchObject({ puntos: 34, visitas: 1 })
  await takeBack(parts[1].ticket_fiscal_id)
  expect(await balances()).toEqual(before)
})

test('cashback that was spent before its payment was taken back does not come back with the bill it was spent on', async () => {
  const spend = async (table: string, p_importe: number) => {
    const { sesion_id: p_sesion_id } = await billOf(table)
    const benefit = { p_cliente_id: member, p_clave: randomUUID(), p_tipo: 'cashback', p_importe }
    await call('rpc_canjear_club', { p_mesa_id: table, p_sesion_id, ...benefit })
  }
  const cashback = () => sql(`select saldo_cashback::float as left from clientes where id = '${member}'`)
  // The payment of 100 earns 5 euros of cashback, at five percent, and the second table spends
  // them all.
  const earned = await payAll(await aTable(100))
  // it pays for the whole of one order, and guests pay for the others apart
  const table = await aTable(30, 8, 5)
  await spend(table, 5)
  const tickets = [await payDish(table, 0), await payAll(table)].map(paid => paid.ticket_fiscal_id)
  await takeBack(earned.ticket_fiscal_id)
  // The 5 euros are already spent when their payment is taken back, and the balance ends at 0, not
  // below it.
  expect(await cashback()).toEqual([{ left: 0 }])
  await takeBack(tickets[1])
  await takeBack(tickets[0])
  // Taking back the second table would normally return its cashback, but these 5 euros no longer
  // have a payment behind them. The order they covered whole is cancelled too, though no ticket
  // charged money for it.
  expect(await cashback()).toEqual([{ left: 0 }])
  expect(await sql(`select distinct estado from comandas where local_id = $here`)).toEqual([
    { estado: 'cancelada' },
  ])
})

test('several tickets that name one order are taken back in any order: nothing stays sold', async () => {
  const table = await aTable(20)
  await sql(`insert into comandas (local_id, mesa_id, items) values ($here, '${table}',
    '[{"nombre": "Vino", "precio_unitario": 10}, {"nombre": "Pan", "precio_unitario": 5}]')`)
  // The wine and the bread share one order but are paid by different tickets: 20, then 10, then
  // the remaining 5.
  const tickets = [await payDish(table, 0), await payDish(table, 1), await payAll(table)]
  const kept = () => sql('select sum(total)::float as kept from comandas where local_id = $here and pagado')
  // Each pair is the ticket to take back and the sum still sold: 35 - 5 = 30, then 30 - 20 = 10,
  // then null, as the sum over no rows is null in SQL and not 0.
  for (const [place, left] of [
    [2, 30],
    [0, 10],
    [1, null],
  ] as const) {
    await takeBack(tickets[place].ticket_fiscal_id)
    expect(await kept()).toEqual([{ kept: left }])
    expect((await told()).bills).toBe(left ? 1 : 0)
  }
  expect(await points()).toBe(7)
})

test('gift cards: the one that paid has its balance again, a sold one is void unless somebody used it', async () => {
  const sell = async () =>
    (await call('rpc_vender_tarjeta_regalo', {
      p_local_id: restaurant,
      p_id: randomUUID(),
      p_importe: 50,
      p_metodo_pago: 'Efectivo',
    })) as unknown as { pago: { ticket_fiscal_id: string }; tarjeta: { id: string; codigo: string } }
  const balance = async (id: string) =>
    (await sql(`select saldo_actual::float as left, estado from tarjetas_regalo where id = '${id}'`))[0]
  const { pago, tarjeta } = await sell()
  const table = await aTable(30)
  const { sesion_id, comandas } = await billOf(table)
  const { pago: paid } = (await call('rpc_cobrar_con_tarjeta_regalo', {
    p_mesa_id: table,
    p_codigo: tarjeta.codigo,
    p_cobro: {
      p_sesion_id: sesion_id,
      p_comandas: [comandas[0].id],
      p_importe: 30,
      p_idempotency_key: randomUUID(),
      p_socio_id: await shownAt(table),
      p_tipo: 'completo',
    },
  })) as unknown as { pago: { ticket_fiscal_id: string } }
  // The card has 20 of its 50 left, so its sale cannot be taken back yet. The order of the next
  // steps matters: the meal goes first and refills the card to 50, and only then can the card
  // itself be voided.
  await expect(takeBack(pago.ticket_fiscal_id)).rejects.toThrow('ya se ha gastado algo')
  await takeBack(paid.ticket_fiscal_id)
  expect(await balance(tarjeta.id)).toEqual({ left: 50, estado: 'activa' })
  await takeBack(pago.ticket_fiscal_id)
  expect(await balance(tarjeta.id)).toEqual({ left: 0, estado: 'agotada' })
})

test('the code of a discount is good again once nobody has paid, or will pay, less for it', async () => {
  const table = await aTable(30, 10)
  const code = await idOf(`insert into tarjetas_regalo (local_id, codigo, tipo_descuento, valor_descuento)
    values ($here, 'MITAD', 'percent', 50) returning id`)
  const { sesion_id } = await billOf(table)
  const state = async () => (await sql(`select estado from tarjetas_regalo where id = '${code}'`))[0].estado
  /** A guest pays one order. */
  const payOne = async (order: number, price: number, discount: number) => {
    const { id: comanda_id, items } = (await billOf(table)).comandas[order]
    const line = JSON.stringify([{ comanda_id, position: 0, line: items[0], unidades: 1 }])
    // Calls the inner function directly, because the discount of a single payment has to be given
    // by hand. A discount of 0 is sent as null, which means none.
    return idOf(`select private.charge_lines('${table}', '${sesion_id}', '${line}', ${price - discount}, 'Tarjeta',
      '${randomUUID()}', null, null, ${discount || null}) -> 'pago' ->> 'ticket_fiscal_id' as id`)
  }
  const before = await payOne(1, 10, 0)
  // Marks the order as paid by hand. Postgres arrays start at 1, so `comandas_ids[1]` is the first
  // order on the ticket.
  await sql(`update comandas set estado = 'pagada', pagado = true, total = 10 where id =
    (select comandas_ids[1] from tickets_fiscales where id = '${before}')`)
  await call('rpc_canjear_regalo', {
    p_mesa_id: table,
    p_sesion_id: sesion_id,
    p_codigo: 'MITAD',
    p_clave: randomUUID(),
  })
  // what they had before goes back, and their discount goes on
  await takeBack(before)
  // Nobody has paid less yet, but the discount is still on the table and later guests will, so the
  // code remains used up.
  expect(await state()).toBe('agotada')
  await sql(`insert into comandas (local_id, mesa_id, items) values
    ($here, '${table}', '[{"nombre": "Flan", "precio_unitario": 6}]')`)
  // Half of 6 and half of 30 are paid on two tickets. The code stays used while either of them
  // stands, and is active again only after both are taken back.
  const half = [await payOne(1, 6, 3), await payOne(0, 30, 15)]
  await takeBack(half[0])
  expect(await state()).toBe('agotada')
  await takeBack(half[1])
  expect(await state()).toBe('activa')
})

test('what was taken along is cancelled with all that was paid for it; a closed till gives nothing back', async () => {
  const { comanda } = await call('rpc_guardar_pedido', {
    p_pedido: {
      local_id: restaurant,
      tipo: 'Para Llevar',
      cliente_id: member,
      datos_cliente: { nombre: 'Eva' },
      items: [{ nombre: 'Paella', precio_unitario: 20 }],
    },
    p_clave: randomUUID(),
  })
  const paid = await call('rpc_cobrar_pedido', {
    p_comanda_id: comanda.id,
    p_importe: 20,
    p_metodo_pago: 'Bizum',
    p_clave: randomUUID(),
  })
  const ticket = paid.datos_cliente.ticket_fiscal_id as string
  // The till is closed and reopened directly in its row, so it remains the same till and `told`
  // can still read it at the end.
  await sql('update apertura_caja set activa = false, cerrado_el = now() where local_id = $here')
  await expect(takeBack(ticket)).rejects.toThrow('La caja está cerrada.')
  await sql('update apertura_caja set activa = true, cerrado_el = null where local_id = $here')
  // The refused attempt has left the ticket untouched, so it can be taken back now. The order
  // earned 200 points, and the balance returns from 207 to 7.
  expect(await takeBack(ticket)).toMatchObject({ total: -20, motivo: 'Plato frío' })
  expect(await points()).toBe(7)
  expect(await sql('select estado, pagado from comandas where local_id = $here')).toEqual([
    { estado: 'cancelada', pagado: false },
  ])
  expect((await told()).bills).toBe(0)
})
