/** The members of the club as their restaurant sees them. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Checks how the club ranks and divides the members of a restaurant, how staff search them, and
// how a manager gives away a menu. Before each test a new restaurant and its manager are made,
// because places and shares are counted over all members there and rows of another test would
// shift them. `join` writes the members, `find` reads them back as the manager unless told
// otherwise, and `segments` reduces that to names and segments.
startService()

let here: string
let manager: Caller
beforeEach(async () => {
  here = await aRestaurant(service.ground.db)
  manager = await staff(service.ground.db, here, 'Manager')
})

interface Member {
  nombre: string
  email?: string
  puntos?: number
  visitas?: number
  /** Days since the last visit. */
  ultima?: number
}

/** In the order in which they became members. */
const join = (members: Member[]) =>
  sql(
    `insert into clientes (local_id, nombre, email, puntos, visitas, ultima_visita, creado_el)
       select $1::text::uuid, m ->> 'nombre', m ->> 'email', coalesce((m ->> 'puntos')::int, 0),
         coalesce((m ->> 'visitas')::int, 0), now() - make_interval(mins => ((m ->> 'ultima')::numeric * 1440)::int),
         now() + make_interval(secs => place)
       from jsonb_array_elements($2::text::jsonb) with ordinality all_members (m, place)`,
    here,
    JSON.stringify(members),
  )

/**
 * The result is limited by `most`, but `puesto` and `total` in its rows don't depend on that
 * limit.
 */
const find = (search = '', order = 'puntos', most = 100, caller = manager) =>
  service.ground.db.as(caller, query =>
    query<{ id: string; nombre: string; segmento: string; puesto: number; total: number }>(
      'select * from socios_club($1::text::uuid, $2, $3, $4::text::int)',
      [here, order, search, String(most)],
    ),
  )

const segments = async () =>
  Object.fromEntries((await find()).map(({ nombre, segmento }) => [nombre, segmento]))

test('of eleven members two are VIP, the earlier one of equals, and the others go by visits and days', async () => {
  await join([
    { nombre: 'first', puntos: 900 },
    { nombre: 'second', puntos: 600 },
    { nombre: 'as good, but later', puntos: 600, visitas: 3 },
    { nombre: 'often here', puntos: 100, visitas: 3 },
    { nombre: 'often, few points', puntos: 99, visitas: 9, ultima: 29.9 },
    { nombre: 'lately', ultima: 29.9 },
    { nombre: 'long ago', ultima: 30.1 },
    ...['new', 'e', 'f', 'g'].map(nombre => ({ nombre })),
  ])
  // The cases sit close to the limits: 100 points with 3 visits is 'frecuente' while 99 points
  // with 9 visits isn't, and 29.9 days is 'ocasional' while 30.1 is 'inactivo'. Of the two with
  // 600 points the one who joined first is VIP. Somebody who never came is 'inactivo'.
  expect(await segments()).toMatchObject({
    first: 'vip',
    second: 'vip',
    'as good, but later': 'frecuente',
    'often here': 'frecuente',
    'often, few points': 'ocasional',
    lately: 'ocasional',
    'long ago': 'inactivo',
    new: 'inactivo',
  })
  // 0 is the usual value
  await service.ground.db.as(manager, query =>
    query(
      `insert into config_segmentos (local_id, vip_top_pct, vip_min_puntos, ocasional_max_dias)
       values ($1::text::uuid, 0, 700, 60) returning 1`,
      [here],
    ),
  )
  // With 700 points needed, 'second' drops out at 600 and, having no visits, falls to 'inactivo'.
  // With 60 days allowed, 30.1 is recent enough.
  expect(await segments()).toMatchObject({ first: 'vip', second: 'inactivo', 'long ago': 'ocasional' })
  const [figures] = await service.ground.db.as(manager, query =>
    query('select * from resumen_club($1::text::uuid)', [here]),
  )
  // The four segments add up to all members: 1 + 2 + 3 + 5 = 11.
  expect(figures).toMatchObject({ socios: 11, vip: 1, frecuente: 2, ocasional: 3, inactivo: 5 })
})

test('members are found by a part of the name or the e-mail, and keep their place among all', async () => {
  await join([
    { nombre: 'Mariana Núñez', puntos: 5 },
    { nombre: 'Pepe', email: 'ana@example.com', puntos: 50, visitas: 1 },
    { nombre: 'José 100%', puntos: 70 },
  ])
  const names = async (...wish: Parameters<typeof find>) =>
    (await find(...wish)).map(({ nombre, puesto, total }) => [nombre, puesto, total])
  // 'ana' is in the name Mariana and in Pepe's e-mail. The places 2 and 3 count José, whom the
  // search leaves out; the total counts the matches.
  expect(await names(' ANA ')).toEqual([
    ['Pepe', 2, 2],
    ['Mariana Núñez', 3, 2],
  ])
  expect(await names('nunez')).toEqual([['Mariana Núñez', 3, 1]])
  expect(await names('jose 100%')).toEqual([['José 100%', 1, 1]])
  // '_' and '%' are wildcards of LIKE; here they are searched for as plain characters.
  expect(await names('_')).toEqual([])
  // One row is asked for, yet the total is 3.
  expect(await names('', 'visitas', 1)).toEqual([['Pepe', 1, 3]])
  const cashier = await staff(service.ground.db, here, 'Cajero')
  await expect(find('', 'puntos', 1, cashier)).rejects.toThrow('No tienes permiso')
})

test('a menu that is given is free once, whatever stands on its stamp card, and it is known who gave it', async () => {
  await join([{ nombre: 'Eva' }])
  const [{ id }] = await find()
  const menuOf = async (restaurant: string) =>
    (
      await sql<{ id: string }>(
        `insert into menus (local_id, nombre, precio_base) values ($1::text::uuid, 'Del día', 12) returning id`,
        restaurant,
      )
    )[0].id
  const menu = await menuOf(here)
  const give = (key: string, which = menu) =>
    db.as(manager, query =>
      query('select current_stamps from regalar_menu_cliente($1::text::uuid, $2, $3::text::uuid)', [
        id,
        key,
        which,
      ]),
    )
  const key = randomUUID()
  expect(await give(key)).toEqual([{ current_stamps: 9 }])
  // A value that no gift leaves behind, so the next answer shows whether the repeated key added
  // anything.
  await sql('update menu_loyalty_cards set current_stamps = 4')
  expect(await give(key)).toEqual([{ current_stamps: 4 }])
  // A new key is a new gift, and its 9 stamps go on top of the 4: the card isn't merely set to
  // full.
  expect(await give(randomUUID())).toEqual([{ current_stamps: 13 }])
  await expect(give(randomUUID(), await menuOf(await aRestaurant(db)))).rejects.toThrow('ya no existe')
  const gifts = await sql(
    `select menu, e.rol from private.balance_changes join employees e on e.id = made_by where customer = $1::text::uuid`,
    id,
  )
  // Three calls succeeded but two gifts are recorded, as one was a repeat.
  expect(gifts).toEqual(Array(2).fill({ menu: 'Del día', rol: 'Manager' }))
})
