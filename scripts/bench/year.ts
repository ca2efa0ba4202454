/** What the floor, the kitchen and a table's bill take after a year of orders, beside what they take after a day. */
import { randomUUID } from 'node:crypto'
import { pins } from '../../backend/demo/restaurant.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import type { Rows } from '../../domain/rows.ts'
import { type Figure, median } from './figures.ts'
import { recordRequests } from './pages.ts'
import { fullHouse, wholeYear } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

/**
 * Runs two services side by side, one with a day of sales and one with a year, and sends both the
 * same requests. The paths for floor and kitchen are recorded once on the service with a day and
 * then replayed on both. No fixed limit applies to the requests: the year may take at most one and
 * a half times what the day takes in the same run.
 */
const rounds = 100

/**
 * Already tied to one service and its waiter's token, so the work to compare need not know which
 * of the two it asks.
 */
type Ask = (path: string, body?: object) => Promise<string>

export async function measureYear(): Promise<Figure[]> {
  const day = await startService(await fullHouse())
  // The year is built on a copy of the full house, so tables and live orders have the same ids in
  // both. That is why orders read from one can be used on the other.
  const year = await startService(await wholeYear())
  const { floor, kitchen } = await recordRequests(day.url)
  const both = await Promise.all(
    [day, year].map(async ({ url }): Promise<Ask> => {
      const token = await signIn(url, pins.waiter)
      return (path, body) => ask(url, path, token, body)
    }),
  )
  // each of the 60 tables has one order, the same in both
  const orders: Rows['comandas'][] = JSON.parse(
    await both[0]('/rest/comandas?por_servir=is.true&estado=eq.en_cocina'),
  )

  // One round is the whole list, one path after another, so its time is the sum of them all.
  const all = (paths: string[]) => async (ask: Ask) => {
    for (const path of paths) await ask(path)
  }
  // The order matters: charging settles the orders, so the bills are measured before it. Bills and
  // charges run once per order instead of 100 times, because the round picks the order. Memory
  // comes last, to include what all these requests took.
  const figures = [
    ...(await compare('Lo que pide la sala', both, rounds, all(floor))),
    ...(await compare('Lo que pide la cocina', both, rounds, all(kitchen))),
    ...(await compare('Lo que pide la cuenta', both, orders.length, (ask, round) =>
      billOf(ask, orders[round]),
    )),
    ...(await compare('Cobrar una mesa', both, orders.length, (ask, round) => charge(ask, orders[round]))),
    { what: 'Memoria con los datos de un año', measured: year.memory(), most: 800, unit: 'MB' as const },
  ]
  await Promise.all([day.stop(), year.stop()])
  return figures
}

/** In turns, so that whatever else the machine does slows both down. */
async function compare(
  what: string,
  both: Ask[],
  rounds: number,
  work: (ask: Ask, round: number) => Promise<unknown>,
): Promise<Figure[]> {
  // One list of times for each service, in the order of `both`: the day first, then the year.
  const times: number[][] = both.map(() => [])
  for (let round = 0; round < rounds; round++)
    for (const [place, ask] of both.entries()) {
      const from = performance.now()
      await work(ask, round)
      times[place].push(performance.now() - from)
    }
  const [day, year] = times.map(median)
  // The limit follows from the day's median: if that is 4 ms, the year may take 6.
  return [
    { what: `${what}, con un día`, measured: day, unit: 'ms' },
    { what: `${what}, con un año`, measured: year, most: 1.5 * day, unit: 'ms' },
  ]
}

const billOf = async (ask: Ask, { mesa_id }: Rows['comandas']): Promise<TableBill> =>
  JSON.parse(await ask('/rest/rpc/rpc_cuenta_mesa', { p_mesa_id: mesa_id }))

/** As a checkout does: it shows what is due first. */
async function charge(ask: Ask, order: Rows['comandas']) {
  // The payment needs the session, the orders and the amount due from a fresh bill. The time of
  // charging therefore includes this request.
  const { mesa_id, sesion_id, comandas, pendiente } = await billOf(ask, order)
  return ask('/rest/rpc/rpc_cobrar_mesa', {
    p_mesa_id: mesa_id,
    p_sesion_id: sesion_id,
    p_comandas: comandas.map(({ id }) => id),
    p_importe: pendiente,
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
  })
}
