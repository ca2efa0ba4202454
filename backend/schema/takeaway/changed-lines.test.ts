/** Dishes of orders for outside, when their customers want more, or less, or something else. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { staff } from '../../../tests/support/callers.ts'
import {
  aDelivery,
  dish,
  type Order,
  openCounter,
  pay,
  restaurant,
  ride,
  save,
  sql,
  step,
} from '../../../tests/support/counter.ts'
import { db, service } from '../../../tests/support/site.ts'
import { take } from '../../../tests/support/steps.ts'

// Saves orders, brings their dishes into chosen kitchen states, changes them, and compares what is
// left to cook, to serve and to tell on paper. stand reads the order back from the database, and
// told turns its lines into one string, so a single expectation covers quantity, name, state and
// sequence. cookedAs writes the lines with plain SQL, past the normal save, which gives a test
// dishes that are already 'servido' or 'en_pase'. Deliveries get their state through ride and step
// before their dishes change.
openCounter()

/** "2 Paella servido, 1 Flan en_cocina" */
const told = ({ items }: Pick<Order, 'items'>) =>
  items.map(line => `${line.cantidad} ${line.nombre} ${line.estado_item}`).join(', ')

/** How the order stands by now, and how many dishes of it the kitchen's paper has to tell. */
async function stand({ id }: Pick<Order, 'id'>) {
  // The whole row goes into the function, so the count belongs to the same reading of the order as
  // its items.
  const [order] = await sql<Order & { owed: number }>(
    `select *, private.owed_on_paper(o) as owed from comandas o where id = '${id}'`,
  )
  return order
}

/** Dishes as the kitchen has them, each on paper. */
const cookedAs = ({ id }: Order, lines: OrderLine[]) =>
  sql(
    `update comandas set items = '${JSON.stringify(
      lines.map(line => ({ ...line, papel: { dice: 'en_cocina' } })),
    )}' where id = '${id}'`,
  )

/**
 * What a caller gives in more is spread last, so it adds a state or a note to the line and wins
 * over the quantity.
 */
const paella = (cantidad: number, more: Partial<OrderLine> = {}) => dish('Paella', 20, { cantidad, ...more })
const servido = { estado_item: 'servido' } as const
/**
 * Both dishes of the menu share this parent, but its 15 stands on one line while the other costs
 * 0. When the Sopa that bore the price goes, the Crema has to bear it, or the total would fall to
 * 0.
 */
const menu = { parent_menu_id: 'm-1', precio_menu: 15, es_menu: true, menu_pase_id: 'p' }

// The last number counts lines and not portions: two cancelled Paellas on one line make 1 in the
// third row. Those two go because one served and one in 'en_pase' already make up the two that are
// wanted. In the last row the cancelled Sopa and the new Crema make 2.
test.each<[what: string, had: OrderLine[], wanted: OrderLine[], stands: string, owed: number]>([
  ['more', [paella(2, servido)], [paella(3)], '2 Paella servido, 1 Paella en_cocina', 1],
  ['less', [paella(3)], [paella(2)], '2 Paella en_cocina, 1 Paella cancelado', 1],
  [
    'less, while some are still cooking',
    [paella(2), paella(1, servido), paella(1, { estado_item: 'en_pase' })],
    [paella(2)],
    '2 Paella cancelado, 1 Paella servido, 1 Paella en_pase',
    1,
  ],
  [
    'another note',
    [paella(1), dish('Vino', 9)],
    [paella(1, { notas: 'sin ajo' }), dish('Vino', 9)],
    '1 Paella en_cocina, 1 Vino en_cocina',
    1,
  ],
  [
    'another note for one of three',
    [paella(3, { notas: 'sin ajo' })],
    [paella(2, { notas: 'sin ajo' }), paella(1, { notas: 'ALERGIA: ajo' })],
    '2 Paella en_cocina, 1 Paella en_cocina',
    1,
  ],
  [
    'another note for what is cooked already',
    [paella(1, { estado_item: 'en_pase' })],
    [paella(1, { notas: 'sin ajo' })],
    '1 Paella cancelado, 1 Paella en_cocina',
    1,
  ],
  [
    'another dish in a set menu, whose price the first one had',
    [dish('Sopa', 15, menu), dish('Carne', 0, { ...menu, ...servido })],
    [dish('Crema', 15, menu), dish('Carne', 0, menu)],
    '1 Sopa cancelado, 1 Carne servido, 1 Crema en_cocina',
    2,
  ],
])('%s: only what is new is cooked, and what is gone is told', async (_what, had, wanted, stands, owed) => {
  const { comanda: order } = await save({ items: had })
  await cookedAs(order, had)
  // The items are read afresh for visto: cookedAs has changed them since the first save, and a
  // save that brings outdated ones is refused.
  await save({ id: order.id, items: wanted, visto: (await stand(order)).items })
  const now = await stand(order)
  expect([told(now), now.owed]).toEqual([stands, owed])
  // Cancelled lines stay in the items but cost nothing, so the total follows wanted alone: from
  // three Paellas to two it is 40, though the third is still listed.
  const sum = wanted.reduce((sum, line) => sum + (line.precio_unitario ?? 0) * (line.cantidad ?? 1), 0)
  expect(Number(now.total)).toBe(sum)
})

test.each(['listo', 'en_reparto', 'entregado'])(
  'an order that was "%s" gets another dish: nothing else comes back, neither to the till nor to a cook',
  async state => {
    const cook = await staff(db, restaurant, 'Cocina')
    const order = await aDelivery()
    await ride('aceptar', order)
    await step(order, 'listo')
    if (state !== 'listo') await ride('recoger', order)
    if (state === 'entregado') await ride('entregar', order)
    const flan = dish('Flan', 5)
    await save({ id: order.id, tipo: 'Domicilio', items: [paella(1), flan] })
    expect(told(await stand(order))).toBe('1 Paella entregado, 1 Flan en_cocina')

    // "Deshacer", for a dish that the cook had served before
    const undone = {
      comanda_id: order.id,
      position: 0,
      line: paella(1),
      de: 'servido',
      a: 'en_pase',
    } as const
    // The cook's move takes the Paella from 'servido', but by now it stands at 'entregado', so the
    // move must leave it where it is.
    await take(service, cook, [order.id], { que: 'mover', platos: [undone] })
    // step goes by the state that its caller has seen, and order still carries the one from its
    // creation; hence the state is set by hand.
    const ready = await step({ ...order, estado: 'en_cocina' }, 'listo')
    expect(told(await step(ready, 'en_cocina'))).toBe('1 Paella entregado, 1 Flan en_cocina')
    // the kitchen serves it itself
    const served = { ...undone, line: flan, de: 'en_cocina', a: 'servido' } as const
    await take(service, cook, [order.id], { que: 'mover', platos: [served] })
    expect(told(await step({ ...order, estado: 'listo' }, 'en_cocina'))).toBe(
      '1 Paella entregado, 1 Flan en_cocina',
    )

    // without it the order is as ready as it was
    const { comanda: again } = await save({ id: order.id, tipo: 'Domicilio', items: [paella(1)] })
    expect([again.estado, told(again)]).toEqual(['listo', '1 Paella entregado, 1 Flan cancelado'])
  },
)

test('a long press brings back what was called ready, and no dish that was taken off or that the kitchen had served', async () => {
  const { comanda: order } = await save({ items: [paella(1), dish('Vino', 9), dish('Flan', 5)] })
  // Three dishes in three states show what the way back does to each: the Paella stays 'servido',
  // the Vino is at 'en_pase' again, and the Flan, taken off in between, stays cancelled.
  await cookedAs(order, [paella(1, servido), dish('Vino', 9, { estado_item: 'en_pase' }), dish('Flan', 5)])
  await step(order, 'listo')
  const { comanda: less } = await save({ id: order.id, items: [paella(1), dish('Vino', 9)] })
  expect(less.estado).toBe('listo')
  expect(told(await step(less, 'en_cocina'))).toBe('1 Paella servido, 1 Vino en_pase, 1 Flan cancelado')
})

test('what a cook makes once more is carried once more, and not paid twice at the door', async () => {
  const cook = await staff(db, restaurant, 'Cocina')
  const order = await aDelivery()
  for (const what of ['aceptar', 'recoger', 'entregar'] as const) await ride(what, order)
  // Reviving the order clears its delivery time and its pick-up, so the rider has to collect
  // again. The 20 that he took at the door stay noted, which keeps the customer from paying them
  // twice.
  await take(service, cook, [order.id], { que: 'revivir' })
  const again = await stand(order)
  expect([told(again), again.estado, again.entregado_el]).toEqual(['1 Paella en_cocina', 'en_cocina', null])
  expect(again.datos_cliente).toMatchObject({ estado_reparto: 'asignado', cobrado_en_puerta: 20 })
  expect(again.datos_cliente).not.toHaveProperty('recogido_el')
})

test('what still cooks when a rider comes goes on, also for who picks it up in the end; the customer has what is closed', async () => {
  const order = await aDelivery()
  await ride('aceptar', order)
  expect(told(await ride('recoger', order))).toBe('1 Paella en_cocina')
  const { comanda: pickUp } = await save({ id: order.id, tipo: 'Para Llevar' })
  expect([pickUp.estado, told(pickUp)]).toEqual(['en_cocina', '1 Paella en_cocina'])
  expect(pickUp.datos_cliente).not.toHaveProperty('repartidor_nombre')
  // Payment alone does not close an order that still cooks: por_servir stays true until it is
  // handed over with the step to 'pagada'.
  expect(await pay(pickUp, 20)).toMatchObject({ estado: 'en_cocina', por_servir: true })
  const ready = await step({ ...pickUp, estado: 'en_cocina' }, 'listo')
  expect(await step(ready, 'pagada')).toMatchObject({ por_servir: false })
  // a cook takes back his last step, after the customer has gone
  const cook = await staff(db, restaurant, 'Cocina')
  const undone = { comanda_id: order.id, position: 0, line: paella(1), de: 'servido', a: 'en_pase' } as const
  await take(service, cook, [order.id], { que: 'mover', platos: [undone] })
  expect((await stand(order)).por_servir).toBe(false)

  const ridden = await aDelivery()
  await ride('aceptar', ridden)
  await ride('recoger', ridden)
  expect(told(await ride('entregar', ridden))).toBe('1 Paella servido')

  // all was ready: it waits at the counter
  const late = await aDelivery()
  await ride('aceptar', late)
  // This step makes the difference from the first order of the test: with all dishes ready, the
  // change to 'Para Llevar' ends in 'listo' and not in 'en_cocina'.
  await step(late, 'listo')
  await ride('recoger', late)
  expect((await save({ id: late.id, tipo: 'Para Llevar' })).comanda.estado).toBe('listo')
})

test('notes for the whole order that change after its ticket are owed to paper, once', async () => {
  const { comanda: order } = await save({ items: [paella(2), dish('Flan', 5)] })
  await cookedAs(order, [paella(2), dish('Flan', 5, servido)])
  const change = async (notas_pedido: string) => {
    await save({
      id: order.id,
      items: [paella(2), dish('Flan', 5)],
      datos_cliente: { nombre: 'Marta', notas_pedido },
    })
    return stand(order)
  }
  expect(await change('')).toMatchObject({ owed: 0 })
  const noted = await change('Alérgica al marisco')
  // Only the Paella line still cooks, so it alone is owed the new note; the served Flan adds
  // nothing.
  expect([told(noted), noted.owed]).toEqual(['2 Paella en_cocina, 1 Flan servido', 1])
  // This stores the lines as told to the kitchen, as printing would, so the same note sent again
  // owes nothing.
  await sql(`update comandas set items = private.told_to_kitchen(comandas) where id = '${order.id}'`)
  expect(await change('Alérgica al marisco')).toMatchObject({ owed: 0 })
})
