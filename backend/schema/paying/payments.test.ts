/** Money: payments, fiscal tickets and the checkout of a table, with several callers at once. */
import { createHash } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

interface Receipt {
  id: string
  numero_ticket: string | null
  ticket_fiscal_id: string | null
}

startService()

/**
 * These three are replaced before each test. The helpers below read them when they run, so they
 * can't be used before beforeEach has finished.
 */
let restaurant: string
let waiter: Caller
let cashier: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  cashier = await staff(db, restaurant, 'Cajero')
  // With a nif_fiscal in place payments get fiscal tickets. Both values come back later: the tax
  // id in the text of each fingerprint, the name as emisor_razon_social on the ticket.
  await db.withAllRights(query =>
    query(
      `update locales set nif_fiscal = 'B12345678', razon_social = 'Casa Paca SL' where id = $1::text::uuid`,
      [restaurant],
    ),
  )
})

/**
 * The restaurant is always bound as $1, so every statement passed here has to mention it.
 */
const all = (sql: string) => db.withAllRights(query => query(sql, [restaurant]))

/** What a call gives beside the usual: SQL types of the named parameters that are no text. */
const types: Record<string, string> = {
  p_local_id: 'uuid',
  p_comanda_id: 'uuid',
  p_mesa_id: 'uuid',
  p_mesa_sesion_id: 'uuid',
  p_comandas_ids: 'uuid[]',
  p_importe: 'numeric',
  p_total: 'numeric',
  p_base_imponible: 'numeric',
  p_cuota_iva: 'numeric',
  p_items: 'jsonb',
  p_iva_desglose: 'jsonb',
  p_datos_cliente: 'jsonb',
  p_emitir_ticket: 'boolean',
  p_ejercicio: 'integer',
}

/**
 * Calls a database function with named parameters, as the cashier, and gives its first row. The
 * restaurant goes in by default, and an entry of the same name in given would replace it.
 */
async function call<Row>(name: string, given: Record<string, unknown>) {
  const entries = Object.entries({ p_local_id: restaurant, ...given })
  // Position in the list decides the number: for pay the amount is the third entry and becomes
  // "p_importe => $3::text::numeric". A parameter that is missing in types is sent as plain text,
  // so a new one of another type has to be added there.
  const parameters = entries.map(([key], place) => `${key} => $${place + 1}::text::${types[key] ?? 'text'}`)
  // Objects and lists become JSON, which suits jsonb but not uuid[]. Lists of orders are therefore
  // given as a string such as {id}. Numbers go as text too, so NaN reaches the database as a
  // numeric NaN.
  const values = entries.map(([, value]) =>
    typeof value === 'object' ? JSON.stringify(value) : String(value),
  )
  const [row] = await db.as(cashier, query => query<Row>(`select * from ${name}(${parameters})`, values))
  return row
}

const line = (precio_unitario: number, more = {}) => ({ nombre: 'Paella', precio_unitario, ...more })

/** The till takes money for something that is no order. */
const pay = (key: string, amount: number, more: Record<string, unknown> = {}) =>
  call<Receipt>('rpc_registrar_pago', {
    p_idempotency_key: key,
    p_importe: amount,
    p_tipo_pago: 'otro',
    p_metodo_pago: 'Efectivo',
    p_items: [line(amount)],
    ...more,
  })

/**
 * Read once when the tests load. It is part of the expected ticket numbers and is also the
 * p_ejercicio of tickets issued by hand.
 */
const year = new Date().getFullYear()

test('payments taken at once get numbers without gaps, also after one that failed, and a chain of fingerprints', async () => {
  // Amounts 10 to 17 under eight different keys. Which call gets which number is open, so the
  // numbers are sorted before they are compared.
  const taken = await Promise.all(Array.from({ length: 8 }, (_, i) => pay(`k${i}`, 10 + i)))
  // The refused payment must not use up a number: the next one, "last", has to get 9 and not 10.
  await expect(pay('negative', -1)).rejects.toThrow()
  taken.push(await pay('last', 11))
  expect(taken.map(payment => payment.numero_ticket).sort()).toEqual(
    Array.from({ length: 9 }, (_, i) => `001-${year}/000${i + 1}`),
  )

  // The amounts are read as text because their two decimals are part of the fingerprint, and the
  // moment in UTC because the text below ends in +00:00. The order by number matters, as the loop
  // follows the chain.
  const tickets = await all(
    `select t.*, t.total::text as total, t.cuota_iva::text as cuota_iva, to_char(fecha, 'DD-MM-YYYY') as day,
       to_char(fecha_emision at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS') as moment
     from tickets_fiscales t where local_id = $1::text::uuid order by numero_ticket`,
  )
  // The newest ticket is the payment "last": 11.00 holds a base of 10.00 and a tax of 1.00.
  expect(tickets.at(-1)).toMatchObject({
    total: '11.00',
    cuota_iva: '1.00',
    emisor_razon_social: 'Casa Paca SL',
  })
  let previous = ''
  for (const ticket of tickets) {
    // Rebuilds the text that the database has hashed. Field order, date format and decimals all
    // count, since one different character gives another fingerprint.
    const text =
      `IDEmisorFactura=B12345678&NumSerieFactura=001-${year}/000${ticket.numero_ticket}` +
      `&FechaExpedicionFactura=${ticket.day}&TipoFactura=F2&CuotaTotal=${ticket.cuota_iva}` +
      `&ImporteTotal=${ticket.total}&Huella=${previous}&FechaHoraHusoGenRegistro=${ticket.moment}+00:00`
    // The fingerprint is upper case hex and goes into the text of the next ticket, so a change in
    // one ticket shows in the link of the one after it.
    previous = createHash('sha256').update(text).digest('hex').toUpperCase()
    expect(ticket.hash_actual).toBe(previous)
  }
  // The slash of the ticket number has to be escaped as %2F inside the QR link.
  expect(String(tickets[0].qr_contenido)).toContain(`numserie=001-${year}%2F0001&fecha=${tickets[0].day}`)
  // Even a caller with all rights is stopped here. The helper tamper has to switch off the trigger
  // tickets_stay to get past this.
  await expect(all('update tickets_fiscales set total = 1 where local_id = $1::text::uuid')).rejects.toThrow(
    'no se pueden modificar',
  )
})

test('a key stands for one payment', async () => {
  // Two calls with one key at the same moment: one stores the payment and the other gets the same
  // receipt. The amount travels as the text 20.005 and is stored as 20.01.
  const [first, second] = await Promise.all([pay('same', 20.005), pay('same', 20.005)])
  expect(second).toEqual(first)
  expect(await all('select importe::text from pagos where local_id = $1::text::uuid')).toEqual([
    { importe: '20.01' },
  ])
  // A known key with another amount is an error and not a repeat; the message tells what was
  // stored under it.
  await expect(pay('same', 25)).rejects.toThrow('Este cobro ya se registró: 20.01 en Efectivo.')
  // Here the amount equals the stored, rounded one, so the method alone makes the difference.
  await expect(pay('same', 20.01, { p_metodo_pago: 'Tarjeta' })).rejects.toThrow('ya se registró')
})

test('a restaurant without a tax id takes money too, with numbers that are no fiscal ones', async () => {
  await all('update locales set nif_fiscal = null where id = $1::text::uuid')
  // The number comes from a RECIBO series of its own, and no fiscal ticket stands behind it.
  expect(await pay('a', 10)).toMatchObject({ numero_ticket: `RECIBO-${year}/0001`, ticket_fiscal_id: null })
  expect(await pay('b', 0, { p_emitir_ticket: false })).toMatchObject({ numero_ticket: null })
  // With a tax id the same empty list fails with "comandas cobradas", as a later test shows. The
  // missing id is thus noticed first.
  await expect(issue('1', { p_comandas_ids: '{}' })).rejects.toThrow('NIF/CIF fiscal')
})

test('a ticket is taken back once, by another one with the negative amounts', async () => {
  const { ticket_fiscal_id: id } = await pay('a', 11)
  const manager = await staff(db, restaurant, 'Manager')
  const takeBack = () =>
    db.as(manager, query => query('select * from rpc_emitir_rectificativa($1::text::uuid)', [id]))
  const [correction] = await takeBack()
  // The correction takes the next number, 2, and points back at the ticket by rectifica_id. Total,
  // base, tax and the price of the line all change their sign.
  expect(correction).toMatchObject({
    numero_ticket: 2,
    total: '-11.00',
    base_imponible: '-10.00',
    cuota_iva: '-1.00',
    items: [{ nombre: 'Paella', precio_unitario: -11 }],
    rectifica_id: id,
  })
  await expect(takeBack()).rejects.toThrow('El ticket ya está rectificado.')
})

/** What is wrong with the tickets of the series, by number. */
async function failing(caller?: Caller) {
  // Runs as a manager unless a caller is given, because the check is refused to a cashier with
  // code 42501.
  const rows = await db.as(caller ?? (await staff(db, restaurant, 'Manager')), query =>
    query<{ numero: number; ok: boolean; motivo: string }>(
      `select * from rpc_verificar_cadena_fiscal($1::text::uuid, '001', $2::text::integer)`,
      [restaurant, String(year)],
    ),
  )
  return rows.filter(({ ok }) => !ok).map(({ numero, motivo }) => `${numero}: ${motivo}`)
}

/** Changes tickets as only somebody with all rights over the database can. */
const tamper = (sql: string) =>
  db.withAllRights(async query => {
    // While this trigger is on, any update of a ticket fails. It is switched on again after the
    // change, so that the rest of the test meets the usual protection.
    await query('alter table tickets_fiscales disable trigger tickets_stay')
    // The restaurant is added with "and", so the statement passed in has to end in a where
    // condition.
    await query(`${sql} and local_id = $1::text::uuid`, [restaurant])
    await query('alter table tickets_fiscales enable trigger tickets_stay')
  })

test('the check of a series names the tickets that were changed or taken out behind the service’s back', async () => {
  // Six equal tickets, taken one after another, get the numbers 1 to 6.
  for (const key of ['a', 'b', 'c', 'd', 'e', 'f']) await pay(key, 11)
  expect(await failing()).toEqual([])
  await expect(failing(cashier)).rejects.toMatchObject({ code: '42501' })

  // The total no longer fits the stored fingerprint of ticket 2. Ticket 3 is not named, because it
  // still links to that unchanged fingerprint.
  await tamper('update tickets_fiscales set total = 1 where numero_ticket = 2')
  expect(await failing()).toEqual(['2: La huella no corresponde a los datos del ticket.'])
  // with a fingerprint to match, the next ticket gives it away
  await tamper('update tickets_fiscales t set hash_actual = private.fingerprint(t) where numero_ticket = 2')
  // Ticket 2 agrees with itself now, but ticket 3 was linked to its former fingerprint.
  expect(await failing()).toEqual(['3: No enlaza con la huella del ticket anterior.'])

  // Payments refer to the tickets, so that link is cleared before some of them are deleted.
  await all('update pagos set ticket_fiscal_id = null where local_id = $1::text::uuid')
  await tamper('delete from tickets_fiscales where numero_ticket in (1, 2, 6)')
  // A gap is reported at the next ticket that is left, here 3 for the numbers 1 and 2. After 6
  // there is none, so the missing last ticket is reported under its own number.
  expect(await failing()).toEqual(['3: Faltan los tickets nº 1 a 2.', '6: Falta el ticket nº 6.'])
})

/** A ticket of 11.00 without a payment. */
const issue = (key: string, more: Record<string, unknown>) =>
  call<{ total: string; numero_ticket: number }>('rpc_emitir_ticket_fiscal', {
    p_codigo_serie: '001',
    p_ejercicio: year,
    p_total: 11,
    p_base_imponible: 10,
    p_cuota_iva: 1,
    p_iva_desglose: [{ tipo: 10, base: 10, cuota: 1 }],
    p_items: [line(11)],
    p_idempotency_key: key,
    ...more,
  })

test('a ticket without a payment is that of paid orders, once, with figures that agree', async () => {
  const [{ id: order }] = await all(
    `insert into comandas (local_id, tipo, estado, pagado, items)
     values ($1::text::uuid, 'Para Llevar', 'pagada', true, '[{"nombre": "Paella", "precio_unitario": 11}]') returning id`,
  )
  const sold = { p_comandas_ids: `{${order}}` }
  // Each case spoils otherwise good figures, 11 = 10 + 1, in one respect: a base of 9 adds up to
  // 10 only, for example. The last case agrees in itself, 22 = 21 + 1, but the orders are worth
  // 11. The message also labels the assertion, which tells the cases apart when one fails.
  for (const [wrong, message] of [
    [{ p_comandas_ids: '{}' }, 'comandas cobradas'],
    [{ p_total: 'NaN', p_base_imponible: 'NaN' }, 'no es válido'],
    [{ p_total: 1e9 }, 'no es válido'],
    [{ p_items: [line(80)] }, 'Los productos suman 80.00'],
    [{ p_base_imponible: 9 }, 'no suman el total'],
    [{ p_iva_desglose: [{ tipo: 10, base: 5, cuota: 1 }] }, 'no suman el total'],
    [{ p_codigo_serie: 'INVENTADA' }, 'La serie INVENTADA'],
    [
      { p_total: 22, p_items: [line(22)], p_base_imponible: 21, p_iva_desglose: [{ base: 21, cuota: 1 }] },
      'suman 11',
    ],
  ] as const)
    await expect(issue('wrong', { ...sold, ...wrong }), message).rejects.toThrow(message)
  // Number 1 shows that none of the refused attempts has used up a number.
  const ticket = await issue('right', sold)
  expect(ticket).toMatchObject({ total: '11', numero_ticket: 1 })
  expect(await issue('right', sold)).toEqual(ticket)
  // Another key doesn't help: the orders themselves can have one ticket only.
  await expect(issue('again', sold)).rejects.toThrow('ya tienen ticket')
})

// ---------------------------------------------------------------- the checkout of a table

async function aBill(...totals: number[]) {
  const [{ id: table }] = await all('insert into mesas (local_id) values ($1::text::uuid) returning id')
  const orders: string[] = []
  for (const total of totals) {
    // Each order also holds a cancelled Flan of 4, which must count nowhere; the amounts that the
    // tests charge leave it out.
    const [{ id }] = await db.as(waiter, query =>
      query<{ id: string }>(
        `insert into comandas (local_id, mesa_id, items, datos_cliente) values ($1::text::uuid, $2::text::uuid,
           $3::text::jsonb, '{"comensales": 2}') returning id`,
        [
          restaurant,
          String(table),
          JSON.stringify([
            { nombre: 'Paella', precio_unitario: total },
            { nombre: 'Flan', precio_unitario: 4, estado_item: 'cancelado' },
          ]),
        ],
      ),
    )
    orders.push(id)
  }
  // Read after the orders are in, since they are what makes the table occupied. The checkout uses
  // this id to tell these guests from later ones.
  const [{ sesion_actual_id: seating }] = await all(
    `select sesion_actual_id from mesas where local_id = $1::text::uuid and id = '${table}'`,
  )
  return { table: String(table), seating: String(seating), orders }
}

const charge = async (
  bill: { table: string; seating: string; orders: string[] },
  amount: number,
  key: string,
  method = 'Efectivo',
) =>
  (
    await db.as(waiter, query =>
      query<Receipt>(
        'select * from rpc_cobrar_mesa($1::text::uuid, $2::text::uuid, $3::text::uuid[], $4::text::numeric, $5, $6)',
        [bill.table, bill.seating, `{${bill.orders}}`, String(amount), method, key],
      ),
    )
  )[0]

test('a table is charged once, with all its orders, and is free for the next guests', async () => {
  const bill = await aBill(12, 8.5)
  // One phone asks twice with one key, another phone pays by card with its own key. Some of the
  // calls may be refused, hence allSettled.
  const attempts = await Promise.allSettled([
    charge(bill, 20.5, 'phone 1'),
    charge(bill, 20.5, 'phone 1'),
    charge(bill, 20.5, 'phone 2', 'Tarjeta (Datáfono Banco)'),
  ])
  const done = attempts.filter(attempt => attempt.status === 'fulfilled').map(attempt => attempt.value)
  // A set of exactly one id proves two things: at least one call succeeded, and all that did got
  // the same payment.
  expect(new Set(done.map(receipt => receipt.id)).size).toBe(1)
  const [payment, ...others] = await all(
    'select importe::text, items, numero_ticket, comanda_id from pagos where local_id = $1::text::uuid',
  )
  expect(others).toEqual([])
  // 12 + 8.50 = 20.50. The lines of both orders are on the payment without the cancelled Flan, and
  // the payment hangs on the first order.
  expect(payment).toMatchObject({
    importe: '20.50',
    items: [{ nombre: 'Paella' }, { nombre: 'Paella' }],
    comanda_id: bill.orders[0],
  })
  const orders = await all('select * from comandas where local_id = $1::text::uuid')
  for (const order of orders) {
    // The ticket number is added to datos_cliente, and the number of guests that was there must
    // survive.
    expect(order).toMatchObject({
      estado: 'pagada',
      pagado: true,
      pagado_el: expect.anything(),
      datos_cliente: { comensales: 2, numero_ticket: payment.numero_ticket },
    })
  }
  expect(await all('select estado from mesas where local_id = $1::text::uuid')).toEqual([{ estado: 'libre' }])
})

test('nothing is charged when the bill is not the one that the waiter saw', async () => {
  const bill = await aBill(12, 8)
  const changed = 'La cuenta de la mesa ha cambiado.'
  // The amount of 20 is right, but one of the two orders is not in the list.
  await expect(charge({ ...bill, orders: bill.orders.slice(1) }, 20, 'a')).rejects.toThrow(changed)
  await expect(charge(bill, 19, 'b')).rejects.toThrow(changed)
  // A refusal must leave no trace: no payment is stored and the table stays occupied.
  expect(await all('select from pagos where local_id = $1::text::uuid')).toEqual([])
  expect(await all('select estado from mesas where local_id = $1::text::uuid')).toEqual([
    { estado: 'ocupada' },
  ])
})

test('a bill is charged to its own guests, and a repeated checkout is answered though others sit there', async () => {
  const bill = await aBill(12)
  const receipt = await charge(bill, 12, 'first')
  // New guests sit down, so the seating in the bill is no longer that of the table.
  await db.as(waiter, query => query('select rpc_abrir_mesa(id, local_id) from mesas'))
  // A known key is answered with the old receipt before the seating matters; a new key for the
  // same old bill is refused.
  expect(await charge(bill, 12, 'first')).toEqual(receipt)
  await expect(charge(bill, 12, 'second')).rejects.toThrow('Los clientes de esta cuenta ya no están')
})

test('parts that the guests have paid come off the bill, until it is settled', async () => {
  const bill = await aBill(30)
  // A part of 10 is stored directly, without an order, which leaves 20 of the 30 to pay.
  await all(`insert into pagos (local_id, tipo_pago, metodo_pago, importe, mesa_id, mesa_sesion_id)
    select local_id, 'parcial_por_partes', 'Efectivo', 10, id, sesion_actual_id from mesas where local_id = $1::text::uuid`)
  await charge(bill, 20, 'rest')
  // One distinct value for both payments: the checkout has also tied the earlier part to the
  // order.
  expect(await all('select distinct comanda_id from pagos where local_id = $1::text::uuid')).toEqual([
    { comanda_id: bill.orders[0] },
  ])
})

test('what is taken along is charged with its discount, tip and delivery, which are on the ticket too', async () => {
  const [{ id, total }] = await all(
    `insert into comandas (local_id, tipo, items, datos_cliente) values ($1::text::uuid, 'Domicilio',
       '[{"nombre": "Paella", "precio_unitario": 20}]', '{"descuento_pct": 10, "propina": 1.5, "coste_envio": 2.5}')
     returning id, total::text`,
  )
  // 20 less 10 percent is 18, and with 1.50 tip and 2.50 delivery it makes 22.00.
  expect(total).toBe('22.00')
  const order = { p_tipo_pago: 'takeaway', p_comanda_id: id, p_items: [line(20)] }
  await expect(pay('a', 20, order)).rejects.toThrow('Los productos suman 22.00 y el importe es 20.00')
  // The tip given at the till replaces the one on the order: 18 + 0.50 + 2.50 = 21. The caller
  // sends the Paella alone; discount, tip and delivery are added as lines of the ticket.
  await pay('b', 21, { ...order, p_datos_cliente: { propina: 0.5 } })
  const [{ items }] = await all('select items from tickets_fiscales where local_id = $1::text::uuid')
  expect(items).toMatchObject([
    { nombre: 'Paella', precio_unitario: 20 },
    { nombre: 'Descuento', precio_unitario: -2 },
    { nombre: 'Propina', precio_unitario: 0.5 },
    { nombre: 'Envío', precio_unitario: 2.5 },
  ])
})

// The line has a fixed price of 1, because JSON has no NaN and would turn it into null. That way
// the amount is what gets refused.
test.each([Number.NaN, -1, 1e9])('a payment of %d is refused', async amount => {
  await expect(pay('wrong', amount, { p_items: [line(1)] })).rejects.toThrow('no es válido')
})
