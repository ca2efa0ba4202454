/** What the lines of an order may hold: every screen reads them, and one that none can show would empty them all. */
import { beforeAll, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import { setMenus, some } from '../../demo/orders.ts'
import { menuOfTheDay } from '../../demo/set-menus.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let waiter: Caller
let table: string
beforeAll(async () => {
  restaurant = await aRestaurant(db)
  ;[{ id: table }] = await sql<{ id: string }>(
    'insert into mesas (local_id) values ($1::text::uuid) returning id',
    restaurant,
  )
  waiter = await staff(db, restaurant, 'Camarero, Cajero')
})

const store = async (lines: unknown) =>
  (
    await sql<{ total: string }>(
      'insert into comandas (local_id, items) values ($1::text::uuid, $2::text::jsonb) returning total::text',
      restaurant,
      JSON.stringify(lines),
    )
  )[0].total

const dish = (more = {}) => ({ nombre: 'Sopa', precio_unitario: 5, ...more })
const chosen = { grupo: 'g', nombre: 'Grande', precio: 2 }

test.each<[string, unknown, string]>([
  ['no list', { nombre: 'Sopa' }, 'no es una lista'],
  ['nothing', [null], 'no es un producto'],
  ['a text', ['Sopa'], 'no es un producto'],
  ['no name', [{ precio_unitario: 5 }], 'Un producto: falta el nombre'],
  ['a number for a name', [dish({ nombre: 7 })], 'falta el nombre'],
  ['no units', [dish({ cantidad: 0 })], 'la cantidad no es válida'],
  ['units in words', [dish({ cantidad: 'dos' })], 'la cantidad no es válida'],
  ['a price in words', [dish({ precio_unitario: '5' })], 'el precio no es válido'],
  ['a price below 0', [dish(), dish({ nombre: 'Flan', precio: -1 })], 'Flan: el precio no es válido'],
  ['a price without end', [dish({ precio_base: 1e9 })], 'el precio no es válido'],
  ['an unknown state', [dish({ estado_item: 'volando' })], 'su estado no existe'],
  ['a note that is none', [dish({ notas: { sal: false } })], 'datos que no se entienden'],
  ['options that are none', [dish({ modifiers: [null] })], 'datos que no se entienden'],
  ['nor in the other list', [dish({ _modifiers_flat: [null] })], 'datos que no se entienden'],
  ['no list of chosen options', [dish({ opciones: null })], 'datos que no se entienden'],
  ['an option without a name', [dish({ opciones: [chosen, { precio: 1 }] })], 'datos que no se entienden'],
  ['options within options', [dish({ opciones: [[chosen]] })], 'datos que no se entienden'],
  ['a thousand options', [dish({ opciones: Array(1000).fill(chosen) })], 'datos que no se entienden'],
  ['a faulty dish in a menu', [dish({ isMenuHeader: true, subItems: [dish(), {}] })], 'falta el nombre'],
  ['a thousand dishes', Array(1000).fill(dish()), 'demasiado larga'],
  ['a picture in every dish', Array(20).fill(dish({ imagen_url: 'x'.repeat(60_000) })), 'demasiado larga'],
])('%s is refused', async (_what, lines, message) => {
  await expect(store(lines)).rejects.toThrow(message)
})

test('whatever the apps write is stored, and costs what it says', async () => {
  const option = { grupo: 'g', opcion: 'Poco hecho', precio: 0 }
  const lines: OrderLine[] = [
    some(2, 'Hamburguesa', 'en_cocina', { opciones: ['Al punto'] }),
    ...setMenus(menuOfTheDay, [['Gazpacho', 'Secreto ibérico', 'Para más tarde']], ['listo', 'entregado']),
    { ...dish(), producto_id: null, es_especial: true, categoria_id: null, estacion_id: null },
    // of a phone at the table: a set menu that carries its dishes
    {
      nombre: 'MENÚ: Día',
      precio_base: 12,
      cantidad: 1,
      isMenuHeader: true,
      subItems: [{ nombre: 'Flan', nota: 'PEDIR LATER' }],
    },
    { ...dish(), es_menu: true, sub_items: [dish({ estado_item: null })] },
    {
      nombre: 'Café',
      precio: 1.5,
      modifiers: ['Solo'],
      modificaciones: [option],
      estaciones_ids: null,
      comensal_id: null,
    },
    // what takes something off the bill
    dish({ nombre: 'Descuento: -10%', precio_unitario: -2, es_descuento: true }),
    dish({
      nombre: '💰 Cashback Ana',
      precio_unitario: -1,
      precio_base: -1,
      es_club_discount: true,
      club_meta: {},
    }),
    dish({ nombre: 'Descuento Saldo', precio_unitario: -1, es_fidelidad: true, is_cashback: true }),
    dish({ nombre: 'Flan (🎁 REGALO)', precio_unitario: 0, es_regalo: true }),
    // what costs nothing any more
    dish({ _cancelled: true }),
  ]
  const [hamburger] = lines
  expect(Number(await store(lines))).toBeCloseTo(
    2 * (hamburger.precio_unitario ?? 0) + 19.5 + 5 + 12 + 5 + 1.5 - 4,
  )
})

test('a total that comes along is not believed', async () => {
  const [{ total }] = await db.as(waiter, query =>
    query<{ total: string }>(
      `insert into comandas (local_id, mesa_id, items, total) values ($1::text::uuid, $2::text::uuid, $3::text::jsonb, 1)
       returning total::text`,
      [restaurant, table, JSON.stringify([dish()])],
    ),
  )
  expect(Number(total)).toBe(5)
})

test('a restaurant whose currency was given impossible decimals still sells', async () => {
  const decimalsOf = async (decimals: unknown) =>
    (
      await sql<{ decimals: number }>(
        'select private.decimals($1::text::jsonb) as decimals',
        JSON.stringify({ moneda_decimales: decimals }),
      )
    )[0].decimals
  expect(await Promise.all([0, 3, 1e300, -1e300, 'x', null].map(decimalsOf))).toEqual([0, 3, 4, 0, 2, 2])
})

test.each([0.5, 1e12, 1e300, 'x'])(
  'an order whose dish says that it was added as number %s can be ended',
  async anadido => {
    await db.as(waiter, query =>
      query(
        `insert into comandas (local_id, mesa_id, items) values ($1::text::uuid, $2::text::uuid, $3::text::jsonb)`,
        [restaurant, table, JSON.stringify([dish({ anadido })])],
      ),
    )
    await db.as(waiter, query => query(`select rpc_liberar_mesa($1::text::uuid, 'cancelar')`, [table]))
    expect(await sql('select estado from mesas where id = $1::text::uuid', table)).toEqual([
      { estado: 'libre' },
    ])
  },
)
