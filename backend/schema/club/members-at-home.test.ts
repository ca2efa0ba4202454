/** The club away from the table: everybody reads and joins under the own verified address, and gets nobody else's balance. */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, test } from 'vitest'
import { account, aRestaurant, callFunction, literal } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// Calls the functions with which a signed-in person finds a club card, claims it and pages through
// past orders, away from any table. One restaurant is made once and shared by both tests, so each
// person gets a random address to keep them apart. `add` writes rows directly as the setup;
// `card`, `claim` and `call` then act with the rights of the person given to them.
startService()

let restaurant: string
beforeAll(async () => {
  restaurant = await aRestaurant(db)
})

/**
 * Columns and values are both joined with commas by the template string, so they depend on
 * Object.keys and Object.values giving the same order.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(`insert into ${to} (${['local_id', ...Object.keys(row)]})
       values (${[restaurant, ...Object.values(row)].map(literal)}) returning id`)
  return id
}

/**
 * `more` is spread last, so a parameter in it would replace the restaurant.
 */
const call = <Answer>(who: Caller, name: string, more: object = {}, local = restaurant) =>
  callFunction<Answer>(db, who, name, { p_local_id: local, ...more })
const card = (who: Caller, local?: string) =>
  call<{ id: string; puntos: number } | null>(who, 'rpc_mi_tarjeta_club', {}, local)
/**
 * The parameters are passed by name, so those left out take the defaults of the function.
 */
const claim = (who: Caller, more: object = {}) =>
  db.as(who, query =>
    query<Record<string, unknown>>(
      `select * from claim_cliente_row(${Object.entries({ p_local_id: restaurant, ...more }).map(([name, value]) => `${name} => ${literal(value)}`)})`,
    ),
  )

test('a card is found by its verified address, claimed once, and only filled where it was empty', async () => {
  const email = `${randomUUID()}@casa.es`
  const id = await add('clientes', { nombre: 'Ana', email: email.toUpperCase(), telefono: '600', puntos: 70 })
  const unconfirmed = await account(db, email, { confirmed: false })
  // The card exists under this address, but the account hasn't confirmed it: no card, no claim and
  // no history.
  expect([
    await card(unconfirmed),
    await claim(unconfirmed),
    await call(unconfirmed, 'rpc_mis_compras'),
  ]).toEqual([null, [], null])
  await sql('update private.accounts set confirmed_at = now() where email = $1', email)
  expect(await card(unconfirmed)).toMatchObject({ id, puntos: 70 })
  const given = {
    p_nombre: 'Otra',
    p_telefono: '700',
    p_direccion: 'Calle Ancha 5',
    p_direccion_lat: 36.7,
    p_direccion_lng: -6.3,
  }
  // Two claims at once must both end at the existing row instead of making a second one.
  const claimed = await Promise.all([claim(unconfirmed, given), claim(unconfirmed)])
  expect(claimed.map(([row]) => row.id)).toEqual([id, id])
  const [row] = await claim(unconfirmed, { p_direccion: 'Otra calle' })
  // Name and phone were filled before and stay. The address was empty, so the first claim filled
  // it and the later 'Otra calle' changes nothing.
  expect(row).toMatchObject({
    nombre: 'Ana',
    telefono: '600',
    direccion: 'Calle Ancha 5',
    direccion_lat: 36.7,
  })

  const stranger = await account(db, `${randomUUID()}@casa.es`)
  // A card counts for one restaurant: the same account has none at a new one.
  expect([await card(stranger), await card(unconfirmed, await aRestaurant(db))]).toEqual([null, null])
  // Without a card to find, the claim makes a new member, starting at 0 points.
  expect(await claim(stranger, { p_nombre: 'Bea', p_acepta_marketing: true })).toMatchObject([
    { nombre: 'Bea', puntos: 0 },
  ])
})

test('the history has every paid order once, whatever is ordered between its pages', async () => {
  const eva = await account(db, `${randomUUID()}@casa.es`)
  const [{ id: cliente_id }] = await claim(eva)
  const items = [
    { nombre: 'Arroz', cantidad: 2, precio_unitario: 10 },
    { nombre: 'Sopa', precio_unitario: 5, estado_item: 'cancelado' },
    { nombre: 'Descuento', cantidad: 1, precio_unitario: -2, es_descuento: true },
  ]
  const order = (more: object = {}) =>
    add('comandas', { cliente_id, pagado: true, estado: 'pagada', tipo: 'Para Llevar', items, ...more })
  // all at one time, as orders of one table may be
  const creado_el = '2027-01-01T12:00:00Z'
  const placed = await Promise.all(Array.from({ length: 45 }, () => order({ creado_el })))
  // Neither this unpaid order nor the next one, paid but without a customer, may count in the
  // totals below.
  await order({ pagado: false, estado: 'en_cocina' })
  await add('comandas', { pagado: true, estado: 'pagada', tipo: 'Para Llevar' })

  const seen: string[] = []
  // The total goes from 45 to 46 because a newer order is placed after the first page. The next
  // pages continue after the last id seen, so that order moves nothing and isn't listed.
  for (const left of [45, 46, 46]) {
    const { total, compras } = await call<{ total: number; compras: { id: string; items: object[] }[] }>(
      eva,
      'rpc_mis_compras',
      { p_despues_de: seen.at(-1) },
    )
    expect(total).toBe(left)
    // The cancelled soup and the discount are left out.
    expect(compras[0].items).toEqual([{ nombre: 'Arroz', cantidad: 2 }])
    seen.push(...compras.map(({ id }) => id))
    if (left === 45) await order({ creado_el: '2027-01-02T12:00:00Z' })
  }
  // Equal lists also rule out an order that came twice.
  expect(seen.toSorted()).toEqual(placed.toSorted())
})
