/** Who prints an order, however many tills are there, and what the kitchen's paper says by it. */
import { beforeAll, expect, test } from 'vitest'
import type { LineState, OrderLine } from '../../../domain/orders/order-line.ts'
import { owedOnPaper } from '../../../domain/orders/paper.ts'
import { isHeld, isToBeServed } from '../../../domain/orders/states.ts'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, staff } from '../../../tests/support/callers.ts'
import { dice } from '../../../tests/support/dice.ts'
import { db, service, sql, startService } from '../../../tests/support/site.ts'
import notePrinting from '../../functions/note-printing.ts'
import takePrinting from '../../functions/take-printing.ts'
import type { Caller } from '../../server/database/index.ts'

startService()

let restaurant: string
let table: string
let cashier: Caller
// The printer comes before any order, because an order that is stored while the kitchen has none
// counts as printed, as a later test shows. The table needs the restaurant's id.
beforeAll(async () => {
  restaurant = await aRestaurant(db)
  await setUpPrinter(restaurant)
  cashier = await staff(db, restaurant, 'Cajero')
  table = await aTable()
})

async function aTable() {
  const [{ id }] = await sql<{ id: string }>(
    `insert into mesas (local_id) values ('${restaurant}') returning id`,
  )
  return id
}

/**
 * With kitchen_epos false the printer keeps its address, yet orders still count as printed.
 */
const setUpPrinter = (restaurant: string, kitchen_epos = true) =>
  sql(
    `update locales set config_impresoras = $1::text::jsonb where id = '${restaurant}'`,
    JSON.stringify({ kitchen: '10.0.0.5', kitchen_epos }),
  )

/**
 * Without arguments this is one soup at the shared table, already in the kitchen. The table is
 * stored for the type 'Mesa' alone; with another type the case yields null.
 */
const sent = async (more: Partial<Rows['comandas']> = {}) => {
  const { tipo = 'Mesa', estado = 'en_cocina', items = [{ nombre: 'Sopa' }], mesa_id = table } = more
  const [{ id }] = await sql<{ id: string }>(
    `insert into comandas (local_id, mesa_id, tipo, estado, items)
     values ('${restaurant}', case $1 when 'Mesa' then '${mesa_id}'::uuid end, $1, $2, $3::text::jsonb) returning id`,
    tipo,
    estado,
    JSON.stringify(items),
  )
  return id
}

/** Answers whether the order is the till's now, and whether its ticket may be out already. */
const take = async (order: string, pagina: string, como?: 'a_mano' | 'otra_vez') => {
  // The key como is left out, not sent as undefined, when a till asks by itself and nobody pressed
  // a button.
  const { comandas } = await takePrinting(
    { comandas: [order], pagina, ...(como && { como }) },
    cashier,
    service.ground,
  )
  // An empty list means that the till did not get the order.
  return comandas[0] ? (comandas[0].impresion_dudosa ? 'maybe out' : 'taken') : 'no'
}

/**
 * A note without an error reports success. The doubt and the list of printers that did print
 * travel inside fallo, so they count only together with an error.
 */
const note = (order: string, pagina: string, error?: string, dudosa = false, impresa_en: string[] = []) =>
  notePrinting(
    { comandas: [order], pagina, ...(error && { fallo: { error, dudosa, impresa_en } }) },
    cashier,
    service.ground,
  )

/** The half minute of a till, or of a pause, is over. */
const later = (order: string) =>
  sql(`update comandas set lock_expires_at = now() - interval '1 second' where id = $1::text::uuid`, order)

/**
 * The given keys are laid over the first dish and its other keys stay, including what is noted
 * there about paper.
 */
const change = (order: string, line: Partial<OrderLine>) =>
  sql(
    `update comandas set items = jsonb_set(items, '{0}', items -> 0 || $2::text::jsonb) where id = $1::text::uuid`,
    order,
    JSON.stringify(line),
  )

/** What paper says of the first dish, and whether all is told. */
const paper = async (order: string) => {
  const [row] = await sql<{ dice: string | null; impresa: boolean }>(
    `select items -> 0 -> 'papel' ->> 'dice' as dice, impresa from comandas where id = $1::text::uuid`,
    order,
  )
  return row
}

test('of three tills that ask at once one prints an order, and nobody after it', async () => {
  // One round could come out right by luck of timing, so the race is run five times.
  for (let round = 0; round < 5; round++) {
    const order = await sent()
    const answers = await Promise.all(['1', '2', '3'].map(till => take(order, till)))
    expect([...answers].sort()).toEqual(['no', 'no', 'taken'])
    // The answers are counted from 0 and the tills are named from 1: if the second answer is
    // 'taken', till '2' is the one that reports.
    await note(order, `${answers.indexOf('taken') + 1}`)
    expect(await paper(order)).toEqual({ dice: 'en_cocina', impresa: true })
    expect(await take(order, '4')).toBe('no')
    // Asking by hand does not bring back what is already printed; that takes 'otra_vez'.
    expect(await take(order, '4', 'a_mano')).toBe('no')
  }
})

test('a till that died leaves its order to another, which knows that the ticket may be out', async () => {
  const order = await sent()
  expect(await take(order, '1')).toBe('taken')
  // Even by hand nobody gets the order while the first till's time is still running.
  expect(await take(order, '2', 'a_mano')).toBe('no')
  await later(order)
  // The first till never reported, so nobody can tell whether its ticket came out, and the next
  // one has to be warned.
  expect(await take(order, '2')).toBe('maybe out')
  // the first one was only slow: what it says is not true any more
  await change(order, { estado_item: 'en_espera' })
  // Neither a failure nor a success from till 1 may count, since till 2 holds the order now. If
  // either did, the order would be released or closed under till 2's hands; the refusal to till 3
  // and the later note of till 2 show that it was not.
  for (const error of ['sin papel', undefined]) await note(order, '1', error)
  expect(await take(order, '3')).toBe('no')
  await note(order, '2')
  expect(await paper(order)).toMatchObject({ impresa: true })
})

test('what failed is tried again after a pause, by hand at once, and by hand alone when in doubt', async () => {
  const order = await sent()
  await take(order, '1')
  // This failure is certain: nothing came out. The order rests for a while, a till that asks by
  // itself gets 'no', and a person may go ahead at once. The answer is plain 'taken', for there is
  // no ticket to be in doubt about.
  await note(order, '1', 'sin papel')
  expect(await take(order, '2')).toBe('no')
  expect(await take(order, '2', 'a_mano')).toBe('taken')
  await note(order, '2', 'sin papel')
  await later(order)
  expect(await take(order, '1')).toBe('taken')
  // Here the failure is in doubt, and the end of the pause no longer helps: a second ticket could
  // make the kitchen cook twice, so a person has to decide, and is told that paper may be out.
  await note(order, '1', 'no ha contestado', true)
  await later(order)
  expect(await take(order, '1')).toBe('no')
  expect(await take(order, '1', 'a_mano')).toBe('maybe out')
  await note(order, '1')
  // Once the order is noted as printed, 'otra_vez' is the way to get it again.
  expect(await take(order, '2', 'otra_vez')).toBe('taken')
})

test('while one printer has no paper, the others are told at once what happens next', async () => {
  const order = await sent({ items: [{ nombre: 'Sopa' }, { nombre: 'Flan', estado_item: 'en_espera' }] })
  // Nine failures in a row are still followed by another try, provided that the pause is over each
  // time. The tenth request of a till is refused.
  for (let time = 0; time < 9; time++) {
    await later(order)
    expect(await take(order, '1')).toBe('taken')
    // The first failure alone names a printer that did its part; the eight after it name none.
    await note(order, '1', 'sin papel', false, time ? [] : ['cocina'])
  }
  await later(order)
  expect(await take(order, '1')).toBe('no')
  // A cancellation is something new to tell, so the order goes out again to a till that asks by
  // itself, in spite of the failures before it.
  await change(order, { estado_item: 'cancelado' })
  expect(await take(order, '1')).toBe('taken')
})

test('what is planned for later is not printed before its hour', async () => {
  // While the order is 'pendiente_pago' not even a request by hand gets it. The same kind of order
  // in the kitchen, on the next line, is taken at once.
  expect(await take(await sent({ tipo: 'Para Llevar', estado: 'pendiente_pago' }), '1', 'a_mano')).toBe('no')
  expect(await take(await sent({ tipo: 'Para Llevar' }), '1')).toBe('taken')
})

test('a cancelled table tells the kitchen of each dish once', async () => {
  const mesa_id = await aTable()
  const orders = [await sent({ mesa_id }), await sent({ mesa_id, items: [{ nombre: 'Flan' }] })]
  // Both tickets must be out before the table is cancelled, or the kitchen would have nothing to
  // be told.
  for (const order of orders) {
    await take(order, '1')
    await note(order, '1')
  }
  const [{ sesion_id }] = await sql<{ sesion_id: string }>(
    `select sesion_id from comandas where mesa_id = '${mesa_id}'`,
  )
  // An array inside a template string is joined with commas, so the braces around it make a
  // Postgres array literal of the ids.
  const given = { p_mesa_id: mesa_id, p_sesion_id: sesion_id, p_comandas: `{${orders}}` }
  const { items } = await callFunction<{ items: OrderLine[] }>(db, cashier, 'rpc_cancelar_mesa', given)
  expect(items).toHaveLength(2)
  const owed = await sql(
    'select private.owed_on_paper(o) as dishes from comandas o where id = any ($1::text::uuid[])',
    `{${orders}}`,
  )
  // One dish owed by each order, not two: the cancellation is counted once and the first ticket is
  // not owed again.
  expect(owed).toEqual([{ dishes: 1 }, { dishes: 1 }])
})

test('a kitchen without printers is owed nothing; its first one begins with the latest orders', async () => {
  const elsewhere = await aRestaurant(db)
  const order = async (minutes: number) => {
    const [{ id, impresa }] = await sql<{ id: string; impresa: boolean }>(
      `insert into comandas (local_id, tipo, items, creado_el)
       values ('${elsewhere}', 'Para Llevar', '[{"nombre": "Sopa"}]', now() - interval '${minutes} minutes')
       returning id, impresa`,
    )
    // There is no printer in this restaurant yet, so the order is stored as if paper had told
    // everything.
    expect(impresa).toBe(true)
    return id
  }
  const [old, latest] = [await order(50), await order(5)]
  await setUpPrinter(elsewhere, false)
  expect(await paper(latest)).toMatchObject({ impresa: true })
  await setUpPrinter(elsewhere)
  // Switching the printer on reopens the order of 5 minutes ago, with nothing told so far. The one
  // of 50 minutes ago is marked as told, or the new printer would begin with a pile of old
  // tickets.
  expect(await paper(latest)).toEqual({ dice: null, impresa: false })
  expect(await paper(old)).toEqual({ dice: 'en_cocina', impresa: true })
})

// The last column says whether all is told after the cancellation. If the ticket came out, or may
// have, the kitchen still has to hear of it, hence false. If it surely did not, there is nothing
// to take back, hence true.
test.each<[what: string, fails: boolean | 'doubt', impresa: boolean]>([
  ['printed', false, false],
  ['not printed', true, true],
  ['perhaps printed', 'doubt', false],
])(
  'a dish that is cancelled while its ticket is being %s: the kitchen is told unless it never knew',
  async (_, fails, impresa) => {
    const order = await sent()
    await take(order, '1')
    await change(order, { estado_item: 'cancelado' })
    // Both true and 'doubt' send an error, and only 'doubt' marks it as uncertain.
    await note(order, '1', fails ? 'sin papel' : undefined, fails === 'doubt')
    expect((await paper(order)).impresa).toBe(impresa)
  },
)

test('the database judges dishes as the pages do: whether paper lacks something, and whether something is to be served', async () => {
  const { upTo, one, often } = dice(7)
  // undefined is one of the states, since a dish may carry none at all.
  const states: (LineState | undefined)[] = [
    ...([undefined, 'en_espera', 'en_cocina', 'en_pase', 'servido'] as const),
    ...(['listo', 'entregado', 'cancelado'] as const),
  ]
  // What paper said may name another table or only some printers, so that dishes which were moved
  // or partly printed are judged too.
  const said = () => ({
    dice: one(['en_espera', 'en_cocina', 'cancelado'] as const),
    mesa: one([table, 'otra']),
    ...(often(0.2) && { otras_notas: true }),
    ...(often(0.2) && { solo_en: ['cocina'] }),
  })
  for (let round = 0; round < 150; round++) {
    const items = Array.from({ length: 1 + upTo(2) }, (): OrderLine => {
      const estado_item = one(states)
      // The optional parts are spread in, so a part that was not thrown is an absent key, not an
      // undefined one.
      return {
        nombre: one(['Sopa', 'Flan', 'Para más tarde']),
        ...(estado_item && { estado_item }),
        ...(often(0.6) && { papel: said() }),
        ...(often(0.2) && { en_impresora: said() }),
        ...(often(0.1) && { es_descuento: true }),
      }
    })
    const [row] = await sql(
      `select impresa, por_servir, en_espera from comandas where id = $1::text::uuid`,
      await sent({ items }),
    )
    // The dishes are given as the message, because a failure among 150 random rounds would
    // otherwise not show its input. An order counts as printed when owedOnPaper finds nothing for
    // any of its dishes.
    expect(row, JSON.stringify(items)).toEqual({
      impresa: items.every(dish => !owedOnPaper(dish, table).length),
      por_servir: isToBeServed(items),
      en_espera: items.some(isHeld),
    })
  }
})
