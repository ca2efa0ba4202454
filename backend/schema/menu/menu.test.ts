/** Changes of the menu: whole set menus, translations, the category tree and the order of lists. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Both are made anew before each test. The helpers below read them at the moment of the call, so a
 * test's queries run with the manager of its own restaurant.
 */
let restaurant: string
let manager: Caller
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  manager = await staff(db, restaurant, 'Manager')
})

/**
 * Values go in as strings, which is why the SQL casts them with $1::text::uuid and why lists are
 * passed as array literals such as {a,b}. Whatever a test reads or changes through here is subject
 * to the manager's rights.
 */
const rows = (sql: string, ...values: string[]) =>
  db.as(manager, query => query<Record<string, unknown>>(sql, values))
const save = (menu: object, caller = manager) =>
  db.as(caller, query => query('select guardar_menu($1::text::jsonb)', [JSON.stringify(menu)]))

/** The stored courses as "name: dish, dish". */
const courses = async (menu: string) =>
  (
    await rows(
      `select p.nombre || ': ' || coalesce(string_agg(i.nombre_libre, ', ' order by i.posicion), '') as course
       from menu_pases p left join menu_items i on i.pase_id = p.id
       where menu_id = $1::text::uuid group by p.id order by p.orden`,
      menu,
    )
  ).map(row => row.course)

test('a set menu is saved whole, keeps its ids, and a repeated save makes no second one', async () => {
  // The test picks these ids itself, so that later saves can name the same courses and dishes.
  // Ensalada gets none on purpose.
  const [soup, steak, first, second] = [randomUUID(), randomUUID(), randomUUID(), randomUUID()]
  const menu = {
    id: randomUUID(),
    local_id: restaurant,
    nombre: 'Menú del día',
    precio_base: 14.5,
    menu_pases: [
      {
        id: first,
        nombre: 'Primeros',
        menu_items: [
          { id: soup, nombre_libre: 'Sopa', traducciones: { en: { nombre_libre: 'Soup' } } },
          { nombre_libre: 'Ensalada' },
        ],
      },
      { id: second, nombre: 'Segundos', menu_items: [{ id: steak, nombre_libre: 'Filete', suplemento: 3 }] },
    ],
  }
  await save(menu)
  // The second save sends Ensalada without an id again. If such a dish were simply added, the
  // first course would now list it twice.
  await save(menu)
  expect(await courses(menu.id)).toEqual(['Primeros: Sopa, Ensalada', 'Segundos: Filete'])

  // the second course goes and its dish moves; what is not sent stays
  await save({
    ...menu,
    precio_base: 15,
    menu_pases: [
      { id: first, nombre: 'Platos', menu_items: [{ id: steak, nombre_libre: 'Filete' }, { id: soup }] },
    ],
  })
  // Segundos and Ensalada were left out of the last save, so they are gone. Filete has outlived
  // its old course because its id was sent under another one, and Sopa, sent as a bare id, has
  // kept its name.
  expect(await courses(menu.id)).toEqual(['Platos: Filete, Sopa'])
  // The last save named neither the supplement of Filete nor the translations of Sopa, so 3 and
  // "Soup" must still be there. Both dishes are in one course by now, so posicion alone puts
  // Filete first.
  expect(
    await rows(
      'select suplemento, traducciones from menu_items where id in ($1::text::uuid, $2::text::uuid) order by posicion',
      steak,
      soup,
    ),
  ).toEqual([
    { suplemento: '3', traducciones: {} },
    { suplemento: '0', traducciones: { en: { nombre_libre: 'Soup' } } },
  ])

  // only the version that was read is written over
  const [{ version }] = await rows('select version from menus where id = $1::text::uuid', menu.id)
  // The saves above carried no version and were accepted. One that carries a version must match
  // the stored one, and this is one behind.
  await expect(save({ ...menu, version: Number(version) - 1 })).rejects.toThrow('Otra persona')
  // The refused menu held the two original courses, so Primeros would be back if any of it had
  // been written.
  expect(await courses(menu.id)).toEqual(['Platos: Filete, Sopa'])

  // a dish of another menu cannot be taken, and nothing of the refused save stays
  const thief = { ...menu, id: randomUUID(), menu_pases: [{ menu_items: [{ id: soup }] }] }
  // The soup's id is already a primary key in the first menu, so inserting it under the new menu
  // collides.
  await expect(save(thief)).rejects.toThrow('menu_items_pkey')
  // The query has no filter: a row for the second menu, written before its dish collided, would
  // make the count 2. The whole save has to be undone, not just the dish.
  expect(await rows('select nombre from menus')).toHaveLength(1)
  // The manager has saved this very menu above, so the role is what makes the difference.
  await expect(save(menu, await staff(db, restaurant, 'Camarero'))).rejects.toThrow()
})

test('a new name drops the translations of the old one, unless it brings its own', async () => {
  const [{ id }] = await rows(
    `insert into productos (local_id, nombre, traducciones) values ($1::text::uuid, 'Pan', '{"en": {"nombre": "Bread"}}')
     returning id`,
    restaurant,
  )
  // The assignment is pasted into the statement as SQL, so it must come from the test itself.
  // Returning gives the row as stored, with whatever the database changed on the way.
  const change = async (set: string) =>
    (
      await rows(`update productos set ${set} where id = $1::text::uuid returning traducciones`, String(id))
    )[0].traducciones
  // An update that leaves the name alone must leave the translations alone too.
  expect(await change('precio_base = 2')).toEqual({ en: { nombre: 'Bread' } })
  expect(await change(`nombre = 'Pan de ajo'`)).toEqual({})
  const own = { en: { nombre: 'Toast' } }
  // Name and translations change in one statement here. Clearing them on every new name would lose
  // the ones that have just been sent.
  expect(await change(`nombre = 'Tostada', traducciones = '${JSON.stringify(own)}'`)).toEqual(own)
})

test('new categories follow the others in the order in which they are made', async () => {
  const place = await aRestaurant(db)
  const inOrder = async () => {
    const found = await db.withAllRights(query =>
      query<{ nombre: string }>(
        'select nombre from categorias where local_id = $1::text::uuid order by orden',
        [place],
      ),
    )
    return found.map(({ nombre }) => nombre)
  }
  // Takes an array literal, and unnest makes one row of each name, so several categories can be
  // born in a single statement.
  const add = (names: string) =>
    db.withAllRights(query =>
      query(`insert into categorias (local_id, nombre) select $1::text::uuid, unnest($2::text::text[])`, [
        place,
        names,
      ]),
    )
  await add('{Vinos}')
  // Two rows in one insert: a position worked out once for the statement would give Entrantes and
  // Carnes the same number, and their order would be left to chance.
  await add('{Entrantes,Carnes}')
  await add('{Bebidas}')
  expect(await inOrder()).toEqual(['Vinos', 'Entrantes', 'Carnes', 'Bebidas'])
})

test('categories have two levels', async () => {
  // Without a parent the category is stored with a null parent_id, which makes it a root.
  const make = async (name: string, parent = '') =>
    String(
      (
        await rows(
          `insert into categorias (local_id, nombre, parent_id)
           values ($1::text::uuid, $2, nullif($3, '')::uuid) returning id`,
          restaurant,
          name,
          parent,
        )
      )[0].id,
    )
  const move = (category: string, parent: string) =>
    rows('update categorias set parent_id = $2::text::uuid where id = $1::text::uuid', category, parent)
  const wines = await make('Vinos')
  const reds = await make('Tintos', wines)
  const desserts = await make('Postres')
  // Rioja would be on a third level, below Vinos and Tintos.
  await expect(make('Rioja', reds)).rejects.toThrow('"Tintos" ya es una subcategoría')
  // Here the moved category is a root itself, but Tintos hangs below it and would sink to the
  // third level.
  await expect(move(wines, desserts)).rejects.toThrow('"Vinos" tiene subcategorías')
  await expect(move(desserts, desserts)).rejects.toThrow()
  // Tintos has nothing below it, so it may change roots. This also prepares the deletion of its
  // new parent.
  await move(reds, desserts)
  // Deleting a root must not take its sub-categories along: Tintos stays and becomes a root.
  await rows('delete from categorias where id = $1::text::uuid', desserts)
  expect(await rows('select parent_id from categorias where id = $1::text::uuid', reds)).toEqual([
    { parent_id: null },
  ])

  const dragged = `{${reds},${wines}}`
  // The place in the list becomes orden, counted from 1. Tintos comes first in it although Vinos
  // was made earlier.
  await rows(`select guardar_orden('categorias', $1::text::uuid[])`, dragged)
  expect(await rows('select nombre, orden from categorias order by orden')).toEqual([
    { nombre: 'Tintos', orden: 1 },
    { nombre: 'Vinos', orden: 2 },
  ])
  const waiter = await staff(db, restaurant, 'Camarero')
  // The same list as before, sent by a waiter, so the refusal is due to the caller and not to the
  // data.
  await expect(
    db.as(waiter, query => query(`select guardar_orden('categorias', $1::text::uuid[])`, [dragged])),
  ).rejects.toThrow('No puedes cambiar la carta')
})

test('a new sub-category is cooked where its root is', async () => {
  const [root, child, bar] = [randomUUID(), randomUUID(), randomUUID()]
  await rows(
    `insert into categorias (id, local_id, nombre) values ($2::text::uuid, $1::text::uuid, 'Vinos')`,
    restaurant,
    root,
  )
  // Barra cooks the root category and Cocina cooks nothing, so an answer that names Cocina would
  // show a station picked without regard to the root.
  await rows(
    `insert into kds_stations (id, local_id, nombre, categorias_asignadas)
     values ($2::text::uuid, $1::text::uuid, 'Barra', array[$3::text::uuid]), (gen_random_uuid(), $1::text::uuid, 'Cocina', '{}')`,
    restaurant,
    bar,
    root,
  )
  // The insert says nothing of stations. The new id has to reach categorias_asignadas through the
  // parent.
  await rows(
    `insert into categorias (id, local_id, nombre, parent_id)
     values ($2::text::uuid, $1::text::uuid, 'Tintos', $3::text::uuid)`,
    restaurant,
    child,
    root,
  )
  expect(
    await rows('select id from kds_stations where $1::text::uuid = any (categorias_asignadas)', child),
  ).toEqual([{ id: bar }])
})

test('the dishes of a deleted category are still cooked where it was', async () => {
  const [starters, bar, terrace] = [randomUUID(), randomUUID(), randomUUID()]
  await rows(
    `insert into categorias (id, local_id, nombre) values ($2::text::uuid, $1::text::uuid, 'Picoteo')`,
    restaurant,
    starters,
  )
  // Ordinality numbers the ids from 1, so bar gets orden 1 and terrace 2. Both stations cook the
  // category.
  await rows(
    `insert into kds_stations (id, local_id, nombre, orden, categorias_asignadas)
     select id::uuid, $1::text::uuid, id, place, array[$2::text::uuid]
     from unnest($3::text[]) with ordinality stations (id, place)`,
    restaurant,
    starters,
    `{${bar},${terrace}}`,
  )
  // Aceitunas names no station and depends on its category for one, while Gilda has chosen the
  // terrace for itself.
  await rows(
    `insert into productos (local_id, nombre, categoria_id, estacion_id, estaciones_ids) values
       ($1::text::uuid, 'Aceitunas', $2::text::uuid, null, '{}'),
       ($1::text::uuid, 'Gilda', $2::text::uuid, $3::text::uuid, array[$3::text::uuid])`,
    restaurant,
    starters,
    terrace,
  )
  // Once the category is gone nothing links Aceitunas to a station, so the deletion has to write
  // the stations into the dish.
  await rows('delete from categorias where id = $1::text::uuid', starters)
  // Aceitunas gets both stations, with the one of lowest orden as its main one. Gilda keeps its
  // own choice and does not gain the bar. A dish left without a station would be missing from the
  // rows and fail the comparison.
  expect(
    await rows(
      `select nombre, categoria_id, estacion_id, estaciones_ids from productos
       where estacion_id is not null order by nombre`,
    ),
  ).toEqual([
    { nombre: 'Aceitunas', categoria_id: null, estacion_id: bar, estaciones_ids: [bar, terrace] },
    { nombre: 'Gilda', categoria_id: null, estacion_id: terrace, estaciones_ids: [terrace] },
  ])
})
