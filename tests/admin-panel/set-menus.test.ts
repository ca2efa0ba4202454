/** Set menus in the back office: built, ordered at once, and changed by several people while guests are at them. */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openOffice } from '../support/office.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer, openRestaurant, openWaiterPage } from '../support/waiter.ts'

// One restaurant, one office page and one waiter page serve all tests, which therefore run in
// order and do not start clean. `offerMenus` sets the menus anew at the start of each, and the two
// tests that order use different tables.
startSite()

let restaurant: string
let office: Page
let waiter: Page
// Prepared once for the whole file. The three dishes are the card from which courses are filled,
// and they outlive the menus that the tests delete.
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  await sql(`select private.set_pin($1::text::uuid, null, '9999')`, restaurant)
  await sql(
    `insert into productos (local_id, nombre, precio_base) select $1::text::uuid, name, 18
     from unnest('{Merluza,Solomillo,Pulpo}'::text[]) name`,
    restaurant,
  )
  office = await openOffice({ service, browser }, '#menu/menus', { id: restaurant })
  waiter = await openWaiterPage(browser, service, restaurant)
})

/** Nothing else is offered: two starters, which count for each other, and two dishes of the card. */
async function offerMenus(...names: string[]) {
  await sql('delete from menus')
  // Descending order puts Solomillo before Pulpo, as the expected texts have it. The columns are
  // named like the fields of a menu's dish, so the rows go in unchanged.
  const ofTheCard = await sql(`select id as producto_id, nombre as nombre_libre from productos
    where nombre in ('Solomillo', 'Pulpo') order by nombre desc`)
  for (const nombre of names) {
    const menu = {
      id: randomUUID(),
      local_id: restaurant,
      nombre,
      precio_base: 14.5,
      incluye_bebida: false,
      reglas_oro: [{ pase: 'Primeros', recargo: 0 }],
      menu_pases: [
        {
          nombre: 'Primeros',
          menu_items: [{ nombre_libre: 'Sopa' }, { nombre_libre: 'Ensalada', suplemento: 1.25 }],
        },
        { nombre: 'Segundos', menu_items: ofTheCard },
      ],
    }
    await sql('select guardar_menu($1::text::jsonb)', JSON.stringify(menu))
  }
  await office.reload()
}

/**
 * A text has to match the whole name, a pattern any part of it. No first match is taken here: two
 * fitting buttons make the click fail.
 */
const press = (on: Page, name: string | RegExp) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).click()
/**
 * Courses are found by their present name. Once "Pase 1" has been renamed to "Primeros", it has to
 * be looked up as "Primeros".
 */
const course = (on: Page, name: string) => on.getByRole('group', { name, exact: true })
/**
 * The dialog closes when the menu is stored. Waiting for that keeps a following check from reading
 * the old state, and makes a refused save fail here.
 */
const save = async (on: Page) => {
  await press(on, /Guardar Configuración/)
  await on.getByRole('dialog', { name: /Menú Dinámico/ }).waitFor({ state: 'detached' })
}

/** Everything that is stored, in its order: "15 Día | Primeros: Sopa, Pulpo +2". */
const stored = async () =>
  (
    await sql<{ menu: string }>(
      `select concat_ws(' | ', m.precio_base::text || ' ' || m.nombre, (
         select string_agg(p.nombre || ': ' || (
           select string_agg(concat(i.nombre_libre, ' +' || nullif(i.suplemento, 0)), ', ' order by i.posicion)
           from menu_items i where i.pase_id = p.id), ' | ' order by p.orden)
         from menu_pases p where p.menu_id = m.id)) as menu
       from menus m where local_id = $1::text::uuid order by orden, creado_el`,
      restaurant,
    )
  ).map(({ menu }) => menu)

/**
 * Skips orders without dishes, since opening a table may leave one that is newer. Each dish comes
 * as course, name and price.
 */
const lastOrder = async () => {
  const [{ items }] = await sql<{
    items: { nombre: string; nombre_pase: string; precio_unitario: number }[]
  }>(
    `select items from comandas where local_id = $1::text::uuid and items <> '[]' order by creado_el desc limit 1`,
    restaurant,
  )
  return items.map(({ nombre, nombre_pase, precio_unitario }) => [nombre_pase, nombre, precio_unitario])
}

/**
 * Expects a menu with its dishes chosen on the waiter's page. The last message tells that the
 * order has been sent, so a test may read it afterwards.
 */
async function sendMenu() {
  await press(waiter, 'AÑADIR')
  await press(waiter, /Pulsa para revisar/)
  await press(waiter, 'ENVIAR COMANDA')
  await waiter.getByText('Pedido enviado a cocina').waitFor()
}

/**
 * The pattern for the table ends in a space, so /^1 / does not also match table 10. "x2 +0€" is
 * the rule that two starters make a menu at no extra charge. The salad goes first, and so carries
 * the price of the menu.
 */
async function orderStarters(table: RegExp) {
  await press(waiter, table)
  await press(waiter, 'ABRIR MESA')
  await press(waiter, 'MENÚS')
  await press(waiter, /Menú del día/)
  await waiter.getByText('x2 +0€').click()
  await press(waiter, 'Añadir Ensalada')
  await press(waiter, 'Añadir Sopa')
  await sendMenu()
}

test('a menu is built from nothing, stored once though its answer was lost, and a waiter orders it', async () => {
  await offerMenus()
  await office.getByText('No se han configurado menús dinámicos aún.').waitFor()
  await press(office, 'Nuevo Menu Especial')
  await office.getByLabel('Nombre del Menu').fill('Día')
  await office.getByLabel('Precio Base').fill('14,50')
  await course(office, 'Pase 1').getByLabel('Nombre del pase').fill('Primeros')
  const starters = course(office, 'Primeros')
  // A new dish has no name to be found by, so its place in the course is used: 0 for the soup, 1
  // for the salad.
  for (const [place, dish] of ['Sopa', 'Ensalada'].entries()) {
    await starters.getByRole('button', { name: 'Añadir Plato a este Pase' }).click()
    await starters.getByLabel('Nombre del plato').nth(place).fill(dish)
  }
  await starters.getByLabel('Suplemento de Ensalada').fill('1,25')
  await press(office, 'Añadir Pase')
  await course(office, 'Pase 2').getByLabel('Nombre del pase').fill('Segundos')
  await course(office, 'Segundos').getByRole('button', { name: 'Elegir de la carta' }).click()
  // Both wanted dishes contain an "o" and Merluza does not. They are picked in the order in which
  // they must be stored.
  await office.getByLabel('Buscar en la carta').fill('o')
  for (const dish of ['Solomillo', 'Pulpo']) await press(office, dish)
  // the menu is read anew meanwhile
  await office.evaluate('_loadMenuData()')
  for (const name of ['Solomillo', 'Pulpo'])
    await expect.poll(() => office.getByRole('button', { name, pressed: true }).count()).toBe(1)
  await press(office, 'Añadir seleccionados (2)')
  await press(office, 'Añadir Regla')
  await office.getByLabel('Recargo Extra de Primeros').fill('0')

  // The first save seems to fail, and the alert says so. The name is then changed and the menu
  // saved again, and there must be one menu with the second name, not two.
  await loseNextAnswer(office, '**/rpc/guardar_menu')
  await press(office, /Guardar Configuración/)
  await office.getByRole('alert').waitFor()
  await office.getByLabel('Nombre del Menu').fill('Menú del día')
  await save(office)
  expect(await stored()).toEqual([
    '14.5 Menú del día | Primeros: Sopa, Ensalada +1.25 | Segundos: Solomillo, Pulpo',
  ])

  await orderStarters(/^1 /)
  // The first dish carries the whole menu: 14.50 plus the salad's 1.25 is 15.75. The soup costs
  // nothing more.
  expect(await lastOrder()).toEqual([
    ['Primeros', 'Ensalada', 15.75],
    ['Primeros', 'Sopa', 0],
  ])
})

// Table 2 has sent its starters and still has its second course to come. Meanwhile a dish is
// switched off and on, the office swaps it and renames both courses, and finally the whole menu is
// taken off. The table must still be able to finish.
test('guests finish the menu that they have begun, while the office changes it', async () => {
  await offerMenus('Menú del día')
  await waiter.reload()
  await orderStarters(/^2 /)
  await press(waiter, /^2 /)
  await press(waiter, 'Completar')
  // The button is looked up anew at each use, so the same constant follows the dish as it goes and
  // comes back without a reload.
  const steak = waiter.getByRole('button', { name: 'Añadir Solomillo' })
  await steak.waitFor()
  await sql(`update productos set activo = false where nombre = 'Solomillo'`)
  await steak.waitFor({ state: 'detached' })
  await sql(`update productos set activo = true where nombre = 'Solomillo'`)
  await steak.waitFor()

  await press(office, 'Configurar')
  await course(office, 'Segundos').getByRole('button', { name: 'Quitar Solomillo' }).click()
  await course(office, 'Segundos').getByRole('button', { name: 'Elegir de la carta' }).click()
  await press(office, 'Merluza')
  await press(office, 'Añadir seleccionados (1)')
  // a dialog that closes gives the focus back, also while something is being typed elsewhere
  await office.getByRole('dialog', { name: 'Segundos', exact: true }).waitFor({ state: 'detached' })
  await course(office, 'Segundos').getByRole('button', { name: 'Quitar Merluza' }).waitFor()
  await course(office, 'Segundos').getByLabel('Nombre del pase').fill('Principales')
  await course(office, 'Primeros').getByLabel('Nombre del pase').fill('Entrantes')
  // The rule refers to the course by name and must follow when "Primeros" becomes "Entrantes".
  await expect.poll(() => office.getByLabel('Recargo Extra de Entrantes').inputValue()).toBe('0.00')
  await save(office)
  await steak.waitFor({ state: 'detached' })
  await press(waiter, 'Añadir Pulpo')
  // Listens before the switch is pressed, or the answer could pass unnoticed. The empty list
  // proves that the waiter's page knows the menu is off before it goes on to order.
  const hearsOfIt = waiter.waitForResponse(/\/rest\/menus/)
  await office.getByRole('switch', { name: /Menú del día/ }).click()
  expect(await (await hearsOfIt).json()).toEqual([])
  await press(waiter, 'AÑADIR')
  await press(waiter, /Pulsa para revisar/)
  await press(waiter, 'ENVIAR COMANDA')
  // The dish goes under "Segundos", the name from when the menu was begun, not under
  // "Principales". Its price is 0, as the starters have already carried that of the menu.
  await expect.poll(lastOrder).toEqual([['Segundos', 'Pulpo', 0]])
  expect(await waiter.getByText('Menús en curso').count()).toBe(0)
  await office.getByRole('switch', { name: /Menú del día/ }).click()
})

test('two people change one menu: both keep theirs, and are asked where it is the same', async () => {
  await offerMenus('Menú del día')
  const colleague = await openOffice({ service, browser }, '#menu/menus', { id: restaurant })
  // Both dialogs open before anyone saves, so the two people start from the same state.
  for (const page of [office, colleague]) await press(page, 'Configurar')
  await office.getByLabel('Precio Base').fill('16')
  await office.getByLabel('Suplemento de Pulpo').fill('3')
  await save(office)
  await course(colleague, 'Primeros').getByRole('button', { name: 'Quitar Sopa' }).click()
  await course(colleague, 'Primeros').getByRole('button', { name: 'Añadir Plato a este Pase' }).click()
  // The salad has moved to place 0 after the soup was removed, so the new dish is at 1.
  await course(colleague, 'Primeros').getByLabel('Nombre del plato').nth(1).fill('Gazpacho')
  await save(colleague)
  const both = 'Menú del día | Primeros: Ensalada +1.25, Gazpacho | Segundos: Solomillo, Pulpo +3'
  // The price and the supplement come from the office, the changed starters from the colleague,
  // although she saved last and her dialog still had 14.50.
  expect(await stored()).toEqual([`16 ${both}`])

  for (const page of [office, colleague]) await page.reload()
  for (const page of [office, colleague]) await press(page, 'Configurar')
  await office.getByLabel('Precio Base').fill('17')
  await save(office)
  // Now both change the same field, 17 against 18, and no merging can keep both. The colleague is
  // asked, takes what is stored, and her 18 must not reach the database.
  await colleague.getByLabel('Precio Base').fill('18')
  await press(colleague, /Guardar Configuración/)
  await press(colleague, 'Ver lo guardado')
  await expect.poll(() => colleague.getByLabel('Precio Base').inputValue()).toBe('17.00')
  expect(await stored()).toEqual([`17 ${both}`])
})

test('the owner says whether a drink is included, and lets guests choose their dessert later', async () => {
  const hasDrink = async () => (await sql('select incluye_bebida from menus'))[0].incluye_bebida
  await offerMenus('Menú del día')
  expect(await hasDrink()).toBe(false)
  await press(office, 'Configurar')
  await press(office, 'Añadir Pase')
  await course(office, 'Pase 3').getByLabel('Nombre del pase').fill('Postres')
  // No dish is typed into this course. The "Para más tarde" that is found stored at the end comes
  // from this button.
  await press(office, 'Permitir «Para más tarde»')
  await office.getByRole('switch', { name: 'Bebida incluida' }).check()
  await save(office)
  expect(await hasDrink()).toBe(true)
  expect(await stored()).toEqual([expect.stringMatching(/ \| Postres: Para más tarde$/)])
})

test('a copy has everything that the menu has', async () => {
  await offerMenus('Menú del día')
  // Gives the menu settings that `offerMenus` leaves out, so that a copy which forgets one of them
  // differs.
  await sql(
    `update menus set solo_camarero = true, descripcion = 'Con pan', incluye_bebida = false,
       franjas_horarias = '[{"tipo": "recurrente", "dias": [1], "inicio": "13:00", "fin": "16:00"}]'`,
  )
  await sql(`update menu_pases set permite_postre_pendiente = true`)
  await office.reload()
  await press(office, 'Duplicar Menú')
  await press(office, 'Duplicar')
  await office.getByText('Menú duplicado con éxito.').waitFor()
  // Whole rows are compared, less the keys that have to differ, such as the ids and the name. A
  // column that is added to these tables later is thus compared without a change here. Ordering by
  // creation puts the original first.
  const menus = await sql<{ nombre: string; rest: object }>(
    `select nombre, jsonb_build_object('menu', to_jsonb(m) - '{id,nombre,version,creado_el}'::text[], 'courses', (
       select jsonb_agg(to_jsonb(p) - '{id,menu_id}'::text[] order by orden) from menu_pases p where menu_id = m.id), 'dishes', (
       select jsonb_agg(to_jsonb(i) - '{id,pase_id}'::text[] order by posicion)
       from menu_items i join menu_pases p on p.id = pase_id where menu_id = m.id)) as rest
     from menus m order by creado_el`,
  )
  expect(menus.map(({ nombre }) => nombre)).toEqual(['Menú del día', 'Menú del día (Copia)'])
  expect(menus[1].rest).toEqual(menus[0].rest)
})

test('a menu that is moved stands in its new place at once, and goes back when that is refused', async () => {
  await offerMenus('Mediodía', 'Noche')
  const names = () => office.getByRole('heading', { level: 2 }).allInnerTexts()
  // The resolving function is kept outside the promise, so the test itself decides when the
  // refusal happens.
  let refuse = () => {}
  const refusal = new Promise<void>(resolve => {
    refuse = resolve
  })
  // The request is held until `refuse` is called. In the meantime the new order can only come from
  // the page itself, and once the request breaks off the old one must return.
  await office.route('**/rpc/guardar_orden', async route => {
    await refusal
    await route.abort()
  })
  await office.getByLabel('Mover Noche con las flechas').press('ArrowLeft')
  await expect.poll(names).toEqual(['Noche', 'Mediodía'])
  refuse()
  await expect.poll(names).toEqual(['Mediodía', 'Noche'])
})
