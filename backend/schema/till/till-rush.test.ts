/** Fifty tables that want to pay at the same moment, at three tills and four handsets with a poor network. */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { billLines, linesToPay } from '../../../domain/orders/bill-lines.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * The test fills both lists before any payment starts, as the helpers below take their callers
 * from them.
 */
let tills: Caller[]
let handsets: Caller[]

/** What was sent, so that all of it can come once more, long after it was answered. */
const sent: (() => Promise<unknown>)[] = []

/**
 * Sends a payment twice, as after a lost answer. Both get the same answer: it is registered, or both are refused, as what
 * another device has charged first.
 */
async function pay(caller: Caller, name: string, bill: TableBill, amount: number, more: object) {
  // The key is made once, outside `send`, so both sends carry the same one and can be recognised
  // as one payment. The method follows from the amount: 16.65 leaves 0.65 when divided by 2 and is
  // cash, 17.65 leaves 1.65 and is card.
  const given = {
    p_mesa_id: bill.mesa_id,
    p_sesion_id: bill.sesion_id,
    p_importe: amount,
    p_metodo_pago: amount % 2 < 1 ? 'Efectivo' : 'Tarjeta',
    p_idempotency_key: randomUUID(),
    ...more,
  }
  const send = () => callFunction<{ id?: string; pago?: { id: string } }>(db, caller, name, given)
  const answers = await Promise.allSettled([send(), send()])
  // Some functions answer with the payment inside `pago`, others with its id at the top.
  const [first, second] = answers.map(answer =>
    answer.status === 'fulfilled' ? (answer.value.pago?.id ?? answer.value.id) : 'refused',
  )
  // Two different ids would mean a double charge, and one id beside a refusal a lost answer that
  // cannot be repeated.
  expect(second).toBe(first)
  if (first === 'refused') return false
  // Only registered payments are kept, because each of them must be answered again at the end.
  sent.push(send)
  return true
}

const read = (table: string) => callFunction<TableBill>(db, tills[0], 'rpc_cuenta_mesa', { p_mesa_id: table })

/** Two devices charge the same bill. */
async function payWhole(table: string, place: number) {
  // Read once, so both devices ask for the same full amount. Each call of `pay` has its own key,
  // so the key cannot stop the second device; the state of the bill must.
  const bill = await read(table)
  // Joined with commas inside braces, the ids form a PostgreSQL array literal.
  const orders = `{${bill.comandas.map(({ id }) => id)}}`
  // The tip goes apart from the amount, and the sums at the end match the orders without it.
  const more = { p_comandas: orders, p_propina: 1.5 }
  const done = await Promise.all(
    [tills[place % 3], handsets[place % 4]].map(caller =>
      pay(caller, 'rpc_cobrar_mesa', bill, bill.pendiente, more),
    ),
  )
  expect(done.filter(Boolean)).toHaveLength(1)
}

/** Every guest pays for one dish, at whichever till is free. */
async function payByLines(table: string) {
  // The bill is read anew each round, since some payments may have been refused, and the loop ends
  // when no orders are left on it. A bill that still has orders must have an unpaid line, or there
  // would be nothing to pick.
  for (let bill = await read(table); bill.comandas.length; bill = await read(table)) {
    const open = billLines(bill.comandas).filter(line => !line.paid)
    await Promise.all(
      tills.map((till, place) => {
        const line = open[place % open.length]
        return pay(till, 'rpc_cobrar_lineas', bill, line.amount, { p_lineas: linesToPay([line]) })
      }),
    )
  }
}

async function payInParts(table: string) {
  const { sesion_id } = await read(table)
  const division = { p_mesa_id: table, p_sesion_id: sesion_id, p_partes: 3 }
  const bill = await callFunction<TableBill>(db, tills[0], 'rpc_dividir_cuenta', division)
  // The amounts come from the database and are not worked out here, as a bill may not divide by
  // three to the cent. Without a division the list is empty and the last check fails.
  const parts = bill.division?.partes ?? []
  const done = await Promise.all(
    parts.map(({ importe }, place) =>
      pay(tills[place], 'rpc_cobrar_parte', bill, importe, {
        p_division: bill.division?.id,
        p_parte: place + 1,
      }),
    ),
  )
  expect(done).toEqual([true, true, true])
}

test('all is charged once, and the closing adds up to the cent', async () => {
  const restaurant = await aRestaurant(db)
  const many = (count: number, role: string) =>
    Promise.all(Array.from({ length: count }, () => staff(db, restaurant, role)))
  tills = await many(3, 'Cajero')
  handsets = await many(4, 'Camarero')
  // Runs past the row policies, to prepare the data and to count it afterwards.
  const all = <Row>(sql: string) =>
    db.withAllRights(query => query<Row>(sql.replaceAll('$here', `'${restaurant}'::uuid`)))
  await all(`update locales set nif_fiscal = 'B12345678' where id = $here`)
  const [till] = await all<{ id: string }>(
    'insert into apertura_caja (local_id, fondo_caja) values ($here, 150) returning id',
  )
  const tables = await all<{ id: string }>(
    'insert into mesas (local_id, numero_mesa) select $here, n from generate_series(1, 50) n returning id',
  )
  // The dish costs from 11.35 at table 7 to 17.35 at table 6, so the bills differ and include odd
  // cents.
  await all(`insert into comandas (local_id, mesa_id, items)
    select $here, id, jsonb_build_array(
      jsonb_build_object('nombre', 'Arroz', 'precio_unitario', 11.35 + numero_mesa::int % 7),
      jsonb_build_object('nombre', 'Caña', 'cantidad', 2, 'precio_unitario', 2.15)) from mesas where local_id = $here`)
  // Taken before any payment, as the figure that all later sums must meet.
  const [{ due }] = await all<{ due: number }>(
    'select sum(total)::float as due from comandas where local_id = $here',
  )

  // All tables pay at once: 17 as a whole, 17 by lines and 16 in parts.
  await Promise.all(tables.map(({ id }, place) => [payWhole, payByLines, payInParts][place % 3](id, place)))
  // Every bill is settled by now, and still no repeated payment may be refused; the sums below
  // show that none was booked twice.
  await Promise.all(sent.map(send => send()))

  const [sums] = await all(
    `select (select sum(importe)::float from pagos where local_id = $here) as payments,
      (select sum(total)::float from tickets_fiscales where local_id = $here) as tickets,
      (select sum(total)::float from comandas where local_id = $here and pagado) as sales,
      (select count(*)::int from mesas where local_id = $here and estado = 'libre') as free`,
  )
  // Payments, tickets and paid orders are summed apart, so money lost or doubled in one of them
  // shows up here.
  expect(sums).toEqual({ payments: due, tickets: due, sales: due, free: 50 })

  // The cash expected in the drawer is the 150 it was opened with plus the cash sales.
  const seen = await callFunction<TillSummary>(db, tills[0], 'rpc_resumen_caja', { p_apertura_id: till.id })
  expect(seen.efectivo_teorico).toBeCloseTo(150 + seen.ventas_efectivo, 5)
  const closing = {
    p_apertura_id: till.id,
    p_conteo: { 50: 3 },
    p_tarjeta: 0,
    p_otros: 0,
    p_ventas: seen.total_ventas,
    p_efectivo: seen.efectivo_teorico,
  }
  // Each till sends an id of its own for the closing, yet all three must be answered with the same
  // one, and none refused.
  const closings = await Promise.all(
    tills.map(caller =>
      callFunction<Rows['cierre_caja']>(db, caller, 'rpc_cerrar_caja', { p_id: randomUUID(), ...closing }),
    ),
  )
  expect(new Set(closings.map(({ id }) => id)).size).toBe(1)
  // Every order was placed at a table, so the table sales equal the whole.
  expect(closings[0]).toMatchObject({ total_ventas: due, total_mesa: due })
}, 60_000)
