/** Guests pay at the till: in cash, over a line that fails, and with a card that takes its time. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { cutLine, openRestaurant } from '../support/waiter.ts'

startSite()

let restaurant: string
let till: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  const card = { mypos_enabled: true, mypos_tid: '80', mypos_wallet: '40', mypos_api_user: 'paca' }
  // The settings are merged at the top level: `integraciones` is replaced as a whole, while the
  // other keys, printers among them, stay. It happens before the till opens, which thus starts
  // with the card terminal known.
  await sql(
    `update locales set config_impresoras = config_impresoras || '${JSON.stringify({ integraciones: card })}'`,
  )
  till = await openTill(browser, service, restaurant)
})
beforeEach(() => switchOn(till))

/**
 * The order goes straight into the database, so the till has to hear of it by itself. A second
 * call for the same table adds to its bill.
 */
const order = (table: number, price: number) =>
  sql(`insert into comandas (local_id, mesa_id, items)
    select local_id, id, '[{"nombre": "Paella", "precio_unitario": ${price}}]' from mesas where numero_mesa = '${table}'`)

/**
 * The state is the one the table has now, repeated in each row, not the one at the time of
 * payment. Without a payment the list is empty. The cast to float yields plain numbers to compare
 * with.
 */
const paid = (table: number) =>
  sql(`select importe::float as amount, metodo_pago as method, m.estado as table
    from pagos p join mesas m on m.id = mesa_id where numero_mesa = '${table}' order by p.creado_el`)

const press = (name: string) => till.getByRole('button', { name, exact: true }).click()

async function openTable(table: number, price: number) {
  await order(table, price)
  // The amount in the name makes the click wait until the till knows of the new order: 23.5 is
  // looked for as 23.50. The comma after the number keeps table 1 apart from table 10.
  await till.getByRole('button', { name: new RegExp(`^Mesa ${table}, .*${price.toFixed(2)}`) }).click()
}

/** The ticket is offered once the payment is over. */
const leaveTicket = () => press('No, gracias')

test('cash: too little is not taken, and a bill that grew meanwhile is shown before it is charged', async () => {
  await openTable(1, 23.5)
  await press('Efectivo')
  // fast fingers
  for (const key of ['1', '0', '0', '20€', '20€'])
    await till.getByRole('button', { name: key, exact: true }).tap()
  // Digits are strung together and notes are added: 1, 0, 0 make 100, and twice 20 on top make
  // 140. A lost tap would show in the sum.
  await till.getByRole('dialog').getByText('140.00€').waitFor()
  await press('C')
  await press('20€')
  await press('Cobrar Efectivo')
  // 20 against a bill of 23.50 is refused. The 10 pressed next adds up to 30, which is enough.
  await till.getByText('El importe entregado es menor al total a cobrar.').waitFor()
  await press('10€')
  // the finger was on its way when the amount changed
  const tooSoon = till.evaluate(async () => {
    // The watch runs inside the page, frame by frame, so that the click falls right after the new
    // amount appears. A click sent from the test would come too late to prove anything. It is not
    // awaited here, since the order that sets it off is still to be sent.
    const frame = () => new Promise(requestAnimationFrame)
    while (!document.body.textContent.includes('este es el importe nuevo')) await frame()
    for (const button of document.querySelectorAll('button'))
      if (button.textContent.includes('Cobrar Efectivo')) button.click()
  })
  await order(1, 2)
  await tooSoon
  // A payment that should not be there cannot be waited for, so it gets time to arrive before the
  // list is found empty. The same button pressed afterwards is accepted.
  await till.waitForTimeout(650)
  expect(await paid(1)).toEqual([])
  await press('Cobrar Efectivo')
  const change = till.getByRole('dialog', { name: 'CAMBIO' })
  // 30 given, less 23.50 and the 2 that came later, leaves 4.50.
  await change.getByText('4.50€').waitFor()
  expect(await paid(1)).toEqual([{ amount: 25.5, method: 'Efectivo', table: 'libre' }])
  await press('HE ENTREGADO EL CAMBIO')
  await leaveTicket()
})

test('a payment whose answer is lost is looked up after a reload, and registered once', async () => {
  await openTable(2, 30)
  await press('Efectivo')
  await press('50€')
  // The line is cut before the charge and for this one call, so the rest of the till goes on
  // working. `mend` restores it.
  const mend = await cutLine(till, 'rpc_cobrar_mesa')
  await press('Cobrar Efectivo')
  await till.getByText('no se sabe si el cobro se ha registrado').waitFor()
  await press('Cerrar')
  // While nobody knows whether the guests have paid, the table must not be freed either.
  await press('Liberar')
  await till.getByText('Se está registrando el cobro de esta mesa').waitFor()
  // The line has to be whole before the reload, as the page asks at its start what became of the
  // payment. That the change of 20.00€ comes back shows that the 50 given were remembered as well.
  await mend()
  await till.reload()
  await till.getByRole('dialog', { name: 'CAMBIO' }).getByText('20.00€').waitFor()
  await press('HE ENTREGADO EL CAMBIO')
  await leaveTicket()
  // A single row proves that looking the payment up did not charge it again.
  expect(await paid(2)).toEqual([{ amount: 30, method: 'Efectivo', table: 'libre' }])

  // the guest wants the ticket after all
  await till.reload()
  await till.getByRole('button', { name: /^Mesa 2, libre/i }).click()
  await press('Tickets ya cobrados')
  // Tickets of the other tests are in the same list. A Paella at 30 is sold in this one alone,
  // which keeps the count to its own.
  const printed = async () =>
    (await ticketsOf(service)).filter(({ text }) => /Paella +30[.,]00/.test(text)).length
  // Nothing was printed at the payment, so the ticket found later comes from the button.
  expect(await printed()).toBe(0)
  // The name of the button runs over several lines, which the `s` flag lets the dots cross.
  await till.getByRole('button', { name: /30\.00€.*Efectivo.*Imprimir/s }).click()
  await expect.poll(printed, { timeout: 10_000 }).toBe(1)
  await press('Cerrar')
  await press('VOLVER')
})

test('a card approved after its dialog was closed pays; until then nothing else is charged', async () => {
  await openTable(3, 12)
  await press('myPOS Terminal')
  await till.getByText('Enviando al terminal...').waitFor()
  await press('Cerrar')
  // Closing the dialog did not call the card off. Asking for cash brings the terminal back instead
  // of opening a second way to pay.
  await press('Efectivo')
  await till.getByRole('dialog', { name: 'Pago con Terminal' }).waitFor()
  await press('Cerrar')

  // A page made by the browser itself has its own context, so the guest shares no session with the
  // till. The amount is awaited first, to approve the payment of this table.
  const guest = await browser.newPage()
  await guest.goto(`${service.url}/datafono/`)
  await guest.getByText('12.00€').waitFor()
  await guest.getByRole('button', { name: 'Aprobar' }).click()
  await expect
    .poll(() => paid(3), { timeout: 10_000 })
    .toEqual([{ amount: 12, method: 'myPOS', table: 'libre' }])
  await leaveTicket()
})

test('a card approved after «No ha cobrado»: the till says that it has paid, and offers the ticket', async () => {
  await openTable(4, 14)
  await press('myPOS Terminal')
  await press('Cancelar')
  await press('No ha cobrado')
  await till.getByText('Pago no completado').waitFor()

  const guest = await browser.newPage()
  await guest.goto(`${service.url}/datafono/`)
  await guest.getByText('14.00€').waitFor()
  await guest.getByRole('button', { name: 'Aprobar' }).click()
  await till.getByText('La tarjeta se ha cobrado después de cancelar.').waitFor()
  // The new message has taken the place of the old one: the two together would contradict each
  // other.
  expect(await till.getByText('Pago no completado').count()).toBe(0)
  await press('Entendido')
  await leaveTicket()
  expect(await paid(4)).toEqual([{ amount: 14, method: 'myPOS', table: 'libre' }])
})

test('cash opens the drawer, unless the office has switched that off', async () => {
  // The tests before have opened the drawer too, so it is the difference to `before` that counts.
  const opened = async () =>
    (await ticketsOf(service)).filter(({ text }) => text.includes('Se abre el cajón')).length
  const [{ printers }] = await sql<{ printers: object }>('select config_impresoras as printers from locales')
  // Registered before anything is changed, so the settings come back even if the test fails
  // halfway.
  onTestFinished(async () => {
    await sql('update locales set config_impresoras = $1::text::jsonb', JSON.stringify(printers))
  })
  // Tells how often the dialog says that the drawer is open: 1 or 0. It must be read between the
  // dialog's coming and its closing. Each payment frees table 5 for the next, and the prices
  // differ so that `openTable` cannot take an old tile for the new bill.
  const payInCash = async (price: number) => {
    await openTable(5, price)
    await press('Efectivo')
    await press('50€')
    await press('Cobrar Efectivo')
    const change = till.getByRole('dialog', { name: 'CAMBIO' })
    await change.waitFor()
    const says = await change.getByText('Cajón abierto').count()
    await press('HE ENTREGADO EL CAMBIO')
    await leaveTicket()
    return says
  }
  const before = await opened()
  expect(await payInCash(11)).toBe(1)
  await expect.poll(opened).toBe(before + 1)

  // Listening starts before the update, or the answer might slip by unheard. Paying before the
  // till has read the settings again would test the old ones.
  const heard = till.waitForResponse('**/rest/locales?*')
  await sql(`update locales set config_impresoras = config_impresoras || '{"open_drawer": false}'`)
  await heard
  expect(await payInCash(12)).toBe(0)
  expect(await opened()).toBe(before + 1)
  // whoever needs it still gets it open
  await press('Cajón')
  await expect.poll(opened).toBe(before + 2)

  // where no printer is known, nobody knows of a drawer
  const heardAgain = till.waitForResponse('**/rest/locales?*')
  // Here the settings are replaced, not merged as above, so the printers are gone along with the
  // switch.
  await sql(`update locales set config_impresoras = '{}'`)
  await heardAgain
  expect(await payInCash(13)).toBe(0)
})
