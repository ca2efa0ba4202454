/** The recipe book of 400 dishes with 4,000 lines, on a laptop four times slower: until its costs are there, and while somebody types. */
import { type Figure, median } from './figures.ts'
import { countFrames, framesOfSearch, slowDown, until } from './frames.ts'
import { openBrowser, openPage, sizes } from './pages.ts'
import { costedHouse } from './restaurant.ts'
import { startService } from './service.ts'

/**
 * Starts the service as a separate process on the restaurant with costed dishes, and drives one
 * browser page on it, signed in as master. The page is slowed down before anything is timed. It
 * then opens the recipe book five times, and the search is measured on the page that the last
 * opening leaves behind.
 */
const times = 5

export async function measureRecipes(): Promise<Figure[]> {
  const service = await startService(await costedHouse())
  const browser = await openBrowser()
  const page = await openPage(browser, service.url, 'master', { viewport: sizes.office })
  await countFrames(page)
  await slowDown(page, 4)

  const book = page.getByRole('link', { name: 'Recetario / Tareas' })
  const openings: number[] = []
  for (let time = 0; time < times; time++) {
    // Going from one hash to another at the same address does not load the document again. The
    // blank page in between makes each opening start from a fresh load.
    await page.goto('about:blank')
    await page.goto(`${service.url}/admin-panel/#employees`)
    await page.getByPlaceholder('Buscar empleado...').waitFor()
    // Each product gets ten recipe lines, so this text stands for a dish whose ingredients have
    // arrived.
    openings.push(await until(page.getByText('10 ing · ').first(), () => book.click()))
  }
  const frames = await framesOfSearch(page, page.getByPlaceholder('Buscar plato...'))
  await browser.close()
  await service.stop()
  return [
    { what: 'Libro de 400 platos: abrirlo, mediana', measured: median(openings), most: 1000, unit: 'ms' },
    { what: 'Buscar en él: dibujar cada letra, mediana', measured: median(frames), most: 16, unit: 'ms' },
    {
      what: `Buscar en él: dibujar cada letra, la peor de ${frames.length}`,
      measured: Math.max(...frames),
      most: 16,
      unit: 'ms',
    },
  ]
}
