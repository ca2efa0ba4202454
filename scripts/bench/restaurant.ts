/** The restaurant that is measured: the demo's, on a busy night and after a busy year. */
import { cpSync } from 'node:fs'
import { type Dice, dice } from '../../backend/demo/dice.ts'
import { fillDemo } from '../../backend/demo/index.ts'
import { products, stationId } from '../../backend/demo/menu.ts'
import { some } from '../../backend/demo/orders.ts'
import { restaurantId } from '../../backend/demo/restaurant.ts'
import { add, idOf } from '../../backend/demo/rows.ts'
import type { Query } from '../../backend/server/database/index.ts'
import { openDatabase } from '../../backend/server/database/open.ts'
import { readSettings } from '../../backend/server/settings.ts'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { totalOf } from '../../domain/orders/prices.ts'
import type { Rows } from '../../domain/rows.ts'
import { temporaryFolder } from './service.ts'

/**
 * Builds data folders in a chain, each from a copy of the one before: the demo, then the full
 * house, and from that both the house with recipes and the one with a year of sales. Each is made
 * at most once in a process, and callers get the path of a folder whose database is closed again.
 * Whoever changes the data must work on a copy, since the same folder goes to every later caller
 * and is the start of the next in the chain.
 */
const minute = 60_000

/**
 * Only dishes with a fixed price that are also sold outside menus, so that a line can be made from
 * the name alone.
 */
const dishes = products.filter(product => product.precio_tipo === 'fijo' && !product.solo_menus)
/**
 * Nothing from the bar, as these dishes fill the orders that wait in the kitchen.
 */
const cooked = dishes.filter(dish => dish.estacion_id !== stationId('Barra'))

/** What a table sends to the kitchen: five dishes. */
export const fiveDishes = (roll: Dice, sentAt = new Date().toISOString()): OrderLine[] =>
  Array.from({ length: 5 }, () => ({
    ...some(1 + roll(2), cooked[roll(cooked.length)].nombre, 'en_cocina'),
    creado_el: sentAt,
  }))

/** Data folders to start the service on, made when first needed: the demo restaurant as it comes, … */
export const demo = once(() => make(async () => {}))
/** … with a large menu, all tables taken and a day's sales, … */
export const fullHouse = once(async () =>
  make(
    async query => {
      await fillHouse(query)
      // Comes last because the past is spread over the tables that fillHouse makes, and because
      // addPast switches triggers off for the rest of the transaction. It adds today only. The
      // year later adds days 364 to 1 on top of this folder, so no day is filled twice.
      await addPast(query, 0, 0)
    },
    await demo(),
  ),
)
/** … and what each dish is made of, … */
export const costedHouse = once(async () => make(fillRecipes, await fullHouse()))
/** … and with a year of sales. */
export const wholeYear = once(async () => make(query => addPast(query, 364, 1), await fullHouse()))

/**
 * Keeps the promise and not its result, so callers who come while the folder is still being made
 * wait for the same one. A failure is kept too: later calls get the same error.
 */
function once<Made>(make: () => Promise<Made>) {
  let made: Promise<Made> | undefined
  return () => {
    made ??= make()
    return made
  }
}

/**
 * The folder to start from is copied before the database opens on it. That works because make
 * closes its database before it hands out a path.
 */
async function make(fill: (query: Query) => Promise<void>, start?: string) {
  const folder = temporaryFolder()
  if (start) cpSync(start, folder, { recursive: true })
  const db = await openDatabase(readSettings({ DATA_DIR: folder }))
  await fillDemo(db, { others: false })
  // The whole filling is one call with all rights. addPast counts on that being one transaction,
  // since its temporary tables and its setting last until the commit.
  await db.withAllRights(fill)
  // the service's upkeep would have counted the rows by now
  await db.withAllRights(query => query('analyze'))
  await db.close()
  return folder
}

/** 400 products, and 60 tables of which each has a live order with five dishes in the kitchen. */
async function fillHouse(query: Query) {
  // Repeats the dishes under new names until there are 400 products. With 50 dishes, places 0 to
  // 49 would get the suffix 2 and place 50 the first dish again with a 3. The id is derived from
  // the name, so the names must differ.
  const more = Array.from({ length: 400 - products.length }, (_, place) => {
    const dish = dishes[place % dishes.length]
    const nombre = `${dish.nombre} ${Math.floor(place / dishes.length) + 2}`
    return { ...dish, id: idOf('product', nombre), nombre, modificadores_ids: [] }
  })
  await add(query, 'productos', more)

  const [{ id: room }] = await query<{ id: string }>(
    `insert into public.salones (local_id, nombre, orden) values ($1::text::uuid, 'Patio', -1) returning id`,
    [restaurantId],
  )
  // Tables without a room stay where they are, and so does MUR, which is left out of every count
  // and order here.
  await query(
    'update public.mesas set salon_id = $1::text::uuid where salon_id is not null and numero_mesa <> $2',
    [room, 'MUR'],
  )
  // A plain count is a bigint, which drivers may hand over as text; the cast keeps it a number for
  // the subtraction below.
  const [{ count }] = await query<{ count: number }>(
    `select count(*)::int as count from public.mesas where numero_mesa <> 'MUR'`,
  )
  // Adds what is missing to reach 60, eight to a row. The tenth new table has place 9, so it gets
  // number 109 and stands at 170, 160.
  await add(
    query,
    'mesas',
    Array.from({ length: 60 - count }, (_, place) => ({
      local_id: restaurantId,
      salon_id: room,
      numero_mesa: String(100 + place),
      capacidad: 4,
      pos_x: 40 + (place % 8) * 130,
      pos_y: 40 + Math.floor(place / 8) * 120,
    })),
  )

  // the demo's evening makes way
  await query(`delete from public.comandas where estado not in ('pagada', 'cancelada')`)
  // Must follow the insert above, so that the new tables get an order too.
  const tables = await query<{ id: string }>(
    `select id from public.mesas where numero_mesa <> 'MUR' order by id`,
  )
  const roll = dice(7)
  await add(
    query,
    'comandas',
    tables.map(({ id }, place) => {
      // Spreads the orders over the last half hour: the first was sent 2 minutes ago, and the
      // last, at place 59, 2 + 31.27 or about 33 minutes ago. The lines carry the same time as
      // their order.
      const sentAt = new Date(Date.now() - (2 + place * 0.53) * minute).toISOString()
      const items = fiveDishes(roll, sentAt)
      return {
        local_id: restaurantId,
        mesa_id: id,
        items,
        datos_cliente: { comensales: 1 + roll(6), creado_por: 'Lucía Romero' },
        creado_el: sentAt,
        impresa: true,
      }
    }) satisfies Partial<Rows['comandas']>[],
  )
}

/** 400 ingredients, and ten lines for each product: 4,000. */
async function fillRecipes(query: Query) {
  // Costs run from 1 to 19 and waste from 0 to 39 percent. Ingredient 45 costs 1 + 7 = 8 and loses
  // 5 percent.
  await query(
    `insert into public.ingredientes (local_id, nombre, coste_unidad, unidad_medida, merma_pct)
     select $1::text::uuid, 'Género ' || n, 1 + n % 19, 'kg', n % 40 from generate_series(1, 400) n`,
    [restaurantId],
  )
  // Lines that the demo brought would come on top of the ten, so they go first.
  await query('delete from public.escandallos where local_id = $1::text::uuid', [restaurantId])
  // Sorting by a hash of both ids gives each product its own choice of ten ingredients, without a
  // random function and without one ingredient twice in a dish.
  await query(
    `insert into public.escandallos (producto_id, ingrediente_id, cantidad_necesaria)
     select p.id, i.id, 0.05 from public.productos p
       cross join lateral (
         select id from public.ingredientes where local_id = p.local_id order by md5(p.id::text || id::text) limit 10
       ) i
     where p.local_id = $1::text::uuid`,
    [restaurantId],
  )
}

/** 411 orders a day: 150,000 a year. */
const seatingsADay = 206

/**
 * What was eaten and paid on the days from `from` to `to`, counted back from now; today is 0. Each seating ordered
 * twice and paid once, with a ticket.
 */
async function addPast(query: Query, from: number, to: number) {
  const roll = dice(11)
  // Only 500 different meals are made here, with totals from the same function that prices orders
  // elsewhere. The database then reuses them for all seatings, so a year needs no more data sent
  // than a day.
  const meals = Array.from({ length: 500 }, () => {
    const items = Array.from({ length: 2 + roll(5) }, () => ({
      ...some(1 + roll(3), dishes[roll(dishes.length)].nombre),
      creado_el: new Date().toISOString(),
    }))
    return { items, total: totalOf(items) }
  })
  // In this role Postgres fires no ordinary triggers and checks no foreign keys, until the
  // transaction ends. The inserts below must therefore agree among themselves and fill in all that
  // a trigger would have.
  await query(`set local session_replication_role = 'replica'`)
  // Ordinality counts from 1. Places have to run from 0 to 499 to match the remainders of 500 that
  // pick a meal.
  await query(
    `create temporary table meals on commit drop as
     select place::integer - 1 as place, meal -> 'items' as items, (meal -> 'total')::numeric as total
     from jsonb_array_elements($1::text::jsonb) with ordinality all_meals (meal, place)`,
    [JSON.stringify(meals)],
  )
  // One row for each seating, stored because the random ids must be the same in all four inserts
  // that follow. Days count down, so `from` may not be below `to`. Within a day, seating 0 is 11
  // hours back and seating 205 is 45 minutes back. Seating 10 of 60 tables takes the one at 1 + 70
  // % 60 = 11, as SQL arrays begin at 1. Numbers run on across days: day 364 has 0 to 205, day 363
  // starts at 206.
  await query(
    `create temporary table eaten on commit drop as
     select gen_random_uuid() as seating, gen_random_uuid() as first, gen_random_uuid() as second,
       gen_random_uuid() as ticket, gen_random_uuid() as payment, tables.ids[1 + n * 7 % cardinality(tables.ids)] as mesa_id,
       now() - make_interval(days => day, mins => 660 - n * 3) as at, n * 31 % 500 as one, n * 17 % 500 as other,
       (($1::text::integer - day) * $3::text::integer + n) as number, day > 0 as archived
     from generate_series($1::text::integer, $2::text::integer, -1) day,
       generate_series(0, $3::text::integer - 1) n,
       (select array_agg(id) as ids from public.mesas where numero_mesa <> 'MUR') tables`,
    [String(from), String(to), String(seatingsADay)],
  )
  await query(
    `insert into public.mesa_sesiones (id, local_id, mesa_id, estado, creado_el)
     select seating, $1::text::uuid, mesa_id, 'cerrada', at from eaten`,
    [restaurantId],
  )
  // Each seating becomes two rows here: the first order at its start and the second 25 minutes
  // later, both paid after 70 minutes. Seating 20 eats meal 620 % 500 = 120 first and meal 340
  // second.
  await query(
    `insert into public.comandas (id, local_id, mesa_id, sesion_id, estado, pagado, total, items, datos_cliente, creado_el,
       pagado_el, metodo_pago, kds_archivada, impresa)
     select send.id, $1::text::uuid, mesa_id, seating, 'pagada', true, m.total, m.items,
       jsonb_build_object('comensales', 2, 'creado_por', 'Lucía Romero', 'metodo_pago', 'Efectivo', 'pagado_el', at, 'pago_id', payment),
       at + send.later, at + interval '70 minutes', 'Efectivo', archived, true
     from eaten, lateral (values (first, one, interval '0'), (second, other, interval '25 minutes')) send (id, meal, later)
       join meals m on m.place = send.meal`,
    [restaurantId],
  )
  // The year in the ticket is `from`, not a calendar year. Numbers begin at 0 in each call, so
  // this is what keeps the tickets of today (0) apart from those of the year (364), which end up
  // in the same database.
  await query(
    `insert into public.tickets_fiscales (id, local_id, codigo_serie, ejercicio, numero_ticket, fecha_emision, fecha,
       total, base_imponible, cuota_iva, iva_desglose, items, emisor_nif, mesa_id, comandas_ids, hash_anterior,
       hash_actual, qr_contenido)
     select ticket, $1::text::uuid, 'PAST', $2::text::integer, number, at, at::date, a.total + b.total, 0, 0, '[]',
       a.items || b.items, 'B12345674', mesa_id, array[first], repeat('0', 64), repeat('1', 64), repeat('2', 150)
     from eaten join meals a on a.place = one join meals b on b.place = other`,
    [restaurantId, String(from)],
  )
  // Uses the payment id that the orders already carry in datos_cliente, and the ticket made just
  // above. Its amount joins both meals, as the ticket's does.
  await query(
    `insert into public.pagos (id, local_id, tipo_pago, metodo_pago, importe, items, comanda_id, mesa_id, mesa_sesion_id,
       numero_ticket, ticket_fiscal_id, creado_el)
     select payment, $1::text::uuid, 'completo', 'Efectivo', a.total + b.total, a.items || b.items, first, mesa_id, seating,
       'PAST-' || number, ticket, at + interval '70 minutes'
     from eaten join meals a on a.place = one join meals b on b.place = other`,
    [restaurantId],
  )
}
