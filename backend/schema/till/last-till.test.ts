/** Several tills on one evening: each closes its own drawer, and the last one ends the service. */
import { expect, test } from 'vitest'
import type { CustomerBag } from '../../../domain/orders/order-line.ts'
import type { Unpaid } from '../../../domain/till.ts'
import { staff } from '../../../tests/support/callers.ts'
import {
  call,
  close,
  openCounter,
  openTill,
  register,
  restaurant,
  save,
  sql,
} from '../../../tests/support/counter.ts'
import { db } from '../../../tests/support/site.ts'

openCounter()

const unpaidAt = async (till: string) => (await register(till)).pendientes

/**
 * What was shown earlier goes along as `seen`, so that the database can tell it from what is owed
 * by now.
 */
const cancel = (till: string, seen: Unpaid) =>
  call('rpc_cancelar_pendientes', { p_apertura_id: till, p_visto: seen })

/**
 * With a single dish, its price is also the amount of the order.
 */
const dish = (precio_unitario = 10) => JSON.stringify([{ nombre: 'Paella', precio_unitario }])

/** Guests sit down there and order, or order once more. */
const order = (table: string, price = 10) =>
  sql(`with place as (insert into mesas (local_id, numero_mesa) select $here, '${table}'
      where not exists (select from mesas where local_id = $here and numero_mesa = '${table}') returning id)
    insert into comandas (local_id, mesa_id, items) select $here, id, '${dish(price)}'
    from (select id from place union select id from mesas where local_id = $here and numero_mesa = '${table}') at_table`)

/**
 * `more` goes into the statement as raw SQL for pagado, so 'true' makes a paid order. Each order
 * is for one dish of 10.
 */
const takeaway = async (tipo: string, estado: string, customer: CustomerBag = {}, more = '') =>
  (
    await sql<{ id: string }>(`insert into comandas (local_id, tipo, estado, items, datos_cliente, pagado)
      values ($here, '${tipo}', '${estado}', '${dish()}', '${JSON.stringify(customer)}', ${more || false}) returning id`)
  )[0].id

test('a till closes while another one serves; the last one waits for every table, and names each with its bill', async () => {
  const first = await openTill('Caja 1')
  // This order falls between the two openings, so it is older than the second till and must still
  // be named if that one turns out to be the last.
  const unclaimed = await takeaway('Para Llevar', 'listo', { nombre: 'Marta' })
  const second = await openTill('Caja 2')
  // Table n owes n, so an amount shows which table it belongs to; 1 to 14 add up to 105.
  for (let table = 1; table <= 14; table++) await order(String(table), table)
  // As long as the second till is open, the first has nothing to settle, and so nothing it may
  // cancel either.
  expect(await unpaidAt(first)).toEqual({ mesas: [], pedidos: [], total: 0 })
  await expect(cancel(first, await unpaidAt(first))).rejects.toThrow('Solo la última')

  // pressed at the same moment, one of them is the last
  const colleague = await staff(db, restaurant, 'Cajero')
  // If each closing still counted the other till as open, both would go through and leave the
  // unpaid tables with no till to charge them.
  const answers = await Promise.allSettled([close(first), close(second, colleague)])
  expect(answers.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  // Either one may win the race, so the rest of the test goes on with the till that was refused.
  const last = answers[0].status === 'fulfilled' ? second : first
  // A closing that is not the last leaves the kitchen's orders alone.
  expect(await sql('select from comandas where local_id = $here and kds_archivada')).toEqual([])

  const { mesas, pedidos, total } = await unpaidAt(last)
  // The tables must come in the order of their numbers: sorted as text, 10 would follow 1.
  expect(mesas.map(({ numero, importe }) => [numero, importe])).toEqual(
    Array.from({ length: 14 }, (_, place) => [String(place + 1), place + 1]),
  )
  // ordered before that till was opened
  expect(pedidos).toMatchObject([{ id: unclaimed, nombre: 'Marta', importe: 10, repartidor: null }])
  // 105 from the tables and 10 from the takeaway.
  expect(total).toBe(115)
})

test('what is cancelled is what the person has seen, as it was then; the money that a rider has stays', async () => {
  const till = await openTill('Caja 1')
  for (const table of ['4', '12']) await order(table)
  await takeaway('Para Llevar', 'listo')
  const delivered = await takeaway('Domicilio', 'entregado', {
    cobrado_por_rider: true,
    repartidor_nombre: 'Iván',
  })
  // Taken before the next three orders, so the first cancellation works from a list that is out of
  // date.
  const seen = await unpaidAt(till)

  await order('4', 3)
  await order('7', 5)
  const later = await takeaway('Para Llevar', 'en_cocina')
  await cancel(till, seen)
  const left = await unpaidAt(till)
  // Table 4 owes 10 + 3 = 13: a bill that has grown since it was seen stays whole and does not
  // lose the 10 that were seen. Table 7 was not on the list, and table 12, unchanged, is gone.
  expect(left.mesas).toMatchObject([
    { numero: '4', importe: 13 },
    { numero: '7', importe: 5 },
  ])
  // The first takeaway is gone. The delivery was there to be seen as well, but its money is with
  // the rider; the last order came too late to be seen.
  expect(left.pedidos).toMatchObject([
    { id: delivered, repartidor: 'Iván' },
    { id: later, repartidor: null },
  ])
  // The one closed session is that of table 12.
  expect(
    await sql(`select estado from mesa_sesiones where local_id = $here and estado = 'cerrada'`),
  ).toHaveLength(1)

  // With an up-to-date list both tables and the later takeaway go too. Only the delivery still
  // holds up the closing, until it is marked as paid.
  await cancel(till, left)
  await expect(close(till)).rejects.toThrow('pendientes de cobro')
  await sql(`update comandas set estado = 'pagada', pagado = true where id = '${delivered}'`)
  // somebody has scanned a code and given a name
  await sql(`with at_table as (insert into mesas (local_id, numero_mesa) values ($here, '9') returning id)
    insert into comensales (local_id, sesion_id, nombre) select $here, private.seat(id, $here), 'Ana' from at_table`)
  // A guest who sits at a table without an order owes nothing and does not hold up the closing.
  await close(till)
})

test('an order that a rider brings a second time is no ghost: he has the money of the first', async () => {
  const till = await openTill('Caja 1')
  // The state is that of an order still being cooked, so only cobrado_en_puerta tells that money
  // has already changed hands.
  await takeaway('Domicilio', 'en_cocina', { cobrado_en_puerta: 10, repartidor_nombre: 'Iván' })
  // The cancellation is not refused; it passes over this order and leaves it on the list.
  await cancel(till, await unpaidAt(till))
  expect((await unpaidAt(till)).pedidos).toMatchObject([{ repartidor: 'Iván' }])
})

test('the last till hears what is ordered for later in the service, and for which hour', async () => {
  // This zone is 14 hours ahead of UTC, so an hour reckoned in UTC would not match the one
  // expected below.
  await sql(`update locales set zona_horaria = 'Pacific/Kiritimati' where id = $here`)
  // Saves an order to be picked up that many hours from now, as local time without a zone, and
  // returns its last five characters: 2999-01-01T13:00 would give 13:00.
  const inHours = async (hours: number, nombre: string) => {
    const [{ hora_recogida }] = await sql<{ hora_recogida: string }>(
      `select to_char(now() at time zone 'Pacific/Kiritimati' + interval '${hours} hours', 'YYYY-MM-DD"T"HH24:MI') as hora_recogida`,
    )
    await save({ estado: 'pendiente_pago', datos_cliente: { nombre, hora_recogida } })
    return hora_recogida.slice(-5)
  }
  const hora = await inHours(1, 'Marta')
  // Thirty hours ahead is beyond this service, so Luis must be missing from the list below.
  await inHours(30, 'Luis')
  const first = await openTill('Caja 1')
  const second = await openTill('Caja 2')
  // Like unpaid bills, orders for later are not shown to a till while another one is open.
  expect((await register(first)).encargos).toEqual([])
  await close(first)
  expect((await register(second)).encargos).toMatchObject([
    { tipo: 'Para Llevar', nombre: 'Marta', hora, pagado: false },
  ])
})

test('the last closing clears the kitchen of all but what somebody still waits for', async () => {
  const tills = [await openTill('Caja 1'), await openTill('Caja 2')]
  // The order for later is not paid, yet it does not hold up the last closing, as its hour is
  // still far off.
  const stays = {
    'guests who have paid on their phones': await atTable('3', true),
    'paid, to be picked up': await takeaway('Para Llevar', 'en_cocina', {}, 'true'),
    'paid, and its rider came early': await takeaway('Domicilio', 'en_reparto', {}, 'true'),
    'ordered for later': await takeaway('Para Llevar', 'pendiente_pago', {
      hora_recogida: '2999-01-01T13:00',
    }),
  }
  const goes = {
    'guests who have gone': await atTable('5', false),
    'picked up hours ago, and nobody said so': await takeaway('Para Llevar', 'en_cocina', {}, 'true'),
  }
  // Type, state and payment are the same as for the paid takeaway that stays; only the age
  // differs.
  await sql(`update comandas set creado_el = now() - interval '3 hours'
    where id = '${goes['picked up hours ago, and nobody said so']}'`)
  // An order counts as left while it is to be served and not archived. The answers keep the order
  // of the keys, so they can be compared with the lists that `all` builds.
  const isCooked = async (ids: Record<string, string>) =>
    Promise.all(
      Object.entries(ids).map(async ([what, id]) => {
        const [{ left }] = await sql(
          `select por_servir and not kds_archivada as left from comandas where id = '${id}'`,
        )
        return `${what}: ${left}`
      }),
    )
  const all = (of: object, left: boolean) => Object.keys(of).map(what => `${what}: ${left}`)
  // The second till is still open, so nothing may leave the kitchen yet, not even the orders in
  // `goes`.
  await close(tills[0])
  expect(await isCooked({ ...stays, ...goes })).toEqual(all({ ...stays, ...goes }, true))
  await close(tills[1])
  expect(await isCooked({ ...stays, ...goes })).toEqual([...all(stays, true), ...all(goes, false)])
  // what nobody has followed says nothing of how long the kitchen takes
  expect(await sql('select from comandas where local_id = $here and listo_el is not null')).toEqual([])
})

/** A paid order whose guests are still there, or have left the table. */
async function atTable(table: string, areSeated: boolean) {
  await order(table)
  const [{ id }] = await sql<{
    id: string
  }>(`update comandas o set estado = 'pagada', pagado = true, pagado_el = now()
    from mesas m where m.id = mesa_id and numero_mesa = '${table}' and o.local_id = $here returning o.id`)
  // Seated guests have a session marked as paid and keep their table; for those who left, the
  // table becomes free. `order` writes no sesion_id, so the first statement relies on the database
  // having set one, or it would change no row.
  await sql(
    areSeated
      ? `update mesa_sesiones s set pagada_el = now() from comandas o where o.id = '${id}' and s.id = sesion_id`
      : `update mesas set estado = 'libre' where numero_mesa = '${table}' and local_id = $here`,
  )
  return id
}
