/** The restaurant's products in the back office, and what waiter and till see of a change in the middle of the service. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { Rows } from '../../domain/rows.ts'
import { formGone, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

/** A restaurant with the categories Platos and Postres, the stations Plancha and Fríos, and these products in the first. */
async function openMenu(...names: string[]) {
  // Tests add restaurants to the same database, so statements about categories or stations have to
  // filter by local_id as well as by name.
  const id = await openRestaurant(service)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, id)
  await sql(
    `insert into kds_stations (local_id, nombre) select $1::text::uuid, unnest('{Plancha,Fríos}'::text[])`,
    id,
  )
  await sql(
    `insert into categorias (local_id, nombre, orden) values ($1::text::uuid, 'Platos', 1), ($1::text::uuid, 'Postres', 2)`,
    id,
  )
  // The names travel as one string: «Bacalao,Merluza,Rape» is split into three rows here. A name
  // that contains a comma would become two products.
  await sql(
    `insert into productos (local_id, categoria_id, nombre, precio_base, dias_validez, puntos_coste)
     select $1::text::uuid, (select id from categorias where local_id = $1::text::uuid and nombre = 'Platos'), nombre, 9.5, 0, 0
     from unnest(string_to_array($2, ',')) nombre`,
    id,
    names.join(),
  )
  return { id, page: await openOffice({ service, browser }, '#menu', { id }) }
}

/**
 * A string must match the whole name, so «Eliminar» does not find «Eliminar: Flan»; a pattern may
 * match a part. Where several buttons fit, the first in the page is taken.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()
/**
 * This reads the headings once and does not wait, so callers poll it after a change. The order is
 * that of the page.
 */
const names = (page: Page) => page.getByRole('heading', { level: 2 }).allInnerTexts()
/**
 * The form disappears when saving has worked. Tests that expect a refusal press the button
 * themselves, as this would wait in vain.
 */
const save = async (page: Page) => {
  await press(page, 'Guardar Producto')
  await formGone(page)
}
/**
 * Sorted by name, whatever the order on screen. Tests that unpack the result by position depend on
 * this.
 */
const productsOf = async (id: string) => {
  const found = await sql<{ row: Rows['productos'] }>(
    'select to_jsonb(p) as row from productos p where local_id = $1::text::uuid order by nombre',
    id,
  )
  return found.map(({ row }) => row)
}

async function openTable(page: Page, number: string) {
  // The space after the number keeps table 1 from also matching table 10.
  await press(page, new RegExp(`^${number} `))
  await press(page, 'ABRIR MESA')
  await page.getByText('Pax: ').waitFor()
}

test('a dish created with its photo is ordered, sold out, changed and deleted while waiter and cashier take orders', async () => {
  const { id, page } = await openMenu('Flan')
  const [waiter, till] = [await openWaiterPage(browser, service, id), await openTill(browser, service, id)]
  await openTable(waiter, '1')
  await press(till, /^Mesa 2,/)
  await press(till, 'Añadir productos')
  await press(till, '2 comensales')
  await press(till, 'ABRIR MESA')
  const picker = till.getByRole('dialog', { name: 'Añadir Productos' })
  await picker.waitFor()

  const photos = () =>
    sql<{ path: string }>('select path from private.files where belongs_to = $1::text::uuid', id)
  // A screenshot gives a valid PNG without a file kept for the purpose.
  const choosePhoto = async () => {
    const buffer = await page.screenshot()
    await page.getByLabel('Carrete').setInputFiles({ name: 'foto.png', mimeType: 'image/png', buffer })
  }
  await press(page, 'Nuevo Producto')
  await page.getByLabel('Nombre del Plato').fill('Atún')
  // The price is typed with a decimal comma; the total on the till further down shows it as 18.50.
  await page.getByLabel('Precio Base').fill('18,50')
  await page.getByLabel('Fríos').check({ force: true })
  await choosePhoto()
  await save(page)
  // The picture on the card shows that the upload has arrived. Reading the stored path sooner
  // could find nothing.
  await page.locator('article img[src^="/files/productos/"]').waitFor()
  const [first] = await photos()

  // Waiter and cashier both pick the dish at 18.50 before it changes. Neither sends yet, so the
  // later changes meet lines that are still open.
  await press(waiter, 'Añadir Atún')
  await picker.getByRole('button', { name: /^Atún/ }).first().click()
  await picker.getByText('Total a añadir 18.50€').waitFor()

  const available = page.getByRole('switch', { name: 'Disponible: Atún' })
  await available.uncheck({ force: true })
  await page.getByText('Agotado').waitFor()
  // The search is limited to the main area, so that a button for the dish elsewhere in the dialog,
  // among what is already picked, would not count.
  const tile = picker.getByRole('main').getByRole('button', { name: /^Atún/ })
  for (const offer of [waiter.getByRole('button', { name: 'Añadir Atún' }), tile])
    await offer.waitFor({ state: 'detached' })

  await press(page, 'Editar: Atún')
  await page.getByLabel('Nombre del Plato').fill('Atún rojo')
  await page.getByLabel('Precio Base').fill('20')
  // The product was switched off on its card; this switches it on again from the form, in the same
  // save as the new name and price.
  await page.getByRole('dialog').getByRole('switch', { name: 'Activo' }).check({ force: true })
  await choosePhoto()
  await save(page)
  const second = await photos()
  // The length is checked first, because an empty list would also pass the next line. Together
  // they say that the new photo has taken the place of the old one.
  expect(second).toHaveLength(1)
  expect(second).not.toContainEqual(first)

  // what was picked before stays as it was told to the guests
  await press(waiter, 'Añadir Atún rojo')
  await picker.getByText('Total a añadir 18.50€').waitFor()
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, 'ENVIAR COMANDA')
  // The waiter's order has to be stored before the till sends its own, as the rows are compared
  // below in the order of their creation.
  await waiter.getByText('Pedido enviado a cocina').waitFor()
  await press(till, 'CONFIRMAR Y AÑADIR')
  await picker.waitFor({ state: 'detached' })

  await press(page, 'Eliminar: Atún rojo')
  // The first click asks, this one confirms.
  await press(page, 'Eliminar')
  await expect.poll(() => names(page)).toEqual(['Flan'])
  expect(await photos()).toEqual([])
  // Orders without lines, as left by opening a table, are passed over.
  const orders = await sql<{ items: OrderLine[] }>(
    `select items from comandas where local_id = $1::text::uuid and items <> '[]' order by creado_el`,
    id,
  )
  // Lines keep the name and price of the moment they were picked: 18.5 for both early ones, 20 for
  // the later one, even though the product itself is deleted by now.
  expect(orders.map(({ items }) => items.map(line => [line.nombre, line.precio_unitario]))).toEqual([
    [
      ['Atún', 18.5],
      ['Atún rojo', 20],
    ],
    [['Atún', 18.5]],
  ])
})

test('a price is asked for, 0 may be meant; what has no category can be found', async () => {
  const { id, page } = await openMenu('Flan')
  // The product is inserted without category or price, so it appears in neither Platos nor
  // Postres. The reload makes the page aware of it.
  await sql(`insert into productos (local_id, nombre) values ($1::text::uuid, 'Gazpacho')`, id)
  await page.reload()
  await press(page, /Sin categoría \(1\)/)
  await expect.poll(() => names(page)).toEqual(['Gazpacho'])
  await press(page, 'Editar: Gazpacho')
  await page.getByLabel('Categoría *').selectOption('Platos')
  // An empty price is refused while 0 is accepted, so the form has to tell a missing number from
  // zero.
  await page.getByLabel('Precio Base').fill('')
  await press(page, 'Guardar Producto')
  await page.getByText('Escribe el precio, o 0 si no se cobra.').waitFor()
  await page.getByLabel('Precio Base').fill('0')
  await save(page)
  await expect.poll(() => names(page)).toEqual(['Flan', 'Gazpacho'])
  // The extra button belongs to products without a category and goes away with the last of them.
  expect(await page.getByRole('button', { name: /Sin categoría/ }).count()).toBe(0)
})

test('selected products are changed and deleted at once, also those that a filter hides', async () => {
  const { id, page } = await openMenu('Bacalao', 'Merluza', 'Rape')
  for (const name of ['Bacalao', 'Rape']) await page.getByLabel(`Seleccionar ${name}`).check({ force: true })
  // The selection was made under another filter. Postres is still empty, so neither selected
  // product is on screen when the bulk form opens.
  await press(page, 'Postres')
  await page.getByText('Aquí todavía no hay productos.').waitFor()
  await press(page, 'Editar Masivo')
  await page.getByLabel('Cambiar Categoría').selectOption('Postres')
  await page.getByLabel('Cambiar Estación KDS').selectOption('Fríos')
  await page.getByLabel('Estado de Disponibilidad').selectOption('Inactivos')
  // The first attempt fails on the network. The second presses the same button without filling in
  // anything, so the form must have stayed open with its choices.
  await page.route('**/rest/productos*', route => route.abort())
  await press(page, 'Aplicar Cambios')
  await page.getByText('Error al actualizar: ').waitFor()
  await page.unroute('**/rest/productos*')
  await press(page, 'Aplicar Cambios')
  await formGone(page)
  // The filter is still on Postres, so the two show up here because they have moved.
  await expect.poll(() => names(page)).toEqual(['Bacalao', 'Rape'])
  const [bacalao, merluza, rape] = await productsOf(id)
  const stations = await sql<{ id: string }>(
    `select id from kds_stations where nombre = 'Fríos' and local_id = $1::text::uuid`,
    id,
  )
  // Merluza was not selected and still has its old category, which makes it the measure: the
  // changed ones must have a different one. The station has to be set both as the single value and
  // in the list.
  for (const changed of [bacalao, rape])
    expect(changed).toMatchObject({
      activo: false,
      estacion_id: stations[0].id,
      estaciones_ids: [stations[0].id],
      categoria_id: expect.not.stringContaining(merluza.categoria_id as string),
    })
  expect(merluza).toMatchObject({ activo: true, estacion_id: null })

  // dragged with the arrow keys, and still there after a reload
  await page.getByLabel('Mover Rape con las flechas').press('ArrowLeft')
  await expect.poll(() => names(page)).toEqual(['Rape', 'Bacalao'])
  // In order of name these are Bacalao 1, Merluza null and Rape 0. Moving a product numbers those
  // shown under the filter and leaves the others alone.
  await expect.poll(async () => (await productsOf(id)).map(({ orden }) => orden)).toEqual([1, null, 0])

  for (const name of ['Bacalao', 'Rape']) await page.getByLabel(`Seleccionar ${name}`).check({ force: true })
  // With all products on screen, Merluza is visible but not selected. The question must still
  // speak of 2, and Merluza must remain.
  await press(page, 'Todos')
  await press(page, 'Eliminar')
  await page.getByText('¿Estás seguro de eliminar 2 productos seleccionados?').waitFor()
  await press(page, 'Eliminar todo')
  await expect.poll(() => names(page)).toEqual(['Merluza'])
})

test('two people in one product both keep their changes, 0 stays 0, and a product deleted meanwhile says so', async () => {
  const { id, page } = await openMenu('Flan')
  const other = await openOffice({ service, browser }, '#menu', { id })
  // Both forms are open before either is saved, so the second one still holds the old price and an
  // empty list of allergens.
  for (const office of [page, other]) await press(office, 'Editar: Flan')
  await page.getByLabel('Precio Base').fill('6')
  await page.getByLabel('HUEVOS').check({ force: true })
  await page.getByRole('switch', { name: 'Vegetariano' }).check({ force: true })
  await save(page)
  await other.getByLabel('Descripcion Corta').fill('Con nata')
  await other.getByLabel('LACTEOS').check({ force: true })
  await other.getByRole('switch', { name: 'Club de Fidelidad' }).check({ force: true })
  // A stored 0 must appear as 0. If the field came up blank or with a preset, the save would
  // overwrite it.
  await expect.poll(() => other.getByLabel('Dias de Validez').inputValue()).toBe('0')
  await save(other)
  const [flan] = await productsOf(id)
  // The price of 6 from the first form survives the second save, and the allergens of both are
  // joined. Their order in the list does not matter, so a sorted copy is compared.
  expect({ ...flan, alergenos: flan.alergenos.toSorted() }).toMatchObject({
    precio_base: 6,
    descripcion: 'Con nata',
    alergenos: ['huevos', 'lacteos'],
    es_vegetariano: true,
    es_premio: true,
    dias_validez: 0,
    puntos_coste: 0,
  })

  await press(page, 'Editar: Flan')
  // The 7 is typed but not saved when the product disappears. The refused save must leave the form
  // open with what was typed.
  await page.getByLabel('Precio Base').fill('7')
  await press(other, 'Eliminar: Flan')
  await press(other, 'Eliminar')
  await other.getByText('La carta todavía está vacía.').waitFor()
  await press(page, 'Guardar Producto')
  await page.getByText('❌ No se pudo guardar el producto: ya no existe.').waitFor()
  expect(await page.getByLabel('Precio Base').inputValue()).toBe('7')

  await press(other, 'Nuevo Producto')
  await other.getByLabel('Nombre del Plato').fill('Natillas')
  await other.getByLabel('Precio Base').fill('4')
  // The form for the new product is open already, so it still holds the category that is deleted
  // here. Choosing another one must be enough to save, without typing the rest again.
  await sql(`delete from categorias where nombre = 'Platos' and local_id = $1::text::uuid`, id)
  await press(other, 'Guardar Producto')
  await other.getByText('Esa categoría ya no existe. Elige otra.').waitFor()
  await other.getByLabel('Categoría *').selectOption('Postres')
  await save(other)
  // Exactly one product is expected, so the refused attempt may not have stored anything.
  expect(await productsOf(id)).toMatchObject([{ nombre: 'Natillas', activo: true }])
})

test('products that go well with one are ticked faster than a busy device draws', async () => {
  const { id, page } = await openMenu('Flan', 'Oporto', 'Pacharán')
  await press(page, 'Editar: Flan')
  // All boxes are clicked within one script in the page, which leaves no time to draw between two
  // clicks. If each click started from the state last drawn, the later one would undo the earlier
  // and a single product would be left.
  await page
    .getByRole('group', { name: 'Productos que combinan bien' })
    .getByRole('checkbox')
    .evaluateAll(boxes => boxes.forEach(box => void (box as HTMLInputElement).click()))
  await save(page)
  // By name Flan comes first, and the rest are the two drinks. Their ids are compared sorted, as
  // the order of ticking does not count.
  const [flan, ...drinks] = await productsOf(id)
  expect(flan.productos_relacionados.toSorted()).toEqual(drinks.map(drink => drink.id).toSorted())
})
