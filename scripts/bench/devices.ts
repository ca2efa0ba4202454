/**
 * The devices of many restaurants, in a process of their own. They read and listen as their pages do. Every minute each
 * restaurant sends an order to its kitchen, and the guests of one table get theirs and pay.
 */
import { randomUUID } from 'node:crypto'
import { Agent, type IncomingHttpHeaders, request } from 'node:http'
import type { Socket } from 'node:net'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import { WebSocket } from 'ws'
import { openChannels } from '../../apps/shared/backend/channel.ts'
import { oneAtATime } from '../../apps/shared/one-at-a-time.ts'
import { dice } from '../../backend/demo/dice.ts'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { movesToEnd } from '../../domain/orders/kitchen-steps.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import { stepAsSent } from '../../domain/orders/steps.ts'
import type { Rows } from '../../domain/rows.ts'
import { keepUp } from './keep-up.ts'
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
  /** What a handset has received on average. */
  handsetBytes: number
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
/** The connections of all handsets, and the lines of all devices: each hears the same. */
const received = { handsets: 0, asked: new Set<Socket>(), lines: new Set<Socket>() }
const delay = monitorEventLoopDelay({ resolution: 10 })

/** A restaurant's devices share an address; the load balancer passes it on. */
const address = () => ({ 'x-forwarded-for': `10.${roll(256)}.${roll(256)}.${roll(256)}` })

class Line extends WebSocket {
  constructor(url: URL) {
    super(url, { headers: address() })
    this.on('open', () => lines.push(performance.now()))
    this.on('upgrade', ({ socket }) => received.lines.add(socket))
    this.on('error', () => {})
  }
}
Object.assign(globalThis, { WebSocket: Line })

function openDevice({ token, role }: House['staff'][number], urls: string[]) {
  const agent = new Agent({ keepAlive: true })
  const headers = {
    ...address(),
    authorization: `Bearer ${token}`,
    'accept-encoding': 'gzip',
    'content-type': 'application/json',
  }
  /** The process to which the load balancer leads. */
  const url = () => urls.find(each => !gone.has(each)) as string
  /** As browsers do it, lists that have not changed are not sent again. */
  const known = new Map<string, { mark: string; body: Buffer }>()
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
        const last = method === 'GET' ? known.get(path) : undefined
        const tell = (status = 0, { etag = '' }: IncomingHttpHeaders = {}) => {
          if (!status || status >= 400) failed++
          const body = status === 304 && last ? last.body : Buffer.concat(pieces)
          if (etag) known.set(path, { mark: etag, body })
          resolve({ status, body })
        }
        const conditions = last && { 'if-none-match': last.mark }
        request(url() + path, { agent, headers: { ...headers, ...conditions }, method }, answer => {
          if (role === 'Camarero') received.asked.add(answer.socket)
          answer
            .on('data', piece => pieces.push(piece))
            .on('error', () => {})
            .once('close', () => (answer.complete ? tell(answer.statusCode, answer.headers) : tell()))
        })
          .once('error', () => tell())
          .end(body && JSON.stringify(body))
      }),
  }
}

type Device = ReturnType<typeof openDevice>

const readable = (body: Buffer) => String(body[0] === 0x1f ? gunzipSync(body) : body)

/** Reads every few seconds, and at once when it is asked to. */
function reader(read: () => Promise<unknown>, every: number) {
  const timed = oneAtATime(async () => {
    const from = performance.now()
    await read()
    lists.push(performance.now() - from)
  })
  const poll = () => timed().finally(() => setTimeout(poll, every))
  setTimeout(poll, every * Math.random())
  return timed
}

/** Hears of every order and table. A page that comes back after an interruption reads what it has missed. */
async function openPage(house: House, person: House['staff'][number], urls: string[], reads: Reads) {
  const device = openDevice(person, urls)
  const here = (paths: string[]) => paths.map(path => path.replaceAll(restaurantId, house.id))
  const isKitchen = person.role === 'Cocina'
  const live = here(isKitchen ? reads.kitchen : reads.floor)
  const take = (list: string) => isKitchen && lookFor(house, list)
  const ask = async (path: string, body?: object) => {
    const answer = await device.ask(path, body)
    return answer.status === 200 ? readable(answer.body) : null
  }
  const { read: readNews, hear } = keepUp(ask, house.id, live, take)
  const read = reader(readNews, isKitchen ? 3000 : 5000)
  const filter = `local_id=eq.${house.id}`
  const channel = device.channels
    .channel('changes')
    .onChange({ table: 'mesas', filter }, ({ new: table }) => hear(table))
    .onChange({ table: 'comandas', filter }, ({ new: order }) => {
      hear(order)
      if (isKitchen && order.id) arrive(order.id)
    })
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

/** By their address the load balancer leads all its devices to one process. */
async function openHouse(house: House, processes: string[], reads: Reads) {
  const first = roll(processes.length)
  const urls = [...processes.slice(first), ...processes.slice(0, first)]
  received.handsets += house.staff.filter(({ role }) => role === 'Camarero').length
  const [waiter] = await Promise.all(house.staff.map(person => openPage(house, person, urls, reads)))
  void serveGuests(waiter, house)
}

function arrive(id: string) {
  const order = orders.get(id)
  if (order) order.took ??= performance.now() - order.sent
}

/** Of what is stored while the kitchen's line is cut it learns from its list. */
function lookFor({ id: house }: House, list: string) {
  for (const [id, order] of orders)
    if (order.house === house && order.took === undefined && list.includes(id)) arrive(id)
}

async function serveGuests({ ask }: Device, { id: local_id, tables, orders: { length: taken } }: House) {
  await pause(minute * Math.random())
  // guests sit down at the first free table, and those at the table after the last free one have been there longest
  for (let round = taken; ; round++) {
    const id = randomUUID()
    orders.set(id, { house: local_id, sent: performance.now() })
    const order = { id, local_id, mesa_id: tables[round % tables.length], items: fiveDishes(roll) }
    // the handset sends it again until it is stored
    while (![201, 409].includes((await ask('/rest/comandas', order)).status)) await pause(500)
    await pause(minute / 2)
    await serveAndCharge(ask, tables[(round - taken) % tables.length])
    await pause(minute / 2)
  }
}

/** All that the guests of a table have ordered. */
async function serveAndCharge(ask: Device['ask'], p_mesa_id: string) {
  const { body } = await ask(`/rest/comandas?mesa_id=eq.${p_mesa_id}&pagado=is.false&estado=neq.cancelada`)
  const ordered = JSON.parse(readable(body)) as Rows['comandas'][]
  if (!ordered.length) return
  for (const order of ordered) {
    const paso = stepAsSent({ que: 'mover', platos: movesToEnd(order) })
    await ask('/functions/take-step', { comandas: [order.id], paso, clave: randomUUID() })
  }
  await ask('/rest/rpc/rpc_cobrar_mesa', {
    p_mesa_id,
    p_sesion_id: ordered[0].sesion_id,
    p_comandas: ordered.map(({ id }) => id),
    p_importe: totalOf(ordered.flatMap(({ items }) => items)),
    p_metodo_pago: 'Efectivo',
    p_idempotency_key: randomUUID(),
  })
}

const bytesOf = (sockets: Set<Socket>) => [...sockets].reduce((sum, { bytesRead }) => sum + bytesRead, 0)

const handsetBytes = () =>
  bytesOf(received.asked) / received.handsets + bytesOf(received.lines) / received.lines.size

async function measure(seconds: number): Promise<Measured> {
  const from = performance.now()
  orders.clear()
  lists = []
  lines = []
  failed = 0
  const bytes = handsetBytes()
  delay.enable()
  delay.reset()
  await pause(seconds * 1000)
  delay.disable()
  const receivedBytes = handsetBytes() - bytes
  const late = delay.percentile(99) / 1e6
  const sent = [...orders.values()]
  await pause(patience)
  return {
    orders: sent.map(({ took }) => took ?? null),
    lists,
    failed,
    lines: lines.map(at => at - from),
    handsetBytes: receivedBytes,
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
