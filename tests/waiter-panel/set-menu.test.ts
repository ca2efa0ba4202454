/** Set menus on the waiters' handsets: a table of four, served course by course by two waiters. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo, cutLine, openRestaurant, openWaiterPage } from '../support/waiter.ts'

// Taps through set menus as waiters do and compares the stored orders: which dishes belong to
// which guest, and where the price of each menu sits. The menu is saved once through the
// database's own function; after that each test has a table to itself and starts from a reloaded
// page. The first order of a table carries the price of the menus, while later courses cost
// nothing but their supplements, so the expected totals depend on the order in which courses are
// sent.
startSite()

let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  // The menu is declared further down; it can be read here because this callback runs after the
  // whole module has been evaluated.
  await sql('select guardar_menu($1::text::jsonb)', JSON.stringify({ ...menu, local_id: restaurant }))
  page = await openWaiterPage(browser, service, restaurant)
})
// each test begins on the map
beforeEach(async () => void (await page.reload()))

/**
 * A dish without a supplement gets 0.
 */
const dishes = (...offered: [name: string, supplement?: number][]) =>
  offered.map(([nombre_libre, suplemento = 0]) => ({ nombre_libre, suplemento }))

const menu = {
  id: '22222222-2222-4222-8222-222222222222',
  nombre: 'Menú del día',
  precio_base: 15,
  precio_medio_menu: 9,
  menu_pases: [
    { nombre: 'Primeros', menu_items: dishes(['Sopa'], ['Ensalada'], ['Pulpo', 2.5]) },
    { nombre: 'Segundos', menu_items: dishes(['Carne'], ['Pescado']) },
    {
      nombre: 'Postre',
      incluido_en_medio_menu: false,
      menu_items: dishes(['Flan'], ['Tarta', 1], ['Para más tarde']),
    },
  ],
}

/** Every order of a table: its total, and its dishes by the menu to which they belong. */
async function ordersOf(table: string) {
  const orders = await sql<{ total: number; items: OrderLine[] }>(
    `select c.total::float, items from comandas c join mesas m on m.id = mesa_id
       where numero_mesa = $1 and items <> '[]' order by c.creado_el`,
    table,
  )
  // The ids of the menus differ from run to run, so each is replaced by its place in the order of
  // first appearance, counted over all orders of the table. The same number in two orders
  // therefore means the same guest: 0 has Sopa in the first and Carne in the second.
  const menus = [...new Set(orders.flatMap(({ items }) => items.map(line => line.parent_menu_id)))]
  return orders.map(({ total, items }) => ({
    total,
    dishes: items.map(line => [
      menus.indexOf(line.parent_menu_id),
      [line.nombre, line.notas].filter(Boolean).join(': '),
      line.precio_unitario,
    ]),
  }))
}

/**
 * A tap, not a click: Playwright allows it only in a browser context with touch.
 */
const press = (on: Page, name: string | RegExp) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).tap()
const choose = async (on: Page, ...names: string[]) => {
  for (const name of names) await press(on, `Añadir ${name}`)
}
/** A full course makes room for the next one by itself. */
const comes = (on: Page, course: string) =>
  on.getByRole('tab', { name: course, selected: true }).and(on.locator('[id^=course]')).waitFor()

/**
 * The caller must say whether the table is free; this does not look for itself.
 */
async function openTable(on: Page, number: string, { free = false } = {}) {
  await press(on, new RegExp(`^${number} `))
  if (free) await press(on, 'ABRIR MESA')
  await on.getByText('Pax:').waitFor()
}

async function send(on: Page) {
  await press(on, /Pulsa para revisar/)
  await press(on, 'ENVIAR COMANDA')
  await on.getByText('Pedido enviado a cocina').waitFor()
}

test('four menus go out course by course, and every guest gets the own dishes at the right price', async () => {
  await openTable(page, '1', { free: true })
  await press(page, 'MENÚS')
  await press(page, /Menú del día/)
  // One menu is there from the start, and two more make three. The course is therefore full after
  // three first dishes, and the next one comes up.
  for (let more = 0; more < 2; more++) await press(page, 'Un menú más')
  await choose(page, 'Sopa', 'Sopa', 'Ensalada')
  await comes(page, 'Segundos')
  await page.getByRole('tab', { name: 'Primeros' }).tap()
  await press(page, 'Nota para Sopa')
  await press(page, 'Solo 1 plato')
  await page.getByLabel('Nota para cocina').fill('sin sal')
  await press(page, 'Guardar')
  await press(page, 'AÑADIR')

  await press(page, /Menú del día/)
  await press(page, 'Empezar nuevos menús')
  await press(page, '½ Menú')
  // Half a menu costs 9, and Pulpo adds 2.5: 11.5 for the fourth guest.
  await choose(page, 'Pulpo')
  await press(page, 'AÑADIR')
  await send(page)

  const other = await openWaiterPage(browser, service, restaurant)
  await openTable(other, '1')
  // Four guests lack a main course but just three a dessert, as half a menu includes none.
  await other.getByText('Faltan 4 segundos, 3 postres').waitFor()
  await press(other, 'Completar')
  await choose(other, 'Carne', 'Carne', 'Carne', 'Pescado')
  await comes(other, 'Postre')
  await choose(other, 'Flan', 'Tarta', 'Para más tarde')
  await press(other, 'AÑADIR')
  await send(other)

  await openTable(page, '1')
  await press(page, /Pulsa para revisar/)
  await press(page, /ELEGIR POSTRE.*Ensalada, Carne/)
  await page.getByRole('dialog').getByText('Ensalada, Carne').waitFor()
  await choose(page, 'Tarta')
  await press(page, 'AÑADIR')
  await page.getByText('¡Postre actualizado!').waitFor()
  await expect.poll(() => page.getByText('Menús en curso').count()).toBe(0)

  // First order: 3 × 15 + 11.5 = 56.5. In the second, the two Tarta bring 1 each. The one chosen
  // later took the place of 'Para más tarde' in that order, so there is no third one.
  await expect
    .poll(() => ordersOf('1'))
    .toEqual([
      {
        total: 56.5,
        dishes: [
          [0, 'Sopa', 15],
          [1, 'Sopa: sin sal', 15],
          [2, 'Ensalada', 15],
          [3, 'Pulpo', 11.5],
        ],
      },
      {
        total: 2,
        dishes: [
          [0, 'Carne', 0],
          [0, 'Flan', 0],
          [1, 'Carne', 0],
          [1, 'Tarta', 1],
          [2, 'Carne', 0],
          [2, 'Tarta', 1],
          [3, 'Pescado', 0],
        ],
      },
    ])
})

test('a guest who leaves is charged no menu, and one who only leaves a dish is', async () => {
  await openTable(page, '4', { free: true })
  await press(page, 'MENÚS')
  await press(page, /Menú del día/)
  await press(page, 'Un menú más')
  await choose(page, 'Sopa', 'Sopa')
  await press(page, 'AÑADIR')
  await send(page)
  await openTable(page, '4')
  await press(page, 'Completar')
  await choose(page, 'Carne', 'Pescado')
  await comes(page, 'Postre')
  await choose(page, 'Flan', 'Flan')
  await press(page, 'AÑADIR')
  await send(page)

  const totals = async () => (await ordersOf('4')).map(({ total }) => total)
  const review = async (on: Page) => {
    await openTable(on, '4')
    await press(on, /Pulsa para revisar/)
  }
  const other = await openWaiterPage(browser, service, restaurant)
  // Both handsets show the same bill before either cancels anything, so the second one acts on
  // what is no longer true.
  for (const on of [page, other]) await review(on)
  await press(page, 'Borrar Carne')
  // a colleague was asked for the same
  await press(other, 'Borrar Carne')
  await press(page, /Todo el menú Carne, Sopa, Flan/)
  await page.getByText('Cancelado: MENU: Menú del día').waitFor()
  // Two menus made 30 in the first order. One guest's whole menu is gone, his dishes in the second
  // order included, which leaves 15 and 0.
  await expect.poll(totals).toEqual([15, 0])
  await press(other, /Todo el menú/)
  await other.getByText('ya no está en la cuenta').waitFor()

  await press(other, 'Borrar Sopa')
  await press(other, /Solo este plato/)
  await other.getByText('Cancelado: Sopa').waitFor()
  // Sopa carried the 15 of the remaining menu. Without it the guest still eats Carne or Pescado
  // and a dessert, so the price passes to the second order instead of being dropped.
  await expect.poll(totals).toEqual([0, 15])
})

test('a course sent past the cart is stored once, though its answer was lost', async () => {
  await openTable(page, '2', { free: true })
  await press(page, 'MENÚS')
  await press(page, /Menú del día/)
  await choose(page, 'Pulpo')
  const mend = await cutLine(page, '/rest/comandas')
  const sendCourse = () =>
    page.evaluate(() => {
      // Calls the page's global function twice in a row, as a double tap would. The id of the
      // course is read from the page each time, from the first element whose id starts with
      // 'course-'.
      const { dmSendPase } = window as unknown as { dmSendPase: (courseId: string) => void }
      const first = document.querySelector('[id^=course-]')?.id.replace('course-', '') ?? ''
      dmSendPase(first)
      dmSendPase(first)
    })
  expect(await agreeTo(page, sendCourse)).toEqual([expect.stringContaining('Error al enviar')])
  await mend()
  await sendCourse()
  await page.getByText('Faltan 2 platos').waitFor()
  await page.getByRole('tab', { name: 'Primeros' }).waitFor({ state: 'detached' })
  // Four calls in all, two with the line cut and two after, and one order: 15 + 2.5 = 17.5. The
  // note names the menu and the course.
  await expect
    .poll(() => ordersOf('2'))
    .toMatchObject([{ total: 17.5, dishes: [[0, 'Pulpo: [Menú Menú del día · Primeros]', 17.5]] }])
})

test('guests who have paid still get the dessert that they had left for later', async () => {
  const later = {
    nombre: 'Para más tarde',
    id: 'later',
    es_menu: true,
    menu_id: menu.id,
    parent_menu_id: 'm',
  }
  // The course's id is looked up by the name 'Postre', so a second course of that name in the
  // database would add a second order.
  await sql(
    `insert into comandas (local_id, mesa_id, items)
     select m.local_id, m.id, jsonb_build_array($1::text::jsonb || jsonb_build_object('menu_pase_id', p.id))
     from mesas m, menu_pases p where numero_mesa = '3' and p.nombre = 'Postre'`,
    JSON.stringify({ ...later, menu_nombre: 'Menú del día', nombre_pase: 'Postre' }),
  )
  await sql(
    `update comandas set estado = 'pagada', pagado = true, pagado_el = now() where items -> 0 ->> 'id' = 'later'`,
  )
  await sql(`update mesas set estado = 'libre' where numero_mesa = '3'`)
  await press(page, /^3 libre/)
  await press(page, /ELEGIR POSTRE/)
  await choose(page, 'Tarta')
  // The bill is paid, so nothing can be added to it: Tarta with its supplement of 1 is refused,
  // and Flan at 0 is accepted.
  expect(await agreeTo(page, () => press(page, 'AÑADIR'))).toEqual([
    expect.stringContaining('elige un postre sin suplemento'),
  ])
  await press(page, 'Quitar Tarta')
  await choose(page, 'Flan')
  await press(page, 'AÑADIR')
  await page.getByText('¡Postre actualizado!').waitFor()
  expect(await ordersOf('3')).toMatchObject([{ total: 0, dishes: [[0, 'Flan', 0]] }])
})
