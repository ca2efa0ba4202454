/** The kitchen finds out what its dishes cost, and what follows when prices rise. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { openKitchen, openKitchenPage } from '../support/kitchen.ts'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'

startSite()

let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openKitchen(service)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, restaurant)
  await sql(
    `insert into productos (local_id, nombre, precio_base) values ($1::text::uuid, 'Bacalao al pilpil', 20),
       ($1::text::uuid, 'Merluza a la romana', 18), ($1::text::uuid, 'Zamburiñas', 14)`,
    restaurant,
  )
  await sql(
    `insert into productos_catalogo (local_id, nombre_display, unidad_base, precio_ultimo)
     values ($1::text::uuid, 'Bacalao desalado', 'kg', 16), ($1::text::uuid, 'Aceite de oliva', 'l', 8)`,
    restaurant,
  )
  // All tests of this file share this page, so each begins where the one before has left it.
  page = await openKitchenPage(browser, service, restaurant)
  await press('Cocina')
})

/**
 * The default is evaluated at each call, so it finds the page that beforeAll has opened by then.
 */
const press = (name: string, on = page) => on.getByRole('button', { name, exact: true }).click()
/**
 * Finds the value that stands beside a label. The label must match exactly, or «Coste» would also
 * find «Coste total».
 */
const figure = (name: string, on = page) =>
  on.locator('dl > div', { has: on.getByText(name, { exact: true }) }).locator('dd')

async function openBook() {
  await press('Libro de platos')
  await page.getByPlaceholder('Buscar plato...').waitFor()
}

/**
 * Searches by the last six letters, «pilpil» for Bacalao al pilpil. The search is emptied at the
 * end because the tests go on to tap other dishes in the list, which the filter would hide.
 */
async function openDish(name: string) {
  await openBook()
  await page.getByPlaceholder('Buscar plato...').fill(name.slice(-6))
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).click()
  await page.getByRole('heading', { name }).waitFor()
  await page.getByPlaceholder('Buscar plato...').fill('')
}

/**
 * Waits for the button that removes the line, which shows that the line has been added. Capitals
 * are ignored there, since callers write «bacalao» for Bacalao desalado.
 */
async function add(ingredient: string, quantity: string) {
  await page.getByPlaceholder('Buscar ingrediente...').fill(ingredient)
  await page.getByPlaceholder('Cantidad').fill(quantity)
  await press('Añadir')
  await page.getByRole('button', { name: new RegExp(`^Quitar ${ingredient}`, 'i') }).waitFor()
}

/**
 * The button may read «Guardar» or «Guardando» on the way; saving is over when neither is left.
 */
async function save() {
  await press('Guardar')
  await page.getByRole('button', { name: /^Guarda(r|ndo)/ }).waitFor({ state: 'detached' })
}

test('a chef costs a dish from what was bought, and scales it; what is typed on its card stays there', async () => {
  await openDish('Bacalao al pilpil')
  await page.getByLabel('Pasos de preparación').fill('Confitar el bacalao a 65 grados.')
  // One amount has a comma and the other a point, and both must be read as decimals.
  await add('bacalao', '0,250')
  await add('aceite', '0.125')
  // 0.250 kg at 16 € is 4 €, and 0.125 l at 8 € is 1 €, together 5 €. With a price of 20 € the
  // margin is 15 / 20 = 75 %.
  expect(await figure('Coste').textContent()).toBe('5.00€')
  expect(await figure('Margen').textContent()).toBe('75.0%')

  await press('Escalar raciones')
  await page.getByLabel('¿A cuántas raciones quieres escalar?').fill('10')
  // a colleague has made it a recipe for two a moment ago
  await sql(`update productos set receta_raciones = 2 where nombre like 'Bacalao%'`)
  await press('Escalar')
  // The dialog was opened for one serving. Scaling by ten on top of the colleague's two would give
  // wrong amounts, so it refuses and shows the current number.
  await page.getByText('La receta ya es para 2 raciones').waitFor()
  await page.getByText('Raciones actuales: 2').waitFor()
  await sql(`update productos set receta_raciones = 1 where nombre like 'Bacalao%'`)
  // The dialog still counts on 2 servings while 1 is stored again. This press brings it up to
  // date, and the next one scales.
  await press('Escalar')
  await page.getByText('Raciones actuales: 1', { exact: true }).waitFor()
  await press('Escalar')
  // Ten times 0.125 l. The cost of a serving stays at 5 €, and so the margin stays at 75 %.
  await page.getByText('1.250 l × 8.0000€').waitFor()
  expect(await figure('Margen').textContent()).toBe('75.0%')

  expect(await page.getByLabel('Pasos de preparación').inputValue()).toBe('Confitar el bacalao a 65 grados.')
  // a colleague writes on the same card meanwhile
  await sql(`update productos set receta_notas = 'Sin sal' where nombre like 'Bacalao%'`)
  await save()
  const [dish] = await sql(
    `select receta_pasos, receta_raciones, receta_notas from productos where nombre like 'Bacalao%'`,
  )
  // The steps come from this page, the servings from the scaling and the notes from the colleague.
  // Saving the whole card as this page knew it would have wiped out «Sin sal».
  expect(dish).toEqual({
    receta_pasos: 'Confitar el bacalao a 65 grados.',
    receta_raciones: 10,
    receta_notas: 'Sin sal',
  })

  // the next dish shows its costs first, however far down the last one was read
  await page.setViewportSize({ ...sizes.till, height: 480 })
  // The low window makes the card longer than the screen, so it really is scrolled down before the
  // next dish is opened.
  await page.getByLabel('Notas / tips (opcional)').scrollIntoViewIfNeeded()
  await page.getByPlaceholder('Cantidad').fill('3')
  await page.getByRole('button', { name: /^Zamburiñas/ }).click()
  // The amount that was typed but not added must not pass to the next dish.
  await expect.poll(() => page.getByPlaceholder('Cantidad').inputValue()).toBe('')
  // The position is measured from the top of the window. A card that had kept its scroll position
  // would have the cost above that edge.
  await expect.poll(async () => (await figure('Coste').boundingBox())?.y).toBeGreaterThan(50)
  await page.setViewportSize(sizes.till)
  await page.getByRole('button', { name: /^Bacalao al pilpil/ }).click()
})

test('what is typed is asked about before another dish is opened, and never takes the place of what a colleague has written', async () => {
  await openDish('Merluza a la romana')
  const steps = page.getByLabel('Pasos de preparación')
  await steps.fill('Freír la merluza.')
  await page.getByRole('button', { name: /^Zamburiñas/ }).click()
  // Leaving for another dish and leaving for the board both ask first, and «Cancelar» keeps the
  // text in the field.
  await press('Cancelar')
  await press('KDS')
  await press('Cancelar')
  expect(await steps.inputValue()).toBe('Freír la merluza.')

  await sql(`update productos set receta_pasos = 'Rebozar al final.' where nombre like 'Merluza%'`)
  await press('Guardar')
  const question = page.getByRole('dialog', { name: 'Alguien ha escrito aquí mientras tanto' })
  await question.getByText('Rebozar al final.').waitFor()
  // Closing the question decides nothing: the typed text and the conflict both remain.
  await press('Cerrar')
  // also once the page has read it anew
  await press('Recetario')
  await openBook()
  // The page has meanwhile loaded the colleague's text. If it took that as its starting point,
  // this save would overwrite it without asking.
  await press('Guardar')
  await question.getByRole('button', { name: 'Dejar lo suyo' }).click()
  await expect.poll(() => steps.inputValue()).toBe('Rebozar al final.')

  await steps.fill('Freír la merluza.')
  await page.getByRole('button', { name: /^Zamburiñas/ }).click()
  // Here the typed text is given up, and the dish shows what is stored when it is opened again.
  await press('Salir')
  await page.getByRole('heading', { name: 'Zamburiñas' }).waitFor()
  await page.getByRole('button', { name: /^Merluza/ }).click()
  await expect.poll(() => steps.inputValue()).toBe('Rebozar al final.')
})

test('a line whose answer was lost is there once, and so is what was imported for it', async () => {
  // Holds the paths that have lost an answer already. The first POST to each of the two tables is
  // carried out and its answer dropped; reads and later posts pass through, so the route does not
  // disturb the tests that follow.
  const lost = new Set<string>()
  await page.route('**/rest/{ingredientes,escandallos}*', async route => {
    const { pathname } = new URL(route.request().url())
    if (route.request().method() !== 'POST' || lost.has(pathname)) return route.continue()
    lost.add(pathname)
    await route.fetch()
    await route.abort()
  })
  await sql(
    `insert into productos_catalogo (local_id, nombre_display, unidad_base, precio_ultimo) values ($1::text::uuid, 'Guindilla', 'kg', 20)`,
    restaurant,
  )
  await press('Recetario')
  await openDish('Zamburiñas')
  await add('guindilla', '0,01')
  // Shows that both answers were really lost; otherwise the single rows below would prove nothing.
  // No button was pressed again, so the page repeated the requests by itself.
  expect(lost.size).toBe(2)
  // A select without columns returns empty rows, which is enough for counting them.
  expect(await sql(`select from ingredientes where nombre = 'Guindilla'`)).toHaveLength(1)
  expect(
    await sql(
      `select from escandallos e join ingredientes i on i.id = ingrediente_id where nombre = 'Guindilla'`,
    ),
  ).toHaveLength(1)
  // Takes the line off the dish again, because the next test opens Zamburiñas too.
  await sql(
    `delete from escandallos using ingredientes i where i.id = ingrediente_id and nombre = 'Guindilla'`,
  )
})

test('what invoices call like an ingredient is that one; the price of a box is asked for by the kilo', async () => {
  // The names differ from the invoices below in accents and capitals, and the stored cost of
  // Pimentón, 10, is older than the invoiced 12.
  await sql(
    `insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida)
     values ($1::text::uuid, 'Pimentón', 10, 'Kg'), ($1::text::uuid, 'Limón', 2, 'kg')`,
    restaurant,
  )
  await sql(
    `insert into productos_catalogo (local_id, nombre_display, unidad_base, precio_ultimo)
     values ($1::text::uuid, 'PIMENTON', 'kg', 12), ($1::text::uuid, 'LIMON', 'caja', 18)`,
    restaurant,
  )
  await openDish('Zamburiñas')
  // The option is found by part of its text and then chosen by its value, so the label may hold
  // more than the name.
  const choose = async (name: string) => {
    await page.getByPlaceholder('Buscar ingrediente...').fill(name)
    const option = page.getByRole('combobox', { name: 'Ingrediente' }).locator('option', { hasText: name })
    await page.getByRole('combobox', { name: 'Ingrediente' }).selectOption(await option.getAttribute('value'))
    await page.getByPlaceholder('Cantidad').fill('0,1')
    await press('Añadir')
  }
  await choose('PIMENTON')
  // The line takes the price from the invoice, 12 and not 10, but keeps the unit as the ingredient
  // spells it.
  await page.getByText('0.100 Kg × 12.0000€').waitFor()
  await choose('LIMON')
  const question = page.getByRole('dialog', { name: 'Precio de "Limón"' })
  // A box does not say how many kilos it holds, so 18 € cannot be turned into a price per kilo,
  // and the cook is asked.
  await question.getByText('La factura va por caja (18.00€)').waitFor()
  await question.getByLabel('Coste por kg').fill('2,255')
  await question.getByRole('button', { name: 'Añadir' }).click()
  await page.getByText('0.100 kg × 2.2550€').waitFor()
  // Still two ingredients: neither spelling on the invoices has become a new one.
  expect(await sql(`select from ingredientes where nombre ~* 'piment|lim'`)).toHaveLength(2)
  await sql(`delete from escandallos using ingredientes i where i.id = ingrediente_id and nombre ~ 'Pim|Lim'`)
})

test('a price rise reaches the dish once its sauce is saved, on the owner’s desk too', async () => {
  // ten servings for 50 €
  await sql(
    `with dish as (insert into productos (local_id, nombre, precio_base, receta_raciones)
       values ($1::text::uuid, 'Cocochas en salsa', 20, 10) returning id),
     bought as (insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida)
       values ($1::text::uuid, 'Cocochas', 16, 'kg'), ($1::text::uuid, 'Mantequilla', 8, 'kg') returning id, nombre)
     insert into escandallos (producto_id, ingrediente_id, cantidad_necesaria)
     select dish.id, bought.id, case nombre when 'Cocochas' then 2.5 else 1.25 end from dish, bought`,
    restaurant,
  )
  await press('Recetario')
  await press('Nueva')
  await page.getByPlaceholder('Nombre de la receta...').fill('Pilpil')
  // Half a kilo of butter at 8 € makes the sauce cost 4 €.
  await add('mantequilla', '0,5')
  await save()
  await openDish('Cocochas en salsa')
  await add('pilpil', '5')
  // The dish cost 50 € before: 2.5 × 16 for the fish and 1.25 × 8 for the butter. Five units of
  // sauce at 4 € add 20 €, and 70 € over ten servings is 7.00 €.
  expect(await figure('Coste').textContent()).toBe('7.00€')

  // Changes the butter alone. The sauce keeps its stored cost until it is saved, and meanwhile
  // both the desk and the kitchen must mark what is out of date.
  await sql(`update ingredientes set coste_unidad = 12 where nombre = 'Mantequilla'`)
  const desk = await openOffice({ service, browser }, '#cocina', { id: restaurant })
  await desk.getByRole('button', { name: /^Cocochas en salsa Coste antiguo/ }).click()
  await desk.getByText('Con el coste antiguo, hasta que la cocina las guarde').waitFor()
  await desk.goto(`${service.url}/procurement-panel/inventory`)
  await desk.getByText('hasta que la cocina las guarde en su «Recetario»: Pilpil.').waitFor()
  await press('Recetario')
  // 0.5 kg at 12 €. The open recipe is worked out anew, although the cost stored for the sauce is
  // still 4 €.
  await expect.poll(() => figure('Coste total').textContent()).toBe('6.000€')
  await page.getByRole('button', { name: /^Pilpil Coste antiguo/ }).waitFor()
  // Another unit would change the meaning of the 5 in Cocochas en salsa, so the page names the
  // dishes to look at. The unit is put back before saving, which leaves the new price as the
  // change.
  await page.getByLabel('Unidad', { exact: true }).fill('ml')
  await page.getByText('Revísalas después: Cocochas en salsa.').waitFor()
  await page.getByLabel('Unidad', { exact: true }).fill('ud')
  await save()

  await press('Eliminar')
  await page.getByRole('dialog').last().getByRole('button', { name: 'Eliminar' }).click()
  // Without the sauce the dish would lose a part of its cost, so deleting it is refused even after
  // the confirmation.
  await page.getByText('hay platos que la usan').waitFor()

  await desk.goto(`${service.url}/admin-panel/index#cocina`)
  await desk.getByRole('button', { name: /^Cocochas en salsa/ }).click()
  // the butter in the dish itself costs 1.50 a serving now
  await expect.poll(() => figure('Coste', desk).textContent()).toBe('8.50€')
  // on a phone the dish covers the list
  await desk.setViewportSize({ width: 360, height: 640 })
  await press('Volver a los platos', desk)
  await desk.getByPlaceholder('Buscar plato...').waitFor()
  // and the phone's own way back leads to the list too
  await desk.getByRole('button', { name: /^Cocochas en salsa/ }).click()
  await desk.getByLabel('Pasos de preparación').waitFor()
  // Works because opening a dish on the phone adds a step to the browser's history; without it,
  // this would leave the page.
  await desk.goBack()
  await desk.getByPlaceholder('Buscar plato...').waitFor()
})
