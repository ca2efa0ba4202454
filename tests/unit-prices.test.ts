/** The price of a kilo, as it stands on an invoice, is the same wherever it is typed. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { newRestaurant, openOffice } from './support/office.ts'
import { browser, service, sql, startSite } from './support/site.ts'

startSite()

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/**
 * Tries -5 first and waits for the range message, so the form must refuse a negative price and
 * stay open. The real price then goes into that same form, and the saved message shows that it was
 * accepted.
 */
async function newIngredient(page: Page, name: string, price: string) {
  await press(page, 'Añadir ingrediente al catálogo')
  await page.getByLabel('Nombre del ingrediente').fill(name)
  await page.getByLabel('Coste/unidad').fill('-5')
  await press(page, 'Guardar')
  await page.getByText(/^Entre 0 y/).waitFor()
  await page.getByLabel('Coste/unidad').fill(price)
  await press(page, 'Guardar')
  await page.getByText('Ingrediente guardado ✓').waitFor()
}

// The same marks mean different things by currency: with euros, '1,950' is 1.95 and '3.1255' keeps
// its four decimals; with pesos, which have no decimals, the point in '2.500' groups thousands and
// gives 2500.
test.each([
  ['euros', { moneda: 'EUR' }, '1,950', 1.95],
  ['euros', { moneda: 'EUR' }, '3.1255', 3.1255],
  ['pesos', { moneda: 'COP', moneda_simbolo: '$', moneda_decimales: 0 }, '2.500', 2500],
])('in %s', async (_, money, typed, price) => {
  const id = await newRestaurant(service)
  await sql(
    `update locales set config_fiscal = config_fiscal || $2::text::jsonb where id = $1::text::uuid`,
    id,
    JSON.stringify(money),
  )
  // Starts at 7, which no row expects, so the last comparison fails if the edit in the inventory
  // is not stored.
  await sql(
    `insert into ingredientes (local_id, nombre, coste_unidad, unidad_medida) values ($1::text::uuid, 'Inventario', 7, 'Kg')`,
    id,
  )
  const page = await openOffice({ service, browser }, '#cocina', { id })
  await newIngredient(page, 'Despacho', typed)

  await page.goto(`${service.url}/kitchen-panel/index`)
  await press(page, 'Cocina')
  await press(page, 'Libro de platos')
  await newIngredient(page, 'Cocina', typed)

  await page.goto(`${service.url}/procurement-panel/inventory`)
  const inCatalogue = page.getByLabel('Precio de Inventario')
  await inCatalogue.fill(typed)
  await inCatalogue.press('Tab')
  await press(page, 'Nuevo Producto')
  await page.getByLabel('Nombre').fill('Producto')
  await page.getByLabel('Precio Ref.').fill(typed)
  await press(page, 'Guardar Producto')
  await page.getByLabel('Precio de Producto').waitFor()

  await press(page, 'Subir Factura AI')
  const buffer = await page.screenshot({ type: 'jpeg' })
  await page
    .getByLabel('Suelta aquí tu factura')
    .setInputFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer })
  await page.getByRole('heading', { name: 'Revisión de Datos Extraídos' }).waitFor()
  // `all()` does not wait for fields to appear, hence the wait for the heading before it.
  for (const field of await page
    .getByRole('dialog')
    .getByLabel(/^Precio de/)
    .all())
    await field.fill(typed)
  // Has to listen before the press, because Playwright dismisses a dialog that nobody listens for.
  page.once('dialog', dialog => dialog.accept())
  await press(page, 'Confirmar e Importar')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  const stored = await sql<{ price: number }>(
    'select coste_unidad::float as price from ingredientes where local_id = $1::text::uuid',
    id,
  )
  // Inventario, Despacho, Cocina and Producto make four. A fifth row has to come from the invoice;
  // without this check the next one would pass even if the import had stored nothing.
  expect(stored.length).toBeGreaterThan(4)
  expect(new Set(stored.map(one => one.price))).toEqual(new Set([price]))
  // and stands there as it can be typed again
  await inCatalogue.press('End')
  // Walks through the field without typing. '1,950' must now read '1.95', and '2.500' must read
  // '2500'.
  await inCatalogue.press('Tab')
  await expect.poll(() => inCatalogue.inputValue()).toBe(String(price))
})
