/** The club and gift cards at the till: what a member or a card has is spent at a table once, whichever till asks for it. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { deleteDish, openRestaurant, openWaiterPage } from '../support/waiter.ts'

// Drives two tills of one restaurant through their pages and compares what they show with the rows
// in the database. Members, prizes, stamp cards and gift cards are mostly put in with SQL, orders
// come through the service, and the tills then apply and charge them. Both pages and the database
// are shared by all tests and nothing is cleared in between, so each test keeps to its own tables,
// members and codes, and leaves no dialog open that would catch the next test's taps.
startSite()

let restaurant: string
let one: Page
let two: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service, 7)
  one = await openTill(browser, service, restaurant)
  two = await openTill(browser, service, restaurant, 'Caja 2')
  // there is no printer
  const unprinted = one.getByRole('dialog', { name: 'El ticket no ha salido' })
  // Playwright runs this handler whenever the dialog stands in the way of an action, so no test on
  // this till has to expect it. It is set for the first till only.
  await one.addLocatorHandler(unprinted, dialog => dialog.getByRole('button', { name: 'Cerrar' }).tap())
})
beforeEach(() => switchOn(one, two))

/** The button of the dialog on top. */
const press = (till: Page, name: string | RegExp) =>
  till.getByRole('dialog').last().getByRole('button', { name, exact: true }).tap()

/**
 * The comma in the tile's name keeps table 1 from matching a table 10 as well. Everything returned
 * is bound to that table's panel, so a button or an amount elsewhere on the page cannot satisfy a
 * test by mistake.
 */
async function open(till: Page, table: number) {
  await till.getByRole('button', { name: `Mesa ${table},` }).tap()
  const panel = till.getByRole('complementary', { name: `Mesa ${table}` })
  await panel.waitFor()
  return {
    panel,
    press: (name: string | RegExp) => panel.getByRole('button', { name }).tap(),
    amount: (amount: string) => panel.locator('output.money').getByText(amount, { exact: true }).waitFor(),
  }
}

test('a member is found again, spends cashback, has it back when the line is taken off, and earns with the payment', async () => {
  await sql(`insert into clientes (local_id, nombre, email, puntos, saldo_cashback)
    select id, 'Eva 100% (Paz)', 'eva@example.com', 50, 12 from locales`)
  await sendOrder(service, '1', [{ nombre: 'Paella', precio_unitario: 30 }])
  const table = await open(one, 1)
  await table.press('+ Cliente Club')
  // In an SQL pattern % and _ are wildcards, and 100%_ would then match "Eva 100% (Paz)". Finding
  // nobody shows that the text is searched for literally.
  await one.getByRole('searchbox').fill('100%_')
  await one.getByText('Sin resultados para "100%_"').waitFor()
  await press(one, 'Crear "100%_"')
  // The same address as Eva's, but in capitals. The form for a new member must link the existing
  // one, which the 50 points on the other till and the single row at the end confirm.
  await one.getByRole('textbox', { name: 'Email' }).fill('EVA@example.com')
  await press(one, 'Crear y asociar')
  // the second till hears of it
  const other = await open(two, 1)
  await other.press(/^Club: Eva 100% \(Paz\), 50 pts/)
  await press(two, 'Cashback')
  // The most that can be spent here is the whole balance: 30.00 less 12.00 leaves 18.00, which the
  // first till must show although the second one applied it.
  await press(two, 'Máx')
  await press(two, 'Aplicar al total')
  await table.amount('18.00€')

  // The line is taken off at the till that did not apply it. The 12.00€ must be back on the member
  // before part of it is spent again.
  await table.press('Quitar: 💰 Cashback Eva 100% (Paz)')
  await press(one, 'Borrar')
  await table.amount('30.00€')
  await table.press(/^Club: Eva/)
  await one.getByRole('dialog').getByText('12.00€ cashback').waitFor()
  await press(one, 'Cashback')
  await press(one, '10€')
  await press(one, 'Aplicar al total')
  await table.amount('20.00€')
  // A plain name would ignore case and also match "TARJETA REGALO". The pattern respects case and
  // wants the word at the end.
  await table.press(/Tarjeta$/)
  await press(one, 'Cobrar')
  await one.getByText('Pago registrado correctamente').waitFor()
  await press(one, 'No, gracias')
  // Of the 12.00€, 10.00€ were spent, and the payment of 20.00€ brought 1.00€ back: 12 - 10 + 1 =
  // 3. The same payment brought 200 points on top of the 50. The search ignores case, so a second
  // member made from the capitals would appear as another row.
  expect(
    await sql(
      `select nombre, puntos, saldo_cashback::float as cashback, visitas from clientes where email ilike 'eva@example.com'`,
    ),
  ).toEqual([{ nombre: 'Eva 100% (Paz)', puntos: 250, cashback: 3, visitas: 1 }])
})

test('who gives a prize that has become dearer meanwhile reads its new cost before any points go', async () => {
  await sql(`insert into productos (local_id, nombre, precio_base, es_premio, puntos_coste)
    select id, 'Flan', 4, true, 100 from locales`)
  const [{ id }] = await sql<{ id: string }>(`insert into clientes (local_id, nombre, email, puntos)
    select id, 'Luz', 'luz@example.com', 500 from locales returning id`)
  await sendOrder(service, '1', [{ nombre: 'Flan', precio_unitario: 4 }])
  // The member is linked in the database rather than by hand; only the prize matters here. The
  // table already has its order with the Flan that the prize will pay for.
  await sql(`update mesas set cliente_id = '${id}' where numero_mesa = '1'`)
  const table = await open(one, 1)
  await table.press(/^Club: Luz/)
  await press(one, 'Premios')
  const prizes = one.getByRole('dialog', { name: 'Canjear Premio' })
  // The old cost has to be on the screen before the price changes, or the till might read 200 from
  // the start and there would be nothing to refuse.
  await prizes.getByText('100 pts', { exact: true }).waitFor()
  await sql(`update productos set puntos_coste = 200 where nombre = 'Flan'`)
  // This first attempt is turned down, since the till still offers the prize at 100. The dialog
  // stays open with the new cost, and only the second press redeems.
  await press(one, 'Canjear')
  await one.getByText('«Flan» cuesta ahora 200 puntos.').waitFor()
  await prizes.getByText('200 pts', { exact: true }).waitFor()
  await press(one, 'Canjear')
  await table.amount('0.00€')
  // 500 - 200 = 300: the refused attempt cost nothing, and the accepted one took the new price,
  // not the 100 first shown.
  expect(await sql(`select puntos from clientes where id = '${id}'`)).toEqual([{ puntos: 300 }])
})

test('the menu that a full card has paid for is deleted on a handset: the card is full again, and the rest is owed', async () => {
  // One statement makes the menu, the member, a card with 9 stamps and the link to table 4, each
  // part taking its ids from the rows returned by an earlier one. PostgreSQL also carries out the
  // update called seated, though nothing reads from it.
  const [{ menu }] = await sql<{ menu: string }>(
    `with menu as (insert into menus (local_id, nombre, precio_base) select id, 'Menú del día', 21 from locales returning id, local_id),
      member as (insert into clientes (local_id, nombre) select local_id, 'Luz' from menu returning id, local_id),
      card as (insert into menu_loyalty_cards (customer_id, restaurant_id, menu_id, menu_nombre, current_stamps)
        select member.id, member.local_id, menu.id, 'Menú del día', 9 from member, menu),
      seated as (update mesas set cliente_id = member.id from member where numero_mesa = '4')
    select id as menu from menu`,
  )
  // These fields mark a dish as part of a menu. Only the Merluza gets them, so the card can pay
  // for its 21.00€ but not for the wine: 39.00 - 21.00 = 18.00.
  const course = {
    es_menu: true,
    menu_id: menu,
    menu_nombre: 'Menú del día',
    parent_menu_id: 'uno',
    precio_menu: 21,
  }
  await sendOrder(service, '4', [
    { nombre: 'Merluza', precio_unitario: 21, ...course },
    { nombre: 'Vino', precio_unitario: 18 },
  ])
  const table = await open(one, 4)
  await table.amount('39.00€')
  await table.press(/APLICAR/i)
  await table.amount('18.00€')

  const waiter = await openWaiterPage(browser, service, restaurant)
  await waiter.getByRole('button', { name: /^4 / }).tap()
  await waiter.getByRole('button', { name: /Pulsa para revisar pedido/ }).tap()
  await deleteDish(waiter, 'Merluza')
  // The amount is 18.00€ before and after the deletion, so it cannot tell when the till has caught
  // up. The vanished line can; had it stayed without its dish, the wine would come to 18 - 21 =
  // -3.
  await table.panel.getByText('Menú gratis: Menú del día').waitFor({ state: 'detached' })
  await table.amount('18.00€')
  expect(await sql('select current_stamps from menu_loyalty_cards')).toEqual([{ current_stamps: 9 }])
  await waiter.context().close()
})

test('who charges reads whose points they are, and that a phone has brought the member', async () => {
  await sendOrder(service, '6', [{ nombre: 'Paella', precio_unitario: 30 }])
  // The guest's row must carry the seating that table 6 has at this moment, so the update returns
  // it for the insert. This statement only copies the seating, which is why the order is sent
  // first.
  await sql(`with member as (insert into clientes (local_id, nombre) select id, 'Pau 50% (Sol)' from locales returning id, local_id), seated as (
      update mesas set cliente_id = member.id from member where numero_mesa = '6' returning sesion_actual_id as seating)
    insert into comensales (local_id, sesion_id, nombre, cliente_id) select local_id, seating, 'Pau', id from member, seated`)
  const { panel } = await open(one, 6)
  await panel.getByText('Puntos del Club para Pau 50% (Sol), que ha entrado desde un móvil').waitFor()
})

test('a gift card pays what it has, and the guest the rest', async () => {
  await sql(
    `insert into tarjetas_regalo (local_id, codigo, saldo_actual) select id, 'RG-AAAA-BBBB', 20 from locales`,
  )
  await sendOrder(service, '5', [{ nombre: 'Paella', precio_unitario: 30 }])
  const table = await open(one, 5)
  await table.amount('30.00€')
  await table.press('TARJETA REGALO')
  // Small letters, no hyphens and a space in another place must still find RG-AAAA-BBBB.
  await one.getByRole('dialog').getByRole('textbox').fill('rgaaaa bbbb')
  await press(one, 'Aceptar')
  await press(one, 'Cobrar 20.00€')
  await press(one, 'No, gracias')
  await table.amount('10.00€')
  await table.press(/Tarjeta$/)
  await press(one, 'Cobrar')
  await press(one, 'No, gracias')
  // The card gave its whole 20.00€ and the bank card the other 10.00€. A gift card without balance
  // is marked as used up, not left active.
  expect(await sql(`select estado from tarjetas_regalo where codigo = 'RG-AAAA-BBBB'`)).toEqual([
    { estado: 'agotada' },
  ])
})

test('a code takes off what the till has said, also where cashback lies on the bill', async () => {
  await sql(`insert into tarjetas_regalo (local_id, codigo, tipo_descuento, valor_descuento)
    select id, 'RG-DIEZ', 'percent', 10 from locales`)
  await sendOrder(service, '7', [
    { nombre: 'Paella', precio_unitario: 33.4 },
    { nombre: 'Cashback', precio_unitario: -10, es_club_discount: true, club_meta: { type: 'cashback' } },
  ])
  const table = await open(one, 7)
  await table.amount('23.40€')
  await table.press('TARJETA REGALO')
  await one.getByRole('dialog').getByRole('textbox').fill('RG-DIEZ')
  await press(one, 'Aceptar')
  // The 10% is reckoned on the dishes, before the cashback: 33.40 gives 3.34, and 23.40 - 3.34 =
  // 20.06. Reckoned on what is due it would be 2.34, and the till would announce one sum and
  // charge another.
  await one.getByText('Descuento aplicado a la mesa: 3.34€ (-10%)').waitFor()
  await one.getByText('Total a cobrar ahora: 20.06€').waitFor()
  await press(one, 'Canjear')
  await one.getByText('Descuento de 3.34€ aplicado').waitFor()
  await press(one, 'Aceptar')
  await table.amount('20.06€')
})

test('a gift card is sold with its picture, and two tills that take it at once get its money once', async () => {
  await one.getByRole('button', { name: 'Regalo', exact: true }).tap()
  await one.getByLabel('WhatsApp del Comprador').fill('600 000 406')
  await press(one, 'Cobrar y Generar Tarjeta')
  await press(one, 'Efectivo')
  await press(one, '50€')
  await press(one, 'Cobrar Efectivo')
  await press(one, 'HE ENTREGADO EL CAMBIO')
  const send = one.getByRole('link', { name: 'Enviar por WhatsApp' })
  await send.waitFor()
  // the tablet runs out of memory before the card is sent: it comes back
  await one.reload()
  // After the reload the till must return to the step where the change is handed over, so the same
  // button is pressed a second time without a new sale.
  await press(one, 'HE ENTREGADO EL CAMBIO')
  await one.locator('a[href*="wa.me"]').waitFor()
  // The cards of the earlier tests were inserted without a picture, so this finds the one just
  // sold.
  const [{ codigo, url_imagen }] = await sql<{ codigo: string; url_imagen: string }>(
    'select codigo, url_imagen from tarjetas_regalo where url_imagen is not null',
  )
  // The picture's address is encoded inside the link and may arrive after the link itself, hence
  // the decoding and the repeated look.
  await expect
    .poll(async () => decodeURIComponent((await send.getAttribute('href')) ?? ''))
    .toContain(url_imagen)
  expect((await fetch(url_imagen)).headers.get('content-type')).toBe('image/jpeg')
  await one.getByRole('dialog', { name: codigo }).getByRole('button', { name: 'Cerrar' }).last().tap()

  const tills = [one, two]
  // Both tills get as far as the last button before either pays, so each has been told that 50 -
  // 30 = 20 would remain.
  for (const [i, till] of tills.entries()) {
    await sendOrder(service, `${i + 2}`, [{ nombre: 'Paella', precio_unitario: 30 }])
    const table = await open(till, i + 2)
    await table.amount('30.00€')
    await table.press('TARJETA REGALO')
    await till.getByRole('dialog').getByRole('textbox').fill(codigo.toLowerCase())
    await press(till, 'Aceptar')
    await till.getByText('Saldo restante de la Tarjeta Regalo: 20.00€').waitFor()
  }
  await Promise.all(tills.map(till => press(till, 'Cobrar 30.00€')))
  const paid = (till: Page) => till.getByText('Pago registrado correctamente').waitFor()
  const refused = (till: Page) => till.getByText('ya no tiene saldo o está desactivada').waitFor()
  // Either till may be quicker, but one must be paid and the other refused. If both were paid or
  // both refused, neither pair could be fulfilled and the test would fail.
  await Promise.any([Promise.all([paid(one), refused(two)]), Promise.all([paid(two), refused(one)])])
  expect(
    await sql('select estado, saldo_actual::float as saldo from tarjetas_regalo where codigo = $1', codigo),
  ).toEqual([{ estado: 'activa', saldo: 20 }])
  // The refused table still owes its bill and stays occupied. PostgreSQL allows a select without
  // columns; only the number of rows counts.
  expect(await sql(`select from mesas where estado = 'ocupada' and numero_mesa in ('2', '3')`)).toHaveLength(
    1,
  )
})
