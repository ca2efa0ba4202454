/** Restaurants with their devices in front of running services: they open and close in groups. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import type { Measured, Reads, Told } from './devices.ts'
import { quantile } from './figures.ts'
import { openBrowser, openPage } from './pages.ts'
import type { Service } from './service.ts'
import type { House } from './street.ts'

export type Street = ReturnType<typeof openStreet>

/** Each group has a process for its devices. */
export function openStreet(houses: House[], services: Service[], reads: Reads) {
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
        handsetBytes: found.reduce((sum, { handsetBytes }) => sum + handsetBytes, 0) / found.length,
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

// ---------------------------------------------------------------- how many are carried

/** They are carried while 99 of 100 orders are in their kitchens after so many milliseconds. */
const inTime = 100
/** Each restaurant sends an order a minute; a measurement lasts until there were so many. */
const ordersSeen = 100

/** Twice as many, or the middle, until it is known well enough. */
export async function mostCarried(street: Street, aim: number, most: number) {
  let [carried, tooMany] = [0, Infinity]
  for (let count = Math.min(2 * aim, most); ; ) {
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

// ---------------------------------------------------------------- what pages read

export async function recordReads(url: string): Promise<Reads> {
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
