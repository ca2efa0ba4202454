/** A kitchen at work: two stations, a cook, and the display on its screen, signed in by PIN. */
import type { Browser, Page } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { sizes } from './browser.ts'
import { enterPin } from './pin.ts'
import { openRestaurant } from './waiter.ts'

/** Dishes with these as their `estacion_id` are cooked there. */
export const stations = {
  grill: '10000000-0000-4000-8000-000000000001',
  cold: '10000000-0000-4000-8000-000000000002',
}

/** The waiters' restaurant, with the stations "Plancha" and "Fríos" and a cook whose PIN is 1357. */
export async function openKitchen(service: Service, tables?: number) {
  const restaurant = await openRestaurant(service, tables)
  await service.ground.db.withAllRights(async query => {
    await query(
      `insert into kds_stations (local_id, id, nombre, orden)
       values ($1::text::uuid, $2::text::uuid, 'Plancha', 1), ($1::text::uuid, $3::text::uuid, 'Fríos', 2)`,
      [restaurant, stations.grill, stations.cold],
    )
    await query(
      `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Toni', 'Cocina', '1357')`,
      [restaurant],
    )
  })
  return restaurant
}

export async function openKitchenPage(browser: Browser, service: Service, restaurant: string) {
  const context = await browser.newContext({ viewport: sizes.till, hasTouch: true })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  const live = followsOrders(page)
  await enterPin(page, `${service.url}/admin-panel/login?local=${restaurant}`, '1357')
  await page.waitForURL('**/kitchen-panel/index')
  await page.getByText('Fríos').waitFor()
  await live
  return page
}

/** The page hears of orders once it has joined its three channels, which may be after it has drawn its first board. */
function followsOrders(page: Page) {
  return new Promise<void>(live => {
    let joined = 0
    page.on('websocket', socket =>
      socket.on('framereceived', ({ payload }) => {
        joined += String(payload).split('"joined"').length - 1
        if (joined >= 3) live()
      }),
    )
  })
}

/** A waiter elsewhere sends dishes from a table; the answer is the order's id. */
export async function sendOrder(service: Service, table: string, items: OrderLine[], urgente = false) {
  const [{ id }] = await service.ground.db.withAllRights(query =>
    query<{ id: string }>(
      `insert into comandas (local_id, mesa_id, items, urgente)
       select local_id, id, $2::text::jsonb, $3::text::boolean from mesas where numero_mesa = $1 returning id`,
      [table, JSON.stringify(items), String(urgente)],
    ),
  )
  return id
}

/** Counts the tones that the page plays from now on. */
export async function listen(page: Page) {
  await page.evaluate(() => {
    const { start } = OscillatorNode.prototype
    Object.assign(globalThis, { tones: 0 })
    OscillatorNode.prototype.start = function (...when) {
      ;(globalThis as unknown as { tones: number }).tones++
      return start.apply(this, when)
    }
  })
  return () => page.evaluate(() => (globalThis as unknown as { tones: number }).tones)
}

/** A dish that is cooking at the grill. */
export const dish = (nombre: string, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  creado_el: new Date().toISOString(),
  estacion_id: stations.grill,
  estado_item: 'en_cocina',
  ...more,
})

/** Where an order and its dishes stand: "en_cocina: Sopa en_pase, Flan servido". */
export async function standingOf(service: Service, order: string) {
  const [{ estado, items }] = await service.ground.db.withAllRights(query =>
    query<{ estado: string; items: OrderLine[] }>(
      'select estado, items from comandas where id = $1::text::uuid',
      [order],
    ),
  )
  return `${estado}: ${items.map(line => `${line.nombre} ${line.estado_item}`).join(', ')}`
}

/** As after the closing of the till. */
export async function emptyBoards(service: Service, ...pages: Page[]) {
  await service.ground.db.withAllRights(query => query('update comandas set kds_archivada = true'))
  for (const page of pages) {
    const red = await page.getByRole('button', { name: 'ENTENDIDO' }).elementHandles()
    for (const button of red) if (await button.isVisible()) await button.click()
    // whoever chooses what to see sees it at once; otherwise all keeps its place for the hand that was there
    await page.getByRole('button', { name: 'TODOS', exact: true }).click()
    await page.getByText('Todo al día').waitFor()
  }
}
