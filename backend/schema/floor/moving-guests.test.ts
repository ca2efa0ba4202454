/**
 * What becomes of all that is the guests' when they move, join others and leave. The lists come from the database: a column of
 * the tables, or a table that names a seating, is walked from its first day on.
 */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import { sumMoney } from '../../../domain/money.ts'
import { linesOfDiner, priceOfLines } from '../../../domain/orders/diner-bill.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { aRestaurant, callFunction, literal, nobody, staff } from '../../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import { takeOff } from '../../../tests/support/steps.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Each test gets its own restaurant, so names such as the codes' can be used again without
 * clashing.
 */
let restaurant: string
let cashier: Caller

beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cashier = await staff(db, restaurant, 'Cajero')
})

const call = <Answer = unknown>(name: string, given: object) => callFunction<Answer>(db, cashier, name, given)

/**
 * Puts the restaurant first in both lists, so that callers name only their own columns and names
 * and values stay aligned.
 */
const add = async (to: string, row: Record<string, unknown>) => {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]}) values (${[restaurant, ...Object.values(row)].map(literal)}) returning id`,
  )
  return id
}

/**
 * All tables may share a number, but each needs its own token, because that is how a phone finds
 * its table.
 */
const aTable = () => add('mesas', { numero_mesa: '1', qr_code_data: randomUUID() })

/**
 * Returns every column, because the walk below compares whole rows and not a chosen few.
 */
const rowOf = async (id: string) => (await sql(`select * from mesas where id = '${id}'`))[0]
const seatingOf = async (id: string) => (await rowOf(id)).sesion_actual_id as string
const billOf = (id: string) => call<TableBill>('rpc_cuenta_mesa', { p_mesa_id: id })

/**
 * With `p_juntar` false the guests take their seating to a free table; with true they merge into
 * the seating that is already there.
 */
const move = (p_mesa_origen: string, p_mesa_destino: string, p_juntar: boolean) =>
  call('rpc_cambiar_mesa', { p_mesa_origen, p_mesa_destino, p_juntar })

/**
 * The phone takes its token from the row of the table it joins, so the guest ends up at that table
 * and no other.
 */
async function join(table: string, name: string) {
  const { qr_code_data: tableToken } = await rowOf(table)
  const phone = { ...nobody, tableToken: String(tableToken) }
  const given = { p_nombre: name, p_device_id: `movil-de-${name}` }
  return callFunction<string>(db, phone, 'rpc_unirse_mesa', given)
}

const order = (mesa_id: string, ...dishes: object[]) =>
  add('comandas', { mesa_id, items: dishes.map(dish => ({ nombre: 'Paella', ...dish })) })

/** A code for a discount, used at the table. */
async function useCode(table: string, codigo: string, tipo_descuento: string, valor_descuento: number) {
  // The code is created first and then redeemed for the table's current seating, so the table must
  // already have guests.
  await add('tarjetas_regalo', { codigo, tipo_descuento, valor_descuento })
  const given = { p_sesion_id: await seatingOf(table), p_codigo: codigo, p_clave: randomUUID() }
  await call('rpc_canjear_regalo', { p_mesa_id: table, ...given })
}

const isGood = async (codigo: string) =>
  (
    await sql(`select estado from tarjetas_regalo where codigo = '${codigo}' and local_id = '${restaurant}'`)
  )[0].estado === 'activa'

// ---------------------------------------------------------------- the walk

/** What stays where it stands. All other columns are the guests'. */
const ofTheTable = [
  ...[
    'id',
    'local_id',
    'salon_id',
    'numero_mesa',
    'capacidad',
    'pos_x',
    'pos_y',
    'forma',
    'escala',
    'qr_code_data',
  ],
  ...['barra_ofrecida_el', 'ultima_sesion_id', 'version'],
]

/**
 * Works by exclusion: a column not listed above counts as the guests'. A new column is therefore
 * checked from the start, until someone declares it part of the table.
 */
const guestsIn = (row: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(row).filter(([column]) => !ofTheTable.includes(column)))

/** By table and column: whether it is kept when the guests have left. */
const namesSeating: Record<string, 'kept' | 'gone'> = {
  'comandas.sesion_id': 'kept',
  'pagos.mesa_sesion_id': 'kept',
  'comensales.sesion_id': 'kept',
  'private.benefit_uses.seating': 'kept',
  'mesas.sesion_actual_id': 'gone',
  'carrito_compartido.sesion_id': 'gone',
  'private.cart_lines.sesion_id': 'gone',
}

/**
 * Finds a column either by one of three names or by a foreign key to `mesa_sesiones`, so a
 * reference with another name is caught too. `nullif` turns the schema `public` into null and
 * `concat_ws` skips it, which gives `mesas.sesion_actual_id` but `private.cart_lines.sesion_id`,
 * as in the list above.
 */
const whatNamesSeatings = `
  select concat_ws('.', nullif(relnamespace::regnamespace::text, 'public'), relname, attname) as name
  from pg_attribute a join pg_class c on c.oid = attrelid
  where relkind = 'r' and relnamespace = any ('{public,private}'::regnamespace[]) and attnum > 0 and not attisdropped
    and (attname in ('sesion_id', 'mesa_sesion_id', 'sesion_actual_id') or exists (
      select from pg_constraint where confrelid = 'public.mesa_sesiones'::regclass and conrelid = c.oid and conkey[1] = attnum))`

/** How many rows name this seating, by table. */
const rowsNaming = async (seating: string) =>
  Object.fromEntries(
    await Promise.all(
      Object.keys(namesSeating).map(async name => {
        // Split at the last dot, because names in `private` have two:
        // `private.cart_lines.sesion_id` becomes the table `private.cart_lines` and the column
        // `sesion_id`.
        const [table, column] = [name.slice(0, name.lastIndexOf('.')), name.slice(name.lastIndexOf('.') + 1)]
        const [{ rows }] = await sql<{ rows: number }>(
          `select count(*)::int as rows from ${table} where ${column} = '${seating}'`,
        )
        return [name, rows]
      }),
    ),
  )

test('guests take all that is theirs to a free table, share it with those whom they join, and leave nothing behind', async () => {
  // The list must match the database before anything else is tried. A new column that names a
  // seating fails here until its fate is written down.
  const named = await sql<{ name: string }>(whatNamesSeatings)
  expect(named.map(({ name }) => name).sort(), 'say what becomes of it').toEqual(
    Object.keys(namesSeating).sort(),
  )
  const [first, second, third] = [await aTable(), await aTable(), await aTable()]
  // What an unused table looks like, taken before anyone sits there. Tables that the guests have
  // left are compared with it.
  const nothing = guestsIn(await rowOf(second))

  const ana = await join(first, 'Ana')
  // From here to the payment, each step fills a guest column or a table that names the seating, so
  // that the walk has something to follow.
  await order(first, { precio_unitario: 30 })
  const seating = await seatingOf(first)
  await useCode(first, 'TEN', 'percent', 10)
  await add('carrito_compartido', { mesa_id: first, sesion_id: seating, comensal_id: ana, item_data: {} })
  await sql(`insert into private.cart_lines (id, sesion_id) values (gen_random_uuid(), '${seating}')`)
  const member = await add('clientes', { nombre: 'Ana' })
  await sql(
    `update mesas set pax = 3, comensales = 3, llamada_camarero = true, cliente_id = '${member}' where id = '${first}'`,
  )
  // 30 € less the tenth from the code is 27, and a third of that is the 9 paid below.
  const { division } = await call<TableBill>('rpc_dividir_cuenta', {
    ...{ p_mesa_id: first, p_sesion_id: seating, p_partes: 3 },
  })
  await call('rpc_cobrar_parte', {
    ...{ p_mesa_id: first, p_sesion_id: seating, p_division: division?.id, p_parte: 1, p_importe: 9 },
    ...{ p_metodo_pago: 'Efectivo', p_idempotency_key: randomUUID() },
  })
  const theirs = guestsIn(await rowOf(first))
  const rows = await rowsNaming(seating)
  // Nothing may be empty or 0 here. A column left unset would look moved and cleared without being
  // either, so a new one has to be filled in the steps above.
  for (const [what, value] of Object.entries({ ...theirs, ...rows })) expect(value, what).toBeTruthy()

  // A move to a free table keeps the seating: the new table shows the same values, the old one is
  // blank, and each table has as many rows naming it as before.
  await move(first, second, false)
  expect(guestsIn(await rowOf(second))).toEqual(theirs)
  expect(guestsIn(await rowOf(first))).toEqual(nothing)
  expect(await rowsNaming(seating)).toEqual(rows)

  // The third table has its own seating with two guests, which must survive when the others join.
  await order(third, { nombre: 'Café', precio_unitario: 2 })
  await sql(`update mesas set pax = 2, comensales = 2 where id = '${third}'`)
  const others = await seatingOf(third)
  await move(second, third, true)
  // The hosts' seating stays and the guests add up, 3 + 2 = 5. The waiter's call, the member and
  // what was paid in parts come along. Whatever is not listed must be as at an unused table, so
  // the split of the old bill is gone.
  expect(guestsIn(await rowOf(third))).toEqual({
    ...nothing,
    estado: 'ocupada',
    sesion_actual_id: others,
    pax: 5,
    comensales: 5,
    llamada_camarero: true,
    cliente_id: member,
    pagado_en_partes: theirs.pagado_en_partes,
  })
  expect(guestsIn(await rowOf(second))).toEqual(nothing)
  // Every row has changed over to the hosts' seating and none names the old one. The one extra
  // order is the hosts' coffee.
  expect(Object.values(await rowsNaming(seating)).every(left => left === 0)).toBe(true)
  const joined = await rowsNaming(others)
  expect(joined).toEqual({ ...rows, 'comandas.sesion_id': rows['comandas.sesion_id'] + 1 })

  await call('rpc_liberar_mesa', { p_mesa_id: third, p_modo: 'cancelar' })
  expect(guestsIn(await rowOf(third))).toEqual(nothing)
  // Rows marked as kept stay with the seating in the same number once the guests have left, and
  // those marked as gone drop to 0.
  expect(await rowsNaming(others)).toEqual(
    Object.fromEntries(
      Object.entries(namesSeating).map(([name, fate]) => [name, fate === 'kept' ? joined[name] : 0]),
    ),
  )
})

// ---------------------------------------------------------------- money

test('joined guests owe together what they owed apart, each the own dishes, and what they order then costs its price', async () => {
  const [first, second] = [await aTable(), await aTable()]
  const [ana, luis] = [{ comensal_nombre: 'Ana' }, { comensal_nombre: 'Luis' }]
  await order(first, { precio_unitario: 30.05, ...ana }, { precio_unitario: 10.1, ...luis })
  await order(first, { precio_unitario: 5, ...ana })
  await useCode(first, 'TEN', 'percent', 10)
  const paella = await order(second, { precio_unitario: 12 })
  await useCode(second, 'FIVE', 'fixed', 5)
  // Read before the move, since afterwards there is only one bill.
  const apart = [await billOf(first), await billOf(second)].map(({ pendiente }) => pendiente)
  await move(first, second, true)
  const bill = await billOf(second)
  // The joined bill has no discount of its own, because the reductions belong to the dishes they
  // were given for. The coffee ordered below therefore adds its full 2 €.
  expect(bill).toMatchObject({ pendiente: sumMoney(apart), descuento: null })
  const ownOf = (nombre: string) => priceOfLines(bill, linesOfDiner(bill, { id: '', nombre })).amount
  // Ana has 35.05 of dishes, and a tenth less is 31.545, which comes out as 31.54. Luis pays 9.09
  // of 10.10. The other table's fixed discount touches neither.
  expect([ownOf('Ana'), ownOf('Luis')]).toEqual([31.54, 9.09])
  await order(second, { nombre: 'Café', precio_unitario: 2 })
  expect(await billOf(second)).toMatchObject({ pendiente: sumMoney([...apart, 2]) })

  // the one whose dishes are taken off is good again
  await takeOff(service, cashier, paella, { nombre: 'Paella', precio_unitario: 12 })
  // Only the 12 € paella carried FIVE, so that code can be used again. The dishes that TEN reduced
  // are still on the bill, so it stays used.
  expect([await isGood('TEN'), await isGood('FIVE')]).toEqual([false, true])
  // Fetched again because taking off the paella has changed both the amount and the orders. The
  // ids are joined into a Postgres array literal.
  const { sesion_id, comandas, pendiente } = await billOf(second)
  await call('rpc_cobrar_mesa', {
    ...{ p_mesa_id: second, p_sesion_id: sesion_id, p_comandas: `{${comandas.map(({ id }) => id)}}` },
    ...{ p_importe: pendiente, p_metodo_pago: 'Efectivo', p_idempotency_key: randomUUID() },
  })
  expect(await isGood('TEN')).toBe(false)
})

test('a percentage that joined guests have brought along counts only for the dishes that are left to them', async () => {
  const [first, second] = [await aTable(), await aTable()]
  const wine = { nombre: 'Vino', precio_unitario: 40 }
  const placed = await order(first, wine, { precio_unitario: 12 })
  await useCode(first, 'TEN', 'percent', 10)
  await order(second, { precio_unitario: 20 })
  await move(first, second, true)
  // 40 + 12 = 52 less a tenth is 46.80, and the hosts' 20 at full price makes 66.80.
  expect(await billOf(second)).toMatchObject({ pendiente: 66.8 })
  await takeOff(service, cashier, placed, wine)
  // Without the wine the tenth applies to 12 alone: 10.80 + 20 = 30.80. A reduction frozen at 5.20
  // when they joined would give 26.80.
  expect(await billOf(second)).toMatchObject({ pendiente: 30.8 })
})
