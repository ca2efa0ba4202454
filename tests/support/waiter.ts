/** A waiter at work: a small restaurant with its till open, and the waiters' page on a handset, signed in by PIN. */
import type { Browser, BrowserContext, Dialog, Page, Route, WebSocketRoute } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import { sizes } from './browser.ts'
import { enterPin } from './pin.ts'

const settings = {
  bar: '/impresora/barra',
  bar_epos: true,
  kitchen: '/impresora/cocina',
  kitchen_epos: true,
  ticket_design: { name: 'Casa Paca' },
}

/** Tables 1 to 6 or more in the room "Comedor", so that each test has its own; the waiter's PIN is 2468. */
export async function openRestaurant({ ground }: Service, tables = 6) {
  const [{ id }] = await ground.db.withAllRights(query =>
    query<{ id: string }>(
      `with restaurant as (
        insert into locales (nombre, es_demo, config_impresoras) values ('Casa Paca', true, $1::text::jsonb) returning id
      ), till as (
        insert into apertura_caja (local_id, fondo_caja) select id, 100 from restaurant
      ), room as (
        insert into salones (local_id, nombre, orden) select id, 'Comedor', 1 from restaurant returning id, local_id
      ), tables as (
        insert into mesas (local_id, salon_id, numero_mesa, capacidad)
        select local_id, id, number, 4 from room, generate_series(1, $2::text::integer) number
      )
      select id from restaurant`,
      [JSON.stringify(settings), String(tables)],
    ),
  )
  await ground.db.withAllRights(query =>
    query(
      `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Eva', 'Camarero', '2468')`,
      [id],
    ),
  )
  return id
}

export async function openWaiterPage(browser: Browser, service: Service, restaurant: string, pin = '2468') {
  const context = await browser.newContext({ viewport: sizes.handset, hasTouch: true, isMobile: true })
  context.setDefaultTimeout(20_000)
  await followFeeds(context)
  const page = await context.newPage()
  await enterPin(page, `${service.url}/admin-panel/login?local=${restaurant}`, pin)
  await page.waitForURL('**/waiter-panel/index')
  await page.getByText('Comedor').waitFor()
  return page
}

/** Says yes to the questions that a tap brings, and gives what they were. */
export async function agreeTo(page: Page, tap: () => Promise<unknown>, answers = 1) {
  const asked: string[] = []
  const agreed = new Promise<void>(resolve => {
    const agree = async (dialog: Dialog) => {
      asked.push(dialog.message())
      await dialog.accept()
      if (asked.length < answers) return
      page.off('dialog', agree)
      resolve()
    }
    page.on('dialog', agree)
  })
  await tap()
  await agreed
  return asked
}

/** Takes a dish off that was sent, in the order summary. */
export async function deleteDish(page: Page, name: string) {
  await page.getByRole('button', { name: `Borrar ${name}`, exact: true }).click()
  await page.getByRole('button', { name: 'Borrar', exact: true }).click()
}

/** The next write to this address is stored, but the page never hears of it. */
export async function loseNextAnswer(page: Page, address: string, method = 'POST') {
  let lost = false
  await page.route(address, async route => {
    if (lost || route.request().method() !== method) return route.fallback()
    lost = true
    await route.fetch()
    await route.abort()
  })
}

/** The open feeds of each browser, as long as its line is not cut. */
const feeds = new Map<BrowserContext, Set<WebSocketRoute>>()

export async function followFeeds(context: BrowserContext) {
  feeds.set(context, new Set())
  await context.routeWebSocket('**/live', feed => {
    const open = feeds.get(context)
    if (!open) return feed.close()
    open.add(feed)
    feed.connectToServer()
  })
}

/** The next write to this address is stored, but from then on the page hears nothing until the line is mended. */
export async function cutLine(page: Page, address: string) {
  const context = page.context()
  let cut = false
  const handle = async (route: Route) => {
    if (!cut) {
      if (route.request().method() !== 'POST' || !route.request().url().includes(address))
        return route.fallback()
      cut = true
      for (const feed of feeds.get(context) ?? []) feed.close()
      feeds.delete(context)
      await route.fetch()
    }
    await route.abort()
  }
  await page.route('**/rest/**', handle)
  return () => {
    feeds.set(context, new Set())
    return page.unroute('**/rest/**', handle)
  }
}
