/** The boards of the orders for outside, on two tills at once. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { CustomerBag } from '../../domain/orders/order-line.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

startSite()

/**
 * Shared by all tests, which leave their orders behind. A new test should use customers of its
 * own, because cards and stored orders are found by the name.
 */
let restaurant: string
let tills: Page[]
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  tills = [
    await openTill(browser, service, restaurant),
    await openTill(browser, service, restaurant, 'Caja 2'),
  ]
})

/** Two portions of croquettes for 19 €. */
const order = (tipo: 'Para Llevar' | 'Domicilio', estado: string, customer: CustomerBag) =>
  sql(
    `insert into comandas (local_id, tipo, estado, datos_cliente, items) values ($1::text::uuid, $2, $3, $4::text::jsonb,
      '[{"nombre": "Croquetas", "precio_unitario": 9.5, "cantidad": 2}]')`,
    restaurant,
    tipo,
    estado,
    JSON.stringify(customer),
  )

/**
 * The left join keeps an order that has no payment; it gives paid 0 and payments null. Only
 * confirmed payments are summed, while the list names the others too, oldest first. Just the first
 * row is returned, so two orders under one name would hide each other.
 */
const storedFor = async (name: string) => {
  const [stored] = await sql<{ estado: string; paid: number; payments: string | null }>(
    `select o.estado, coalesce(sum(importe) filter (where p.estado = 'confirmado'), 0)::float as paid,
      string_agg(p.metodo_pago || ' ' || p.estado, ', ' order by p.creado_el) as payments
    from comandas o left join pagos p on p.comanda_id = o.id where o.datos_cliente ->> 'nombre' = $1 group by o.id`,
    name,
  )
  return stored
}

/**
 * The pattern asks only that the name of the button ends with the board, whatever stands before
 * it.
 */
const show = (board: 'Llevar' | 'Reparto') =>
  Promise.all(tills.map(till => till.getByRole('button', { name: new RegExp(`${board}$`) }).click()))

/**
 * A card is looked for within one column, so finding it also tells which step the order has
 * reached.
 */
const cardIn = (till: Page, column: string, name: string) =>
  till.getByRole('region', { name: column }).getByRole('article', { name })

/** On every till, within a moment. */
const allSee = (column: string, name: string) =>
  Promise.all(tills.map(till => cardIn(till, column, name).waitFor({ timeout: 3000 })))
/**
 * Looks over the whole page and not one column: the card must have left the board, not just moved
 * along it.
 */
const allMiss = (name: string) =>
  Promise.all(
    tills.map(till => till.getByRole('article', { name }).waitFor({ state: 'detached', timeout: 3000 })),
  )

test('an order that two tills move at once takes one step; it is paid at the counter and leaves both boards', async () => {
  const [one, other] = tills
  await show('Llevar')
  await order('Para Llevar', 'abierta', { nombre: 'Marta' })
  await allSee('Bolsa de Pedidos', 'Marta')
  // a finger that is down presses what it came for, whatever has become of it meanwhile
  await cardIn(other, 'Bolsa de Pedidos', 'Marta').getByRole('button', { name: 'Enviar a Cocina' }).hover()
  // The button is held down but not released, so the press is still unfinished when the other till
  // moves the order.
  await other.mouse.down()
  await cardIn(one, 'Bolsa de Pedidos', 'Marta').getByRole('button', { name: 'Enviar a Cocina' }).click()
  await cardIn(one, 'En Cocina', 'Marta').waitFor()
  await other.mouse.up()
  // The release came after the order had already moved. Had it counted as a second step, the card
  // would now stand in 'Listo para Recoger'.
  await allSee('En Cocina', 'Marta')
  await cardIn(other, 'En Cocina', 'Marta').getByRole('button', { name: 'Marcar Listo' }).click()
  await allSee('Listo para Recoger', 'Marta')

  // not ready after all
  await cardIn(other, 'Listo para Recoger', 'Marta').getByText('2x Croquetas').click({ delay: 700 })
  // The click above was held for 700 milliseconds on the dish, and this long press takes the order
  // one step back.
  await allSee('En Cocina', 'Marta')
  await cardIn(one, 'En Cocina', 'Marta').getByRole('button', { name: 'Marcar Listo' }).click()

  await cardIn(other, 'Listo para Recoger', 'Marta').getByRole('button', { name: 'COBRAR' }).click()
  // 19.00 less 10 percent is 17.10, so the change from a note of 20 is 2.90.
  await other.getByRole('button', { name: 'Descuento 10%' }).click()
  await other.getByRole('button', { name: 'Efectivo' }).click()
  await other.getByRole('button', { name: '20€' }).click()
  await other.getByRole('button', { name: 'Cobrar Efectivo' }).click()
  await other.getByRole('dialog', { name: 'CAMBIO' }).getByText('2.90€').waitFor()
  await other.getByRole('button', { name: 'HE ENTREGADO EL CAMBIO' }).click()
  await other.getByRole('button', { name: 'No, gracias' }).click()
  await allMiss('Marta')
  expect(await storedFor('Marta')).toEqual({ estado: 'pagada', paid: 17.1, payments: 'Efectivo confirmado' })
})

test('what a rider has collected is booked as the customer has paid it', async () => {
  const [till] = tills
  await show('Reparto')
  // The delivery costs 2.50 on top of the 19.00, which makes the 21.5 expected below. The method
  // named here is also the one under which the payment is booked.
  const customer: CustomerBag = { nombre: 'Luis', coste_envio: 2.5, metodo_pago_cliente: 'Tarjeta' }
  await order('Domicilio', 'listo', customer)
  await cardIn(till, 'Listo Reparto', 'Luis').getByRole('button', { name: 'ENTREGAR' }).click()
  await allSee('Entregados', 'Luis')
  // Stands in for the rider, who marks the order as delivered and the money as collected. The ||
  // adds the new key and keeps the rest of the customer's data.
  await sql(
    `update comandas set estado = 'entregado', datos_cliente = datos_cliente || '{"cobrado_por_rider": true}'
    where datos_cliente ->> 'nombre' = 'Luis'`,
  )
  await cardIn(till, 'Entregados', 'Luis').getByText('Tarjeta pendiente').waitFor()
  await cardIn(till, 'Entregados', 'Luis').getByRole('button', { name: 'CONFIRMAR COBRO' }).click()
  // Exact, because 'CONFIRMAR COBRO' on a card would match a looser 'Confirmar'.
  await till.getByRole('button', { name: 'Confirmar', exact: true }).click()
  await allMiss('Luis')
  expect(await storedFor('Luis')).toEqual({ estado: 'pagada', paid: 21.5, payments: 'Tarjeta confirmado' })

  // a rider comes back with the cash of several orders, and leaves that of his colleague alone
  for (const [nombre, repartidor_nombre] of [
    ['Olga', 'Iván'],
    ['Raúl', 'Iván'],
    ['Sara', 'Ana'],
  ])
    await order('Domicilio', 'entregado', { nombre, repartidor_nombre, cobrado_por_rider: true })
  // Sara's order is inserted last. With her card on the board, the till has the colleague's order
  // in view as well when the rider's cash is booked.
  await cardIn(till, 'Entregados', 'Sara').waitFor()
  await cardIn(till, 'Entregados', 'Olga').getByRole('button', { name: 'CONFIRMAR COBRO' }).click()
  // The dialog bears the rider's name and gathers his orders: Olga and Raúl, twice 19.00.
  await till
    .getByRole('dialog', { name: 'Iván' })
    .getByRole('button', { name: 'Confirmar los 2 pedidos: 38.00€' })
    .click()
  for (const name of ['Olga', 'Raúl']) await allMiss(name)
  // Raúl's order is booked although the button was pressed on Olga's card, and Sara's has no
  // payment at all.
  expect([await storedFor('Raúl'), await storedFor('Sara')]).toMatchObject([{ paid: 19 }, { paid: 0 }])
})

test('a paid delivery is not closed by the way while its rider still needs the address', async () => {
  const [till] = tills
  await show('Reparto')
  const customer: CustomerBag = {
    nombre: 'Elena',
    repartidor_nombre: 'Ana',
    recogido_el: '2026-07-30T19:00Z',
  }
  // Picked up, but not yet 'entregado'. With this tipo_cobro the card offers to close the order
  // where the orders above asked to confirm the money.
  await order('Domicilio', 'en_reparto', { ...customer, tipo_cobro: 'plataforma' })
  const close = cardIn(till, 'Entregados', 'Elena').getByRole('button', { name: 'CERRAR PEDIDO' })
  await close.click()
  await till.getByText('Ana no ha marcado todavía como entregado el pedido de Elena.').waitFor()
  await till.getByRole('button', { name: 'Cancelar' }).click()
  // Cancelling must leave the order on its way. The same button is then pressed again, and this
  // time the question is accepted.
  expect((await storedFor('Elena')).estado).toBe('en_reparto')
  await close.click()
  await till.locator('#zv-confirm-ok').click()
  await allMiss('Elena')
})

test('an order for later reaches kitchen and printer by itself; paid and cancelled, its money goes back', async () => {
  const [till] = tills
  await show('Llevar')
  // The 'sv' locale writes the date as 2026-07-30 19:00:00, so putting a T for the space gives an
  // ISO time without a zone. It is the clock time in Madrid, whatever the zone of the machine that
  // runs the test.
  const at = (minutes: number) =>
    new Date(Date.now() + minutes * 60_000)
      .toLocaleString('sv', { timeZone: 'Europe/Madrid' })
      .replace(' ', 'T')
  // Due in 24 hours, so sending it to the kitchen now is early enough for the till to ask first.
  await order('Para Llevar', 'pendiente_pago', { nombre: 'Rosa', hora_recogida: at(24 * 60) })
  await allSee('Bolsa de Pedidos', 'Rosa')
  await cardIn(till, 'Bolsa de Pedidos', 'Rosa').getByRole('button', { name: 'Enviar a Cocina' }).click()
  await till.getByText('¿Enviarlo ya a cocina?').waitFor()
  await till.getByRole('button', { name: 'Cancelar' }).click()
  await allSee('Bolsa de Pedidos', 'Rosa')
  // Moves the pickup to ten minutes from now. Nobody presses a button after this: the order has to
  // go to the kitchen on its own.
  await sql(
    `update comandas set datos_cliente = datos_cliente || jsonb_build_object('hora_recogida', $1::text)
    where datos_cliente ->> 'nombre' = 'Rosa'`,
    at(10),
  )
  await cardIn(till, 'En Cocina', 'Rosa').waitFor()
  // The card may move before the ticket is marked as printed, so this is polled.
  await expect
    .poll(() => sql(`select impresa from comandas where datos_cliente ->> 'nombre' = 'Rosa'`))
    .toEqual([{ impresa: true }])

  // Books a payment of the whole total in one statement, so the order and its payment agree on
  // amount and id.
  await sql(
    `with paid as (
      update comandas set pagado = true where datos_cliente ->> 'nombre' = 'Rosa' returning id, local_id, total
    ) insert into pagos (local_id, comanda_id, importe, metodo_pago, tipo_pago)
    select local_id, id, total, 'Tarjeta', 'takeaway' from paid`,
  )
  const card = cardIn(till, 'En Cocina', 'Rosa')
  await card.getByText('✓ Pagado').waitFor()
  await card.getByRole('button', { name: 'Eliminar' }).click()
  await till.getByText('Este pedido YA está cobrado (19.00€)').waitFor()
  await till.getByRole('button', { name: 'Sí, devolver' }).click()
  await allMiss('Rosa')
  // The payment is kept but voided. It still appears in the list, while the sum, which takes only
  // confirmed ones, is 0.
  expect(await storedFor('Rosa')).toEqual({ estado: 'cancelada', paid: 0, payments: 'Tarjeta anulado' })
  // The kitchen had its ticket already, so it must get another that strikes the dishes out.
  await expect
    .poll(async () => (await ticketsOf(service))[0].text)
    .toMatch(/PARA LLEVAR\s+ROSA[\s\S]*X 2x CROQUETAS[\s\S]*NO PREPARAR/)
})

test('a finger on its way to a card does not press the one that has just taken its place', async () => {
  const [till] = tills
  await show('Llevar')
  await order('Para Llevar', 'en_cocina', { nombre: 'Ana' })
  const button = cardIn(till, 'En Cocina', 'Ana').getByRole('button', { name: 'Marcar Listo' })
  // The place is noted before the second order arrives. boundingBox gives null for a button that
  // is not visible, hence the fallback.
  const { x, y } = (await button.boundingBox()) ?? { x: 0, y: 0 }
  await order('Para Llevar', 'en_cocina', { nombre: 'Iván' })
  await cardIn(till, 'En Cocina', 'Iván').waitFor()
  // A tap by coordinates goes to whatever lies there now, without the checks that a locator makes
  // first. It lands on Iván's button, which has only just come to this place.
  await till.touchscreen.tap(x + 20, y + 20)
  await till.waitForTimeout(700)
  // The pause gives a wrongly accepted tap time to be stored, so that it would show here.
  expect((await storedFor('Iván')).estado).toBe('en_cocina')
  // The same tap at the same place works after the pause: a button is deaf only while it is new
  // there.
  await till.touchscreen.tap(x + 20, y + 20)
  await allSee('Listo para Recoger', 'Iván')
})
