/** A set menu that the office changes, renames and deletes while its guests are served from handset, kitchen and till. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openKitchen, openKitchenPage, stations } from '../support/kitchen.ts'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant, openWaiterPage } from '../support/waiter.ts'

// Orders pass between pages that are open at the same moment: the waiter sends, the kitchen shows,
// the till completes, and the office changes the menu in between. The tests wait for a visible
// sign or a network answer before each next step, since the changes have to reach the other pages
// first. At the end the stored order lines tell what the guests were really given.
startSite()

/**
 * Must run before the pages are opened, so that they find the menu. The dishes are free names
 * without a product, and the last course is empty on purpose: nothing can be chosen there, and it
 * must not hold up the order.
 */
async function offerMenuOfTheDay(restaurant: string) {
  const menu = {
    id: '22222222-2222-4222-8222-222222222222',
    local_id: restaurant,
    nombre: 'Menú del día',
    precio_base: 15,
    precio_medio_menu: 9,
    reglas_oro: [{ pase: 'Primeros', recargo: 1 }],
    permitir_platos_otros_pases: true,
    recargo_platos_otros_pases: 3,
    menu_pases: [
      { nombre: 'Primeros', menu_items: dishes('Sopa', 'Ensalada') },
      { nombre: 'Segundos', menu_items: dishes('Carne', 'Pescado') },
      { nombre: 'Postre', menu_items: dishes('Flan', 'Tarta') },
      { nombre: 'Café', menu_items: [] },
    ],
  }
  // The menu travels as text and becomes jsonb in the query.
  await sql('select guardar_menu($1::text::jsonb)', JSON.stringify(menu))
}

const dishes = (...names: string[]) =>
  names.map(nombre_libre => ({ nombre_libre, estacion_id: stations.grill }))

/**
 * A string has to be the whole name. A pattern serves for names that go on, as /^1 / does for
 * table 1, where the space keeps out 10.
 */
const press = (on: Page, name: string | RegExp) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).click()
/**
 * One click after the other, as the choices build on each other.
 */
const choose = async (on: Page, ...names: string[]) => {
  for (const name of names) await press(on, `Añadir ${name}`)
}

/**
 * Needs a complete choice on the screen. It ends with the confirmation, so the caller may change
 * the menu afterwards and be sure that this order went out under the old one.
 */
async function send(waiter: Page) {
  await press(waiter, 'AÑADIR')
  await press(waiter, /Pulsa para revisar/)
  await press(waiter, 'ENVIAR COMANDA')
  await waiter.getByText('Pedido enviado a cocina').waitFor()
}

test('guests go on to their last dessert and pay what they were told', async () => {
  const restaurant = await openKitchen(service)
  await offerMenuOfTheDay(restaurant)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, restaurant)
  // All four are open before the first order, so each has to learn of the later changes while in
  // use.
  const [waiter, kitchen, till, office] = await Promise.all([
    openWaiterPage(browser, service, restaurant),
    openKitchenPage(browser, service, restaurant),
    openTill(browser, service, restaurant),
    openOffice({ service, browser }, '#menu/menus', { id: restaurant }),
  ])
  await press(waiter, /^1 /)
  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'MENÚS')
  await press(waiter, /Menú del día/)
  // Two menus on one order, which is why two dishes are chosen in each course.
  await press(waiter, 'Un menú más')
  await choose(waiter, 'Sopa')
  // A main dish is taken in place of a starter. The menu allows this for an extra 3, and the
  // dialog has to say so before the choice.
  await waiter.getByRole('region', { name: 'Primeros' }).getByText('Elegir de otro pase').click()
  const others = waiter.getByRole('dialog', { name: 'Elegir de otro pase' })
  await others.getByText('Recargo de +3.00€ por plato cruzado').waitFor()
  await others.getByRole('button', { name: 'Añadir Carne' }).click()
  await others.getByRole('button', { name: 'Cerrar' }).click()
  await send(waiter)
  // The kitchen sees the course that the dish really belongs to, though it was ordered among the
  // starters.
  await kitchen.getByText('Carne (Segundos)').first().waitFor()

  await press(office, 'Configurar')
  await office.getByLabel('Nombre del Menu').fill('Menú de fiesta')
  await office.getByLabel('Precio Base').fill('22')
  // Counted from zero, this is the third course, the desserts.
  await office.getByLabel('Nombre del pase').nth(2).fill('Dulces')
  await office.getByLabel('Suplemento de Pescado').fill('2')
  // The wait is set up before saving, or the waiter's page might read the menus before anyone
  // listens. Finished then holds the test until the whole answer has arrived.
  const hearsOfIt = waiter.waitForResponse(/\/rest\/menus/)
  await press(office, /Guardar Configuración/)
  await office.getByText('Menú guardado correctamente.').waitFor()
  await (await hearsOfIt).finished()

  await press(waiter, /^1 /)
  // Takes up the menu already begun, now that its name and price have changed.
  await press(waiter, 'Completar')
  await choose(waiter, 'Carne', 'Pescado')
  await send(waiter)
  await kitchen.getByText('Pescado').first().waitFor()

  // The first press asks and the second confirms. The guests still lack their dessert when the
  // menu is gone.
  await press(office, 'Eliminar: Menú de fiesta')
  await press(office, 'Eliminar')
  await office.getByText('No se han configurado menús dinámicos aún.').waitFor()

  // The comma ends the number, so that no table 10 is taken for table 1.
  await press(till, /^Mesa 1,/)
  // Two menus, two desserts to come. The course goes by its new name even after the menu was
  // deleted.
  await till.getByText('Faltan 2 dulces').waitFor()
  await press(till, 'Completar')
  await choose(till, 'Flan', 'Tarta')
  await press(till, 'AÑADIR MENÚ')
  await till.getByText('✓ Dulces enviado a cocina').waitFor()
  // Two menus at the 15 they were ordered for make 30, and extras bring the rest. At the new price
  // of 22 the two alone would be 44.
  await till.getByText('35.00€').first().waitFor()
  const names = await sql(
    `select distinct line ->> 'menu_nombre' as name from comandas, jsonb_array_elements(items) line
    where local_id = $1::text::uuid`,
    restaurant,
  )
  // A single distinct name means that the dishes sent after the renaming and the deletion were
  // also booked under the name the guests had ordered.
  expect(names).toEqual([{ name: 'MENU: Menú del día' }])
})

test('a dish keeps the options that were wished, though the office has changed their list', async () => {
  const restaurant = await openRestaurant(service)
  const menu = {
    id: '33333333-3333-4333-8333-333333333333',
    local_id: restaurant,
    nombre: 'Menú de brasa',
    menu_pases: [{ nombre: 'Brasa', menu_items: [{ producto_id: '44444444-4444-4444-8444-444444444444' }] }],
  }
  // The product needs the id of its option list, which the first part returns. Its own id is
  // fixed, because the menu names it, and so the product is stored before the menu.
  await sql(
    `with points as (
       insert into modificadores (local_id, nombre, opciones)
       values ($1::text::uuid, 'Punto', '[{"nombre":"Poco hecho"},{"nombre":"Al punto"},{"nombre":"Hecho"}]') returning id
     )
     insert into productos (id, local_id, nombre, modificadores_ids)
     select '44444444-4444-4444-8444-444444444444', $1::text::uuid, 'Chuletón', array[id] from points`,
    restaurant,
  )
  await sql('select guardar_menu($1::text::jsonb)', JSON.stringify(menu))
  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, /^2 /)
  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'MENÚS')
  await press(waiter, /Menú de brasa/)
  await press(waiter, 'Añadir Chuletón')
  await waiter.getByText('Al punto').click()
  await press(waiter, 'Guardar')

  // Listens before the list changes, so that the page's new reading cannot slip by.
  const readAnew = waiter.waitForResponse(/modificadores/)
  // On jsonb, minus 0 removes the element at position 0, here "Poco hecho". The option that was
  // chosen stays in the list but moves up to first place.
  await sql(`update modificadores set opciones = opciones - 0 where local_id = $1::text::uuid`, restaurant)
  await (await readAnew).finished()
  // the page has taken it in
  await waiter.waitForTimeout(100)
  await press(waiter, /^Personalizar/)
  await waiter.getByLabel('Nota para cocina').fill('sin sal')
  // Proves that the dialog works with the new list; otherwise the check of the note below would
  // say nothing about the change.
  expect(await waiter.getByText('Poco hecho').count()).toBe(0)
  await press(waiter, 'Guardar')
  await send(waiter)
  const [{ notas }] = await sql<{ notas: string }>(
    `select line ->> 'notas' notas from comandas, jsonb_array_elements(items) line where line ->> 'nombre' = 'Chuletón'`,
  )
  // The option chosen before the change and the note written after it are both there, joined by a
  // dot.
  expect(notas).toBe('Al punto · sin sal')
})

// Two ways for a dish to vanish are tried at once: one is switched off, the other deleted. Both
// are already in the cart by then.
test('whoever has a dish in the cart that has run out, or is deleted, is asked before the kitchen gets it', async () => {
  const restaurant = await openRestaurant(service)
  await sql(
    `insert into productos (local_id, nombre, precio_base) values ($1::text::uuid, 'Bacalao', 18), ($1::text::uuid, 'Bacaladilla', 9)`,
    restaurant,
  )
  const waiter = await openWaiterPage(browser, service, restaurant)
  await press(waiter, /^3 /)
  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'Buscar producto')
  // The beginning that both names share, so one search finds the two.
  await waiter.getByPlaceholder('Buscar producto').fill('bacal')
  await press(waiter, 'Añadir Bacalao')
  await press(waiter, 'Añadir Bacaladilla')
  await waiter.getByRole('button', { name: 'Volver' }).last().click()
  await press(waiter, /Pulsa para revisar/)
  await sql(
    `update productos set activo = false where nombre = 'Bacalao' and local_id = $1::text::uuid`,
    restaurant,
  )
  await sql(`delete from productos where nombre = 'Bacaladilla' and local_id = $1::text::uuid`, restaurant)
  // Counted from zero, this is the second mark: both dishes must be shown as sold out before
  // sending is tried.
  await waiter.getByText('AGOTADO').nth(1).waitFor()
  // The listener has to stand before the press, since Playwright dismisses dialogs by itself when
  // nobody listens. Dismissing means that the order is not sent.
  const asked = new Promise<string>(resolve =>
    waiter.once('dialog', async dialog => {
      await dialog.dismiss()
      resolve(dialog.message())
    }),
  )
  await press(waiter, 'ENVIAR COMANDA')
  // One question names both dishes, the deleted one included.
  expect(await asked).toContain('Agotado en cocina: Bacalao, Bacaladilla')
  await press(waiter, 'Quitar Bacalao')
  // After the refusal no order with the dish was stored; the select without columns merely counts
  // rows.
  expect(await sql(`select from comandas where items::text like '%Bacalao%'`)).toEqual([])
})
