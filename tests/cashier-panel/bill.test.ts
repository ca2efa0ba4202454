/** The bill of a table at the till: picked, deleted, given away and divided, with a second till at the same table. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { sendOrder } from '../support/kitchen.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

startSite()

let one: Page
let two: Page
beforeAll(async () => {
  // Seven tables for the seven tests below, one each. Another test needs another table here.
  const restaurant = await openRestaurant(service, 7)
  one = await openTill(browser, service, restaurant)
  two = await openTill(browser, service, restaurant, 'Caja 2')
  // The question that follows a payment can appear at any moment. The handler answers it whenever
  // it stands in the way, so no test has to do so itself.
  for (const till of [one, two])
    await till.addLocatorHandler(till.getByRole('button', { name: 'No, gracias' }), button => button.tap())
})

/** Each test has a table of its own. */
let table = 0
// Runs before each test, so the first one has table 1. order() and open() both read this number,
// which ties a test to its own table without passing it around.
beforeEach(() => {
  table++
})

const order = (...items: OrderLine[]) => sendOrder(service, String(table), items)

/**
 * The comma after the number belongs to the name of the button and keeps 'Mesa 1' from matching a
 * number that merely begins with 1. What is returned looks only inside the panel; dialogs have to
 * be sought on the till itself.
 */
async function open(till: Page) {
  await till.getByRole('button', { name: `Mesa ${table},` }).tap()
  const panel = till.getByRole('complementary', { name: `Mesa ${table}` })
  await panel.waitFor()
  return {
    panel,
    // Exact names respect capitals, which is what tells 'Dividir', which starts the division, from
    // 'DIVIDIR', which carries it out.
    press: (name: string | RegExp) =>
      panel.getByRole('button', { name, exact: typeof name === 'string' }).tap(),
    /** The large amount. */
    amount: (amount: string) => panel.locator('output.money').getByText(amount, { exact: true }).waitFor(),
  }
}

/**
 * If dishes are still to come the till warns first, and the warning has to be accepted before the
 * payment dialog opens. Pass its text as leftBehind; without it the helper goes straight to the
 * dialog.
 */
async function payByCard(till: Page, press: (name: string) => Promise<void>, leftBehind = '') {
  await press('Tarjeta')
  if (leftBehind) {
    await till.getByText(leftBehind).waitFor()
    await till.getByRole('button', { name: 'Cobrar igualmente' }).tap()
  }
  await till.getByRole('dialog').getByRole('button', { name: 'Cobrar' }).tap()
  await till.getByText('Pago registrado correctamente').waitFor()
}

test('a bill in three parts is taken up by the second till, and what was ordered in between stays to be paid', async () => {
  await order({ nombre: 'Paella', precio_unitario: 20, cantidad: 2 })
  const first = await open(one)
  await first.amount('40.00€')
  await first.press('Dividir')
  // A division starts with two parts, so this makes three. 40.00 does not divide evenly, and the
  // first part carries the odd cent: 13.34 + 13.33 + 13.33 = 40.00.
  await first.press('Una persona más')
  await first.press('DIVIDIR')
  await first.amount('13.34€')
  await payByCard(one, first.press)
  // Ordered after the first part was paid. The open parts must stay at 13.33, and the coffee has
  // to be left over at the end.
  await order({ nombre: 'Café', precio_unitario: 2 })

  const second = await open(two)
  await two.getByText('División guardada restaurada — siguiente: 13.33€').waitFor()
  await second.panel.getByRole('button', { name: 'PAGADO 13.34€' }).waitFor()
  // The second till takes the third part and leaves out the second, so parts can be paid in any
  // order.
  await second.press('3/3 13.33€')
  await payByCard(two, second.press)
  // the first till shows the same table all the time
  await first.panel.getByRole('button', { name: 'PAGADO 13.33€' }).waitFor()
  await payByCard(one, first.press)

  await second.amount('2.00€')
  await payByCard(two, second.press)
  await first.panel.getByText('La mesa ha quedado libre').waitFor()
  // The three parts make 40.00 and the coffee 2.00: nothing was lost or charged twice between the
  // tills.
  expect(
    await sql(`select sum(importe)::float as taken from pagos p join mesas m on m.id = mesa_id
      where numero_mesa = '${table}'`),
  ).toEqual([{ taken: 42 }])
})

test('guests who paid a part hear of it when they have paid more than is left on the bill', async () => {
  await order({ nombre: 'Paella', precio_unitario: 20 }, { nombre: 'Flan', precio_unitario: 4 })
  const { panel, press, amount } = await open(one)
  await press('Dividir')
  await press('DIVIDIR')
  await amount('12.00€')
  // Half of 24.00 has been paid. Without the Paella the bill is only 4.00, so 12.00 - 4.00 = 8.00
  // was paid too much.
  await payByCard(one, press)
  await press('Más opciones: Paella')
  await one.getByRole('button', { name: 'Borrar Producto' }).tap()
  // The name must be exact here, since 'Borrar' is also part of other button names.
  await one.getByRole('button', { name: 'Borrar', exact: true }).tap()
  await panel.getByText('Han pagado 8.00€ de más').waitFor()
})

test('what is picked stays picked while others change the bill, and what is gone is told', async () => {
  const id = await order(
    { nombre: 'Pan', precio_unitario: 1 },
    { nombre: 'Caña', precio_unitario: 3, cantidad: 3 },
    { nombre: 'Tarta', precio_unitario: 6 },
  )
  const [first, second] = [await open(one), await open(two)]
  await first.press(/^Caña/)
  // Each tap picks one more unit of the line: two of the three Cañas at 3.00 and the Tarta at 6.00
  // make 12.00.
  await first.press(/^Caña/)
  await first.press(/Tarta 6/)
  await first.amount('12.00€')
  // The second till must know of the picking before it starts to delete, or the test would not
  // show two tills at work on the same lines.
  await second.panel.getByText('Seleccionando: Carla').first().waitFor()

  await second.press('Más opciones: Pan')
  await two.getByRole('button', { name: 'Borrar Producto' }).tap()
  await two.getByRole('button', { name: 'Borrar', exact: true }).tap()
  // Pan was not picked, so the amount stays as it was. Only its disappearance shows that the
  // change has reached this till; without this wait the 12.00 would prove nothing.
  await first.panel.getByText('Pan').waitFor({ state: 'detached' })
  await first.amount('12.00€')

  await second.press('Más opciones: Tarta')
  await two.getByRole('button', { name: 'Borrar Producto' }).tap()
  await two.getByRole('button', { name: 'Borrar', exact: true }).tap()
  await one.getByText('Tarta: ya no está en la cuenta').waitFor()
  // The Tarta was picked, so its 6.00 leave the amount and the two Cañas remain.
  await first.amount('6.00€')

  await first.press('Borrar (2)')
  await one.getByRole('button', { name: 'Borrar seleccionados' }).tap()
  // Of the three Cañas one is left, for 3.00, and nothing is picked any longer.
  await first.amount('3.00€')
  await order({ nombre: 'Vino', precio_unitario: 5, cantidad: 3 })
  // One unit of three is picked. Once it is paid, two at 5.00 and the Caña at 3.00 are left:
  // 13.00.
  await first.press(/^Vino/)
  await first.amount('5.00€')
  await payByCard(one, first.press)
  // the other two are not picked for the next guest
  await first.amount('13.00€')
  const off = { estado_item: 'cancelado' }
  // What is deleted stays in the order as cancelled. The Caña line has been split as well, so
  // three ordered lines have become five, and the total counts only the one live unit.
  expect(await sql(`select total::float, items from comandas where id = '${id}'`)).toMatchObject([
    { total: 3, items: [off, { nombre: 'Caña', cantidad: 1 }, off, off, off] },
  ])
})

test('what was picked is charged as it stands, though a colleague changed it while the cash was counted', async () => {
  await order(
    { nombre: 'Pan', precio_unitario: 1 },
    { nombre: 'Caña', precio_unitario: 3, cantidad: 2 },
    { nombre: 'Tarta', precio_unitario: 6 },
  )
  const [first, second] = [await open(one), await open(two)]
  await first.press(/^Caña/)
  await first.press(/Tarta 6/)
  await first.press('Efectivo')
  const dialog = one.getByRole('dialog', { name: 'COBRO EFECTIVO' })
  // One Caña at 3.00 and the Tarta at 6.00. The dialog is open with this amount when the other
  // till deletes the Tarta.
  await dialog.getByText('9.00€').first().waitFor()
  await second.press('Más opciones: Tarta')
  await two.getByRole('button', { name: 'Borrar Producto' }).tap()
  await two.getByRole('button', { name: 'Borrar', exact: true }).tap()
  await dialog.getByText('este es el importe nuevo').waitFor()
  await one.waitForTimeout(650)
  await dialog.getByRole('button', { name: 'Exacto' }).tap()
  await dialog.getByRole('button', { name: 'Cobrar Efectivo' }).tap()
  await one.getByRole('button', { name: 'HE ENTREGADO EL CAMBIO' }).tap()
  // Pan at 1.00 and the second Caña at 3.00 were not picked, and are still to be paid.
  await first.amount('4.00€')
  // The newest payment holds the new amount of 3.00, not the 9.00 with which the dialog had
  // opened.
  expect(await sql(`select importe::float as amount from pagos order by creado_el desc limit 1`)).toEqual([
    { amount: 3 },
  ])
})

test('a table is free once all that is left on its bill has been paid', async () => {
  await order({ nombre: 'Caña', precio_unitario: 3 }, { nombre: 'Tapa', precio_unitario: 4 })
  const { press, panel } = await open(one)
  await press(/Caña 3/)
  await payByCard(one, press)
  // With the Caña paid, the Tapa is all that is left. Deleting it brings the rest to nothing, so
  // the table must become free without a further payment.
  await press('Más opciones: Tapa')
  await one.getByRole('button', { name: 'Borrar Producto' }).tap()
  await one.getByRole('button', { name: 'Borrar', exact: true }).tap()
  await panel.getByText('La mesa ha quedado libre').waitFor()
})

test('dishes that are paid apart take their share of the discount along', async () => {
  await order(
    { nombre: 'Paella', precio_unitario: 20, estado_item: 'servido' },
    { nombre: 'Tarta', precio_unitario: 6, estado_item: 'servido' },
  )
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where numero_mesa = '${table}'`,
  )
  const { press, amount } = await open(one)
  // 26.00 less 10 percent is 23.40. The Tarta alone costs 5.40 of that and the Paella 18.00, so
  // the two payments add up to the whole again.
  await amount('23.40€')
  await press(/Tarta 6/)
  await amount('5.40€')
  await payByCard(one, press)
  await amount('18.00€')
  await payByCard(one, press)
  await one.getByRole('button', { name: `Mesa ${table}, libre` }).waitFor()
})

test('a unit on the house stays on the bill without a price, and in the kitchen as it was', async () => {
  const id = await order({ nombre: 'Flan', precio_unitario: 4, cantidad: 2, estado_item: 'en_pase' })
  const { press, amount, panel } = await open(one)
  await press('Más opciones: Flan')
  await one.getByRole('button', { name: 'Invitar Producto' }).tap()
  // Only one of the two units is given away, so the line is split: one Flan at nothing and one at
  // 4.00. Ten percent off the latter gives 3.60.
  await one.getByRole('button', { name: 'Invitar', exact: true }).tap()
  await panel.getByText('INVITACIÓN').waitFor()
  await press('Descuento')
  await press('10%')
  await amount('3.60€')
  await press('Imprimir Ticket')
  // Gives undefined until a proforma has been printed, so it is polled.
  const proforma = async () => (await ticketsOf(service)).find(({ text }) => text.includes('PROFORMA'))?.text
  // The s flag lets the pattern run across lines. It also fixes the order on paper: the free unit,
  // the paid one, the discount, the total.
  await expect.poll(proforma).toMatch(/Flan .*0\.00.*Flan .*4\.00.*Descuento: -10% .*-0\.40.*TOTAL\D*3\.60/s)
  // The warning counts both units, since the free one is still at the pass too.
  await payByCard(one, press, '2x Flan (en el pase) Al cobrar')
  const [{ items }] = await sql<{ items: OrderLine[] }>(`select items from comandas where id = '${id}'`)
  // The discount ends up as a line of its own, at -0.4, and neither Flan has changed its state in
  // the kitchen.
  expect(items).toMatchObject([
    { nombre: 'Flan', cantidad: 1, precio_unitario: 0, es_regalo: true, estado_item: 'en_pase' },
    { nombre: 'Flan', cantidad: 1, precio_unitario: 4, estado_item: 'en_pase' },
    { nombre: 'Descuento: -10%', precio_unitario: -0.4 },
  ])
})
