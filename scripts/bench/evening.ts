/**
 * A Friday evening in many restaurants that share one Postgres server: how many one process carries, how many two, and
 * what their kitchens notice when one of the two dies.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { groupBy } from '../../domain/group-by.ts'
import { postgresPrograms, startPostgres } from '../postgres.mjs'
import type { Measured, Reads, Told } from './devices.ts'
import { type Figure, quantile } from './figures.ts'
import { openBrowser, openPage } from './pages.ts'
import { type Service, startService } from './service.ts'
import { fillStreet, type House } from './street.ts'

/** They are carried while 99 of 100 orders are in their kitchens after so many milliseconds. */
const inTime = 100
/** Each restaurant sends an order a minute; a measurement lasts until there were so many. */
const ordersSeen = 100

/** `aim` is how many restaurants one process is to carry. */
export async function measureEvening(aim = 200): Promise<Figure[]> {
  const programs = postgresPrograms()
  if (!programs) {
    console.log('\nNo hay ningún servidor Postgres instalado: no se mide una tarde con muchos restaurantes.')
    return []
  }
  // with as many connections as it has when it is installed
  const postgres = await startPostgres(programs, { max_connections: 100 })
  try {
    return await measureOn(`${postgres.url}/postgres`, aim)
  } finally {
    await postgres.stop()
  }
}

async function measureOn(databaseUrl: string, aim: number): Promise<Figure[]> {
  const houses = await fillStreet(databaseUrl, 6 * aim)
  const start = () => startService(undefined, { DATABASE_URL: databaseUrl, PROXIES: '1' })
  const services = [await start()]
  const reads = await recordReads(services[0].url)
  const one = await mostCarried(openStreet(houses, services, reads), aim, 4 * aim)
  services.push(await start())
  const two = await mostCarried(openStreet(houses, services, reads), 2 * aim, 6 * aim)
  const left = await loseOne(openStreet(houses.slice(0, aim), services, reads), services)
  await services[0].stop()
  return [
    { what: 'Restaurantes que lleva un proceso', measured: one, least: aim, unit: '' },
    { what: 'Restaurantes que llevan dos procesos', measured: two, least: 2 * aim, unit: '' },
    ...left,
  ]
}

// ---------------------------------------------------------------- the restaurants

type Street = ReturnType<typeof openStreet>

/** Restaurants open and close in groups, each with a process for its devices. */
function openStreet(houses: House[], services: Service[], reads: Reads) {
  const groups: Devices[] = []
  const urls = services.map(service => service.url)
  async function openNext() {
    const from = groups.length * groupSize
    const devices = startDevices()
    groups.push(devices)
    await devices.tell({ open: houses.slice(from, from + groupSize), urls, reads })
  }
  return {
    /** So many are open then. */
    async open(count: number) {
      const wanted = Math.ceil(Math.min(count, houses.length) / groupSize)
      for (const devices of groups.splice(wanted)) devices.stop()
      await Promise.all(Array.from({ length: wanted - groups.length }, openNext))
      await pause(3000)
    },
    /** The load balancer has found a process gone. */
    leave(url: string) {
      for (const devices of groups) devices.send({ gone: url })
    },
    async measure(seconds: number) {
      const found = await Promise.all(groups.map(devices => devices.tell<Measured>({ measure: seconds })))
      return {
        orders: found.flatMap(({ orders }) => orders.map(time => time ?? Infinity)),
        lines: found.flatMap(({ lines }) => lines),
        failed: found.reduce((sum, { failed }) => sum + failed, 0),
      }
    },
  }
}

const groupSize = 100

type Devices = ReturnType<typeof startDevices>

function startDevices() {
  const process_ = fork(join(import.meta.dirname, 'devices.ts'))
  const ended = once(process_, 'exit').then(() => {
    throw new Error('Los dispositivos han terminado antes de tiempo.')
  })
  ended.catch(() => {})
  const send = (told: Told) => process_.send(told)
  return {
    send,
    async tell<Answer>(told: Told): Promise<Answer> {
      send(told)
      return (await Promise.race([once(process_, 'message'), ended]))[0]
    },
    stop: () => process_.disconnect(),
  }
}

// ---------------------------------------------------------------- what is measured

/** Twice as many, or the middle, until it is known well enough. */
async function mostCarried(street: Street, aim: number, most: number) {
  let [carried, tooMany] = [0, Infinity]
  for (let count = 2 * aim; ; ) {
    await street.open(count)
    const { orders, failed } = await street.measure((ordersSeen * 60) / count)
    const isCarried = quantile(orders, 0.99) <= inTime && !failed
    if (isCarried) carried = count
    else tooMany = count
    if (carried === most || tooMany - carried <= Math.max(aim, carried) / 2) break
    count = Math.min(2 * count, most, (carried + tooMany) / 2)
  }
  await street.open(0)
  return carried
}

/** One of two processes dies; the load balancer leads its devices to the other. */
async function loseOne(street: Street, services: Service[]): Promise<Figure[]> {
  await street.open(Infinity)
  // lines that have just been opened come back at once
  await pause(15_000)
  const lost = services.pop() as Service
  const measuring = street.measure(12)
  await pause(2000)
  await lost.stop('SIGKILL')
  street.leave(lost.url)
  const { orders, lines } = await measuring
  await street.open(0)
  const bySecond = groupBy(lines, at => Math.floor(at / 1000))
  return [
    {
      what: 'Al morir uno de dos procesos: el pedido que más tarda',
      measured: Math.max(...orders) / 1000,
      most: 5,
      unit: 's',
    },
    {
      what: `Al morir uno de dos procesos: vuelven en un segundo, de ${lines.length}`,
      measured: Math.max(...[...bySecond.values()].map(returning => returning.length)),
      most: lines.length / 3,
      unit: '',
    },
  ]
}

// ---------------------------------------------------------------- what pages read

async function recordReads(url: string): Promise<Reads> {
  const browser = await openBrowser()
  const waiter = await readBy(await openPage(browser, url, 'waiter'))
  const kitchen = await readBy(await openPage(browser, url, 'kitchen'))
  await browser.close()
  const isLive = (address: string) => /^\/rest\/(mesas|comandas)\?/.test(address)
  return {
    menu: waiter.filter(address => !isLive(address)),
    floor: waiter.filter(isLive),
    kitchen: kitchen.filter(isLive),
  }
}

/** The lists of its restaurant that a page asks for while it opens; of each table the last. */
async function readBy(page: Page) {
  const read = new Map<string, string>()
  page.on('request', request => {
    const { pathname, search } = new URL(request.url())
    if (pathname.startsWith('/rest/') && search.includes(restaurantId)) read.set(pathname, pathname + search)
  })
  await page.reload({ waitUntil: 'networkidle' })
  return [...read.values()]
}
