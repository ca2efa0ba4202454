/**
 * The devices of many restaurants, in a process of their own. They read and listen as their pages do. Every minute each
 * restaurant sends an order to its kitchen and serves the oldest one.
 */
import { randomUUID } from 'node:crypto'
import { Agent, request } from 'node:http'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import { WebSocket } from 'ws'
import { openChannels } from '../../apps/shared/backend/channel.ts'
import { oneAtATime } from '../../apps/shared/one-at-a-time.ts'
import { dice } from '../../backend/demo/dice.ts'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { fiveDishes } from './restaurant.ts'
import type { House } from './street.ts'

/** The addresses that pages read: the handset its menu whenever it is connected, the others again and again. */
export interface Reads {
  menu: string[]
  floor: string[]
  kitchen: string[]
}

/** What the devices are told. They answer when they are open, and when they have measured. */
export type Told =
  /** Restaurants open, on the processes at these addresses. */
  | { open: House[]; urls: string[]; reads: Reads }
  /** The load balancer has noticed that a process is gone. */
  | { gone: string }
  /** For so many seconds they count what happens. */
  | { measure: number }

/** Times in milliseconds. */
export interface Measured {
  /** How long each order took to its kitchen; one that did not arrive took for ever. */
  orders: (number | null)[]
  /** How long the lists took. */
  lists: number[]
  /** Requests that were refused or got no answer. */
  failed: number
  /** When devices opened a line, since the measurement began. */
  lines: number[]
  /** How late the devices themselves were, 99 of 100 times. */
  late: number
}

const minute = 60_000
/** The last orders get a moment to arrive. */
const patience = 3000

const roll = dice(17)
const gone = new Set<string>()
const orders = new Map<string, { house: string; sent: number; took?: number }>()
let lists: number[] = []
let lines: number[] = []
let failed = 0
const delay = monitorEventLoopDelay({ resolution: 10 })

/** A restaurant's devices share an address; the load balancer passes it on. */
const address = () => ({ 'x-forwarded-for': `10.${roll(256)}.${roll(256)}.${roll(256)}` })

class Line extends WebSocket {
  constructor(url: URL) {
    super(url, { headers: address() })
    this.on('open', () => lines.push(performance.now()))
    this.on('error', () => {})
  }
}
Object.assign(globalThis, { WebSocket: Line })

function openDevice({ token }: House['staff'][number], urls: string[]) {
  const agent = new Agent({ keepAlive: true })
  const headers = {
    ...address(),
    authorization: `Bearer ${token}`,
    'accept-encoding': 'gzip',
    'content-type': 'application/json',
  }
  const first = roll(urls.length)
  /** The process to which the load balancer leads. */
  const url = () => [...urls.slice(first), ...urls].find(each => !gone.has(each)) as string
  const auth = { accessToken: async () => token, renew: async () => ({ data: null, error: null }) }
  const settings = {
    backendAnonKey: '',
    get backendUrl() {
      return url()
    },
  }
  return {
    channels: openChannels({ settings, auth } as Parameters<typeof openChannels>[0]),
    /** The status is 0 where there was no answer. */
    ask: (path: string, body?: object, method = body ? 'POST' : 'GET') =>
      new Promise<{ status: number; body: Buffer }>(resolve => {
        const pieces: Buffer[] = []
        const tell = (status = 0) => {
          if (!status || status >= 400) failed++
          resolve({ status, body: Buffer.concat(pieces) })
        }
        request(url() + path, { agent, headers, method }, answer => {
          answer
            .on('data', piece => pieces.push(piece))
            .on('error', () => {})
            .once('close', () => tell(answer.complete ? answer.statusCode : 0))
        })
          .once('error', () => tell())
          .end(body && JSON.stringify(body))
      }),
  }
}

type Device = ReturnType<typeof openDevice>

/** Reads every few seconds, and at once when it is asked to. */
function reader({ ask }: Device, paths: string[], every: number, take: (body: Buffer) => void) {
  const read = oneAtATime(async () => {
    const from = performance.now()
    const answers = await Promise.all(paths.map(path => ask(path)))
    lists.push(performance.now() - from)
    for (const { body } of answers) take(body)
  })
  const poll = () => read().finally(() => setTimeout(poll, every))
  setTimeout(poll, every * Math.random())
  return read
}

/** Hears of every order and table. A page that comes back after an interruption reads all that it shows. */
async function openPage(house: House, person: House['staff'][number], urls: string[], reads: Reads) {
  const device = openDevice(person, urls)
  const here = (paths: string[]) => paths.map(path => path.replaceAll(restaurantId, house.id))
  const isKitchen = person.role === 'Cocina'
  const read = isKitchen
    ? reader(device, here(reads.kitchen), 3000, body => lookFor(house, body))
    : reader(device, here(reads.floor), 5000, () => {})
  const filter = `local_id=eq.${house.id}`
  const channel = device.channels
    .channel('changes')
    .onChange({ table: 'mesas', filter }, () => {})
    .onChange({ table: 'comandas', filter }, ({ new: { id } }) => isKitchen && id && arrive(id))
  let isBack = false
  await new Promise<void>(joined =>
    channel.join(status => {
      if (status !== 'SUBSCRIBED') return
      joined()
      if (isBack) {
        void read()
        if (!isKitchen) for (const path of here(reads.menu)) void device.ask(path)
      }
      isBack = true
    }),
  )
  return device
}

async function openHouse(house: House, urls: string[], reads: Reads) {
  const [waiter] = await Promise.all(house.staff.map(person => openPage(house, person, urls, reads)))
  void serveGuests(waiter, house)
}

function arrive(id: string) {
  const order = orders.get(id)
  if (order) order.took ??= performance.now() - order.sent
}

/** Of what is stored while the kitchen's line is cut it learns from its list. */
function lookFor({ id: house }: House, body: Buffer) {
  const awaited = [...orders].filter(([, order]) => order.house === house && order.took === undefined)
  if (!awaited.length) return
  const isPacked = body[0] === 0x1f
  const list = String(isPacked ? gunzipSync(body) : body)
  for (const [id] of awaited) if (list.includes(id)) arrive(id)
}

async function serveGuests({ ask }: Device, { id: local_id, tables, orders: unserved }: House) {
  await pause(minute * Math.random())
  for (let round = 0; ; round++) {
    const id = randomUUID()
    orders.set(id, { house: local_id, sent: performance.now() })
    const order = { id, local_id, mesa_id: tables[round % tables.length], items: fiveDishes(roll) }
    // the handset sends it again until it is stored
    while (![201, 409].includes((await ask('/rest/comandas', order)).status)) await pause(500)
    unserved.push(id)
    await pause(minute / 2)
    const items = fiveDishes(roll).map(dish => ({ ...dish, estado_item: 'servido' }))
    await ask(`/rest/comandas?id=eq.${unserved.shift()}`, { items }, 'PATCH')
    await pause(minute / 2)
  }
}

async function measure(seconds: number): Promise<Measured> {
  const from = performance.now()
  orders.clear()
  lists = []
  lines = []
  failed = 0
  delay.enable()
  delay.reset()
  await pause(seconds * 1000)
  delay.disable()
  const late = delay.percentile(99) / 1e6
  const sent = [...orders.values()]
  await pause(patience)
  return {
    orders: sent.map(({ took }) => took ?? null),
    lists,
    failed,
    lines: lines.map(at => at - from),
    late,
  }
}

process.on('message', async (told: Told) => {
  if ('gone' in told) gone.add(told.gone)
  if ('measure' in told) process.send?.(await measure(told.measure))
  if ('open' in told) {
    for (const house of told.open) await openHouse(house, told.urls, told.reads)
    process.send?.('open')
  }
})
process.once('disconnect', () => process.exit())
