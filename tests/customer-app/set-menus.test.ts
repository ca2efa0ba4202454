/** Guests put set menus together on their phones, while the restaurant works and the network fails. */
import { randomUUID } from 'node:crypto'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import addMenusToCart from '../../backend/functions/add-menus-to-cart.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { account, callFunction } from '../support/callers.ts'
import { openDiner, sendCartAt, tableOf } from '../support/diner.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer, openRestaurant } from '../support/waiter.ts'

// The tests share one site, one restaurant and one menu, and stay apart by each sitting at a table
// number of its own. A test that changes the menu has to put it back, because those below it count
// on a price of 15 and on soup, steak and flan being there.
startSite()

let restaurant: string
// Runs once the whole module has been evaluated, which is why it can use `doneness`, `steak`,
// `menu` and `saveMenu` although they are declared further down. The product must exist before the
// menu is saved, since the menu refers to it.
beforeAll(async () => {
  restaurant = await openRestaurant(service, 8)
  // One statement writes both rows: Postgres carries out the insert in `with` although the main
  // query never reads from `made`. The steak costs 20 and its truffle 2 by themselves, so a price
  // that leaked into a menu would show in the totals.
  await sql(
    `with made as (insert into modificadores (id, local_id, nombre, opciones)
       values ('${doneness}', $1::text::uuid, 'Punto', '[{"nombre": "Al punto"}, {"nombre": "Trufa", "precio": 2}]'))
     insert into productos (id, local_id, nombre, precio_base, solo_menus, modificadores_ids)
     values ('${steak}', $1::text::uuid, 'Entrecot', 20, true, '{${doneness}}')`,
    restaurant,
  )
  await saveMenu(menu)
})

/**
 * Made here rather than by the database, so that the SQL, the menu and the orders sent by hand all
 * name the same rows.
 */
const [doneness, steak] = [randomUUID(), randomUUID()]
const dish = (nombre_libre: string, more: object = {}) => ({ id: randomUUID(), nombre_libre, ...more })
const [soup, salad, fish, flan] = [
  dish('Sopa'),
  dish('Ensalada'),
  dish('Pescado', { suplemento: 2.5 }),
  dish('Flan'),
]
/**
 * The one dish tied to a product: it has options to choose, and it leaves the menu when the
 * product is switched off. The others are mere names.
 */
const beef = dish('Entrecot', { producto_id: steak })
const [starters, mains, desserts] = [randomUUID(), randomUUID(), randomUUID()]
/**
 * The numbers are chosen so that each part of a price can be told apart. A whole menu with doubled
 * starters and fish costs 15 + 2 + 2.5 = 19.5; a half one with fish, and a second dish out of
 * another course, 9 + 2.5 + 3 = 14.5.
 */
const menu = {
  id: randomUUID(),
  nombre: 'Menú del día',
  precio_base: 15,
  precio_medio_menu: 9,
  permitir_platos_otros_pases: true,
  recargo_platos_otros_pases: 3,
  reglas_oro: [{ pase: 'Primeros', recargo: 2 }],
  menu_pases: [
    { id: starters, nombre: 'Primeros', incluido_en_medio_menu: false, menu_items: [soup, salad] },
    { id: mains, nombre: 'Segundos', menu_items: [beef, fish] },
    { id: desserts, nombre: 'Postre', menu_items: [flan, dish('Para más tarde')] },
  ],
}
/**
 * Adds `local_id` at the moment of the call, as the restaurant is unknown until `beforeAll` has
 * run. The ids stay the same from one call to the next, so a test can save a changed menu and
 * later save the first one again.
 */
const saveMenu = (saved: object) =>
  sql('select guardar_menu($1::text::jsonb)', JSON.stringify({ ...saved, local_id: restaurant }))

/**
 * A string must be the whole name of the button, so that it does not hit a longer name which
 * contains it; a pattern may match a part.
 */
const press = (phone: Page, name: string | RegExp) =>
  phone.getByRole('button', { name, exact: typeof name === 'string' }).click()
/**
 * Taps one after the other, in the order given. A name given three times is three units of that
 * dish.
 */
const choose = async (phone: Page, ...names: string[]) => {
  for (const name of names) await press(phone, `Añadir ${name}`)
}

/**
 * Gives one entry for each order of the table, so a test that expects a single entry also proves
 * that nothing was sent twice. Name and notes are joined, as in `Sopa: sin nueces`.
 */
async function kitchenHas(number: string) {
  const orders = await sql<{ items: OrderLine[]; total: number }>(
    `select items, total::float from comandas where mesa_id = (select id from mesas where numero_mesa = $1)`,
    number,
  )
  // The ids of the menus are random, so each is replaced by its place of first appearance: lines
  // with the ids a, a, b become 0, 0, 1. A Set keeps the order in which values were added.
  const menus = [...new Set(orders.flatMap(({ items }) => items.map(line => line.parent_menu_id)))]
  return orders.map(({ items, total }) => ({
    total,
    dishes: items.map(line => [
      menus.indexOf(line.parent_menu_id),
      [line.nombre, line.notas].filter(Boolean).join(': '),
      line.estado_item,
      line.precio_unitario,
    ]),
  }))
}

test('menus of every kind reach the kitchen once, course by course, and a dessert is chosen at the end', async () => {
  const phone = await openDiner(browser, service, '1', 'Ana')
  await press(phone, 'Menú Día')
  await press(phone, 'Un menú más')
  // With two menus and doubled starters the course takes four dishes, the mains and the desserts
  // two each.
  await phone.getByLabel('x2 platos de Primeros').check()
  // The steak comes last because it opens a dialog for its options, which has to be saved before
  // the next dish can be tapped.
  await choose(phone, 'Sopa', 'Sopa', 'Sopa', 'Ensalada', 'Entrecot')
  // the first one is chosen, a tap does not take it back, and none of them costs anything
  const options = phone.getByRole('dialog', { name: 'Entrecot' })
  await options.getByText('Al punto').tap()
  expect(await options.innerText()).not.toContain('€')
  await press(phone, 'Guardar')
  await choose(phone, 'Pescado', 'Para más tarde')
  // Two menus need two desserts and only one is chosen: pressing the unfinished button names the
  // course that lacks a dish.
  await press(phone, /Selecciona 1 más/)
  await phone.getByText('Faltan platos en: Postre').waitFor()
  await choose(phone, 'Para más tarde')
  // Two menus at 15, the doubled starters at 2 for each, and the fish at 2.5: 30 + 4 + 2.5 =
  // 36.50.
  await press(phone, /Pedido completo.*36\.50€/)
  // The lost answer and the double click each invite a second request for the same menus. Were
  // they added again, the message, the lines in the kitchen and the total of 51 would all be
  // wrong.
  await loseNextAnswer(phone, '**/functions/add-menus-to-cart')
  await phone.getByRole('button', { name: 'Añadir al pedido' }).dblclick()
  await phone.getByText('2 menús añadidos al carrito').waitFor()

  await press(phone, 'Menú Día')
  // The half menu leaves out the starters, which are marked as not included, so that only a main
  // and a dessert are asked for.
  await press(phone, '½ Menú')
  await choose(phone, 'Pescado')
  // Looked up inside the dessert course, because the name of the button does not say to which
  // course it belongs.
  await phone.locator(`#pase-${desserts}`).getByRole('button', { name: 'Elegir de otro pase' }).tap()
  await phone.getByRole('dialog', { name: 'Elegir de otro pase' }).getByLabel('Añadir Pescado').tap()
  await press(phone, 'Hecho')
  // 9 for the half menu, 2.5 for the fish as a main, and 3 for the fish in place of a dessert.
  // That second fish pays the surcharge for another course, not its own supplement on top.
  await press(phone, /Pedido completo.*14\.50€/)
  await press(phone, 'Añadir al pedido')
  await phone.getByText('1 menú añadido al carrito').waitFor()
  await press(phone, /Mi Pedido/)
  // The second note button belongs to the second menu. Its note is expected on all four dishes of
  // that menu and on none of the others.
  await phone.getByRole('button', { name: 'Añadir nota especial' }).nth(1).click()
  await phone.getByLabel('Nota para cocina').fill('sin nueces')
  await press(phone, 'Guardar')
  await phone.getByText('Nota: sin nueces').waitFor()
  await press(phone, 'Volver a la carta')
  await sendCartAt(service, '1')
  // The lines the kitchen should have, with what changes between the checks as parameters. The
  // price of a menu sits on its first line and the others carry only their surcharges: 15 + 2,
  // then 15 + 2 + 2.5, then 11.5 + 3, which makes 51.
  const menus = (
    firstDessert: unknown[],
    secondDessert: unknown[],
    later = 'en_espera',
    now = 'en_cocina',
  ) => [
    [0, 'Sopa', now, 15],
    [0, 'Sopa', now, 2],
    [0, 'Entrecot: Al punto', later, 0],
    [0, ...firstDessert],
    [1, 'Sopa: sin nueces', now, 15],
    [1, 'Ensalada: sin nueces', now, 2],
    [1, 'Pescado: sin nueces', later, 2.5],
    [1, ...secondDessert],
    [2, 'Pescado', now, 11.5],
    [2, 'Pescado (Segundos)', later, 3],
  ]
  const waiting = ['Para más tarde', 'en_espera', 0]
  const noted = ['Para más tarde: sin nueces', 'en_espera', 0]
  expect(await kitchenHas('1')).toEqual([{ total: 51, dishes: menus(waiting, noted) }])

  // chosen before the mains have come, it waits for them
  await chooseDessert(phone, 'La Cuenta', 'Con Sopa, Ensalada, Pescado Nota: sin nueces')
  const early = ['Flan: sin nueces', 'en_espera', 0]
  // Only the name of the dessert has changed: it takes the place of the line that was waiting,
  // keeps the note, and adds nothing to the 51.
  expect(await kitchenHas('1')).toEqual([{ total: 51, dishes: menus(waiting, early) }])

  // Marks as served whatever is not a dessert still to be chosen. `order by place` keeps the lines
  // in their order, which the comparison by position depends on.
  await sql(`update comandas set items = (select jsonb_agg(case when line ->> 'nombre' = 'Para más tarde' then line
    else line || '{"estado_item": "servido"}' end order by place) from jsonb_array_elements(items) with ordinality l (line, place))`)
  await loseNextAnswer(phone, '**/functions/choose-menu-dessert')
  // Only the first menu lacks its dessert by now, so no menu has to be picked. Its other dishes
  // are served, and the flan goes to the kitchen at once instead of waiting.
  await chooseDessert(phone, 'Menú Día')
  const served = ['Flan: sin nueces', 'servido', 0]
  expect(await kitchenHas('1')).toEqual([
    { total: 51, dishes: menus(['Flan', 'en_cocina', 0], served, 'servido', 'servido') },
  ])
})

/** `tap` is what reminds of it, `menu` how the one is called that it belongs to, where several lack theirs. */
async function chooseDessert(phone: Page, tap: string, menu?: string) {
  await press(phone, tap)
  await press(phone, 'Pedir ahora')
  if (menu) await press(phone, menu)
  await choose(phone, 'Flan')
  await press(phone, /Pedido completo/)
  await phone.getByText('¡Postre pedido!').waitFor()
  // Waits until the notice has gone, or a second call could take the old one for its own and
  // return before its dessert is ordered.
  await phone.getByText('¡Postre pedido!').waitFor({ state: 'detached' })
}

test('who has paid a menu still chooses its dessert when others sit at the table', async () => {
  const eva = await openDiner(browser, service, '4', 'Eva')
  await press(eva, 'Menú Día')
  await choose(eva, 'Sopa', 'Pescado', 'Para más tarde')
  await press(eva, /Pedido completo/)
  await press(eva, 'Añadir al pedido')
  await eva.getByText('1 menú añadido al carrito').waitFor()
  await sendCartAt(service, '4')
  // Charges the table in the database, with the orders and the amount that its own bill gives, so
  // that Eva's phone learns of the payment from outside.
  await sql(`select private.charge_table(id, sesion_actual_id, (private.bill_of(m)).orders, (private.bill_of(m)).due,
    'Tarjeta (QR)', '${randomUUID()}', null, null, 0, 0) from mesas m where numero_mesa = '4'`)
  // Luis has to come after the payment: Eva's dessert is then to be found at a table where someone
  // else sits.
  await openDiner(browser, service, '4', 'Luis')
  await eva.getByText('1x Postre (por elegir)').waitFor()
  await press(eva, 'Elegir el postre')
  await choose(eva, 'Flan')
  await press(eva, /Pedido completo/)
  await eva.getByText('1x Flan (saldrá después)').waitFor()
  await eva.getByText('¡Gracias por visitarnos!').waitFor()
})

test('what the restaurant changes meanwhile leaves the menus, and the diner hears of it', async () => {
  const phone = await openDiner(browser, service, '2', 'Luis')
  await press(phone, 'Menú Día')
  // The steak is tapped last and its options are left open on purpose, so that the change of the
  // menu arrives in the middle of that choice.
  await choose(phone, 'Flan', 'Sopa', 'Entrecot')
  const [first, ...rest] = menu.menu_pases
  // Two changes in one: the soup goes, and the price rises from 15 to 16.
  await saveMenu({ ...menu, precio_base: 16, menu_pases: [{ ...first, menu_items: [salad] }, ...rest] })
  await phone.getByText('Ya no se puede elegir: Sopa.').waitFor()
  // the options that were being chosen meanwhile are not lost
  await phone.getByText('Trufa').tap()
  await press(phone, 'Guardar')
  await phone.getByRole('listitem').filter({ hasText: 'Trufa' }).waitFor()
  await choose(phone, 'Ensalada')

  // The new price, with nothing for the truffle, although it costs 2 on its own.
  await phone.getByRole('button', { name: /Pedido completo.*16\.00€/ }).waitFor()
  // Switches off the product, not the menu: the dish tied to it is dropped from what was chosen,
  // and one main is missing again.
  await sql(`update productos set activo = false where id = '${steak}'`)
  await phone.getByText('Ya no se puede elegir: Entrecot.').waitFor()
  await press(phone, /Selecciona 1 más/)
  expect(await phone.getByLabel('Añadir Entrecot').isDisabled()).toBe(true)

  await sql('update menus set activo = false')
  await phone.getByText('«Menú del día» ya no está disponible.').waitFor()
  await phone.getByRole('dialog', { name: 'Menú del día' }).waitFor({ state: 'detached' })
  await sql('update productos set activo = true')
  // The menu was switched off above, so it is saved as active, and with its first price and its
  // soup, for the tests that follow.
  await saveMenu({ ...menu, activo: true })
})

// ---------------------------------------------------------------- what a page could send

const plain = (course: string, { id }: { id: string }, more: object = {}) => ({
  course,
  dish: id,
  options: [],
  units: 1,
  ...more,
})
/**
 * An order that is accepted as it stands: one whole menu without any surcharge, so 15. Each
 * refused case below changes as little of it as it can. The main is at index 1, which is the one
 * that `with(1, …)` replaces.
 */
const order = {
  menu: menu.id,
  size: 1,
  half: false,
  doubled: [],
  dishes: [plain(starters, soup), plain(mains, beef), plain(desserts, flan)],
  total: 15,
}

/**
 * Joins the table as Eva and sends the order without a page in between, so that it is the server
 * which has to refuse. `wanted` is spread last and thus wins over the valid order and even over
 * the ids. The ids are new on each call, so no call passes for a repetition of an earlier one.
 */
async function put(number: string, wanted: object, bearer?: string) {
  const { caller } = await tableOf(service, number)
  await callFunction(service.ground.db, caller, 'rpc_unirse_mesa', {
    p_nombre: 'Eva',
    p_device_id: 'movil-de-eva',
  })
  const response = await fetch(`${service.url}/functions/add-menus-to-cart`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'x-table-token': caller.tableToken,
      ...(bearer && { authorization: `Bearer ${bearer}` }),
    },
    body: JSON.stringify({ device_id: 'movil-de-eva', ids: [randomUUID()], ...order, ...wanted }),
  })
  return response.status
}

// Each case breaks one rule and leaves the rest valid. The fish, for instance, would make 17.5,
// but the total still says 15; and the mains have no rule that lets them be doubled, as the
// starters do.
test.each<[string, object]>([
  ['a price of its own', { total: 1 }],
  ['fewer dishes than the menu has', { dishes: order.dishes.slice(1) }],
  ['more dishes than the menu has', { dishes: [...order.dishes, plain(starters, salad)] }],
  ['a course twice that is served once', { doubled: [mains], dishes: [...order.dishes, plain(mains, beef)] }],
  [
    'an option that the dish does not have',
    { dishes: order.dishes.with(1, plain(mains, beef, { options: [{ group: doneness, name: 'Crudo' }] })) },
  ],
  ['a dish without its surcharge', { dishes: order.dishes.with(1, plain(mains, fish)) }],
  ['fewer menus than lines', { ids: [randomUUID(), randomUUID()] }],
])('a page cannot order %s', async (_what, wanted) => {
  expect(await put('3', wanted)).toBeGreaterThanOrEqual(400)
  // The query selects no columns, yet a row would still come back as an empty object, so an empty
  // list means that the cart has no lines.
  expect(
    await sql('select from carrito_compartido c join mesas m on m.id = mesa_id where numero_mesa = $1', '3'),
  ).toEqual([])
})

test('a menu is ordered in its hours only', async () => {
  // A single date long past, so the menu is outside its hours whenever the test runs. An empty
  // list, further down, sets no limits.
  const never = [{ tipo: 'fecha', fecha_inicio: '2020-01-01', inicio: '13:00', fin: '16:00' }]
  await sql('update menus set franjas_horarias = $1::text::jsonb', JSON.stringify(never))
  expect(await put('7', {})).toBe(409)
  await sql(`update menus set franjas_horarias = '[]'`)
  expect(await put('7', {})).toBe(200)

  // another one of it costs what it costs by then
  const { caller } = await tableOf(service, '7')
  const [{ id }] = await sql<{ id: string }>(
    'select c.id::text from carrito_compartido c join mesas m on m.id = mesa_id where numero_mesa = $1',
    '7',
  )
  // The number is the quantity wanted in the end, not how many to add.
  const more = (p_cantidad: number) =>
    callFunction(service.ground.db, caller, 'rpc_cantidad_en_carrito', {
      p_device_id: 'movil-de-eva',
      p_id: id,
      p_cantidad,
    })
  await more(2)
  await sql('update menus set precio_base = precio_base + 1')
  // The line holds two at the old price. A third is refused after the rise, while going down to
  // one is still allowed.
  await expect(more(3)).rejects.toThrow('ha cambiado de precio')
  await more(1)
  await sql('update menus set precio_base = precio_base - 1')
})

test('a full stamp card pays for one of the menus that its member orders', async () => {
  const { ground } = service
  const { caller, id } = await tableOf(service, '8')
  const { claims } = await account(ground.db, 'eva@casa.es')
  const eva = { ...caller, claims }
  const device_id = 'movil-de-eva'
  const member = await callFunction<{ id: string }>(ground.db, eva, 'rpc_entrar_club', {
    p_device_id: device_id,
  })
  await sql(
    `insert into menu_loyalty_cards (restaurant_id, customer_id, menu_id, menu_nombre, current_stamps)
     values ($1::text::uuid, $2::text::uuid, $3::text::uuid, 'Menú del día', 9)`,
    restaurant,
    member.id,
    menu.id,
  )
  // The rows are read back in order of id, so the ids are sorted to make it certain which menu
  // comes first.
  const ids = [randomUUID(), randomUUID()].sort()
  // Units count for all the menus together: two menus need two of each dish. The total sent is the
  // full 30, and the free menu is taken off only on the server.
  const dishes = order.dishes.map(one => ({ ...one, units: 2 }))
  const two = { device_id, ids, ...order, size: 2, dishes, total: 30 }
  await addMenusToCart(two, eva, ground)
  // The same ids once more, as a phone does that got no answer: there must still be two rows, and
  // one free menu, not two.
  await addMenusToCart(two, eva, ground)
  const rows = await sql<{ item: OrderLine }>(
    'select item_data as item from carrito_compartido where mesa_id = $1::text::uuid order by id',
    id,
  )
  // The free menu costs 0 and remembers its price of 15; the paid one has no such memory.
  expect(rows.map(({ item }) => [item.precio_base, item._original_price])).toEqual([
    [0, 15],
    [15, undefined],
  ])
  const now = await callFunction(ground.db, eva, 'rpc_mi_mesa', { p_device_id: device_id })
  expect(now).toMatchObject({ con_carrito: { total: 15 } })
})

test('a dish that is looked at inside a set menu is not sold on top of it', async () => {
  // The steak may now be sold by itself, so the missing button can only be due to the menu from
  // which the dish is looked at.
  await sql('update productos set solo_menus = false where id = $1::text::uuid', steak)
  const phone = await openDiner(browser, service, '6', 'Ana')
  await press(phone, 'Menú Día')
  await press(phone, 'Ver Entrecot')
  const sheet = phone.getByRole('dialog', { name: 'Entrecot' })
  await sheet.getByText('Se sirve dentro del menú').waitFor()
  // `count` does not wait, hence the wait for the sheet's text just before.
  expect(await sheet.getByRole('button', { name: 'Añadir al Carrito' }).count()).toBe(0)
})
