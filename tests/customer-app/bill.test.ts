/** The guests of a table pay from their phones, each in an own way, and the till takes the rest. */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { callFunction, staff } from '../support/callers.ts'
import { openDiner } from '../support/diner.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill } from '../support/till.ts'
import { openRestaurant } from '../support/waiter.ts'

startSite()

let restaurant: string
beforeAll(async () => {
  // All tests of the file share this restaurant. Each keeps to tables of its own, so that no bill
  // mixes with another.
  restaurant = await openRestaurant(service, 8)
})

/** A dish that was sent for one of the table's diners. */
const order = (table: string, nombre: string, precio_unitario: number, diner: string, more: object = {}) =>
  sql(
    `insert into comandas (local_id, mesa_id, sesion_id, items)
    select m.local_id, m.id, sesion_actual_id, jsonb_build_array($2::text::jsonb || jsonb_build_object(
      'comensal_id', c.id, 'comensal_nombre', c.nombre))
    from mesas m join comensales c on c.sesion_id = sesion_actual_id and c.nombre = $3 where numero_mesa = $1`,
    table,
    JSON.stringify({ nombre, precio_unitario, estado_item: 'servido', ...more }),
    diner,
  )

/**
 * A name given as a string matches any part of a button's name, in large or small letters, and the
 * click fails when several buttons match. Names that also stand within others are therefore given
 * as a pattern.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
const openBill = (page: Page) => press(page, 'La Cuenta')
/** The bill has a button of that name, too. */
async function payByCard(page: Page) {
  // Without this wait the press could come while the bill is still shown, whose PAGAR buttons
  // match as well.
  await page.getByText('Pago de prueba').waitFor()
  await press(page, 'Pagar')
}

test('one pays the own dishes, one a part, the till the rest, and all are thanked', async () => {
  const [ana, luis, marta] = [
    await openDiner(browser, service, '1', 'Ana'),
    await openDiner(browser, service, '1', 'Luis'),
    await openDiner(browser, service, '1', 'Marta'),
  ]
  await order('1', 'Paella', 20.5, 'Ana')
  await order('1', 'Gazpacho', 7.5, 'Luis')
  await order('1', 'Tarta', 6, 'Marta')

  // a declined card
  await openBill(ana)
  // The s flag lets the dot run over line breaks, as label and amount may stand on separate lines
  // of the button.
  await press(ana, /PAGAR LO MÍO.*20.50€/s)
  await ana.getByText('20.50€').first().waitFor()
  // The first try is declined and must leave the bill as it was: the same button is pressed again
  // below.
  await press(ana, 'Denegar la tarjeta')
  await press(ana, 'Volver al restaurante')
  await ana.getByText('No se ha cobrado nada').waitFor()

  // paid, and no network on the way back: nothing can be paid again until it is known
  await openBill(ana)
  await press(ana, /PAGAR LO MÍO/)
  // The payment itself goes through. Only the phone's request to have it confirmed is cut, so the
  // phone can't tell whether it has paid.
  await ana.route('**/functions/confirm-table-payment', route => route.abort())
  await payByCard(ana)
  await ana.getByText('No hay conexión. Comprobando tu pago de 20.50€').waitFor()
  // As long as the payment is in doubt no button that begins with PAGAR may be there, or Ana could
  // pay her 20.50 twice.
  await expect.poll(() => ana.getByRole('button', { name: /^PAGAR/ }).count()).toBe(0)
  await ana.unroute('**/functions/confirm-table-payment')
  // Nothing is pressed after the network is back: the phone asks again by itself. The table had
  // 20.50 + 7.50 + 6.00 = 34.00, and without Ana's 20.50 there are 13.50 left.
  await ana.getByText('En la mesa quedan 13.50€ por pagar.').waitFor()

  // the ticket is found again while the others eat
  await press(ana, 'Volver a la carta')
  await openBill(ana)
  await press(ana, 'Mis tickets y facturas')
  await ana.getByRole('button', { name: 'Descargar Ticket' }).waitFor()

  // the rest in two parts, of which the others at the table hear
  await openBill(luis)
  // What Ana has paid stands on the bill of the others as a deduction.
  await luis.getByText('-20.50€').waitFor()
  await press(luis, 'Dividir la cuenta')
  await press(luis, 'Dividir para toda la mesa')
  // Marta has not opened the bill, and yet her phone offers the part. Two have not paid, so it is
  // 13.50 / 2 = 6.75.
  await marta.getByRole('button', { name: 'Pagar mi parte (6.75€)' }).waitFor()
  // but not who has paid the own dishes
  await press(ana, 'Volver a la carta')
  await openBill(ana)
  // Ana is not one of the two who share the rest. She may take over another part but is not asked
  // for one of her own.
  await ana.getByText('0/2 PAGADOS').waitFor()
  await ana.getByRole('button', { name: /PAGAR OTRA PARTE/ }).waitFor()
  const till = await openTill(browser, service, restaurant)
  // The till opens the table before Luis pays, so that it is on screen when his payment arrives.
  // It shows the same 13.50 as the phones.
  await press(till, /^Mesa 1, .*13.50€/)
  await press(luis, /PAGAR MI PARTE.*6.75€/s)
  // The wait at the till starts together with the payment, since a message that is shown only for
  // a moment could be gone once payByCard has returned.
  await Promise.all([till.getByText('Pago de 6.75€ confirmado').waitFor(), payByCard(luis)])
  await luis.getByText('En la mesa quedan 6.75€ por pagar.').waitFor()

  // Luis is done, and only told so
  await press(luis, 'Volver a la carta')
  await openBill(luis)
  await luis.getByText('Tu parte está pagada.').first().waitFor()
  await luis.getByRole('button', { name: /PAGAR OTRA PARTE/ }).waitFor()
  // Another part may be offered to Luis, but none as his own, as that one is paid.
  await expect.poll(() => luis.getByRole('button', { name: /PAGAR MI PARTE/ }).count()).toBe(0)

  // Which of the two parts is left for the till is not fixed, so either number will do.
  await till.getByText(/^PARTE [12]\/2$/).waitFor()
  await press(till, 'Efectivo')
  // The guest hands over 10€ for a part of 6.75. What gets stored below is the 6.75, not the note.
  await press(till, '10€')
  await press(till, 'Cobrar Efectivo')
  for (const phone of [ana, luis, marta])
    await phone.getByText('Cuenta Pagada. ¡Gracias por visitarnos!').waitFor()
  // Three rows that add up to 34.00. The declined card has left none, and the repeated question
  // about Ana's payment has not made a second one of 20.50.
  expect(
    await sql(`select importe::float as amount, metodo_pago as method from pagos p
      join mesa_sesiones s on s.id = p.mesa_sesion_id join mesas m on m.id = s.mesa_id
      where numero_mesa = '1' order by p.creado_el`),
  ).toEqual([
    { amount: 20.5, method: 'Tarjeta (QR)' },
    { amount: 6.75, method: 'Tarjeta (QR)' },
    { amount: 6.75, method: 'Efectivo' },
  ])

  // After a reload the page has to learn anew that the bill is paid, so the thanks can't come from
  // what it held in memory.
  await ana.reload()
  await ana.getByText('Cuenta Pagada').waitFor()

  // the card page may lead back to another browser of the phone: there are thanks and the ticket too
  const [{ session_id }] = await sql<{ session_id: string }>(
    'select session_id from pending_table_payments where importe = 20.5 and pago_id is not null',
  )
  // A new context shares neither cookies nor storage with Ana's, so this page knows of the payment
  // only through its address.
  const elsewhere = await (await browser.newContext()).newPage()
  // Ana's address has a query with her table already, so the two payment values are joined to it
  // with an ampersand.
  await elsewhere.goto(`${ana.url()}&payment_success=true&session_id=${session_id}`)
  await elsewhere.getByRole('button', { name: 'Descargar Ticket' }).waitFor()
  // The payment values are taken out of the address once they are used, which leaves the plain
  // address of the table.
  expect(elsewhere.url()).toBe(ana.url())
  // and the invoice, once the restaurant can issue one
  expect(await elsewhere.getByText('Solicitar Factura').count()).toBe(0)
  // Up to here the restaurant had no tax number, and the link to the invoice was missing. The
  // number alone brings it, after a reload.
  await sql(`update locales set nif_fiscal = 'B12345674' where id = $1::text::uuid`, restaurant)
  await ana.reload()
  await ana.getByRole('link', { name: 'Solicitar Factura' }).waitFor()

  // what makes the ticket does not come in a dead spot, and does once the network is back
  await ana.context().setOffline(true)
  await press(ana, 'Descargar Ticket')
  await ana.getByText('El ticket no se ha podido descargar').waitFor()
  await ana.context().setOffline(false)
  // The first press after the dead spot only loads the page again, and the second one brings the
  // file. Both waits are set up before their press, as an event that has passed is not seen any
  // more.
  await Promise.all([ana.waitForEvent('load'), press(ana, 'Descargar Ticket')])
  const [ticket] = await Promise.all([ana.waitForEvent('download'), press(ana, 'Descargar Ticket')])
  expect(ticket.suggestedFilename()).toMatch(/^TICKET_.+\.pdf$/)
  // The invoice opens in a window of its own, so Ana's page stays as it is and can leave the menu
  // afterwards.
  const [invoice] = await Promise.all([
    ana.waitForEvent('popup'),
    ana.getByRole('link', { name: 'Solicitar Factura' }).click(),
  ])
  // The invoice is about Ana's own payment of 20.50, not about the 34.00 of the table.
  await invoice.getByText('20.50€').first().waitFor()
  await press(ana, 'Salir del Menú')
  // After leaving, the phone belongs to no table until a code is scanned again.
  await ana.getByText('No se ha detectado la mesa').waitFor()
}, 120_000)

test('a division ends the payment of own dishes, and who orders after it pays that alone', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '8', 'Ana'),
    await openDiner(browser, service, '8', 'Luis'),
  ]
  await order('8', 'Pimientos', 6.9, 'Ana')
  await order('8', 'Lubina', 12.5, 'Luis')
  await openBill(ana)
  await press(ana, /PAGAR LO MÍO.*6.90€/s)
  // Ana has to be on the card page before Luis divides the bill, as the test is about a payment
  // already begun.
  await ana.getByText('Pago de prueba').waitFor()
  await openBill(luis)
  await press(luis, 'Dividir la cuenta')
  await press(luis, 'Dividir para toda la mesa')
  // She goes back without having paid. In place of her own 6.90 she now owes a part: (6.90 +
  // 12.50) / 2 = 9.70.
  await press(ana, 'Volver al restaurante')
  await ana.getByText('No se ha cobrado nada').waitFor()
  await openBill(ana)
  await ana.getByRole('button', { name: /PAGAR MI PARTE.*9.70€/s }).waitFor()

  const eva = await openDiner(browser, service, '8', 'Eva')
  await openBill(eva)
  await eva.getByRole('button', { name: /PAGAR MI PARTE.*9.70€/s }).waitFor()
  // Eva has ordered nothing, so she counts as a third who could pay a part. The parts stay at 9.70
  // all the same.
  await eva.getByText('0/3 PAGADOS').waitFor()
  // With a dish of her own she drops out of the division, which is back at two, and owes her 4.90
  // alone.
  await order('8', 'Flan', 4.9, 'Eva')
  await eva.getByText('0/2 PAGADOS').waitFor()
  await press(eva, /PAGAR LO MÍO.*4.90€/s)
  await payByCard(eva)
  // 19.40 + 4.90 stood on the bill. Eva's payment leaves the 19.40 of the two parts untouched.
  await eva.getByText('En la mesa quedan 19.40€ por pagar.').waitFor()
})

test('a guest picks two of three dishes and pays them at once', async () => {
  const eva = await openDiner(browser, service, '5', 'Eva')
  // All three have one name and two have one price as well, so neither tells the dishes apart when
  // only some are picked.
  for (const price of [2.5, 2.5, 20]) await order('5', 'Ración', price, 'Eva')
  await openBill(eva)
  await press(eva, 'Elegir platos')
  for (const place of [0, 1]) await eva.getByRole('checkbox').nth(place).click()
  await press(eva, 'Pagar mi selección (5.00€)')
  await payByCard(eva)
  // Of 25.00 the two picked dishes pay 5.00. The third, of the same name, stays open.
  await eva.getByText('En la mesa quedan 20.00€ por pagar.').waitFor()
})

test('cashback stands with the dishes of its member, who pays nothing without a card', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '4', 'Ana'),
    await openDiner(browser, service, '4', 'Luis'),
  ]
  await order('4', 'Croquetas', 6.9, 'Ana')
  await order('4', 'Lubina', 12.5, 'Luis')
  const cashback = { es_club_discount: true, club_meta: { type: 'cashback', amount: 8 } }
  // The cashback is a line with a negative price, and on purpose greater than Ana's only dish:
  // 6.90 - 8.00 = -1.10.
  await order('4', '💰 Cashback Ana', -8, 'Ana', cashback)
  await openBill(luis)
  // Ana's share stops at zero, and the 1.10 that is left over lowers what Luis owes: 12.50 - 1.10
  // = 11.40. The shares thus add up to the table's 19.40 - 8.00.
  await luis.getByRole('button', { name: /PAGAR LO MÍO.*11.40€/s }).waitFor()
  await press(luis, 'Elegir platos')
  // In the list of dishes, too, the cashback goes to Ana's dish, which shows its price and the
  // zero that is left of it.
  await luis.getByRole('checkbox', { name: /Croquetas.*6.90€.*0.00€/s }).waitFor()
  await openBill(ana)
  // With nothing to charge no card page comes up, so payByCard would wait in vain here.
  await press(ana, /PAGAR LO MÍO.*0.00€/s)
  await ana.getByText('En la mesa quedan 11.40€ por pagar.').waitFor()
})

test('who has paid a part hears of the points when the others have paid theirs', async () => {
  const [ana, luis] = [
    await openDiner(browser, service, '6', 'Ana'),
    await openDiner(browser, service, '6', 'Luis'),
  ]
  // The last argument is spread over the defaults, so this dish is still in the kitchen when it is
  // paid.
  await order('6', 'Paella', 20, 'Ana', { estado_item: 'en_cocina' })
  // Ana is made a member in the database directly, as the club's own sheet plays no part in this
  // test. Luis stays without a membership.
  await sql(`with member as (insert into clientes (local_id, nombre) values ('${restaurant}', 'Ana') returning id)
    update comensales set cliente_id = member.id from member where sesion_id =
      (select sesion_actual_id from mesas where numero_mesa = '6') and nombre = 'Ana'`)
  await openBill(luis)
  await press(luis, 'Dividir la cuenta')
  await press(luis, 'Dividir para toda la mesa')
  await press(ana, 'Pagar mi parte (10.00€)')
  await payByCard(ana)
  await ana.getByText('Tus puntos llegarán cuando se pague el resto').waitFor()
  // Ana leaves the bill before Luis pays, so the news of her points has to reach her on the menu.
  await press(ana, 'Volver a la carta')
  await press(luis, /PAGAR MI PARTE.*10.00€/s)
  await payByCard(luis)
  // The points come only with the last payment of the table, and Ana does nothing to fetch them.
  await ana.getByText('Has ganado 100 puntos').waitFor()
})

test('a dish that somebody has left in the cart keeps nobody from the bill', async () => {
  // Luis only has to sit at the table. His page is not used, but his seat is what the cart line
  // below is tied to.
  const [ana] = [
    await openDiner(browser, service, '3', 'Ana'),
    await openDiner(browser, service, '3', 'Luis'),
  ]
  await order('3', 'Paella', 20, 'Ana')
  // Other tests have seated a Luis as well, hence the newest active visit. The 4.00 in his cart
  // are not ordered, so the bill must stay at 20.00.
  await sql(`insert into carrito_compartido (local_id, mesa_id, sesion_id, comensal_id, item_data)
    select c.local_id, s.mesa_id, s.id, c.id, '{"nombre": "Flan", "precio_unitario": 4}'
    from comensales c join mesa_sesiones s on s.id = c.sesion_id where c.nombre = 'Luis' and s.estado = 'activa'
    order by s.creado_el desc limit 1`)
  await press(ana, 'Mi Pedido')
  await openBill(ana)
  await ana.getByRole('button', { name: /PAGAR TODO.*20.00€/s }).waitFor()
  // nor do large letters
  await ana.addStyleTag({ content: 'html { font-size: 130% }' })
  const box = await ana.getByRole('button', { name: 'PAGAR LO MÍO' }).boundingBox()
  // The left edge plus the width gives the right edge, which has to stay within 360 pixels.
  expect((box?.x ?? 0) + (box?.width ?? 0)).toBeLessThan(360)
})

test('what the button said is charged or nothing, and a table freed without a payment is told so', async () => {
  const ana = await openDiner(browser, service, '2', 'Ana')
  await order('2', 'Paella', 20, 'Ana')
  await openBill(ana)
  await ana.getByRole('button', { name: /PAGAR TODO.*20.00€/s }).waitFor()
  // this phone does not hear of what is ordered now
  await ana.route('**/rpc/rpc_mi_mesa', route => route.abort())
  await order('2', 'Flan', 4, 'Ana')
  await press(ana, /PAGAR TODO/)
  // The amount on the button no longer fits the bill, so nothing is charged and Ana has to press
  // again, knowing the new sum.
  await ana.getByText('La cuenta ha cambiado').waitFor()
  await ana.unroute('**/rpc/rpc_mi_mesa')
  await ana.getByRole('button', { name: /PAGAR TODO.*24.00€/s }).waitFor()

  // given another table, the phone goes along
  const waiter = await staff(service.ground.db, restaurant, 'Camarero')
  // The order matters: the first row, table 2, is where Ana sits, and the second, table 7, is
  // where she is moved to.
  const [from, to] = await sql<{ id: string }>(
    `select id::text from mesas where numero_mesa in ('2', '7') order by numero_mesa`,
  )
  await callFunction(service.ground.db, waiter, 'rpc_cambiar_mesa', {
    p_mesa_origen: from.id,
    p_mesa_destino: to.id,
    p_juntar: false,
  })
  await ana.getByText('Ahora estás en la Mesa 7').waitFor()
  await openBill(ana)
  // Both dishes came along to the new table and are still Ana's: 20.00 + 4.00.
  await ana.getByRole('button', { name: /PAGAR LO MÍO.*24.00€/s }).waitFor()

  // The table is freed with its bill open, so the phone must speak of a cancelled order and not
  // give thanks for a payment.
  await sql(`select private.free_table(id) from mesas where numero_mesa = '7'`)
  await ana.getByText('Comanda cancelada').waitFor()
})
