/** Seatings and orders: what opening, freeing, moving and late writes do to them. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { account, aRestaurant, staff } from '../../../tests/support/callers.ts'
import { db, service, startService } from '../../../tests/support/site.ts'
import { take, takeOff } from '../../../tests/support/steps.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

/**
 * Filled in again before each test. The helpers below read them when they are called, so none of
 * them can be used while the file is still loading.
 */
let restaurant: string
let waiter: Caller
let kitchen: Caller

// Nothing here empties the database between tests. A restaurant of its own lets each test reuse
// table numbers such as '1', and lets it read a whole table as its staff and meet only its own
// rows.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  waiter = await staff(db, restaurant, 'Camarero')
  kitchen = await staff(db, restaurant, 'Cocina')
})

/**
 * Puts the table in directly, without opening it, so no seating belongs to it yet. The double cast
 * declares the parameter as text, so the plain string is sent and the database turns it into a
 * uuid.
 */
const aTable = async (number: string) =>
  (
    await db.withAllRights(query =>
      query<{ id: string }>(
        'insert into mesas (local_id, numero_mesa) values ($1::text::uuid, $2) returning id',
        [restaurant, number],
      ),
    )
  )[0].id

/**
 * Gives back the id of the seating, which is what the tests compare. A missing number of diners
 * has to stay a real null: String(null) would send the word 'null', which the cast to int refuses.
 */
const open = async (table: string, diners: number | null = null) => {
  const [{ answer }] = await db.as(waiter, query =>
    query<{ answer: { sesion: { id: string } } }>(
      'select rpc_abrir_mesa($1::text::uuid, $2::text::uuid, $3::text::int) as answer',
      [table, restaurant, diners === null ? null : String(diners)],
    ),
  )
  return answer.sesion.id
}

/**
 * A total of 0 sends an empty list of lines, any other total one Paella at that price. Of the JSON
 * in more, the state alone is read, and 'en_cocina' stands in when it is absent. The insert names
 * no sesion_id, so the seating that comes back was filled in by the database.
 */
const order = async (table: string, total: number, more = '{}') =>
  (
    await db.as(waiter, query =>
      query<{ id: string; sesion_id: string }>(
        `insert into comandas (local_id, mesa_id, items, estado)
         select $1::text::uuid, $2::text::uuid, $3::text::jsonb, coalesce($4::text::jsonb ->> 'estado', 'en_cocina')
         returning id, sesion_id`,
        [
          restaurant,
          table,
          JSON.stringify(total ? [{ nombre: 'Paella', precio_unitario: total }] : []),
          more,
        ],
      ),
    )
  )[0]

/**
 * The ids are joined by commas inside braces, so ['a', 'b'] becomes '{a,b}', the way Postgres
 * writes an array. Leaving known out sends null, which is not the same as an empty list, '{}'.
 */
const free = (table: string, mode: string, known?: string[]) =>
  db.as(waiter, query =>
    query('select rpc_liberar_mesa($1::text::uuid, $2, $3::text::uuid[])', [
      table,
      mode,
      known ? `{${known}}` : null,
    ]),
  )

const move = (from: string, to: string, join: boolean) =>
  db.as(waiter, query =>
    query('select rpc_cambiar_mesa($1::text::uuid, $2::text::uuid, $3::text::boolean)', [
      from,
      to,
      String(join),
    ]),
  )

/**
 * A table name cannot be a query parameter, so it is written into the statement, and the union
 * type keeps it to these three names. An id that is not found gives undefined, and the
 * expectations on it then fail.
 */
const row = async (table: 'mesas' | 'comandas' | 'mesa_sesiones', id: string) =>
  (await db.withAllRights(query => query(`select * from ${table} where id = $1::text::uuid`, [id])))[0]

test('devices that open a table at once share one seating, and the next guests get another', async () => {
  const table = await aTable('1')
  // The first call opens the table alone with 4 diners. The two that follow run at the same time,
  // one without a number and one with 2. All three must name one seating, and pax must still be 4,
  // so a later opening does not overwrite the first count.
  const seatings = [await open(table, 4), ...(await Promise.all([open(table), open(table, 2)]))]
  expect(new Set(seatings).size).toBe(1)
  expect(await row('mesas', table)).toMatchObject({
    estado: 'ocupada',
    sesion_actual_id: seatings[0],
    pax: 4,
  })

  // Leaves on the table what belongs to one party: a discount and a call for the waiter. Freeing
  // has to clear all of it, or the next guests would start with it. There is no condition, so it
  // touches each table in the database.
  await db.withAllRights(query =>
    query(
      `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%', llamada_camarero = true`,
    ),
  )
  await free(table, 'estricto')
  expect(await row('mesas', table)).toMatchObject({
    estado: 'libre',
    sesion_actual_id: null,
    pax: null,
    descuento_aplicado: false,
    valor_descuento_actual: null,
    llamada_camarero: false,
  })
  // The seating is closed but its row is kept, so it can still be looked up by id after the table
  // has let go of it.
  expect(await row('mesa_sesiones', seatings[0])).toMatchObject({ estado: 'cerrada' })
  expect(await open(table)).not.toBe(seatings[0])
})

test('an unpaid order keeps its table busy unless it is cancelled; the empty order of the opening does not', async () => {
  const table = await aTable('1')
  const seating = await open(table)
  // This order has no lines and the state 'abierta'. It must not count as unpaid, but it must not
  // outlive the seating either: it is cancelled along with the paella below.
  const empty = await order(table, 0, '{"estado": "abierta"}')
  const paella = await order(table, 15)
  expect(paella.sesion_id).toBe(seating)
  // The 15 is still owed, so the strict mode refuses. The refusal has to leave the order in place,
  // because the next step cancels that same order.
  await expect(free(table, 'estricto')).rejects.toThrow('La mesa tiene comandas sin cobrar.')
  await free(table, 'cancelar')
  expect(await row('comandas', paella.id)).toMatchObject({ estado: 'cancelada', pagado: false })
  expect(await row('comandas', empty.id)).toMatchObject({ estado: 'cancelada' })

  // one that was on its way while the table was freed is not lost: it opens the table again
  const late = await order(table, 8)
  // The table was free when this order arrived, so the database had to begin a seating for it.
  // Comparing with late.sesion_id shows that the table and the order point at the same one.
  expect(await row('mesas', table)).toMatchObject({ estado: 'ocupada', sesion_actual_id: late.sesion_id })
})

test('freeing a table cancels the orders that the question named, and no other', async () => {
  const table = await aTable('1')
  // Nobody calls open here: the first order that arrives seats the table, and the two after it
  // join that seating.
  const empty = await order(table, 0, '{"estado": "abierta"}')
  const known = await order(table, 15)
  const late = await order(table, 8)
  // The list names the order of 15 but not the later one of 8. The whole call fails instead of
  // cancelling the part it knows, which is why the known order is still 'en_cocina' afterwards.
  await expect(free(table, 'cancelar', [known.id])).rejects.toThrow('Ha entrado una comanda nueva en la mesa')
  expect(await row('comandas', known.id)).toMatchObject({ estado: 'en_cocina' })
  // Now both orders with dishes are named. The empty one is not on the list and does not hold the
  // call up; it is cancelled with the rest.
  await free(table, 'cancelar', [known.id, late.id])
  expect(await row('comandas', empty.id)).toMatchObject({ estado: 'cancelada' })
})

test('what was begun for one party is not done to the next one', async () => {
  const [table, other] = [await aTable('1'), await aTable('2')]
  // The id of the first party is kept on purpose. Both calls below pass it as their last argument,
  // after the table has been freed and taken by somebody else.
  const seating = await open(table)
  await free(table, 'cancelar')
  const next = await open(table)
  // The first call does not use $2, and Postgres cannot tell the type of a parameter that a
  // statement skips. That is why the select below adds $2::text as a second column, so that both
  // calls can share one list of values.
  for (const late of [
    "rpc_liberar_mesa($1::text::uuid, 'cancelar', '{}', $3::text::uuid)",
    'rpc_cambiar_mesa($1::text::uuid, $2::text::uuid, false, $3::text::uuid)',
  ])
    await expect(
      db.as(waiter, query => query(`select ${late}, $2::text`, [table, other, seating])),
    ).rejects.toThrow('En la mesa hay ya otros clientes.')
  expect(await row('mesas', table)).toMatchObject({ sesion_actual_id: next })
})

test('a move takes the unpaid orders and the guests along, a join adds the guests up', async () => {
  const [two, five, seven] = [await aTable('2'), await aTable('5'), await aTable('7')]
  await open(two, 2)
  const seating = await open(five, 4)
  const paella = await order(two, 15)
  // Table 2 has 2 guests and table 5 has 4, so the joined table counts 6. The paella changes both
  // its table and its seating, and table 2 is free afterwards.
  await move(two, five, true)
  expect(await row('comandas', paella.id)).toMatchObject({ mesa_id: five, sesion_id: seating })
  expect(await row('mesas', five)).toMatchObject({ pax: 6 })
  expect(await row('mesas', two)).toMatchObject({ estado: 'libre' })

  // The last argument says what the caller believes about the target: true for guests to join,
  // false for an empty table. Table 7 is empty, so a join is refused, and the same move with false
  // then succeeds and carries the 6 guests along.
  await expect(move(five, seven, true)).rejects.toThrow('La mesa 7 ha quedado libre.')
  await move(five, seven, false)
  expect(await row('mesas', seven)).toMatchObject({ estado: 'ocupada', pax: 6 })
  expect(await row('comandas', paella.id)).toMatchObject({ mesa_id: seven, estado: 'en_cocina' })
  // Table 2 was freed by the join, so it can be opened again. Now it is the plain move that is
  // refused, because the target has guests.
  await open(two)
  await expect(move(seven, two, false)).rejects.toThrow('La mesa 2 se ha ocupado.')
  // its guests have paid and gone meanwhile: nobody would sit at the other table
  await free(two, 'estricto')
  // Here the message names the table the guests were to come from, not the target as in the two
  // refusals above.
  await expect(move(two, five, false)).rejects.toThrow('La mesa 2 ha quedado libre.')
})

test('two waiters who ask for a bar table get two, and a table is used again once its guests are gone', async () => {
  const barTable = async () =>
    (
      await db.as(waiter, query =>
        query<{ id: string; numero_mesa: string; salon_id: string }>(
          'select * from rpc_crear_mesa_virtual($1::text::uuid)',
          [restaurant],
        ),
      )
    )[0]
  const [first, second] = await Promise.all([barTable(), barTable()])
  // Which of the two calls gets B1 is left to chance, so the numbers are sorted before they are
  // compared.
  expect([first.numero_mesa, second.numero_mesa].sort()).toEqual(['B1', 'B2'])
  expect(first.salon_id).toBe(second.salon_id)
  // Moves the time of the offer back by an hour, so that both bar tables may be offered again. The
  // first is then opened, which leaves the second as the one to hand out in place of a new B3.
  await db.withAllRights(query => query(`update mesas set barra_ofrecida_el = now() - interval '1 hour'`))
  await open(first.id)
  expect((await barTable()).id).toBe(second.id)
})

test('the kitchen can finish the lines of a paid order, but nobody takes them off', async () => {
  const table = await aTable('1')
  const { id } = await order(table, 15)
  await db.withAllRights(query =>
    query(`update comandas set estado = 'pagada', pagado = true where id = $1::text::uuid`, [id]),
  )
  // The line is read back from the stored order instead of being rebuilt here, since both steps
  // below have to point at a line as the database holds it.
  const { items } = (await row('comandas', id)) as { items: OrderLine[] }
  const plato = { comanda_id: id, position: 0, line: items[0], de: 'en_cocina', a: 'servido' } as const
  expect((await take(service, kitchen, [id], { que: 'mover', platos: [plato] })).hecho).toBe(true)
  // A removal that is not allowed answers with hecho false and does not throw, so the stored order
  // is checked as well: it is still paid, and its line is there with the state the kitchen gave
  // it.
  expect((await takeOff(service, waiter, id, items[0])).hecho).toBe(false)
  expect(await row('comandas', id)).toMatchObject({
    estado: 'pagada',
    pagado: true,
    items: [{ estado_item: 'servido' }],
  })
})

test('the kitchen follows an order, paid or not, until the last dish is served or cancelled', async () => {
  // dish() and dish(null) are two cases. JSON.stringify drops a key whose value is undefined, so
  // the first line has no estado_item at all, while the second carries an explicit null. Both
  // count as still to be served.
  const dish = (estado_item?: string | null) => ({ nombre: 'Paella', estado_item })
  const served = dish('servido')
  const menu = (...sub_items: object[]) => ({ nombre: 'Menú', es_menu: true, sub_items })
  // Each entry pairs the lines of one order with the expected por_servir. A served dish next to
  // one 'en_pase' gives true, next to a cancelled one false. The lines inside a menu are looked at
  // one by one, and 'entregado' ends a dish as 'servido' does.
  const orders: [lines: object[], unserved: boolean][] = [
    [[], false],
    [[dish()], true],
    [[dish(null)], true],
    [[served, dish('en_pase')], true],
    [[served, dish('cancelado')], false],
    [[menu(served, dish('en_espera'))], true],
    [[menu(served, dish('entregado'))], false],
  ]
  // One statement stores all the orders, each as paid, so payment cannot be what makes the
  // difference. por_servir is not among the columns written: the database works it out. The
  // comparison relies on the rows coming back in the order of the list.
  const stored = await db.withAllRights(query =>
    query<{ por_servir: boolean }>(
      `insert into comandas (local_id, estado, pagado, items)
       select $1::text::uuid, 'pagada', true, lines from jsonb_array_elements($2::text::jsonb) lines returning por_servir`,
      [restaurant, JSON.stringify(orders.map(([lines]) => lines))],
    ),
  )
  expect(stored.map(order => order.por_servir)).toEqual(orders.map(([, unserved]) => unserved))
})

test('each caller reaches its own part of the restaurant', async () => {
  const table = await aTable('1')
  await order(table, 15)
  await db.withAllRights(query =>
    query(`insert into comandas (local_id, tipo) values ($1::text::uuid, 'Domicilio')`, [restaurant]),
  )
  const rider = await staff(db, restaurant, 'Repartidor')
  // A Manager, but of another restaurant: the role must count for nothing outside the own one.
  const stranger = await staff(db, await aRestaurant(db), 'Manager')
  const { qr_code_data: token } = await row('mesas', table)
  const diner: Caller = { role: 'anon', claims: {}, tableToken: String(token) }
  const kinds = async (caller: Caller) =>
    (await db.as(caller, query => query<{ tipo: string }>('select tipo from comandas order by tipo'))).map(
      order => order.tipo,
    )
  expect(await kinds(waiter)).toEqual(['Domicilio', 'Mesa'])
  expect(await kinds(rider)).toEqual(['Domicilio'])
  expect(await kinds(stranger)).toEqual([])
  // Selects no columns, so the number of rows is the whole answer. The diner gets 1, the order of
  // the own table and not the delivery; with a token that fits no table the same query gives
  // nothing.
  const own = (caller: Caller) => db.as(caller, query => query('select from comandas'))
  expect(await own(diner)).toHaveLength(1)
  expect(await own({ ...diner, tableToken: 'guess' })).toEqual([])

  const refused = (caller: Caller, sql: string, message: string) =>
    expect(db.as(caller, query => query(sql, [table]))).rejects.toThrow(message)
  await refused(
    diner,
    'update mesas set llamada_camarero = false where id = $1::text::uuid',
    'permission denied',
  )
  await refused(diner, `select rpc_liberar_mesa($1::text::uuid, 'cancelar')`, 'permission denied')
  // The wording differs from the diner's case. 'permission denied' comes from Postgres, which does
  // not let that role run the function at all; here the call goes through and the function itself
  // turns the stranger away.
  await refused(stranger, `select rpc_liberar_mesa($1::text::uuid, 'cancelar')`, 'No tienes permiso')
  // an order of one restaurant never reaches a table of another
  await refused(
    stranger,
    'insert into comandas (local_id, mesa_id) select id, $1::text::uuid from locales limit 1',
    'Mesa no encontrada.',
  )
})

test('a diner reads no more of the last guests for being signed in', async () => {
  const table = await aTable('1')
  const { id } = await order(table, 15)
  const { qr_code_data } = await row('mesas', table)
  const { tokens } = service.ground
  // Goes over HTTP with a freshly signed token of a new account and the code of the table, as a
  // signed-in guest would. The random part of the address gives each call an account of its own.
  const read = async (what: string) => {
    const answer = await fetch(`${service.url}/rest/${what}`, {
      headers: {
        authorization: `Bearer ${await tokens.sign('account', (await account(db, `${randomUUID()}@casa.es`)).claims)}`,
        'x-table-token': String(qr_code_data),
      },
    })
    return answer.json()
  }
  // The id of the order may be read, which shows that the token and the table code do work. The
  // refusals below, with Postgres' code for missing rights, are therefore about the columns asked
  // for.
  expect(await read('comandas?select=id')).toEqual([{ id }])
  for (const hidden of [
    'comandas?select=datos_cliente',
    'comensales?select=device_id',
    'mesas?select=tipo_descuento',
  ])
    expect(await read(hidden)).toMatchObject({ code: '42501' })
})

test('a waiter takes nothing off a bill, and no page sends an order as paid', async () => {
  const table = await aTable('1')
  const { id } = await order(table, 30)
  // Two ways to the same end: writing the discount onto the table, and charging the order of 30 as
  // 0 with a discount of 100 percent. Both take the table as $1, so one loop can run them.
  const discounts = [
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-100%' where id = $1::text::uuid`,
    `select rpc_cobrar_mesa(id, sesion_actual_id, array['${id}'::uuid], 0, 'Efectivo', 'free', p_descuento_pct => 100)
     from mesas where id = $1::text::uuid`,
  ]
  for (const discount of discounts)
    await expect(db.as(waiter, query => query(discount, [table]))).rejects.toMatchObject({ code: '42501' })
  // The same insert passes with its default state, so it is the state 'pagada' that gets it
  // refused.
  await expect(order(table, 30, '{"estado": "pagada"}')).rejects.toMatchObject({ code: '42501' })
})
