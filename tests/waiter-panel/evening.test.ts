/** An evening at one table: opened, served in two courses with a set menu, charged, and free for the next guests. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo, openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

let page: Page
// The page is opened last, so that the dishes and the set menu are already stored when it loads.
// `menu` is declared further down, but the hook runs only after the whole module has been
// evaluated.
beforeAll(async () => {
  const restaurant = await openRestaurant(service)
  await service.ground.db.withAllRights(async query => {
    await query(
      `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Platos') returning id)
       insert into productos (local_id, categoria_id, nombre, precio_base)
       select $1::text::uuid, id, dish, price from menu, (values ('Croquetas', 9.5), ('Solomillo', 24)) dishes (dish, price)`,
      [restaurant],
    )
    await query('select guardar_menu($1::text::jsonb)', [JSON.stringify({ ...menu, local_id: restaurant })])
  })
  page = await openWaiterPage(browser, service, restaurant)
})

/**
 * The dishes of a set menu have a name and no price of their own; the price stands on the menu as
 * a whole.
 */
const course = (nombre: string, ...dishes: string[]) => ({
  nombre,
  menu_items: dishes.map(nombre_libre => ({ nombre_libre })),
})
const menu = {
  id: '22222222-2222-4222-8222-222222222222',
  nombre: 'Menú del día',
  precio_base: 15,
  menu_pases: [course('Primeros', 'Sopa', 'Ensalada'), course('Segundos', 'Carne', 'Pescado')],
}

/**
 * A string must match the whole name. A pattern may match part of it, which suits tiles and
 * buttons whose names go on with sums or states; Playwright ignores `exact` for those.
 */
const press = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).tap()

/** Which dishes stand where, once the kitchen has heard of it. */
const inState = (state: string) =>
  service.ground.db.withAllRights(async query => {
    // Opens each order's items into one row per dish and sorts by name, so that expectations do
    // not depend on the order in which dishes were sent.
    const dishes = await query<{ nombre: string }>(
      `select line ->> 'nombre' as nombre from comandas, jsonb_array_elements(items) line
       where line ->> 'estado_item' = $1 order by 1`,
      [state],
    )
    return dishes.map(({ nombre }) => nombre)
  })

// The bill is 9.50 for Croquetas, 24.00 for Solomillo and 15.00 for the set menu: 48.50 in all.
test('a table is opened, eats in two courses, pays, gets its ticket and is free again', async () => {
  await press(/^1 libre/)
  await press('2 comensales')
  await press('ABRIR MESA')
  await page.getByText('Pax: 2').waitFor()

  await press('Añadir Croquetas')
  await page.getByRole('tab', { name: '2º Plato' }).tap()
  await press('Añadir Solomillo')
  await press('MENÚS')
  await press(/Menú del día/)
  await press('Añadir Sopa')
  await press('Añadir Carne')
  await press('AÑADIR')
  await press(/Pulsa para revisar pedido/)
  await press('PASES')
  await press('ENVIAR COMANDA')
  await page.getByText('Pedido enviado a cocina').waitFor()
  // Only the first course is cooking. Solomillo, added under the second tab, and Carne, from the
  // menu's second course, wait until 'Marchar Pase 2º' is pressed.
  expect(await inState('en_cocina')).toEqual(['Croquetas', 'Sopa'])

  await press(/^1 ocupada .*48.50€/)
  await press(/Pulsa para revisar pedido/)
  await press('Marchar Pase 2º')
  await expect.poll(() => inState('en_cocina')).toEqual(['Carne', 'Croquetas', 'Solomillo', 'Sopa'])

  // one of the guests is in the club
  await sql(`with ana as (insert into clientes (local_id, nombre) select id, 'Ana' from locales returning id)
    update mesas set cliente_id = ana.id from ana where numero_mesa = '1'`)
  await press('COBRAR MESA')
  const checkout = page.getByRole('dialog', { name: 'Cobrar Mesa' })
  await checkout.getByText('48.50€').waitFor()
  await checkout.getByText('Puntos del Club para Ana').waitFor()
  await press('Datáfono Banco')
  await checkout.getByText('Cobra 48.50€ en Datáfono Banco').waitFor()
  // Choosing the card terminal only shows the sum to charge. The payment is stored after 'YA HA
  // PAGADO'.
  expect(await sql('select from pagos')).toEqual([])
  const [told] = await agreeTo(page, () => press('YA HA PAGADO'))
  expect(told).toBe('✅ Mesa 1 cobrada con éxito (Tarjeta (Datáfono Banco)).')
  await page.getByRole('button', { name: /^1 libre/ }).waitFor()
  // Ten points for each euro: 48.50 gives 485.
  expect(await sql('select puntos from clientes')).toEqual([{ puntos: 485 }])

  await expect.poll(() => ticketsOf(service)).toHaveLength(1)
  const [{ printer, text }] = await ticketsOf(service)
  expect(printer).toBe('barra')
  const lines = [
    'CASA PACA',
    'Mesa: 1',
    'Croquetas +9.50€',
    'Solomillo +24.00€',
    'Sopa +15.00€',
    'Carne +0.00€',
  ]
  // The parts must come in this order, with anything between them: the `s` flag lets the dot cross
  // line ends. ' +' stands for one or more spaces, and the dots around 'Datáfono Banco' for its
  // brackets. The menu's 15.00 is printed on Sopa, its first dish, and Carne shows 0.00.
  expect(text).toMatch(new RegExp([...lines, 'TOTAL: 48.50€', 'Tarjeta .Datáfono Banco.'].join('.*'), 's'))
})
