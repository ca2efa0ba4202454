/** Money: payments, fiscal tickets and the checkout of a table, with several callers at once. */
import { createHash } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { testService } from '../../tests/support/service.ts'
import type { Caller, Database } from '../server/database/index.ts'

interface Receipt {
  id: string
  numero_ticket: string | null
  ticket_fiscal_id: string | null
}

let service: Awaited<ReturnType<typeof testService>>
let db: Database
let restaurant: string
let waiter: Caller

beforeAll(async () => {
  service = await testService()
  db = service.ground.db
})
afterAll(() => service.close())
// A new restaurant for each test lets the ticket numbers start at 1 again and keeps the rows of
// earlier tests out of the queries by local_id. The tax id set here goes into the fingerprints,
// and one test takes it away again.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  await db.own(query =>
    query(
      `update locales set nif_fiscal = 'B12345678', razon_social = 'Casa Paca SL' where id = $1::text::uuid`,
      [restaurant],
    ),
  )
})

/**
 * The restaurant is always bound as $1, so a statement given to this helper has to use $1:
 * Postgres refuses a value for which the statement has no place.
 */
const all = (sql: string) => db.own(query => query(sql, [restaurant]))

/**
 * The amount travels as text and is cast to numeric in the database, so that 20.005 gets there as
 * written. Whatever is in `more` replaces the defaults, and without p_comanda_id the payment names
 * no order.
 */
async function pay(key: string, amount: number, more: Record<string, string> = {}): Promise<Receipt> {
  const given = { p_tipo_pago: 'takeaway', p_metodo_pago: 'Efectivo', p_emitir_ticket: 'true', ...more }
  const [payment] = await db.as(waiter, query =>
    query<Receipt>(
      `select * from rpc_registrar_pago(p_local_id => $1::text::uuid, p_idempotency_key => $2, p_importe => $3::text::numeric,
         p_tipo_pago => $4, p_metodo_pago => $5, p_emitir_ticket => $6::text::boolean, p_comanda_id => $7::text::uuid)`,
      [
        restaurant,
        key,
        String(amount),
        given.p_tipo_pago,
        given.p_metodo_pago,
        given.p_emitir_ticket,
        more.p_comanda_id ?? null,
      ],
    ),
  )
  return payment
}

const year = new Date().getFullYear()

test('payments taken at once get numbers without gaps, also after one that failed, and a chain of fingerprints', async () => {
  const taken = await Promise.all(Array.from({ length: 8 }, (_, i) => pay(`k${i}`, 10 + i)))
  // The refused payment has to come between the eight and the last one: had it used up a number,
  // 'last' would get 0010 and 0009 would be missing.
  await expect(pay('negative', -1)).rejects.toThrow()
  taken.push(await pay('last', 11))
  // Which of the parallel calls gets which number is open, hence the sort. Sorting as text and the
  // fixed '000' work here because the nine numbers have one digit each.
  expect(taken.map(payment => payment.numero_ticket).sort()).toEqual(
    Array.from({ length: 9 }, (_, i) => `001-${year}/000${i + 1}`),
  )

  // Amounts come as text with their two decimals, and day and moment in the very notation that is
  // hashed below. The order by matters as well, because the fingerprint of each ticket contains
  // the one before it.
  const tickets = await all(
    `select t.*, t.total::text as total, t.cuota_iva::text as cuota_iva, to_char(fecha, 'DD-MM-YYYY') as day,
       to_char(fecha_emision at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS') as moment
     from tickets_fiscales t where local_id = $1::text::uuid order by numero_ticket`,
  )
  // The price includes the tax: 11.00 is a base of 10.00 and 1.00 of tax on it.
  expect(tickets.at(-1)).toMatchObject({
    total: '11.00',
    cuota_iva: '1.00',
    emisor_razon_social: 'Casa Paca SL',
  })
  let previous = ''
  for (const ticket of tickets) {
    // The hash covers these exact characters, so the order of the fields, the two decimals and the
    // upper case of the previous fingerprint all count. A ticket that is changed or left out
    // breaks the chain from there on.
    const text =
      `IDEmisorFactura=B12345678&NumSerieFactura=001-${year}/000${ticket.numero_ticket}` +
      `&FechaExpedicionFactura=${ticket.day}&TipoFactura=F2&CuotaTotal=${ticket.cuota_iva}` +
      `&ImporteTotal=${ticket.total}&Huella=${previous}&FechaHoraHusoGenRegistro=${ticket.moment}+00:00`
    previous = createHash('sha256').update(text).digest('hex').toUpperCase()
    expect(ticket.hash_actual).toBe(previous)
  }
  expect(String(tickets[0].qr_contenido)).toContain(`numserie=001-${year}%2F0001&fecha=${tickets[0].day}`)
  // The refusal meets db.own too, though the same helper may change the row of the restaurant.
  await expect(all('update tickets_fiscales set total = 1 where local_id = $1::text::uuid')).rejects.toThrow(
    'no se pueden modificar',
  )
})

test('a key stands for one payment', async () => {
  // Two equal calls race with one key: the later one must get the receipt of the first instead of
  // a second row. The numeric 20.005 is rounded up at the half, to 20.01.
  const [first, second] = await Promise.all([pay('same', 20.005), pay('same', 20.005)])
  expect(second).toEqual(first)
  expect(await all('select importe::text from pagos where local_id = $1::text::uuid')).toEqual([
    { importe: '20.01' },
  ])
  await expect(pay('same', 25)).rejects.toThrow('Este cobro ya se registró: 20.01 en Efectivo.')
  // The amount equals the stored 20.01 here, so the other method alone has to cause the refusal.
  await expect(pay('same', 20.01, { p_metodo_pago: 'Tarjeta' })).rejects.toThrow('ya se registró')
})

test('a restaurant without a tax id takes money too, with numbers that are no fiscal ones', async () => {
  await all('update locales set nif_fiscal = null where id = $1::text::uuid')
  expect(await pay('a', 10)).toMatchObject({ numero_ticket: `RECIBO-${year}/0001`, ticket_fiscal_id: null })
  // No ticket is asked for, so the payment is stored without using a number of the RECIBO series.
  expect(await pay('b', 0, { p_emitir_ticket: 'false' })).toMatchObject({ numero_ticket: null })
  const ticket = db.as(waiter, query =>
    query(`select rpc_emitir_ticket_fiscal($1::text::uuid, '001', 2026, 11, 10, 1, '[]', '[]')`, [
      restaurant,
    ]),
  )
  await expect(ticket).rejects.toThrow('NIF/CIF fiscal')
})

test('a ticket is taken back once, by another one with the negative amounts', async () => {
  const { ticket_fiscal_id: id } = await pay('a', 11)
  const manager = await staff(db, restaurant, 'Manager')
  const takeBack = () =>
    db.as(manager, query => query('select * from rpc_emitir_rectificativa($1::text::uuid)', [id]))
  // The correction takes the next number after the ticket it cancels, 2 after 1, and points to it
  // by rectifica_id. The amounts are those of the 11.00 with the sign turned.
  const [correction] = await takeBack()
  expect(correction).toMatchObject({
    numero_ticket: 2,
    total: '-11.00',
    base_imponible: '-10.00',
    cuota_iva: '-1.00',
    rectifica_id: id,
  })
  await expect(takeBack()).rejects.toThrow('El ticket ya está rectificado.')
})

// ---------------------------------------------------------------- the checkout of a table

async function aBill(...totals: number[]) {
  const [{ id: table }] = await all('insert into mesas (local_id) values ($1::text::uuid) returning id')
  const orders: string[] = []
  // Orders are inserted one after the other, so orders[0] is the oldest; the tests expect the
  // payment to carry that one. Each order also holds a cancelled Flan of 4 that must not count:
  // aBill(12, 8.5) comes to 20.50, not 28.50.
  for (const total of totals) {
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
  // The seating is read last because the table is taken by its orders: it is 'ocupada' once they
  // are in. The query finds the table by the restaurant alone, so a test can make one bill only.
  const [{ sesion_actual_id: seating }] = await all(
    'select sesion_actual_id from mesas where local_id = $1::text::uuid',
  )
  return { table: String(table), seating: String(seating), orders }
}

/**
 * Table, seating and orders are sent back as the caller knows them, which lets a test send an
 * outdated bill. Joined by commas within braces, the ids form a Postgres array; uuids need no
 * quotes there.
 */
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
  // Who wins the race is open: if 'phone 1' does, both of its calls succeed with one receipt; if
  // 'phone 2' does, the others may fail. Promise.all would stop at the first refusal, so
  // allSettled gathers them.
  const attempts = await Promise.allSettled([
    charge(bill, 20.5, 'phone 1'),
    charge(bill, 20.5, 'phone 1'),
    charge(bill, 20.5, 'phone 2', 'Tarjeta (Datáfono Banco)'),
  ])
  const done = attempts.filter(attempt => attempt.status === 'fulfilled').map(attempt => attempt.value)
  // A size of 1 rules out two different receipts and also the case that nobody got through.
  expect(new Set(done.map(receipt => receipt.id)).size).toBe(1)
  const [payment, ...others] = await all(
    'select importe::text, items, numero_ticket, comanda_id from pagos where local_id = $1::text::uuid',
  )
  expect(others).toEqual([])
  // toMatchObject wants arrays of the same length, so the two Paellas also prove that the
  // cancelled Flans were left out.
  expect(payment).toMatchObject({
    importe: '20.50',
    items: [{ nombre: 'Paella' }, { nombre: 'Paella' }],
    comanda_id: bill.orders[0],
  })
  const orders = await all('select * from comandas where local_id = $1::text::uuid')
  for (const order of orders) {
    // The ticket number joins what datos_cliente held before; the number of guests must survive
    // it.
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
  // Here the amount is right for the table, 12 + 8 = 20, but one order is missing from the list.
  // The next attempt names both orders and is wrong by 1 in the amount.
  await expect(charge({ ...bill, orders: bill.orders.slice(1) }, 20, 'a')).rejects.toThrow(changed)
  await expect(charge(bill, 19, 'b')).rejects.toThrow(changed)
  expect(await all('select from pagos where local_id = $1::text::uuid')).toEqual([])
  expect(await all('select estado from mesas where local_id = $1::text::uuid')).toEqual([
    { estado: 'ocupada' },
  ])
})

test('a bill is charged to its own guests, and a repeated checkout is answered though others sit there', async () => {
  const bill = await aBill(12)
  const receipt = await charge(bill, 12, 'first')
  await db.as(waiter, query => query('select rpc_abrir_mesa(id, local_id) from mesas'))
  // The same key is answered with the old receipt even though the seating has changed meanwhile. A
  // new key with the old seating is refused, or the next guests would be charged for this bill.
  expect(await charge(bill, 12, 'first')).toEqual(receipt)
  await expect(charge(bill, 12, 'second')).rejects.toThrow('Los clientes de esta cuenta ya no están')
})

test('parts that the guests have paid come off the bill, until it is settled', async () => {
  const bill = await aBill(30)
  // The part is tied to the guests by the seating and names no order yet. It leaves 30 - 10 = 20
  // to pay, and the checkout then writes the order into the part as well, so that one distinct
  // comanda_id remains.
  await all(`insert into pagos (local_id, tipo_pago, metodo_pago, importe, mesa_id, mesa_sesion_id)
    select local_id, 'parcial_por_partes', 'Efectivo', 10, id, sesion_actual_id from mesas where local_id = $1::text::uuid`)
  await charge(bill, 20, 'rest')
  expect(await all('select distinct comanda_id from pagos where local_id = $1::text::uuid')).toEqual([
    { comanda_id: bill.orders[0] },
  ])
})

test('a whole bill is paid only once, whatever key and method another device uses', async () => {
  const { orders } = await aBill(12)
  const whole = { p_tipo_pago: 'completo', p_comanda_id: orders[0] }
  // The two keys differ, so the check for a repeated key cannot stop the second payment; the order
  // itself has to be known as paid.
  await pay('full_cash', 12, whole)
  await expect(pay('full_card', 12, { ...whole, p_metodo_pago: 'Tarjeta' })).rejects.toThrow(
    'ya está cobrada',
  )
})
