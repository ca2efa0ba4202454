/** How soon a waiter's order reaches the kitchen display while 60 devices are connected and do what their pages do. */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { WebSocket } from 'ws'
import { type Channel, openChannels, type Wish } from '../../apps/shared/backend/channel.ts'
import { oneAtATime } from '../../apps/shared/one-at-a-time.ts'
import { some } from '../../backend/demo/orders.ts'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import type { Rows } from '../../domain/rows.ts'
import { type Figure, median, quantile } from './figures.ts'
import { keepUp } from './keep-up.ts'
import { recordRequests } from './pages.ts'
import { fullHouse } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

/**
 * Starts a service on a full house, records what the staff's pages request and signs in the four
 * roles. All devices are connected and subscribed before the first order goes out. Sending notes a
 * time under an id made here, the kitchen pages note when the change with that id arrives, and the
 * two maps are joined at the end. Both times come from this process, so there are no clocks to
 * match.
 */
const orders = 100
/** A full house sends an order every half minute; here it sends one a second. */
const between = 1000

/** Once more while 500 strangers come to listen to everything, and come again when they are cut off. */
export const measureFeedAmongStrangers = () => measureFeed('strangers.ts')

export async function measureFeed(others?: string): Promise<Figure[]> {
  Object.assign(globalThis, { WebSocket })
  const service = await startService(await fullHouse())
  const { url } = service
  const requests = await recordRequests(url)
  const [waiter, cook, cashier, manager] = await Promise.all(
    [pins.waiter, pins.kitchen, pins.cashier, pins.master].map(pin => signIn(url, pin)),
  )
  const { backendAnonKey: nobody } = JSON.parse(await ask(url, '/settings.json'))
  const tables: Rows['mesas'][] = JSON.parse(await ask(url, '/rest/mesas?numero_mesa=neq.MUR', manager))

  const channels: Channel[] = []
  const joined: Promise<void>[] = []
  /** A device of its own, which hears of these changes. */
  function connect(
    token: string,
    wishes: Wish<'mesas' | 'comandas'>[],
    hear = (_row: { id?: string; version?: number }) => {},
    tableToken = '',
  ) {
    // Every request for a token gets the one handed in, and renewing yields nothing new, so a
    // device keeps its rights for the whole run.
    const auth = { accessToken: async () => token, renew: async () => ({ data: null, error: null }) }
    const line = openChannels({ settings: { backendUrl: url, backendAnonKey: nobody }, auth, tableToken })
    const channel = line.channel('changes')
    for (const wish of wishes) channel.onChange(wish, change => hear(change.new))
    // Settles at the first SUBSCRIBED. A channel that does not get that far keeps the measurement
    // waiting before its first order.
    joined.push(new Promise(resolve => channel.join(status => status === 'SUBSCRIBED' && resolve())))
    channels.push(channel)
  }

  const polls: NodeJS.Timeout[] = []
  /** A staff page: it takes the changed rows as they come, and looks every few seconds for what it has missed. */
  function openPage(token: string, lists: string[], seconds: number, hear = (_row: { id?: string }) => {}) {
    const page = keepUp((path, body) => ask(url, path, token, body), restaurantId, lists)
    connect(token, [...wholeHouse], row => {
      page.hear(row)
      hear(row)
    })
    polls.push(setInterval(oneAtATime(page.read), seconds * 1000))
  }

  const filter = `local_id=eq.${restaurantId}`
  // `openPage` reads this when it is called, so it has to stand above the first of those calls.
  const wholeHouse = [
    { table: 'mesas', filter },
    { table: 'comandas', filter },
  ] as const
  const arrived = new Map<string, number>()
  // Three kitchen screens hear of each order, and the first one counts: heard at 1012, 1015 and
  // 1020 ms, it stays at 1012. Later changes of the same row do not move it either, and ids of
  // tables match nothing that was sent.
  const arrive = ({ id }: { id?: string }) => id && !arrived.has(id) && arrived.set(id, performance.now())
  // 3 screens, 8 handsets, 3 tills and 46 tables make the 60 devices; with fewer than 46 tables
  // there are fewer.
  for (let screen = 0; screen < 3; screen++) openPage(cook, requests.kitchen, 3, arrive)
  for (let handset = 0; handset < 8; handset++) openPage(waiter, requests.floor, 5)
  for (let till = 0; till < 3; till++) openPage(cashier, requests.floor, 5)
  for (const { id, qr_code_data } of tables.slice(0, 46)) {
    const own = [
      { table: 'mesas', filter: `id=eq.${id}` },
      { table: 'comandas', filter: `mesa_id=eq.${id}` },
    ] as const
    connect(nobody, [...own], undefined, qr_code_data ?? '')
  }
  await Promise.all(joined)
  // The crowd runs in a process of its own, so its work does not hold up the one that takes the
  // times.
  const crowd = others && spawn(process.execPath, ['--import', 'tsx', join(import.meta.dirname, others), url])
  if (crowd) await pause(3000)

  const sent = new Map<string, number>()
  for (let order = 0; order < orders; order++) {
    const id = crypto.randomUUID()
    // Noted before the request, so that its way to the service counts too. Noted afterwards, a
    // change that arrives before the answer would give a negative time.
    sent.set(id, performance.now())
    await ask(url, '/rest/comandas', waiter, {
      id,
      local_id: restaurantId,
      mesa_id: tables[order % tables.length].id,
      items: ['Caña', 'Ensaladilla', 'Croquetas de jamón'].map(dish => some(1, dish, 'en_cocina')),
    })
    // Between 0 and 2000 ms, one second on average. Uneven gaps keep the orders from falling in
    // step with the reads every 3 and 5 seconds.
    await pause(2 * between * Math.random())
  }
  // An order that no kitchen page heard of counts as Infinity and sorts last. Of 100 times the
  // 0.99 quantile is the 99th, so one lost order still leaves it finite and two do not.
  const times = Array.from(sent, ([id, at]) => (arrived.get(id) ?? Infinity) - at)
  for (const poll of polls) clearInterval(poll)
  for (const channel of channels) channel.leave()
  await pause(1000) // for what the pages are still reading
  if (crowd) crowd.kill()
  const memory = service.memory()
  await service.stop()
  return [
    { what: 'Del envío de un pedido a la cocina, mediana', measured: median(times), most: 25, unit: 'ms' },
    {
      what: 'Del envío de un pedido a la cocina, 99 de 100',
      measured: quantile(times, 0.99),
      most: 100,
      unit: 'ms',
    },
    { what: 'Memoria con 60 dispositivos', measured: memory, most: 800, unit: 'MB' },
  ]
}
