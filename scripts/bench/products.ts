/** The back office's list of 400 products with photos, on a laptop four times slower: until it can be used, and while somebody types. */
import { type Figure, median } from './figures.ts'
import { countFrames, framesOfSearch, slowDown, until } from './frames.ts'
import { openBrowser, openPage, sizes } from './pages.ts'
import { fullHouse } from './restaurant.ts'
import { startService } from './service.ts'

const times = 5

/**
 * Each round measures two ways to the same list: a whole page load, and a return to it from
 * another section of the open page.
 */
export async function measureProducts(): Promise<Figure[]> {
  const service = await startService(await fullHouse())
  const browser = await openBrowser()
  const page = await openPage(browser, service.url, 'master', { viewport: sizes.office })
  await countFrames(page)
  await slowDown(page, 4)
  const search = page.getByPlaceholder('Buscar producto...')

  const firstCard = page.locator('article img[src]').first()
  const loadings: number[] = []
  const openings: number[] = []
  for (let time = 0; time < times; time++) {
    // From the list's own address, a `goto` that changes at most the hash would not load the page
    // again.
    await page.goto('about:blank')
    // With 'commit' the navigation does not wait for the load event, so the first photo's card
    // decides the time.
    loadings.push(
      await until(firstCard, () => page.goto(`${service.url}/admin-panel/#menu`, { waitUntil: 'commit' })),
    )
    // The list must be left, and the other section be there, before the way back is timed;
    // otherwise the old card could be taken for the new one.
    await page.getByRole('link', { name: 'Empleados' }).first().click()
    await page.getByPlaceholder('Buscar empleado...').waitFor()
    openings.push(
      await until(firstCard, () => page.getByRole('link', { name: 'Carta', exact: true }).first().click()),
    )
  }

  // The last round has left the page on the product list, where the search field is.
  const frames = await framesOfSearch(page, search)
  await browser.close()
  await service.stop()
  return [
    { what: 'Carta de 400 productos: abrirla, mediana', measured: median(openings), most: 1000, unit: 'ms' },
    { what: 'Lo mismo al entrar en la página, mediana', measured: median(loadings), unit: 'ms' },
    { what: 'Buscar en ella: dibujar cada letra, mediana', measured: median(frames), most: 16, unit: 'ms' },
    {
      what: `Buscar en ella: dibujar cada letra, la peor de ${frames.length}`,
      measured: Math.max(...frames),
      most: 16,
      unit: 'ms',
    },
  ]
}
