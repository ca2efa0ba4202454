/** Recipes and purchasing: one price, whoever writes it; costs that follow; one draft, and each step of an order once. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, literal, staff } from '../../../tests/support/callers.ts'
import { db, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'
import { asRequestError } from '../../server/errors.ts'

startService()

let restaurant: string
let cook: Caller

// A new restaurant for each test keeps its ingredients and recipes out of sight of the next test's
// cook.
beforeEach(async () => {
  restaurant = await aRestaurant(db)
  cook = await staff(db, restaurant, 'Cocina')
})

/**
 * The statement runs with the rights of the caller, as if that person had written it, so the rules
 * on rows and columns are tested along with it.
 */
const byHand = <Row>(sql: string, caller = cook) => db.as(caller, query => query<Row>(sql))

/**
 * The keys become the columns and the values follow in the same order, each written as an SQL
 * literal. The stored row comes back with whatever the database filled in or changed.
 */
async function add<Row extends { id: string }>(to: string, row: Record<string, unknown>, caller = cook) {
  const [added] = await byHand<Row>(
    `insert into ${to} (${Object.keys(row)}) values (${Object.values(row).map(literal)}) returning *`,
    caller,
  )
  return added
}

const ingredient = (more: object) =>
  add<Rows['ingredientes']>('ingredientes', { local_id: restaurant, nombre: 'Aceite', ...more })

/**
 * The dish is made with all rights, since it is only the ground for a test. Its price of 10 is
 * what later tests take as the price that was seen.
 */
const aDish = async () =>
  (
    await db.withAllRights(query =>
      query<{ id: string }>(
        `insert into productos (local_id, nombre, precio_base) values ('${restaurant}', 'Ensalada', 10) returning id`,
      ),
    )
  )[0].id

const call = <Answer>(name: string, given: object) => callFunction<Answer>(db, cook, name, given)

test('an ingredient has one price and one unit, whichever page writes them', async () => {
  // Only one pair of price and unit is given, and the database fills in the other. From 'kg' it
  // also derives the recipe's unit 'g' and the factor 1000.
  const { id, ...made } = await ingredient({ coste_unidad: 4, unidad_medida: 'kg' })
  expect(made).toMatchObject({
    precio_referencia: '4',
    unidad_compra: 'kg',
    unidad_receta: 'g',
    factor_conversion: '1000',
  })
  // Now the other pair is written, and the first one has to follow. The factor was not given and
  // stays at 1000.
  const [changed] = await byHand(
    `update ingredientes set precio_referencia = 5, unidad_compra = 'Caja' where id = '${id}' returning *`,
  )
  expect(changed).toMatchObject({ coste_unidad: '5', unidad_medida: 'Caja', factor_conversion: '1000' })
  const [back] = await byHand(
    `update ingredientes set coste_unidad = 6 where id = '${id}' returning precio_referencia`,
  )
  expect(back).toEqual({ precio_referencia: '6' })
  // When the purchase is described in full, as a box of 24 pieces for 12, the given factor is
  // kept.
  const bought = { precio_referencia: 12, unidad_compra: 'Caja', unidad_receta: 'Ud', factor_conversion: 24 }
  expect(await ingredient(bought)).toMatchObject({
    coste_unidad: '12',
    unidad_medida: 'Caja',
    factor_conversion: '24',
  })
})

test('what is made in advance costs its lines at once, is not deleted from under a dish, and takes its lines along', async () => {
  const oil = await ingredient({ coste_unidad: 7, unidad_medida: 'l', merma_pct: 30 })
  const sauce = await add('recetas_componente', {
    local_id: restaurant,
    nombre: 'Vinagreta',
    rendimiento_cantidad: 2,
  })
  // The cost is expected right after this insert, with no call in between that would work it out.
  await add('receta_ingredientes', { receta_id: sauce.id, ingrediente_id: oil.id, cantidad_necesaria: 0.5 })
  const cost = () =>
    byHand(`select coste_total_calculado::float as cost from recetas_componente where id = '${sauce.id}'`)
  // Half a litre at 7 costs 3.5. With 30 percent of waste only 0.7 of what is bought remains, and
  // 3.5 / 0.7 = 5. The yield of 2 does not divide this total.
  expect(await cost()).toEqual([{ cost: 5 }])
  const line = await add('escandallos', {
    producto_id: await aDish(),
    receta_id: sauce.id,
    cantidad_necesaria: 1,
  })
  const remove = (from: string, id: string) => byHand(`delete from ${from} where id = '${id}' returning id`)
  // The database's error is turned into the one a request would get. 23503 is the Postgres code
  // for a broken foreign key: the dish's line still points at the sauce.
  const refusal = await remove('recetas_componente', sauce.id).catch(error => asRequestError(error, 'DELETE'))
  expect(refusal).toMatchObject({ code: '23503', message: expect.stringContaining('todavía se usa') })
  // Once the dish no longer uses it, the same deletion goes through.
  await remove('escandallos', line.id)
  expect(await remove('recetas_componente', sauce.id)).toHaveLength(1)
  expect(await byHand(`select from receta_ingredientes where ingrediente_id = '${oil.id}'`)).toEqual([])
  // a colleague has it on the screen still
  await expect(
    add('receta_ingredientes', { receta_id: sauce.id, ingrediente_id: oil.id, cantidad_necesaria: 1 }),
  ).rejects.toThrow('ya no existe')
})

test('a recipe is scaled whole, once, from what the person saw; a price of a manager stays', async () => {
  const dish = await aDish()
  // Times three, 0.1 becomes 0.3 and 0.33333 becomes 0.99999, which has to be stored as a clean 1.
  for (const cantidad_necesaria of [0.1, 0.33333])
    await add('escandallos', {
      producto_id: dish,
      ingrediente_id: (await ingredient({})).id,
      cantidad_necesaria,
    })
  // p_desde is the number of portions the person saw. After the first call the recipe stands at 3,
  // so a second one that still says 1 must fail; otherwise 0.1 would end up as 0.9.
  const scale = () => call('rpc_escalar_receta', { p_producto_id: dish, p_desde: 1, p_hasta: 3 })
  const outcomes = await Promise.allSettled([scale(), scale()])
  expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  expect(
    await byHand(
      `select cantidad_necesaria::float as n from escandallos where producto_id = '${dish}' order by 1`,
    ),
  ).toEqual([{ n: 0.3 }, { n: 1 }])
  // p_visto is the price on the person's screen. The dish costs 10, so whoever saw 9 is refused
  // and whoever saw 10 may set 12.
  const price = (p_visto: number) =>
    call('rpc_aplicar_precio_sugerido', { p_producto_id: dish, p_precio: 12, p_visto })
  await expect(price(9)).rejects.toThrow('ha cambiado')
  await price(10)
})

test('two who write on one card keep what the other one wrote; no ingredient costs less than nothing', async () => {
  const dish = await aDish()
  const write = (p_ficha: object) => call('rpc_guardar_ficha_receta', { p_producto_id: dish, p_ficha })
  // The two cards name different fields, and a field that is not named must not be emptied. The
  // zeros are not taken over: the portions become 1 and the price stays 10.
  await Promise.all([
    write({ receta_pasos: 'Aliñar', receta_raciones: 0 }),
    write({ receta_notas: 'Fría', precio_base: 0 }),
  ])
  expect(
    await byHand(
      `select receta_pasos, receta_notas, receta_raciones, precio_base from productos where id = '${dish}'`,
    ),
  ).toEqual([{ receta_pasos: 'Aliñar', receta_notas: 'Fría', receta_raciones: 1, precio_base: '10' }])
  // of two on one text the second one reads the first one's first; sent again after a lost answer, it is there
  const steps = (receta_pasos: string) => ({ p_ficha: { receta_pasos }, p_vista: { receta_pasos: 'Aliñar' } })
  // Each call claims to have seen 'Aliñar'. The second one passes although the text has changed,
  // because what it wants is already there. The third wants something else, and would wipe out a
  // text its writer never saw.
  const rewrite = (text: string) => call('rpc_guardar_ficha_receta', { p_producto_id: dish, ...steps(text) })
  await rewrite('Aliñar con limón')
  await rewrite('Aliñar con limón')
  await expect(rewrite('Aliñar con vinagre')).rejects.toThrow('Alguien ha escrito')
  // 23514 is the Postgres code for a failed check constraint.
  await expect(ingredient({ precio_referencia: -1 })).rejects.toMatchObject({ code: '23514' })
})

test('a recipe of the book is stored with its lines or not at all, and names only what is of the restaurant', async () => {
  const other = await aRestaurant(db)
  // The other restaurant's own cook adds this ingredient; the cook of this one would not be
  // allowed to.
  const stranger = await add(
    'ingredientes',
    { local_id: other, nombre: 'Trufa' },
    await staff(db, other, 'Cocina'),
  )
  const own = await ingredient({})
  const save = (ingrediente_id: string, id = randomUUID(), nombre = 'Gazpacho') =>
    call('rpc_guardar_receta', {
      p_receta: { id, local_id: restaurant, nombre, raciones_receta: 4 },
      p_lineas: [{ ingrediente_id, cantidad_receta: 200 }],
    })
  // The recipe itself would be valid; only its line names a foreign ingredient. That no recipe is
  // left afterwards shows that both are stored in one piece.
  await expect(save(stranger.id)).rejects.toThrow()
  expect(await byHand('select from recetas')).toEqual([])
  const id = randomUUID()
  await save(own.id, id)
  // The same id again renames the recipe and replaces its lines: one line is left, not two.
  await save(own.id, id, 'Salmorejo')
  expect(await byHand('select nombre from recetas')).toEqual([{ nombre: 'Salmorejo' }])
  expect(await byHand(`select from receta_ingredientes where receta_id = '${id}'`)).toHaveLength(1)
})

test('a cook who knows the ids of another restaurant’s recipes changes nothing there', async () => {
  // Two kinds of recipe share the table of lines: the sauce, made in advance, and the recipe of
  // the book. Both store their id as receta_id, so a foreign recipe under the same id could reach
  // their lines.
  const oil = await ingredient({ coste_unidad: 7 })
  const sauce = await add('recetas_componente', { local_id: restaurant, nombre: 'Vinagreta' })
  await add('receta_ingredientes', { receta_id: sauce.id, ingrediente_id: oil.id, cantidad_necesaria: 2 })
  const book = { id: randomUUID(), local_id: restaurant, nombre: 'Gazpacho' }
  const save = () =>
    call('rpc_guardar_receta', {
      p_receta: book,
      p_lineas: [{ ingrediente_id: oil.id, cantidad_receta: 200 }],
    })
  await save()

  const elsewhere = await aRestaurant(db)
  const stranger = await staff(db, elsewhere, 'Cocina')
  const own = await add('ingredientes', { local_id: elsewhere, nombre: 'Agua', coste_unidad: 1 }, stranger)
  // The ids are used crosswise. The stranger gives the sauce's id to a recipe of the book, and
  // below the book's id to something made in advance, so neither collides with a row in its own
  // table.
  await callFunction(db, stranger, 'rpc_guardar_receta', {
    p_receta: { id: sauce.id, local_id: elsewhere, nombre: 'Mía' },
    p_lineas: [{ ingrediente_id: own.id, cantidad_receta: 1 }],
  })
  await add('recetas_componente', { id: book.id, local_id: elsewhere, nombre: 'Mía' }, stranger)
  // its owner goes on with it
  await save()
  // Deleting a recipe takes its lines along, as an earlier test shows. Here that must not reach
  // the lines of the restaurant that had the ids first.
  for (const table of ['recetas_componente', 'recetas'])
    await byHand(`delete from ${table} where local_id = '${elsewhere}'`, stranger)
  // The ids are random, so the expected pair is sorted to match the order of the query.
  expect(
    await byHand(`select receta_id from receta_ingredientes where ingrediente_id = '${oil.id}' order by 1`),
  ).toEqual([sauce.id, book.id].sort().map(receta_id => ({ receta_id })))
  // Two units at 7 make 14. The stranger's line at a price of 1 has not entered into it.
  expect(
    await byHand(
      `select coste_total_calculado::float as cost from recetas_componente where id = '${sauce.id}'`,
    ),
  ).toEqual([{ cost: 14 }])
})

test('waiters and other kitchens neither read nor write them', async () => {
  const waiter = await staff(db, restaurant, 'Camarero')
  const elsewhere = await staff(db, await aRestaurant(db), 'Cocina')
  // One caller has the right restaurant and the wrong role, the other the right role and the wrong
  // restaurant; neither half is enough. Reading has to give an empty list without an error, while
  // writing has to throw.
  for (const caller of [waiter, elsewhere]) {
    for (const table of [
      'ingredientes',
      'escandallos',
      'recetas_componente',
      'proveedores',
      'pedidos_cocina',
    ])
      expect(await byHand(`select from ${table} where local_id = '${restaurant}'`, caller)).toEqual([])
    await expect(add('ingredientes', { local_id: restaurant, nombre: 'X' }, caller)).rejects.toThrow()
  }
})
