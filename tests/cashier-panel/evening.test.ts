/** One table from the first drink to the bill, with handset, kitchen and till side by side. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { openKitchen, openKitchenPage } from '../support/kitchen.ts'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openWaiterPage } from '../support/waiter.ts'

// Follows a single table through one long test on three pages of the same restaurant: till,
// handset and kitchen. What is done on one page is awaited on another before the story goes on, so
// the order of the steps is part of the test. It ends with the till and the handset both trying to
// charge the same bill.
startSite()

let waiter: Page
let kitchen: Page
let till: Page
beforeAll(async () => {
  const restaurant = await openKitchen(service)
  // The dishes need the id of their category, so one statement creates both.
  await sql(
    `with menu as (insert into categorias (local_id, nombre) values ($1::text::uuid, 'Carta') returning id)
     insert into productos (local_id, categoria_id, nombre, precio_base)
     select $1::text::uuid, id, dish.* from menu, (values ('Vermut', 3.5), ('Solomillo', 24)) dish`,
    restaurant,
  )
  kitchen = await openKitchenPage(browser, service, restaurant)
  waiter = await openWaiterPage(browser, service, restaurant)
  till = await openTill(browser, service, restaurant)
})

const press = (on: Page, name: string | RegExp) =>
  on
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

test('guests drink at the till, eat at the table, and pay where it suits them', async () => {
  // two vermouths at the counter
  await press(till, /^Mesa 3, libre/)
  await press(till, 'Añadir productos')
  await press(till, '2 comensales')
  await press(till, 'ABRIR MESA')
  await press(till, /^Vermut/)
  await press(till, /^Vermut/)
  await press(till, 'CONFIRMAR Y AÑADIR')
  const panel = till.getByRole('complementary', { name: 'Mesa 3' })
  const due = (amount: string) => panel.locator('output.money').getByText(amount, { exact: true }).waitFor()
  // Two at 3.50. The handset must find the same sum when it opens the table.
  await due('7.00€')
  await kitchen
    .getByRole('article', { name: /^Comanda 3/ })
    .getByText('VERMUT')
    .waitFor()

  // the waiter finds the guests at their table, with what they have had
  await press(waiter, /^3 .*7\.00€/)
  await press(waiter, 'Añadir Solomillo')
  await press(waiter, 'Añadir Solomillo')
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, 'ENVIAR COMANDA')
  // Two Solomillo at 24.00 on top of the 7.00 make 55.00, seen at the till though the handset sent
  // them.
  await due('55.00€')

  await kitchen.getByRole('button', { name: /SOLOMILLO/ }).click()
  await press(till, /Pase/)
  await press(till, 'Servido: Solomillo')
  // Serving the dish at the till must clear it from the kitchen's screen too.
  await kitchen.getByRole('button', { name: /SOLOMILLO/ }).waitFor({ state: 'detached' })

  // the waiter is about to charge, but the guests have gone to the counter
  await press(waiter, /^3 /)
  await press(waiter, /Pulsa para revisar pedido/)
  await press(waiter, 'COBRAR MESA')
  // The handset's payment dialog is left open here on purpose, showing a bill that the till is
  // about to settle.
  await waiter.getByRole('dialog', { name: 'Cobrar Mesa' }).getByText('55.00€').waitFor()
  await press(till, 'Efectivo')
  await press(till, '50€')
  await press(till, '10€')
  await press(till, /^Cobrar Efectivo/)
  // The notes add up, 50 + 10 = 60, so 5.00 goes back.
  await till.getByText('5.00€').first().waitFor()
  await press(till, 'HE ENTREGADO EL CAMBIO')
  await press(till, 'Sí, imprimir')
  // The s flag lets the dots run across line breaks, as dishes, total and means of payment stand
  // on different lines of the ticket.
  await expect
    .poll(async () => (await ticketsOf(service)).map(({ text }) => text))
    .toContainEqual(expect.stringMatching(/2 Solomillo +48\.00.*TOTAL +55\.00 €.*Pagado con: Efectivo/s))
  await press(till, /^Mesa 3, libre/)

  // The handset still shows its old dialog. The browser's question blocks the press until it is
  // answered, so the press is awaited last.
  const told = waiter.waitForEvent('dialog')
  const pressed = press(waiter, 'Efectivo')
  const question = await told
  expect(question.message()).toContain('No hay comandas activas')
  await question.accept()
  await pressed
  // One payment of the full 55: the late attempt from the handset has added none.
  expect(await sql('select importe::float, metodo_pago from pagos')).toEqual([
    { importe: 55, metodo_pago: 'Efectivo' },
  ])
})
