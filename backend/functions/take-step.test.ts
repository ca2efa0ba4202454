/** The dessert of a set menu that its guest has left for later, chosen by waiters while others change the same order. */
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { aRestaurant, staff } from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import { take, takeOff } from '../../tests/support/steps.ts'
import type { Caller } from '../server/database/index.ts'

// Every test starts from a new restaurant whose one order holds a soup and a waiting dessert of
// the same set menu, plus a coffee. The helper choose sends a dessert step through the real
// function and answers whether it did something, what stands at position 1 and the total. The
// tests differ in what happens to the order beforehand: nothing, the soup taken off, or a payment.
startService()

const [menu, course, flan, cake] = ['1', '2', '3', '4'].map(
  digit => `${digit}0000000-0000-4000-8000-000000000000`,
)
/**
 * Both lines of the menu carry the price of 15, yet it counts once: with the coffee at 3 the order
 * starts at 18.
 */
const dish = { es_menu: true, menu_id: menu, parent_menu_id: 'm', precio_menu: 15 }
const soup: OrderLine = { ...dish, nombre: 'Sopa', id: 'soup', pase: 1 }
const later: OrderLine = { ...dish, nombre: 'Para más tarde', id: 'later', menu_pase_id: course, pase: 2 }
const coffee: OrderLine = { nombre: 'Café', precio_unitario: 3 }

let waiter: Caller
let cashier: Caller
let order: string
beforeEach(async () => {
  const restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  cashier = await staff(db, restaurant, 'Cajero')
  // The ids of the menu are the same for all tests, so the menu of the test before has to go
  // before it is saved for a new restaurant.
  await sql('delete from menus')
  await sql(
    'select guardar_menu($1::text::jsonb)',
    JSON.stringify({
      ...{ id: menu, local_id: restaurant, nombre: 'Del día', precio_base: 15 },
      menu_pases: [
        {
          id: course,
          nombre: 'Postre',
          menu_items: [
            { id: flan, nombre_libre: 'Flan' },
            { id: cake, nombre_libre: 'Tarta', suplemento: 2 },
          ],
        },
      ],
    }),
  )
  ;[{ id: order }] = await sql<{ id: string }>(
    `with at_table as (insert into mesas (local_id) values ($1::text::uuid) returning local_id, id)
     insert into comandas (local_id, mesa_id, items) select local_id, id, $2::text::jsonb from at_table returning id`,
    restaurant,
    JSON.stringify([soup, later, coffee]),
  )
})

/** A page may say any surcharge. */
const choose = async (id: string, nombre: string) => {
  const { hecho, comandas } = await take(service, waiter, [order], {
    que: 'postre',
    plato: { comanda_id: order, position: 1, line: later },
    postre: { id, nombre, suplemento: 0 },
  })
  return [hecho, comandas[0].items[1].nombre, Number(comandas[0].total)]
}

test('it costs what the menu says, and is chosen once', async () => {
  // The page said 0, but the menu's surcharge of 2 counts: 15 + 2 + 3 = 20. The second choice
  // still describes the waiting line, which is no longer there, so nothing changes.
  expect(await choose(cake, 'Tarta')).toEqual([true, 'Tarta', 20])
  expect(await choose(flan, 'Flan')).toEqual([false, 'Tarta', 20])
})

test('a menu that was just taken off the bill gets none', async () => {
  // The dessert is still read at position 1 afterwards, so a line that is taken off keeps its
  // place; only the coffee's 3 is left to pay.
  await takeOff(service, waiter, order, soup)
  expect(await choose(flan, 'Flan')).toEqual([false, 'Para más tarde', 3])
})

// Paying the soup's line leaves a total of 3, paying the whole table leaves it at 18.
test.each([
  ['on its own', 'rpc_cobrar_lineas', 'jsonb_build_array($2::text::jsonb), 15', 3],
  ['with the whole table', 'rpc_cobrar_mesa', `array[($2::text::jsonb ->> 'comanda_id')::uuid], 18`, 18],
])('a menu that was paid %s gets one that costs no more', async (_how, charge, what, total) => {
  await db.as(cashier, query =>
    query(
      `select ${charge}(mesa_id, sesion_id, ${what}, 'Tarjeta', 'k') from comandas where id = $1::text::uuid`,
      [order, JSON.stringify({ comanda_id: order, position: 0, line: soup, unidades: 1 })],
    ),
  )
  // The cake would add 2 to a menu that is already paid, so it is refused and the dessert goes on
  // waiting. That is why the flan, which adds nothing, can still be chosen right after.
  expect(await choose(cake, 'Tarta')).toEqual([false, 'Para más tarde', total])
  expect(await choose(flan, 'Flan')).toEqual([true, 'Flan', total])
})
