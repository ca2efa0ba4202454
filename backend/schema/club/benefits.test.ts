/** Whoever names somebody's cashback, gift or gift card in a request, a line or a payment gets nothing of its worth. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, callFunction, literal, staff } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

/** A restaurant with its cashier, and a table at which a member sits. */
interface House {
  restaurant: string
  cashier: Caller
  table: string
  member: string
}
startService()

/**
 * Both houses are opened anew before each test. The benefits and the gift card belong to the
 * victim, while the thief is a separate restaurant with its own cashier, table and member.
 */
let victim: House
let thief: House

beforeEach(async () => {
  ;[victim, thief] = [await open(), await open()]
})

/**
 * Only the values pass through `literal`. The keys of the row go into the statement as they are
 * and have to be column names of the table.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${Object.keys(row)}) values (${Object.values(row).map(literal)}) returning id::text`,
  )
  return id
}

async function open(): Promise<House> {
  const restaurant = await aRestaurant(db)
  const member = await add('clientes', { local_id: restaurant, nombre: 'Eva', saldo_cashback: 19 })
  return {
    restaurant,
    member,
    cashier: await staff(db, restaurant, 'Cajero'),
    table: await add('mesas', { local_id: restaurant, cliente_id: member }),
  }
}

const call = <Answer>({ cashier }: House, name: string, given: object) =>
  callFunction<Answer>(db, cashier, name, given)

/**
 * Writes the order straight into the table instead of calling an rpc. Each price becomes one line,
 * so `order(house, 10, 20)` is a single order of two dishes that comes to 30.
 */
const order = ({ restaurant, table }: House, ...prices: number[]) =>
  add('comandas', {
    local_id: restaurant,
    mesa_id: table,
    items: prices.map((price, n) => ({ nombre: `Plato ${n}`, precio_unitario: price })),
  })

const seatingOf = async ({ table }: House) =>
  (await sql<{ id: string }>(`select sesion_actual_id::text as id from mesas where id = '${table}'`))[0].id

/**
 * What a test passes as `more` ends up in the customer's data, which is where it can name a gift
 * card of another restaurant. The fresh key makes each call an order of its own and not a repeat.
 */
const takeAway = (house: House, items: object[], more: object = {}) =>
  call<{ comanda: Rows['comandas'] }>(house, 'rpc_guardar_pedido', {
    p_clave: randomUUID(),
    p_pedido: {
      local_id: house.restaurant,
      tipo: 'Para Llevar',
      items,
      datos_cliente: { nombre: 'X', ...more },
    },
  })

const balance = async ({ member }: House) =>
  (await sql(`select puntos, saldo_cashback::float as cashback from clientes where id = '${member}'`))[0]

const cards = ({ restaurant }: House) =>
  sql(`select codigo, estado, saldo_actual::float as saldo from tarjetas_regalo
    where local_id = '${restaurant}' order by codigo`)

test('spent cashback and used codes come back with their own bill only, and once', async () => {
  await order(victim, 30)
  await add('tarjetas_regalo', {
    local_id: victim.restaurant,
    codigo: 'FLAN',
    tipo_regalo: 'plato_gratis',
    producto_nombre: 'Flan',
    producto_id: await add('productos', { local_id: victim.restaurant, nombre: 'Flan', precio_base: 5 }),
  })
  const at = { p_mesa_id: victim.table, p_sesion_id: await seatingOf(victim) }
  // The keys are kept because the lines further down name them, as somebody would who had seen
  // them.
  const [cashback, dish] = [randomUUID(), randomUUID()]
  const given = { p_cliente_id: victim.member, p_tipo: 'cashback', p_importe: 19, p_clave: cashback }
  // The balance of 19 is spent in full here, so anything above 0 later on has come back.
  await call(victim, 'rpc_canjear_club', { ...at, ...given })
  await call(victim, 'rpc_canjear_regalo', { ...at, p_codigo: 'FLAN', p_clave: dish })

  const named = [
    { nombre: 'Pan', precio_unitario: 1, canje: dish },
    { nombre: 'Vino', precio_unitario: 1, club_meta: { type: 'cashback', clave: cashback, amount: 19 } },
  ]
  // Each house cancels a takeaway whose lines name the two keys, and then a plain order at its own
  // table. In the victim's house that order even shares the table with the real benefits, and
  // still must not bring them back.
  for (const house of [thief, victim]) {
    const { comanda } = await takeAway(house, named)
    await call(house, 'rpc_cancelar_pedido', { p_comanda_id: comanda.id, p_pagado: false })
    await sql(`update comandas set estado = 'cancelada' where id = '${await order(house, 1)}'`)
  }
  expect(await balance(victim)).toMatchObject({ cashback: 0 })
  expect(await cards(victim)).toMatchObject([{ codigo: 'FLAN', estado: 'agotada' }])

  // The second round writes the same state over orders that are already cancelled. If each write
  // gave the cashback back, the balance would be 38 and not 19.
  for (const _ of [1, 2])
    await sql(`update comandas set estado = 'cancelada' where mesa_id = '${victim.table}'`)
  expect(await balance(victim)).toMatchObject({ cashback: 19 })
  expect(await cards(victim)).toMatchObject([{ codigo: 'FLAN', estado: 'activa' }])
})

test('a refund fills the gift card that has paid, and no other', async () => {
  const card = await add('tarjetas_regalo', { local_id: victim.restaurant, codigo: 'FIVE', saldo_actual: 5 })
  await sql(`update locales set nif_fiscal = 'B12345678' where id = '${thief.restaurant}'`)
  // First way: the thief's order names the victim's card, is paid with 500 in cash, and is
  // cancelled as a paid one.
  const { comanda } = await takeAway(thief, [{ nombre: 'Caviar', precio_unitario: 500 }], {
    tarjeta_regalo: card,
  })
  await call(thief, 'rpc_cobrar_pedido', {
    p_comanda_id: comanda.id,
    p_importe: 500,
    p_metodo_pago: 'Efectivo',
    p_clave: randomUUID(),
  })
  await call(thief, 'rpc_cancelar_pedido', { p_comanda_id: comanda.id, p_pagado: true })
  // Second way: a registered payment names the card in its customer data and is then refunded
  // through its fiscal ticket. A refund that followed the name would leave 505 on the card.
  const sold = await call<Rows['pagos']>(thief, 'rpc_registrar_pago', {
    p_local_id: thief.restaurant,
    p_tipo_pago: 'otro',
    p_importe: 500,
    p_metodo_pago: 'Efectivo',
    p_items: [{ nombre: 'Caviar', precio_unitario: 500 }],
    p_comanda_id: await order(thief, 500),
    p_datos_cliente: { tarjeta_regalo: card },
  })
  await call(thief, 'rpc_emitir_rectificativa', { p_ticket_original_id: sold.ticket_fiscal_id })
  expect(await cards(victim)).toContainEqual({ codigo: 'FIVE', estado: 'activa', saldo: 5 })
})

test('a discount’s code stays used once somebody has paid less for it, also for a part of the bill', async () => {
  const house = await open()
  await order(house, 10, 20)
  await add('tarjetas_regalo', {
    local_id: house.restaurant,
    codigo: 'TEN',
    tipo_descuento: 'fixed',
    valor_descuento: 4,
  })
  // The seating is read after the order has been placed, and the redemption has to name it
  // together with the table.
  const at = { p_mesa_id: house.table, p_sesion_id: await seatingOf(house) }
  await call(house, 'rpc_canjear_regalo', { ...at, p_codigo: 'TEN', p_clave: randomUUID() })
  // a phone pays one dish, and uses up the discount with it
  await sql(`select private.charge_lines('${house.table}', '${at.p_sesion_id}', jsonb_build_array(jsonb_build_object(
      'comanda_id', o.id, 'position', 0, 'line', o.items -> 0, 'unidades', 1)), 6, 'Efectivo', '${randomUUID()}', null, null, 4)
    from comandas o where mesa_id = '${house.table}'`)
  // Taking the discount off a table would normally free its code. Here one dish of 10 has already
  // been paid with 6 of money and the 4 of the discount, so the code has done its work and stays
  // used.
  await sql(`update mesas set descuento_aplicado = false, tipo_descuento = null where id = '${house.table}'`)
  expect(await cards(house)).toMatchObject([{ codigo: 'TEN', estado: 'agotada' }])
})
