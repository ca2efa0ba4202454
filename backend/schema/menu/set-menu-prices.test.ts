/** What set menus cost whose dishes are sent in several orders, deleted, paid and chosen late, by several waiters. */
import { beforeEach, expect, test } from 'vitest'
import { chooseDessert } from '../../../domain/orders/line-changes.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { type SeenLine, seeLine } from '../../../domain/orders/seen-line.ts'
import type { Order } from '../../../domain/orders/states.ts'
import {
  addDish,
  type Composition,
  doubleCourse,
  findUnfinished,
  linesOfMenu,
  menusFor,
  pickDish,
  resumeMenu,
  startedCourses,
  startMenu,
} from '../../../domain/set-menus/index.ts'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { takeOff } from '../../../tests/support/steps.ts'
import { menuOfTheDay as menu } from '../../demo/set-menus.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Each test gets a new table, and send, bill and resume all work on it, so the orders of one test
 * do not reach the sums of another.
 */
let restaurant: string
let table: string
let waiter: Caller
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  table = await aTable()
})

const aTable = async () =>
  (
    await sql<{ id: string }>('insert into mesas (local_id) values ($1::text::uuid) returning id', restaurant)
  )[0].id

/**
 * The second course of the menu. Its id is needed to double it, and its name appears in the
 * message for the slower waiter.
 */
const mains = menu.menu_pases[1]

/**
 * Looks a dish up by name in all courses and adds it to the course where it stands. A name that is
 * in none is skipped without an error, so a misspelt one shows up later as a missing line.
 */
function choose(composition: Composition, ...names: string[]) {
  for (const name of names)
    for (const { id, menu_items } of menu.menu_pases) {
      const dish = menu_items.find(one => one.nombre_libre === name)
      if (dish) composition = addDish(composition, id, pickDish(dish))
    }
  return composition
}

/**
 * Turns a composition into order lines, for the courses that have been started. That is what lets
 * a test send a menu in several orders.
 */
const linesOf = (composition: Composition) =>
  menusFor(composition, startedCourses(composition)).flatMap(one => linesOfMenu(one, 'now'))

/**
 * Stores the lines as the waiter and gives the id of the order. Prices are not read from the lines
 * sent: bill() fetches them from the stored row, after the database has had its say.
 */
const send = async (lines: OrderLine[]) =>
  (
    await db.as(waiter, query =>
      query<{ id: string }>(
        `insert into comandas (local_id, mesa_id, items) values ($1::text::uuid, $2::text::uuid, $3::text::jsonb) returning id`,
        [restaurant, table, JSON.stringify(lines)],
      ),
    )
  )[0].id

/** What the order of each dish says: its name and its price. */
async function bill() {
  const orders = await sql<{ items: OrderLine[]; total: string }>(
    `select items, total::text from comandas where mesa_id = $1::text::uuid and estado <> 'cancelada' order by creado_el`,
    table,
  )
  // A paid line still shows its price under dishes but does not count in owed, because the total
  // of its order leaves it out. Cancelled orders are in neither.
  return {
    owed: orders.reduce((sum, { total }) => sum + Number(total), 0),
    dishes: orders.map(({ items }) => items.map(line => `${line.nombre} ${line.precio_unitario}`)),
  }
}

/**
 * Gives one row for each line of the table's unpaid orders, which is the form findUnfinished
 * takes.
 */
const unpaidLines = () =>
  sql<{ line: OrderLine }>(
    `select line from private.unpaid_orders, jsonb_array_elements(items) line where mesa_id = $1::text::uuid`,
    table,
  )

/** Goes on with the menus of the table that lack courses. */
async function resume(...names: string[]) {
  const unfinished = findUnfinished(
    menu,
    (await unpaidLines()).map(({ line }) => line),
  )
  // Without this a test whose menu was already complete would fail further on, with a less telling
  // error.
  if (!unfinished) throw new Error('nothing is unfinished')
  return linesOf(choose(resumeMenu(unfinished, 2), ...names))
}

/** A waiter deletes a dish; gives the total that the answer names. */
async function remove(id: string, name: string): Promise<number> {
  // The line is read afresh on each call, because removing one dish can change the price stored on
  // another. Of two dishes with the same name the first is taken.
  const [{ items }] = await sql<{ items: OrderLine[] }>(`select items from comandas where id = '${id}'`)
  const line = items.find(({ nombre }) => nombre === name) as OrderLine
  const { comandas } = await takeOff(service, waiter, id, line, false)
  return comandas[0].total
}

test('a menu costs its price once, whichever of its dishes go and in whichever order the others are', async () => {
  // The menu costs 16.5. The first dish carries that price, and later ones add just their
  // supplements: 16.5 + 2.5 + 1.5 = 20.5.
  const first = await send(linesOf(choose(startMenu(menu, 1), 'Gazpacho')))
  const second = await send(await resume('Bacalao con tomate', 'Tarta de queso'))
  expect(await bill()).toEqual({
    owed: 20.5,
    dishes: [['Gazpacho 16.5'], ['Bacalao con tomate 2.5', 'Tarta de queso 1.5']],
  })
  // The total in the answer is that of the order the dish was in, which is now empty. The 16.5
  // must turn up elsewhere at the table.
  expect(await remove(first, 'Gazpacho')).toBe(0)
  // Bacalao has taken over the menu's price: 16.5 + 2.5 = 19, so the table still owes 20.5. The
  // emptied order is no longer listed.
  expect((await bill()).dishes).toEqual([['Bacalao con tomate 19', 'Tarta de queso 1.5']])
  const third = await send(await resume('Ensaladilla'))
  // The price moves on within the order, to Tarta de queso: 16.5 + 1.5 = 18. Ensaladilla, already
  // sent in a third order, still costs nothing.
  expect(await remove(second, 'Bacalao con tomate')).toBe(18)
  await remove(second, 'Tarta de queso')
  // With the second order empty, the price crosses over to Ensaladilla in the third.
  expect(await bill()).toEqual({ owed: 16.5, dishes: [['Ensaladilla 16.5']] })
  await remove(third, 'Ensaladilla')
  expect((await bill()).owed).toBe(0)
})

test('a dessert left for later is no dish: a menu of nothing else is free, until the dessert is chosen', async () => {
  const order = await send(linesOf(choose(startMenu(menu, 1), 'Gazpacho', 'Para más tarde')))
  // What is left is the line "Para más tarde". It must not inherit the 16.5, or guests would owe a
  // menu of which they get nothing.
  expect(await remove(order, 'Gazpacho')).toBe(0)
  const dessert = { nombre: 'Tarta de queso', suplemento: 1.5 }
  const [stored] = await sql<Order>(`select items, estado, pagado from comandas where id = '${order}'`)
  // The index is looked up in the order as stored after the removal, since taking Gazpacho off may
  // have shifted the lines.
  const place = stored.items.findIndex(({ nombre }) => nombre === 'Para más tarde')
  const chosen = chooseDessert(stored, seeLine(stored.items, place) as SeenLine, dessert, '')
  await sql(
    `update comandas set items = $1::text::jsonb where id = '${order}'`,
    JSON.stringify(chosen?.items),
  )
  // Now there is a dish to bear the price: 16.5 for the menu and 1.5 for the dessert.
  expect((await bill()).owed).toBe(18)
})

test('the surcharge for a course taken twice goes with one of its dishes', async () => {
  const twice = choose(doubleCourse(startMenu(menu, 1), mains.id, true), 'Dorada a la plancha')
  const order = await send(linesOf(choose(twice, 'Secreto ibérico')))
  // Secreto costs 7.5 here: 3 is its own supplement, as the next test shows, and the other 4.5 is
  // the surcharge for the second main.
  expect((await bill()).dishes).toEqual([['Dorada a la plancha 16.5', 'Secreto ibérico 7.5']])
  // One main is left, so the surcharge goes: 16.5 + 3 = 19.5. Had it stayed, the total would be
  // 24.
  expect(await remove(order, 'Dorada a la plancha')).toBe(19.5)
})

test('what guests have paid of a menu is not charged again', async () => {
  const first = await send(linesOf(choose(startMenu(menu, 1), 'Gazpacho')))
  // Composed while Gazpacho is still unpaid and sent after it is paid, so the prices have to be
  // right for the moment of sending.
  const rest = await resume('Secreto ibérico', 'Flan casero')
  await sql(
    `update comandas set items = jsonb_set(items, '{0,pagado_el}', '"2026-05-04"') where id = $1::text::uuid`,
    first,
  )
  const second = await send(rest)
  // Gazpacho was paid with the full 16.5, so the new order adds just the supplement of Secreto.
  expect(await bill()).toEqual({
    owed: 3,
    dishes: [['Gazpacho 16.5'], ['Secreto ibérico 3', 'Flan casero 0']],
  })
  await sql(`update comandas set estado = 'pagada', pagado = true where id = $1::text::uuid`, first)
  // they take it along to another table
  const other = await aTable()
  await db.as(waiter, query =>
    query('select rpc_cambiar_mesa($1::text::uuid, $2::text::uuid, false)', [table, other]),
  )
  // Flan is the last unpaid dish of the menu, but the 16.5 must not pass to it: it was paid with
  // Gazpacho, in an order that is closed, before the guests moved.
  expect(await remove(second, 'Secreto ibérico')).toBe(0)
})

test('of two waiters who complete a menu at once the second is told, and a cancelled course can be sent again', async () => {
  const first = await send(linesOf(choose(startMenu(menu, 1), 'Gazpacho')))
  // Both are composed before either is sent, so each of them takes the main course to be missing.
  const [mine, theirs] = [await resume('Dorada a la plancha'), await resume('Secreto ibérico')]
  const sent = await Promise.allSettled([send(mine), send(theirs)])
  // Either of the two may win, hence the sorting. What matters is that exactly one gets through.
  expect(sent.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(sent.find(({ status }) => status === 'rejected')).toMatchObject({
    reason: {
      message: `Un compañero ya ha enviado «${mains.nombre}» del menú «${menu.nombre}». Quita esos platos del pedido.`,
    },
  })
  // Cancels whichever order won and keeps the first, so the main course is free again.
  await sql(
    `update comandas set estado = 'cancelada' where mesa_id = $1::text::uuid and id <> $2::text::uuid`,
    table,
    first,
  )
  await send(theirs)
  // The same lines that may have been refused are accepted now: 16.5 for Gazpacho and 3 for
  // Secreto.
  expect((await bill()).owed).toBe(19.5)
})

test('dishes of one menu that go at once from two orders leave its price on the third', async () => {
  const first = await send(linesOf(choose(startMenu(menu, 1), 'Gazpacho')))
  const second = await send(await resume('Dorada a la plancha'))
  await send(await resume('Flan casero'))
  const cancel = `update comandas set estado = 'cancelada' where id = $1::text::uuid`
  // One order is cancelled as a whole while the dish of another is removed. The price must not
  // come to rest on Dorada, which is going at the same moment.
  await Promise.all([sql(cancel, first), remove(second, 'Dorada a la plancha')])
  expect(await bill()).toEqual({ owed: 16.5, dishes: [['Flan casero 16.5']] })
})

test('an order keeps the prices of older dishes that do not say what their menu costs', async () => {
  // Drops precio_menu from the lines and gives them prices the menu does not have today, 14 and 0,
  // so a recalculation would be noticed.
  const older = linesOf(choose(startMenu(menu, 1), 'Gazpacho', 'Flan casero')).map(
    ({ precio_menu, ...line }, place) => ({ ...line, precio_unitario: place ? 0 : 14 }),
  )
  await send(older)
  expect((await bill()).dishes).toEqual([['Gazpacho 14', 'Flan casero 0']])
  await send(await resume('Secreto ibérico'))
  // The old 14 stands, and the new dish adds its supplement of 3. A menu priced anew would come to
  // 19.5.
  expect((await bill()).owed).toBe(17)
})
