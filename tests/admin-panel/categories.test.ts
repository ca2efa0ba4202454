/** Categories, options, allergens and price zones as the back office keeps them, and a waiter meanwhile. */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openKitchen, openKitchenPage, sendOrder, stations } from '../support/kitchen.ts'
import { formGone, newRestaurant, openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

/**
 * Names must match exactly: "Eliminar" would otherwise also find "Eliminar: Vinos".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** As "Vinos > Tintos", in their stored order. */
const treeOf = async (id: string) =>
  (
    await sql<{ path: string }>(
      `select concat_ws(' > ', root.nombre, c.nombre) path from categorias c
       left join categorias root on root.id = c.parent_id where c.local_id = $1::text::uuid order by c.orden, c.nombre`,
      id,
    )
  ).map(({ path }) => path)

/**
 * The mouse and touch input below take coordinates in the viewport, not elements. boundingBox is
 * null for an element that is not visible, and the error says so before any arithmetic is done on
 * it.
 */
const middleOf = async (place: Locator) => {
  const box = await place.boundingBox()
  if (!box) throw new Error('It is not on the page.')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** By mouse, in steps and no faster than a hand. */
async function drag(page: Page, held: Locator, onto: () => Locator, below = 0) {
  const from = await middleOf(held)
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // A short first move lets the page notice that a drag has begun before the pointer goes anywhere
  // near the target.
  await page.mouse.move(from.x + 10, from.y + 10, { steps: 3 })
  // The target is a function and is measured only now, because the list may shift, or a drop area
  // may appear, once something is held.
  const to = await middleOf(onto())
  // below moves the release point down from the middle of the target, or up when negative. The
  // middle of a row means "into it", a point near its edge means "beside it".
  await page.mouse.move(to.x, to.y + below, { steps: 10 })
  // The page gets a moment to react to the last position before the release decides where the row
  // lands.
  await page.waitForTimeout(100)
  await page.mouse.up()
}

/** By finger: it rests for a moment before it moves, or the list would scroll. */
async function dragByFinger(page: Page, held: Locator, onto: Locator) {
  // The touches are sent through the browser's own protocol, as Playwright's touchscreen offers a
  // tap but no drag. This works in Chromium only.
  const line = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    line.send('Input.dispatchTouchEvent', { type, touchPoints })
  // Both places are measured before the touch, so the target must be on the screen already and
  // must not move when the drag begins.
  const [from, to] = [await middleOf(held), await middleOf(onto)]
  await touch('touchStart', [from])
  await page.waitForTimeout(300)
  // Ten equal parts of the way: from x 100 to x 200 the finger passes 110, 120 and so on, and step
  // 10 lands exactly on the target.
  for (let step = 1; step <= 10; step++)
    await touch('touchMove', [
      { x: from.x + ((to.x - from.x) * step) / 10, y: from.y + ((to.y - from.y) * step) / 10 },
    ])
  // The list holds the fingers still on the glass, so it is empty when the last one is lifted.
  await touch('touchEnd', [])
}

test('the category tree is typed, nested and put in order by mouse, finger and keyboard', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '#menu', { id })
  await press(page, 'Categorías')
  const typed = page.getByPlaceholder('Escribe el nombre y pulsa Enter…')
  // hasText finds a part of the text and ignores case, so the name of one row must not occur
  // within another row. The second parameter lets the phone further down use the same search.
  const row = (name: string, on = page) => on.locator('[data-loose]', { hasText: name })
  // typed without a look at the screen, and one of them is refused at first
  const names = ['Vinos', 'Tintos', 'Carnes', 'Postres']
  await typed.focus()
  // The keys go to whatever has the focus and the line break acts as Enter, so this works only if
  // the field keeps the focus and is empty again after each name.
  for (const name of names) await page.keyboard.type(`${name}\n`)
  for (const name of names) await row(name).waitFor()
  // Just the next request is dropped. The name has to come back into the field, so that it can be
  // sent again instead of being lost.
  await page.route('**/categorias*', route => route.abort(), { times: 1 })
  await page.keyboard.type('Quesos\n')
  await page.getByText('«Quesos»').waitFor()
  await expect.poll(() => typed.inputValue()).toBe('Quesos')
  // Emptied again, so that the refused name does not end up in the tree.
  await typed.fill('')
  const shown = () => page.locator('dialog [data-loose]').allInnerTexts()
  const grip = (name: string) => page.getByRole('button', { name: `Mover ${name} con las flechas` })
  // Asks the database and not the screen, and keeps asking until the change has been stored. Each
  // move waits for this before the next one starts from its result.
  const becomes = (...tree: string[]) => expect.poll(() => treeOf(id)).toEqual(tree)

  await becomes(...names)
  await grip('Tintos').focus()
  // Two steps down take Tintos from the second place past Carnes and Postres to the fourth.
  for (const _step of [1, 2]) await page.keyboard.press('ArrowDown')
  await becomes('Vinos', 'Carnes', 'Postres', 'Tintos')
  // Dropped on the middle of a root, a row becomes its child.
  await drag(page, row('Tintos'), () => row('Vinos'))
  // The screen draws the child right below its root, while the query in treeOf goes by the stored
  // order alone, where Tintos still comes last. Hence the two different lists.
  await expect.poll(shown).toEqual(['Vinos', expect.stringContaining('Tintos'), 'Carnes', 'Postres'])
  await becomes('Vinos', 'Carnes', 'Postres', 'Vinos > Tintos')
  // a root takes what is inside along
  await drag(page, grip('Postres'), () => grip('Vinos'), -15)
  await becomes('Postres', 'Vinos', 'Vinos > Tintos', 'Carnes')

  await press(page, 'Crear subcategoría dentro de Vinos')
  await page
    .getByRole('textbox', { name: 'Nombre de la nueva subcategoría dentro de "Vinos":' })
    .fill('Blancos')
  await press(page, 'Aceptar')
  await row('Blancos').waitFor()
  // The drop area is looked up while Blancos is already held, so it need not be on the page before
  // the drag.
  await drag(page, row('Blancos'), () => page.getByText('Soltar aquí para convertir en categoría raíz'))
  await becomes('Postres', 'Vinos', 'Vinos > Tintos', 'Carnes', 'Blancos')
  // The same move without dragging, by choosing the new root from a list.
  await page.getByLabel('Mover Blancos bajo otra raíz o volver a raíz').selectOption('Vinos')
  await becomes('Postres', 'Vinos', 'Vinos > Tintos', 'Carnes', 'Vinos > Blancos')

  // a third level is refused: it is told, and the tree stays
  await drag(page, row('Vinos'), () => row('Carnes'))
  await page.getByText('"Vinos" tiene subcategorías').waitFor()
  // The phone is a second page on the same restaurant, and the first page stays open to go on with
  // the tree afterwards.
  const phone = await openOffice({ service, browser }, '#menu', { id, size: 'handset' })
  await press(phone, 'Categorías')
  // The touch coordinates are those of the screen, so the row has to be scrolled into view before
  // it is measured.
  await row('Carnes', phone).scrollIntoViewIfNeeded()
  await dragByFinger(phone, row('Carnes', phone), row('Vinos', phone))
  await becomes('Postres', 'Vinos', 'Vinos > Tintos', 'Vinos > Carnes', 'Vinos > Blancos')

  // The printing order ends at 99: the 150 typed here is stored as 99, not refused.
  await page.getByLabel('Orden de impresión: Postres').fill('150')
  await page.getByLabel('Prioritaria: Postres').click()
  await press(page, 'POS Compacto')
  await expect
    .poll(() => sql(`select orden_impresion, prioridad from categorias where nombre = 'Postres'`))
    .toEqual([{ orden_impresion: 99, prioridad: true }])
  await press(page, 'Eliminar: Vinos')
  // The question names the children in their stored order. Deleting a root does not delete them:
  // they lose their parent and keep their places.
  await page.getByText('Sus subcategorías pasarán a ser categorías raíz: Tintos, Carnes, Blancos.').waitFor()
  await press(page, 'Eliminar')
  await becomes('Postres', 'Tintos', 'Carnes', 'Blancos')
  await page.reload()
  await press(page, 'Categorías')
  // The compact view has to survive the reload, so it cannot live in the state of the page alone.
  await expect.poll(() => page.getByText('POS Compacto').getAttribute('aria-pressed')).toBe('true')
})

test('options change while a waiter is choosing them; two who change one group both keep theirs', async () => {
  const id = await openRestaurant(service)
  // One statement makes the group, the category and the dish, so the new ids go straight from one
  // insert to the next. The dish holds its option groups as an array of ids.
  await sql(
    `with extras as (
       insert into modificadores (local_id, nombre, tipo, opciones)
       values ($1::text::uuid, 'Extras', 'checkbox', '[{"nombre":"Queso","precio":1},{"nombre":"Huevo","precio":1}]') returning id
     ), burgers as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Carnes') returning id)
     insert into productos (local_id, nombre, precio_base, categoria_id, modificadores_ids)
     select $1::text::uuid, 'Hamburguesa', 10, burgers.id, array[extras.id] from extras, burgers`,
    id,
  )
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, id)
  // Both offices are opened before either changes anything, so the second one to save does so from
  // an outdated group.
  const [page, other, waiter] = await Promise.all([
    openOffice({ service, browser }, '#menu/modificadores', { id }),
    openOffice({ service, browser }, '#menu/modificadores', { id }),
    openWaiterPage(browser, service, id),
  ])
  await waiter.getByRole('button', { name: /^1 / }).click()
  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'Añadir Hamburguesa')
  // The sheet stays open with Queso at its old price of 1 while the offices change the group.
  await waiter.getByText('Queso').click()

  for (const office of [page, other]) await press(office, 'Editar: Extras')
  // The last character is a letter, so this is no number: the form has to say so and stay open.
  await page.getByLabel('Precio de la opción 1').fill('1,5o')
  await press(page, 'Guardar')
  await page.getByText('Escribe el precio con cifras').waitFor()
  // a busy device hears both before it draws again
  await page.evaluate(() => {
    for (const [what, typed] of Object.entries({ Precio: '2,50', Nombre: 'Queso' })) {
      const field = document.querySelector(`[aria-label="${what} de la opción 1"]`) as HTMLInputElement
      field.value = typed
      // A listener higher up in the document hears the event only if it bubbles.
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }
  })
  await press(page, 'Guardar')
  await formGone(page)
  // This form was opened before the price changed and still has Queso at 1. Its user touches only
  // the second option, so saving must not bring the old price back.
  await press(other, 'Quitar la opción 2')
  await press(other, 'Añadir')
  // A new option takes the focus. Typing before that would send the keys elsewhere.
  await other.locator('input:focus').waitFor()
  await other.keyboard.type('Bacon')
  // This leaves an option without a name at the end, which is dropped on saving: two options are
  // stored, not three.
  await press(other, 'Añadir')
  await press(other, 'Guardar')
  await formGone(other)
  await other.getByText('+2.50€').waitFor()
  const [{ opciones }] = await sql<{ opciones: object }>(
    `select opciones from modificadores where local_id = $1::text::uuid`,
    id,
  )
  // Queso has the price from one office and Bacon comes from the other, at 0 because no price was
  // typed. Huevo is gone, although the first office saved it once more.
  expect(opciones).toEqual([
    { nombre: 'Queso', precio: 2.5 },
    { nombre: 'Bacon', precio: 0 },
  ])

  // what was on the sheet when it was opened goes into the order; the next sheet is the new one
  await sql(`update categorias set nombre = 'A la brasa' where local_id = $1::text::uuid`, id)
  await waiter.getByText('A la brasa').first().waitFor()
  await press(waiter, 'Añadir')
  // 10 for the dish and 1 for the cheese make 11.00. With the new price of 2.50 it would be 12.50.
  await waiter
    .getByRole('button', { name: /Pulsa para revisar pedido/ })
    .getByText('11.00')
    .waitFor()
  await press(waiter, 'Añadir Hamburguesa')
  await waiter.getByText('Bacon').waitFor()
  await waiter.getByText('+2.50€').waitFor()
  await press(waiter, 'Cancelar')
  // The category that the waiter had in view disappears. The page must move on to one that exists
  // instead of staying on nothing.
  await sql(`delete from categorias where local_id = $1::text::uuid`, id)
  await sql(`insert into categorias (local_id, nombre) values ($1::text::uuid, 'Nueva')`, id)
  await expect
    .poll(() => waiter.getByRole('button', { name: 'Nueva' }).getAttribute('aria-current'))
    .toBe('true')
})

test('what is new on the menu is cooked at its station at once, and a station that is gone hides nothing', async () => {
  const id = await openKitchen(service)
  const board = await openKitchenPage(browser, service, id)
  // The board now shows one station only, the one that is renamed and later deleted under it.
  await press(board, 'Fríos')
  // The category, its dish and the station's new list come in one statement, with the id of the
  // category handed on. The station's former categories are replaced, not added to.
  await sql(
    `with postres as (
       insert into categorias (local_id, nombre, prioridad) values ($1::text::uuid, 'Helados', true) returning id
     ), dish as (
       insert into productos (local_id, nombre, categoria_id) select $1::text::uuid, 'Sorbete', id from postres
     )
     update kds_stations set nombre = 'Heladería', categorias_asignadas = array[postres.id] from postres
     where kds_stations.id = $2::text::uuid`,
    id,
    stations.cold,
  )
  // The new name shows that the board has heard of the change. Only then is an order sent that
  // depends on it.
  await board.getByRole('button', { name: 'Heladería' }).waitFor()
  // The item names no station, so it reaches this one through the category of its dish, which did
  // not exist when the board was opened.
  await sendOrder(service, '5', [{ nombre: 'Sorbete', estado_item: 'en_cocina' }])
  await board.getByText('SORBETE').waitFor()
  // This item belongs to the grill, not to the station on view. It is awaited only after that
  // station has been deleted, when the board has to fall back to showing it.
  await sendOrder(service, '6', [
    { nombre: 'Chuleta', estado_item: 'en_cocina', estacion_id: stations.grill },
  ])
  await sql(`delete from kds_stations where id = $1::text::uuid`, stations.cold)
  await board.getByText('CHULETA').waitFor()
})

test('allergens of 400 products: each switch shows what is stored, and keeps what others have switched', async () => {
  const id = await newRestaurant(service)
  // Numbers are padded to three digits so that a name finds one row: "Plato 30" would also match
  // "Plato 300". The value casero is there to show that a switch leaves the rest of the list
  // alone.
  await sql(
    `insert into productos (local_id, nombre, alergenos)
     select $1::text::uuid, 'Plato ' || lpad(n::text, 3, '0'), '{casero}' from generate_series(1, 400) n`,
    id,
  )
  const page = await openOffice({ service, browser }, '#menu/alergenos', { id })
  const head = page.getByRole('columnheader', { name: 'Soja' })
  // The height of the column heading is taken before scrolling and must be exactly the same
  // afterwards, as it stays in place above the rows.
  const top = (await middleOf(head)).y
  await page.getByRole('rowheader', { name: 'Plato 030' }).scrollIntoViewIfNeeded()
  expect((await middleOf(head)).y).toBe(top)

  await page.getByPlaceholder('Buscar producto...').fill('plato 333')
  const cell = (allergen: string) => page.getByRole('button', { name: `${allergen}: Plato 333` })
  const isOn = (allergen: string) => cell(allergen).getAttribute('aria-pressed')
  const stored = async () =>
    (
      await sql<{ alergenos: string[] }>(
        `select alergenos from productos where local_id = $1::text::uuid and nombre = 'Plato 333'`,
        id,
      )
    )[0].alergenos
  // The row must be on the screen with its old values before they are changed behind its back.
  await cell('Soja').waitFor()
  await sql(
    `update productos set alergenos = '{casero,apio}' where local_id = $1::text::uuid and nombre = 'Plato 333'`,
    id,
  )
  // Huevos is switched on and off again in quick succession, so it must not be left in the list.
  // Soja is added after apio, which this page has not loaded itself.
  await cell('Huevos').click()
  await cell('Huevos').click()
  await cell('Soja').click()
  await expect.poll(stored).toEqual(['casero', 'apio', 'soja'])
  // The page also takes over what was switched elsewhere, not just its own changes.
  await expect.poll(() => isOn('Apio')).toBe('true')
  await expect.poll(() => isOn('Huevos')).toBe('false')

  // From here on no switch can be stored. Soja is on in the database, so the button has to return
  // to on after the message.
  await page.route('**/set_producto_alergeno', route => route.abort())
  await cell('Soja').click()
  await page.getByText('Plato 333: ').waitFor()
  await expect.poll(() => isOn('Soja')).toBe('true')
})

test('a price zone that is switched off stays off when it is edited; a refused switch turns back', async () => {
  const id = await newRestaurant(service)
  const page = await openOffice({ service, browser }, '#menu/zonas', { id })
  await press(page, 'Nueva Zona')
  // A name of blanks counts as empty.
  await page.getByLabel('Nombre').fill(' ')
  await press(page, 'Guardar')
  await page.getByText('El nombre es obligatorio.').waitFor()
  await page.getByLabel('Nombre').fill('Terraza')
  // The decimal comma is accepted as it is typed.
  await page.getByLabel('Recargo').fill('2,5')
  await press(page, 'Guardar')
  await formGone(page)
  const isActive = page.getByRole('switch', { name: 'Activa: Terraza' })
  await isActive.click()
  // The edit starts only after the zone is shown as inactive, so that the form opens with that
  // state.
  await page.getByText('Inactiva').waitFor()
  await press(page, 'Editar: Terraza')
  // A surcharge above 100 is allowed, and is stored as 150, not cut down.
  await page.getByLabel('Recargo').fill('150')
  await press(page, 'Guardar')
  await formGone(page)
  await page.getByText('+150%').waitFor()
  // The form changes the surcharge alone: activa is still false, so saving has not switched the
  // zone on again.
  expect(
    await sql(
      `select nombre, recargo_pct::float, activa from zonas_precio where local_id = $1::text::uuid`,
      id,
    ),
  ).toEqual([{ nombre: 'Terraza', recargo_pct: 150, activa: false }])

  // Deleted behind the open page, so the switch acts on a row that no longer exists. The page has
  // to say so and then drop the zone from its list.
  await sql(`delete from zonas_precio where local_id = $1::text::uuid`, id)
  await isActive.click()
  await page.getByText('ya no existe').waitFor()
  await page.getByText('Sin zonas definidas').waitFor()

  // the menu leads to the dishes, wherever it was left
  for (const view of ['Empleados', 'Carta'])
    await page.locator('nav').getByRole('link', { name: view }).first().click()
  // The menu section was left at the price zones. Its link leads to the dishes all the same, not
  // back to that view.
  await page.locator('[aria-current=page]').getByText('Carta Maestra').waitFor()
})
