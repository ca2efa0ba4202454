/** A pizza whose price is in its size, ordered where nobody is asked for one. */
import { randomUUID } from 'node:crypto'
import { beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import type { TableBill } from '../../domain/orders/table-bill.ts'
import {
  account,
  aDemo,
  callFunction,
  literal,
  nobody,
  sendCart,
  staff,
} from '../../tests/support/callers.ts'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import type { Caller } from '../server/database/index.ts'
import addToCart from './add-to-cart.ts'
import takeClubPrize from './take-club-prize.ts'

startService()

let restaurant: string
let table: string
let sizes: string
let pizza: string
let guest: Caller
/**
 * One phone for the whole file: it joins the club, fills the cart and asks for the prize, so these
 * calls have to agree on it.
 */
const device_id = randomUUID()

// Each test gets a restaurant of its own, and restaurant must be set first because add writes it
// into each row.
beforeEach(async () => {
  restaurant = await aDemo(db)
  const tableToken = randomUUID()
  table = await add('mesas', { numero_mesa: '7', qr_code_data: tableToken })
  const extras = await add('modificadores', {
    nombre: 'Extras',
    tipo: 'checkbox',
    opciones: JSON.stringify([{ nombre: 'Queso', precio: 1 }]),
  })
  sizes = await add('modificadores', { nombre: 'Tamaño', tipo: 'radio', opciones: priced(8) })
  // The base price is 0, so what the pizza costs comes from the size alone. The extras come first
  // in the list, which shows that the default is taken from the group of sizes and not simply from
  // the first group.
  pizza = await add('productos', {
    nombre: 'Margarita',
    precio_base: 0,
    es_premio: true,
    puntos_coste: 100,
    modificadores_ids: `{${extras},${sizes}}`,
  })
  // The guest sits at the table by its token and also has an account, with which the next call
  // joins the club.
  guest = { ...nobody, claims: (await account(db, `${randomUUID()}@paca.test`)).claims, tableToken }
  await callFunction(db, guest, 'rpc_entrar_club', { p_device_id: device_id, p_nombre: 'Ana' })
  // The prize costs 100 points, so 500 are more than enough.
  await sql(`update clientes set puntos = 500 where local_id = '${restaurant}'`)
})

/**
 * The price of the first size is a parameter so that a test can raise it later, while the large
 * one stays at 12.
 */
const priced = (medium: number) =>
  JSON.stringify([
    { nombre: 'Mediana', precio: medium },
    { nombre: 'Grande', precio: 12 },
  ])

/**
 * Inserts one row for the current restaurant and answers its id. Column names and values are
 * joined in the same order, with local_id at the front of both.
 */
async function add(to: string, row: Record<string, unknown>) {
  const [{ id }] = await sql<{ id: string }>(
    `insert into ${to} (${['local_id', ...Object.keys(row)]})
     values (${[restaurant, ...Object.values(row)].map(literal)}) returning id::text`,
  )
  return id
}

/**
 * Without options it orders the pizza as it comes, with no size named.
 */
const order = (id: string, ...opciones: { grupo: string; nombre: string }[]) =>
  addToCart({ id, device_id, producto_id: pizza, opciones, nota: '', cantidad: 1 }, guest, service.ground)

// Three ways to get a pizza without naming a size, and one order that does name it, all end up on
// the same bill.
test('phone, prize and gift order the first size, and kitchen and bill know it', async () => {
  await order(randomUUID())
  await order(randomUUID(), { grupo: sizes, nombre: 'Grande' })
  await takeClubPrize({ id: randomUUID(), device_id, producto_id: pizza }, guest, service.ground)
  await sendCart(db, table, guest)
  const cashier = await staff(db, restaurant, 'Cajero')
  // A function, because the bill is read twice: first for its session, then again once the gift
  // has been added.
  const bill = () => callFunction<TableBill>(db, cashier, 'rpc_cuenta_mesa', { p_mesa_id: table })
  const { sesion_id } = await bill()
  const use = { p_mesa_id: table, p_sesion_id: sesion_id, p_clave: randomUUID() }
  await add('tarjetas_regalo', {
    codigo: 'PIZZA',
    tipo_regalo: 'plato_gratis',
    producto_nombre: 'Margarita',
    producto_id: pizza,
  })
  await callFunction(db, cashier, 'rpc_canjear_regalo', { ...use, p_codigo: 'PIZZA' })
  const { comandas, total } = await bill()
  const medium = { grupo: sizes, nombre: 'Mediana', precio: 8 }
  const said = ({ notas, precio_unitario, opciones }: OrderLine) => [notas, precio_unitario, opciones]
  // The phone's order gets the medium size at 8 and the large one stays at 12. Prize and gift cost
  // 0, yet still carry the size, with its price of 8, so that the kitchen knows what to make.
  expect(comandas[0].items.map(said)).toEqual([
    ['Mediana', 8, [medium]],
    ['Grande', 12, [{ ...medium, nombre: 'Grande', precio: 12 }]],
    ['Premio Club | Mediana', 0, [medium]],
    ['Mediana', 0, [medium]],
  ])
  // Just the two ordered pizzas count: 8 + 12 + 0 + 0 = 20.
  expect(total).toBe(20)
  // the till takes off what the pizza costs that nobody has made larger
  const [{ id: p_cliente_id }] = await sql(`select id::text from clientes where local_id = '${restaurant}'`)
  const prize = { p_cliente_id, p_tipo: 'prize', p_producto_id: pizza, p_importe: 100 }
  // The later p_clave replaces the one in use, which has already served for the gift.
  const taken = { ...use, ...prize, p_clave: randomUUID() }
  // The amount offered is 100 and a pizza at 12 is on the bill too, but 8 is taken off, the price
  // of the first size.
  expect(Number(await callFunction(db, cashier, 'rpc_canjear_club', taken))).toBe(8)
})

// Going up to 2 works while the price is still 8. Once it is 9, a third is refused, but going down
// to 1 still works, since that adds nothing at the old price.
test('of a size that costs more by now nobody gets another one at the old price', async () => {
  const id = randomUUID()
  await order(id)
  const another = (p_cantidad: number) =>
    callFunction(db, guest, 'rpc_cantidad_en_carrito', { p_device_id: device_id, p_id: id, p_cantidad })
  await another(2)
  await sql(`update modificadores set opciones = '${priced(9)}' where id = '${sizes}'`)
  await expect(another(3)).rejects.toThrow('ha cambiado de precio')
  await another(1)
})
