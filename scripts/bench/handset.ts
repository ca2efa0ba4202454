/** How long a waiter's handset draws: a processor six times slower, 60 tables on the map, 400 products on the menu. */
import type { Page } from 'playwright-core'
import { some } from '../../backend/demo/orders.ts'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'
import type { Rows } from '../../domain/rows.ts'
import { type Figure, median } from './figures.ts'
import { countFrames, framesOf, slowDown } from './frames.ts'
import { openBrowser, openPage, sizes } from './pages.ts'
import { fullHouse } from './restaurant.ts'
import { ask, signIn, startService } from './service.ts'

/**
 * Drives the waiter's page in a browser with a touch screen and collects the work of each frame in
 * two scenes. In the first, orders sent from here reach the map through the service; in the
 * second, taps on the page itself take an order. Loading the page and opening the table fall
 * outside both.
 */
const times = 60

export async function measureHandset(): Promise<Figure[]> {
  const service = await startService(await fullHouse())
  const { url } = service
  const browser = await openBrowser()
  const page = await openPage(browser, url, 'waiter', {
    viewport: sizes.handset,
    hasTouch: true,
    isMobile: true,
  })
  // Takes effect only when a page loads, hence the reload right after it.
  await countFrames(page)
  await page.reload()
  const tiles = page.getByRole('button', { name: / ocupada/ })
  await tiles.first().waitFor()
  // Only once the map stands, so that loading is not slowed down as well.
  await slowDown(page, 6)

  const token = await signIn(url, pins.waiter)
  const tables: Rows['mesas'][] = JSON.parse(await ask(url, '/rest/mesas?numero_mesa=neq.MUR', token))
  const map = await framesOf(page, async () => {
    for (let time = 0; time < times; time++) {
      // Starts again when the tables run out: with 40 of them, round 45 goes to table 5.
      const mesa_id = tables[time % tables.length].id
      const items = [some(1, 'Caña', 'en_cocina')]
      await ask(url, '/rest/comandas', token, { local_id: restaurantId, mesa_id, items })
      await page.waitForTimeout(200)
    }
  })

  await tiles.first().tap()
  await page.getByText('Pax: ').waitFor()
  const order = await framesOf(page, () => takeOrder(page))
  await browser.close()
  await service.stop()
  return [...figuresOf('Mapa de mesas', map), ...figuresOf('Pedido de una mesa', order)]
}

/** Turns from category to category and adds dishes without options, whose names end in a number. */
async function takeOrder(page: Page) {
  const categories = page.getByRole('navigation', { name: 'Categorías' }).getByRole('button')
  const dishes = page.getByRole('button', { name: /^Añadir .* \d+$/ })
  for (let time = 0; time < times / 4; time++) {
    // Leaves out the first category: with five of them the turns go 1, 2, 3, 4, 1. There have to
    // be at least two, as the remainder of a division by 0 is no number.
    await categories.nth(1 + (time % ((await categories.count()) - 1))).tap()
    await page.waitForTimeout(300)
    for (let dish = 0; dish < Math.min(3, await dishes.count()); dish++) await dishes.nth(dish).tap()
  }
}

/**
 * Without a single frame the worst would be -Infinity, which `isMet` turns down because it is
 * below 0.
 */
const figuresOf = (what: string, frames: number[]): Figure[] => [
  { what: `${what}: dibujarlo de nuevo, mediana`, measured: median(frames), most: 16, unit: 'ms' },
  {
    what: `${what}: dibujarlo de nuevo, la peor de ${frames.length}`,
    measured: Math.max(...frames),
    most: 16,
    unit: 'ms',
  },
]
