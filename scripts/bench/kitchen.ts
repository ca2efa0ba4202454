/**
 * A Friday night in the kitchen: 60 orders on the board, three screens with a cook each, eight waiters. An hour's
 * orders come and go, as fast as the cooks can tap; the first screen has a processor four times slower.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { Browser, Locator, Page } from 'playwright-core'
import { dice } from '../../backend/demo/dice.ts'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import { moveOf } from '../../domain/orders/kitchen-steps.ts'
import { seeLine } from '../../domain/orders/seen-line.ts'
import { isServed } from '../../domain/orders/states.ts'
import { stepAsSent } from '../../domain/orders/steps.ts'
import type { Rows } from '../../domain/rows.ts'
import { type Figure, median } from './figures.ts'
import { countFrames, framesOf, slowDown } from './frames.ts'
import { openBrowser, openPage, sizes } from './pages.ts'
import { fiveDishes, fullHouse } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

type Order = Pick<Rows['comandas'], 'id' | 'mesa_id' | 'estado' | 'items' | 'version'>

const waiters = 8
/** Each waiter sends an order in every round: 96 in the hour. */
const rounds = 12

export async function measureKitchen(): Promise<Figure[]> {
  const service = await startService(await fullHouse())
  const { url } = service
  const token = await signIn(url, pins.waiter)
  const browser = await openBrowser()
  const screens = await Promise.all(Array.from({ length: 3 }, () => openScreen(url, browser)))
  const [slow] = screens
  await slowDown(slow, 4)

  const live = '/rest/comandas?por_servir=is.true&kds_archivada=is.false&order=creado_el,id'
  const ordersNow = async (): Promise<Order[]> => JSON.parse(await ask(url, live, token))
  const finished: string[] = []
  const heap: number[] = []
  const roll = dice(5)

  const frames = await framesOf(slow, async () => {
    for (let round = 0; round < rounds; round++) {
      const oldest = (await ordersNow()).slice(0, waiters)
      await Promise.all([
        ...oldest.map(async ({ mesa_id }, waiter) => {
          await pause(waiter * 400)
          const order = { local_id: restaurantId, mesa_id, items: fiveDishes(roll) }
          await ask(url, '/rest/comandas', token, order)
        }),
        ...screens.map((screen, cook) => cookDishes(screen, oldest, place => (place + 1) % 3 === cook)),
      ])
      // the last dish of each is served by its waiter
      await Promise.all(oldest.map(({ id }) => serveLast(url, token, id)))
      finished.push(...oldest.map(({ id }) => id))
      // in five minutes hands leave the board now and then, and with them what was served
      await pause(3000)
      if (round === 4 || round === rounds - 1) heap.push(await memoryAtRest(slow))
    }
  })

  const stored: Order[] = JSON.parse(
    await ask(url, `/rest/comandas?select=id,estado,items&id=in.(${finished})`, token),
  )
  const astray = [
    ...stored.flatMap(order => order.items.filter(dish => dish.estado_item !== 'servido')),
    ...(await ordersNow()).flatMap(order => order.items.filter(dish => dish.estado_item !== 'en_cocina')),
  ]
  await browser.close()
  await service.stop()
  return [
    {
      what: 'Tablero de cocina: dibujarlo de nuevo, mediana',
      measured: median(frames),
      most: 50,
      unit: 'ms',
    },
    {
      what: `Tablero de cocina: la peor de ${frames.length}`,
      measured: Math.max(...frames),
      most: 50,
      unit: 'ms',
    },
    { what: 'Memoria de la página al principio de la noche', measured: heap[0], unit: 'MB' },
    { what: 'Memoria de la página una hora después', measured: heap[1], most: heap[0] * 1.1, unit: 'MB' },
    {
      what: `Platos que no están donde se dejaron, de ${finished.length * 5}`,
      measured: astray.length,
      most: 0,
      unit: '',
    },
  ]
}

async function openScreen(url: string, browser: Browser) {
  const page = await openPage(browser, url, 'kitchen', { viewport: sizes.till })
  await countFrames(page)
  await page.reload()
  await page.locator('[id^=item-]').first().waitFor()
  return page
}

/** Takes the dishes of one cook to the pass, and all but the last of each order on to the table. */
async function cookDishes(page: Page, orders: Order[], isMine: (place: number) => boolean) {
  const mine = orders.flatMap(({ id, items }) =>
    items.flatMap((_, place) =>
      isMine(place) ? [{ row: page.locator(`[id="item-${id}-${place}"]`), place }] : [],
    ),
  )
  for (const { row } of mine) await moveOn(row, 'COCINA')
  for (const { row, place } of mine) if (place < 4) await moveOn(row, 'EN PASE')
}

async function moveOn(row: Locator, from: 'COCINA' | 'EN PASE') {
  await row.click()
  await row.getByText(from, { exact: true }).waitFor({ state: 'hidden' })
}

/** Once the cooks' taps are stored, the waiter takes the last dish from the pass. */
async function serveLast(url: string, token: string, id: string): Promise<void> {
  const [order]: Order[] = JSON.parse(await ask(url, `/rest/comandas?id=eq.${id}`, token))
  const position = order.items.length - 1
  const last = seeLine(order.items, position)
  if (order.items.slice(0, -1).every(isServed) && last) {
    const platos = [moveOf(id, last, 'servido')].filter(move => move !== null)
    const paso = stepAsSent({ que: 'mover', platos })
    await ask(url, '/functions/take-step', token, { comandas: [id], paso, clave: randomUUID() })
  } else {
    await pause(50)
    await serveLast(url, token, id)
  }
}

/** Until the cooks' hands are gone, what they have served stays on the board. */
async function memoryAtRest(page: Page) {
  await page.waitForTimeout(4000)
  const developer = await page.context().newCDPSession(page)
  await developer.send('HeapProfiler.collectGarbage')
  const { usedSize } = await developer.send('Runtime.getHeapUsage')
  return usedSize / 1e6
}
