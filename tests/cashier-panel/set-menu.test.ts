/** Set menus that till and handset serve together: begun at one, continued at the other, with one price on the bill. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { loseNextAnswer, openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

let restaurant: string
let till: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  const menu = {
    id: '22222222-2222-4222-8222-222222222222',
    nombre: 'Menú del día',
    local_id: restaurant,
    precio_base: 15,
    menu_pases: [
      { nombre: 'Primeros', menu_items: dishes('Sopa', 'Ensalada') },
      { nombre: 'Segundos', menu_items: dishes('Carne', 'Pescado') },
      { nombre: 'Postre', menu_items: dishes('Flan', 'Tarta') },
    ],
  }
  // The menu travels as JSON text and is cast in the database. Each course holds dishes given by
  // name alone, without a product behind them.
  await sql('select guardar_menu($1::text::jsonb)', JSON.stringify(menu))
  till = await openTill(browser, service, restaurant)
})
beforeEach(() => switchOn(till))

/**
 * A constant declared after beforeAll can be used in it because the hook runs only once the whole
 * module has been evaluated.
 */
const dishes = (...names: string[]) => names.map(nombre_libre => ({ nombre_libre }))

/** What each order of a table holds, with the menu to which each dish belongs. */
async function ordersOf(table: string) {
  const orders = await sql<{ items: OrderLine[] }>(
    `select items from comandas c join mesas m on m.id = mesa_id
       where numero_mesa = $1 and items <> '[]' order by c.creado_el`,
    table,
  )
  // Menu ids cannot be known in advance, so each is replaced by its position among the distinct
  // ids of the table, in order of first appearance. If Sopa carries id a, Ensalada b and a later
  // Carne a, they become 0, 1 and 0. The numbering spans the table's orders, so a later course can
  // be matched to its first one.
  const menus = [...new Set(orders.flatMap(({ items }) => items.map(line => line.parent_menu_id)))]
  return orders.map(({ items }) =>
    items.map(line => [menus.indexOf(line.parent_menu_id), line.nombre, line.precio_unitario]),
  )
}

const press = (on: Page, name: string | RegExp) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).tap()
/**
 * The dishes are tapped one after the other because the order decides the menu: with two menus
 * open, the first dish of a course goes to menu 0 and the second to menu 1.
 */
const choose = async (on: Page, ...names: string[]) => {
  for (const name of names) await press(on, `Añadir ${name}`)
}

/** Two guests sit down at a free table and want the set menu. */
async function beginMenuAt(table: number) {
  // The steps take a free table for granted and do not check. Each test needs a table that no
  // earlier one has opened.
  await press(till, new RegExp(`^Mesa ${table},`))
  await press(till, 'Añadir productos')
  await press(till, '2 comensales')
  await press(till, 'ABRIR MESA')
  await press(till, 'MENÚS')
  await press(till, /^Menú del día/)
}

test('two menus begun at the till get their second course from the handset and their dessert at the till', async () => {
  await beginMenuAt(6)
  await press(till, 'Un menú más')
  await choose(till, 'Sopa', 'Ensalada')
  // Once both menus have a first course, the next course comes up by itself.
  await till.getByRole('tab', { name: 'Segundos', selected: true }).waitFor()
  await press(till, 'AÑADIR MENÚ')
  await press(till, 'CONFIRMAR Y AÑADIR')

  const handset = await openWaiterPage(browser, service, restaurant)
  await press(handset, /^6 /)
  // Only first courses were sent, so two menus lack two dishes each, and the handset knows this
  // from what the till stored.
  await handset.getByText('Faltan 2 segundos, 2 postres').waitFor()
  await press(handset, 'Completar')
  await choose(handset, 'Carne', 'Pescado')
  await press(handset, 'AÑADIR')
  await press(handset, /Pulsa para revisar/)
  await press(handset, 'ENVIAR COMANDA')
  await handset.getByText('Pedido enviado a cocina').waitFor()

  await till.reload()
  await press(till, /^Mesa 6,/)
  await till.getByText('Faltan 2 postres').waitFor()
  await press(till, 'Completar')
  await choose(till, 'Flan', 'Tarta')
  await press(till, 'AÑADIR MENÚ')
  // A course added to a menu that is already on the table goes straight to the kitchen; here
  // nobody presses 'CONFIRMAR Y AÑADIR'.
  await till.getByText('✓ Postre enviado a cocina').waitFor()

  // The whole price of 15 sits on the first dish of each menu, and dishes sent later cost 0.
  // However many orders the menu is spread over, it is charged once.
  await expect
    .poll(() => ordersOf('6'))
    .toEqual([
      [
        [0, 'Sopa', 15],
        [1, 'Ensalada', 15],
      ],
      [
        [0, 'Carne', 0],
        [1, 'Pescado', 0],
      ],
      [
        [0, 'Flan', 0],
        [1, 'Tarta', 0],
      ],
    ])
  // Two menus at 15.00 each, with nothing added by the four later dishes.
  await till.getByText('30.00€').first().waitFor()
})

test('full courses sent past the cart are one order, though its answer was lost and they were sent twice', async () => {
  await beginMenuAt(5)
  await choose(till, 'Sopa', 'Carne')
  await till.getByRole('tab', { name: 'Postre', selected: true }).waitFor()
  await loseNextAnswer(till, '**/rest/comandas*')
  // Both calls are made in one go inside the page, so the second starts before any answer to the
  // first can have arrived. Two clicks from outside would leave time between them.
  await till.evaluate(() => {
    const { cashierDmSendReady } = window as unknown as { cashierDmSendReady: () => void }
    cashierDmSendReady()
    cashierDmSendReady()
  })
  await till.getByText('✓ Primeros + Segundos enviados a cocina').waitFor()
  await till.getByText('Falta 1 plato').waitFor()
  // Neither the lost answer nor the second call leaves a further order behind: both courses are in
  // a single one.
  await expect
    .poll(() => ordersOf('5'))
    .toEqual([
      [
        [0, 'Sopa', 15],
        [0, 'Carne', 0],
      ],
    ])
})

test('a dessert on its way over a slow line and the menu of the next table do not get in each other’s way', async () => {
  await beginMenuAt(4)
  await choose(till, 'Sopa', 'Carne')
  await press(till, 'AÑADIR MENÚ')
  await press(till, 'CONFIRMAR Y AÑADIR')
  // The picker has to be gone before the reload, which could otherwise break off a request that is
  // still under way.
  await till.locator('#quick-add').waitFor({ state: 'detached' })
  await till.reload()
  await press(till, /^Mesa 4,/)
  await press(till, 'Completar')
  await choose(till, 'Flan')
  // The promise calls its function at once, so arrive is the real resolver before the route is set
  // up; the empty function merely gives the variable a value until then.
  let arrive = () => {}
  const arrived = new Promise<void>(resolve => {
    arrive = resolve
  })
  // Only POST requests wait, so the page can go on reading orders. After arrive() the promise
  // stays resolved, and later orders pass without delay although the route remains.
  await till.route('**/rest/comandas*', async route => {
    if (route.request().method() === 'POST') await arrived
    await route.fallback()
  })
  await press(till, 'AÑADIR MENÚ')

  // The dessert of table 4 is still held back while the menu for table 1 is put together. It is
  // released only when that menu is in the cart but not yet confirmed.
  await beginMenuAt(1)
  await choose(till, 'Sopa')
  await press(till, 'AÑADIR MENÚ')
  arrive()
  await till.getByText('✓ Postre enviado a cocina').waitFor()
  await press(till, 'CONFIRMAR Y AÑADIR')
  await till.locator('#quick-add').waitFor({ state: 'detached' })
  // The 0 says more than that the dish has a menu: ids are numbered over the table's orders, so
  // Flan belongs to the same menu as Sopa and Carne.
  await expect.poll(async () => (await ordersOf('4')).at(-1)).toEqual([[0, 'Flan', 0]])
  expect(await ordersOf('1')).toEqual([[[0, 'Sopa', 15]]])
})

test('a set menu that is taken along tells what it lacks before it is sold', async () => {
  await press(till, /Llevar/)
  await press(till, /Nuevo pedido/)
  await press(till, 'MENÚS')
  await press(till, /^Menú del día/)
  await choose(till, 'Sopa')
  await press(till, 'AÑADIR MENÚ')
  // At a table the missing courses can follow later; an order to take away has to be complete when
  // it is added.
  await till.getByText('Faltan platos en Segundos y Postre.').waitFor()
  await press(till, 'Cancelar')
  // Sopa was kept when the notice was cancelled, so only the two courses named in it are chosen.
  await choose(till, 'Carne', 'Flan')
  await press(till, 'AÑADIR MENÚ')
  await press(till, 'Personalizar Flan')
})

test('guests who sat down in time still get a set menu whose hours are over, at the till only', async () => {
  // The only time slot is a day in the past, so the menu is no longer on offer.
  await sql(`update menus set franjas_horarias = '[{"tipo": "fecha", "fecha_inicio": "2020-01-01"}]'`)
  // The menu is shared by the file. The hook restores its hours even when an expectation below
  // fails.
  onTestFinished(async () => {
    await sql('update menus set franjas_horarias = default')
  })
  // The till has to read the menus again to work with the changed hours.
  await till.reload()
  await beginMenuAt(2)
  await choose(till, 'Sopa')
  await press(till, 'AÑADIR MENÚ')
  await press(till, 'CONFIRMAR Y AÑADIR')
  await expect.poll(() => ordersOf('2')).toEqual([[[0, 'Sopa', 15]]])

  const handset = await openWaiterPage(browser, service, restaurant)
  await press(handset, /^3 /)
  await press(handset, '2 comensales')
  await press(handset, 'ABRIR MESA')
  await press(handset, 'MENÚS')
  // The handset goes through the same opening steps at another table but is offered no menu at
  // all.
  await handset.getByText('No hay menús dinámicos activos.').waitFor()
})
