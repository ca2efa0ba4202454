/** What a cashier has begun at an open table, and what becomes of it when colleagues are quicker. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

// Leaves a cashier halfway through something at an open table, changes the table or the register
// directly in the database as a colleague would, and then lets the cashier go on. The tests share
// one page and run in order, so each takes the next table and has to leave the page usable for the
// one after it.
startSite()

let page: Page
beforeAll(async () => {
  page = await openTill(browser, service, await openRestaurant(service))
})

/** Each test has a table of its own. */
let table = 0
// Counted up before the test runs, so the first test has table 1. The helpers read the number when
// they are called and need no argument for it.
beforeEach(async () => {
  table++
  await switchOn(page)
})

const order = (nombre: string, precio_unitario: number) =>
  sendOrder(service, String(table), [{ nombre, precio_unitario }])

/**
 * Names given as text must match exactly, case included, which keeps "Dividir" and "DIVIDIR"
 * apart.
 */
const press = (name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .first()
    .click()

const openTable = () => press(new RegExp(`^Mesa ${table}, ocupada`))

/** A colleague frees the table. */
async function guestsLeave() {
  await sql(`update comandas set estado = 'cancelada'
    where mesa_id = (select id from mesas where numero_mesa = '${table}')`)
  await sql(`update mesas set estado = 'libre' where numero_mesa = '${table}'`)
}

const due = (amount: string) => page.locator('output.money').getByText(amount, { exact: true }).waitFor()

test('the discount and the tip of guests who have left are not those of the next ones, nor of a part', async () => {
  await order('Paella', 20)
  await openTable()
  await press('Descuento')
  await press('10%')
  await press('Volver')
  await press('Propina')
  await page.getByLabel('Propina').fill('5')
  // 20.00 less 10% is 18.00, and the tip makes it 23.00.
  await due('23.00€')
  await guestsLeave()
  await order('Tarta', 10)
  // The plain price: with the discount and tip of the earlier guests it would be 14.00.
  await due('10.00€')

  await press('Descuento')
  await press('10%')
  await due('9.00€')
  await press('Volver')
  await press('Dividir')
  await press('DIVIDIR')
  const warning = page.getByText('las partes van sin ellos')
  await warning.waitFor()
  // Half of the undiscounted 10.00; half of 9.00 would be 4.50.
  await due('5.00€')
  // the good word about the division has come since, and does not take its place
  await page.waitForTimeout(1000)
  expect(await warning.isVisible()).toBe(true)
  await press('QUITAR')
  // Undoing the division does not bring the discount back, or 9.00 would be due.
  await due('10.00€')
})

test('the number of guests who have left is not that of the next ones', async () => {
  await order('Paella', 20)
  await openTable()
  await press(/comensales/)
  await press('8 comensales')
  await guestsLeave()
  await press('GUARDAR')
  await page.getByText('los clientes ya no están en la mesa').waitFor()
  expect(await sql(`select pax from mesas where numero_mesa = '${table}'`)).toEqual([{ pax: null }])
})

test('a member who was looked for among others is not linked to the next guests', async () => {
  await sql(`insert into clientes (local_id, nombre) select id, 'Ana Ruiz' from locales`)
  await order('Paella', 20)
  await openTable()
  await press('+ Cliente Club')
  await page.getByLabel('Nombre, teléfono o email').fill('Ana')
  await guestsLeave()
  await order('Tarta', 10)
  // Waits until the till shows the new guests, while the search begun for the old ones is still
  // open.
  await due('10.00€')
  await press(/^Ana Ruiz/)
  await page.getByText('en la mesa hay ya otros clientes').waitFor()
  expect(await sql(`select cliente_id from mesas where numero_mesa = '${table}'`)).toEqual([
    { cliente_id: null },
  ])
  await press('Cerrar')
})

test('no money is taken once a colleague has closed the register', async () => {
  await order('Paella', 20)
  await openTable()
  await due('20.00€')
  await sql('update apertura_caja set activa = false')
  // Registered at once, so the register is opened again even if a later step fails.
  onTestFinished(async () => {
    await sql('update apertura_caja set activa = true')
  })
  await page.getByTitle('Gestionar Caja').and(page.locator('.text-rose-300')).waitFor()
  // The browser's own dialog holds up the click until it is answered. The wait therefore starts
  // before the press, and the press is awaited only after the dialog is accepted.
  const told = page.waitForEvent('dialog')
  const pressed = press('Tarjeta')
  expect((await told).message()).toContain('¡Caja cerrada!')
  await (await told).accept()
  await pressed
  await page.getByRole('dialog', { name: 'Apertura de Caja' }).waitFor()
})
