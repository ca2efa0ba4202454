/** A waiter's handset on the floor: calls, opening, moving, joining, freeing and charging tables. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { agreeTo, cutLine, openRestaurant, openWaiterPage } from '../support/waiter.ts'

startSite()

/**
 * Both are set once and shared by the tests. What a test leaves in the database stays there, so
 * tests that place orders each use a table number of their own, and checks pick out their rows by
 * table or by amount.
 */
let restaurant: string
let page: Page
beforeAll(async () => {
  restaurant = await openRestaurant(service, 15)
  page = await openWaiterPage(browser, service, restaurant)
})
// each test begins on the map
beforeEach(async () => {
  // Routes go before the reload; one left over from an earlier test could abort the very reads
  // that the map needs.
  await page.unrouteAll()
  await page.reload()
  await page.getByText('Comedor').waitFor()
})

const tableNumbered = async (number: string) => {
  const [table] = await sql<{ id: string; estado: string; pax: number | null }>(
    'select id, estado, pax from mesas where numero_mesa = $1',
    number,
  )
  return table
}

/** The tile of a table in a given state, as its mark reads it out. */
const tile = (number: string, state: string) =>
  page.getByRole('button', { name: new RegExp(`^${number} ${state}`) })

/**
 * The exact match matters here: 'Liberar' must not also find 'Liberar mesa', nor 'Añadir' find
 * 'Añadir plato especial'.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

/** Guests at a table have ordered. */
const order = async (number: string, dishes: [name: string, price: number, estado_item?: string][]) =>
  sql(
    `insert into comandas (local_id, mesa_id, items)
     select $1::text::uuid, id, $3::text::jsonb from mesas where numero_mesa = $2`,
    restaurant,
    number,
    JSON.stringify(
      dishes.map(([nombre, precio_unitario, estado_item]) => ({
        nombre,
        precio_unitario,
        estado_item,
        cantidad: 1,
      })),
    ),
  )

// The call is set directly in the database, so the first click waits until the page has heard of
// it. That tap only ends the call: the tile must read 'libre' again before the second tap leads to
// the number pad.
test('a tap silences a call, the next one opens the table for its diners', async () => {
  await sql(`update mesas set llamada_camarero = true where numero_mesa = '1'`)
  await tile('1', 'llama').click()
  await tile('1', 'libre').click()
  // Three digits are pressed and one 'Borrar' follows, yet the table must open for 3: the pad does
  // not simply string together every digit it is given.
  for (const digit of ['3', '5', '9']) await press(digit)
  await press('Borrar')
  await press('ABRIR MESA')
  await page.getByText('Pax: 3').waitFor()
  expect(await tableNumbered('1')).toMatchObject({ estado: 'ocupada', pax: 3 })
})

test('guests move to a free table, join a busy one with all they ordered, and the bill is charged and printed', async () => {
  // Only orders are inserted, with neither a total nor a change to the table. That the tile turns
  // 'ocupada' and shows a sum follows from the orders.
  await order('2', [['Croquetas', 9.5]])
  await order('4', [
    ['Pulpo', 19.5],
    ['Agua', 2],
  ])
  await sql(
    `update mesas set pax = case numero_mesa when '2' then 3 else 2 end where numero_mesa in ('2', '4')`,
  )

  // Picks the entry by its full label, which includes the state of the target: a free table is
  // moved to at once, while a busy one brings a question about joining.
  const moveTo = async (entry: string) => {
    await press('Cambiar de mesa')
    await page.getByLabel('Selecciona Mesa Libre').selectOption({ label: entry })
    await press('Mover a nueva mesa')
  }
  await tile('2', 'ocupada').click()
  await moveTo('Mesa 3 (libre)')
  await tile('2', 'libre').waitFor()
  await tile('3', 'ocupada').click()
  await page.getByText('Pax: 3').waitFor()

  // Table 4 ends up with 9.50 + 19.50 + 2.00 = 31.00 and with 3 + 2 = 5 guests.
  const [question] = await agreeTo(page, () => moveTo('Mesa 4 (ocupada — juntar)'))
  expect(question).toContain('¿Juntar Mesa 3 con Mesa 4?')
  await tile('3', 'libre').waitFor()
  await tile('4', 'ocupada .*31.00€').click()
  await page.getByText('Pax: 5').waitFor()

  await page.getByText('Pulsa para revisar pedido').click()
  await press('COBRAR MESA')
  // The sum can stand in several places, and a locator that matches more than one would make the
  // wait fail; `last()` settles on one.
  await page.getByText('31.00€').last().waitFor()
  // Two dialogs come, the question and then the success message. `agreeTo` has to be told so, or
  // it would stop listening after the first.
  const told = await agreeTo(page, () => press('Efectivo'), 2)
  expect(told).toEqual(['¿Confirmar cobro de mesa 4 en Efectivo?', '✅ Mesa 4 cobrada con éxito (Efectivo).'])
  await tile('4', 'libre').waitFor()
  // Orders with a total of zero are left out. The two that remain are the one brought along from
  // table 2 and table 4's own, and both must be paid.
  expect(
    await sql(`select c.estado, pagado from comandas c join mesas m on m.id = mesa_id
      where numero_mesa = '4' and total > 0`),
  ).toEqual(Array(2).fill({ estado: 'pagada', pagado: true }))
  const tickets = async () => (await ticketsOf(service)).filter(({ text }) => /Mesa: 4\b/.test(text))
  await expect.poll(tickets).toHaveLength(1)
  const [ticket] = await tickets()
  expect(ticket.printer).toBe('barra')
  expect(ticket.text).toMatch(/Croquetas +9.50€.*Pulpo +19.50€.*Agua +2.00€.*TOTAL: 31.00€/s)
})

test('a table with unpaid orders is freed only after the warning, and its orders are cancelled', async () => {
  await order('5', [['Lubina', 12.5]])
  await order('5', [['Flan', 7]])
  await tile('5', 'ocupada').click()
  await press('Liberar mesa')
  await page.getByText('Mesa 5 tiene 2 comanda(s) sin cobrar por 19.50€.').waitFor()
  // an order that comes in before the answer is asked about as well
  await order('5', [['Café', 2]])
  // This press answers a warning about 2 orders and 19.50, but by now there are 3 and 21.50. So
  // nothing is freed yet: the warning returns with the new figures, and only the second press
  // frees the table.
  await press('Liberar')
  await page.getByText('Mesa 5 tiene 3 comanda(s) sin cobrar por 21.50€.').waitFor()
  await press('Liberar')
  await tile('5', 'libre').waitFor()
  // `distinct` gives a single row only if all three orders ended in the same state.
  expect(
    await sql(
      `select distinct c.estado from comandas c join mesas m on m.id = mesa_id where numero_mesa = '5'`,
    ),
  ).toEqual([{ estado: 'cancelada' }])
})

test('a payment without an answer is asked for until there is one, also after the page was loaded anew', async () => {
  await order('6', [['Rodaballo', 40]])
  await tile('6', 'ocupada').click()
  await page.getByText('Pulsa para revisar pedido').click()
  await press('COBRAR MESA')
  const checkout = page.getByRole('dialog', { name: 'Cobrar Mesa' })
  await checkout.getByText('40.00€').waitFor()
  // Must be in place before the payment: the write gets through to the service, but its answer and
  // all later requests under `/rest/` are aborted, and the live feed is closed.
  const mend = await cutLine(page, '/rpc_cobrar_mesa')
  await agreeTo(page, () => press('Efectivo'))
  await checkout.getByText('no se sabe si el cobro se ha registrado').waitFor()
  // While the outcome is unknown, the dialog offers nothing but closing it, so the bill cannot be
  // charged a second time.
  await expect.poll(() => checkout.getByRole('button').allInnerTexts()).toEqual(['close'])
  // other guests sit there by now
  await order('6', [['Caña', 3]])
  // The line is mended before the reload, since the page could otherwise neither read anything nor
  // open a feed again.
  await mend()
  // The reload takes the place of the tap: the page itself asks again about the unanswered
  // payment, and the success message comes as a dialog while it loads.
  const [told] = await agreeTo(page, () => page.reload())
  expect(told).toBe('✅ Mesa 6 cobrada con éxito (Efectivo).')
  // One payment of 40 shows that asking again did not charge again, and none of 3 that the new
  // guests' Caña was left alone.
  expect(await sql('select importe::integer from pagos where importe in (40, 3)')).toEqual([{ importe: 40 }])
  await expect.poll(async () => (await ticketsOf(service))[0].text).toContain('Rodaballo')
})

test('only what stands on the screen is charged', async () => {
  await order('7', [['Caña', 3]])
  await tile('7', 'ocupada').click()
  await page.getByText('Pulsa para revisar pedido').click()
  await press('COBRAR MESA')
  const checkout = page.getByRole('dialog', { name: 'Cobrar Mesa' })
  await checkout.getByText('3.00€').waitFor()
  await order('7', [['Pulpo', 19.5]])
  // Only one dialog is expected: the refusal comes in place of the question whether to charge.
  expect(await agreeTo(page, () => press('Efectivo'))).toEqual([
    'La cuenta de la mesa ha cambiado. Revísala y vuelve a cobrar.',
  ])
  await checkout.getByText('22.50€').waitFor()
  // Neither the old sum of 3.00 nor the new one of 22.50 may have been stored by the refused
  // attempt.
  expect(await sql('select importe from pagos where importe in (3, 22.5)')).toEqual([])
  await agreeTo(page, () => press('Efectivo'), 2)
  await tile('7', 'libre').waitFor()
})

test('what a table still owes from the day before is on its order as on its bill, less its discount', async () => {
  await order('8', [['Cordero', 30]])
  await sql(
    `update mesas set descuento_aplicado = true, valor_descuento_actual = '-10%' where numero_mesa = '8'`,
  )
  // More than a full day back, so the order falls on an earlier date at whatever hour the test
  // runs. The bill is 30 less 10%, that is 27.00.
  await sql(
    `update comandas set creado_el = now() - interval '25 hours' where mesa_id = (select id from mesas where numero_mesa = '8')`,
  )
  await tile('8', 'ocupada').click()
  await page.getByText('Pulsa para revisar').click()
  await page.getByText('Cordero').waitFor()
  await page.getByText(/Total Comanda\s+por cobrar\s+27.00€/).waitFor()
  await press('COBRAR MESA')
  await page.getByRole('dialog', { name: 'Cobrar Mesa' }).getByText('27.00€').waitFor()
})

test('dishes at the pass are listed by table and served from there, without touching what still cooks', async () => {
  // Two lines share the name Arroz and only the second is at the pass, so serving by name alone
  // could mark the wrong one. The first has no state at all, as `JSON.stringify` drops an
  // undefined key.
  await order('9', [
    ['Arroz', 14],
    ['Arroz', 14, 'en_pase'],
    ['Flan', 5, 'en_pase'],
  ])
  await page.getByRole('button', { name: 'Platos en el pase: 2' }).click()
  await press('Servido: Arroz')
  await page.getByRole('button', { name: 'Platos en el pase: 1' }).waitFor()
  await press('Servido: Flan')
  await page.getByRole('button', { name: 'Platos en el pase: 0' }).waitFor()
  const states = () =>
    sql<{ state: string | null }>(
      `select line ->> 'estado_item' as state from comandas, jsonb_array_elements(items) line where total = 33`,
    )
  // The order is found by its total, 14 + 14 + 5 = 33. Its first line must still be without a
  // state.
  await expect.poll(states).toEqual([{ state: null }, { state: 'servido' }, { state: 'servido' }])
})

test("the phone's way back never leads from the map to the PIN pad", async () => {
  // A page of its own, whose history begins at the login. One step back leaves the table; the next
  // two would reach the PIN pad if the map did not hold them.
  const own = await openWaiterPage(browser, service, restaurant)
  await own.getByRole('button', { name: /^10 / }).tap()
  await own.getByText('¿Cuántos comensales?').waitFor()
  for (let once = 0; once < 3; once++) {
    await own.goBack()
    await own.getByRole('button', { name: /^10 libre/ }).waitFor()
  }
  await own.close()
})

test('two waiters who open one table hear of each other, and the guests stay as many as the first has typed', async () => {
  await sql(
    `insert into employees (local_id, nombre, rol, pin) values ($1::text::uuid, 'Leo', 'Camarero', '1357')`,
    restaurant,
  )
  const leo = await openWaiterPage(browser, service, restaurant, '1357')
  // Leo opens the view while the table is still free and stays there, so his later attempt rests
  // on an outdated state.
  await leo.getByRole('button', { name: /^11 libre/ }).click()
  await tile('11', 'libre').click()
  await press('4 comensales')
  await press('ABRIR MESA')
  await page.getByText('Pax: 4').waitFor()
  // Opening a table also stores an empty order. Waiting for it makes sure that Eva's opening is
  // complete before Leo presses, so that she is the first.
  await expect
    .poll(() =>
      sql(`select c.id from comandas c join mesas m on m.id = mesa_id
        where numero_mesa = '11' and total = 0 and c.estado = 'abierta'`),
    )
    .not.toEqual([])

  await leo.getByRole('button', { name: '2 comensales' }).click()
  await leo.getByRole('button', { name: 'ABRIR MESA' }).click()
  await leo.getByText('Eva ya ha abierto esta mesa: 4 comensales').waitFor()
  await leo.getByText('Pax: 4').waitFor()
  await page.getByText('Leo también ha abierto esta mesa').waitFor()
  expect(await tableNumbered('11')).toMatchObject({ pax: 4 })
  await leo.context().close()
})

test('the map marks a table whose order is not sent, for as long as it is not', async () => {
  // With an order already sent the tile is 'ocupada' throughout, so the mark can only come from
  // the unsent dish.
  await order('12', [['Arroz', 14]])
  await tile('12', 'ocupada').click()
  await press('Añadir plato especial')
  await page.getByLabel('Nombre del plato').fill('Tataki')
  await press('Añadir')
  await press('Volver')
  await tile('12', 'ocupada').getByTitle('Pedido sin enviar').waitFor()
  await tile('12', 'ocupada').click()
  await page.getByText('Pulsa para revisar').click()
  await press('ENVIAR COMANDA')
  await tile('12', 'ocupada').waitFor()
  await expect.poll(() => page.getByTitle('Pedido sin enviar').count()).toBe(0)
})

test('a bar table that is not opened is given again, and with the last one freed the map shows a room with a tab', async () => {
  const newBarTable = async () => {
    await press('Mesa Virtual (cliente de pie)')
    return page.getByRole('heading', { name: /^Mesa B/ }).innerText()
  }
  const first = await newBarTable()
  await press('Volver')
  // The first table was left without being opened, so asking again must give the same heading and
  // not the next number.
  expect(await newBarTable()).toBe(first)
  await press('ABRIR MESA')
  await page.getByText('Pax: 1').waitFor()
  await press('Volver')
  await page.getByRole('button', { name: 'Nueva' }).waitFor()
  await tile('B1', 'ocupada').click()
  await agreeTo(page, () => press('Liberar mesa'))
  await tile('13', 'libre').waitFor()
  // The whole text of the tabs must be 'Comedor': the tab of the bar tables goes when B1, the last
  // of them, is freed.
  await expect.poll(() => page.getByRole('navigation', { name: 'Salones' }).innerText()).toBe('Comedor')
})

test('on the shortest phones, and held sideways, a table can be opened without scrolling', async () => {
  const usual = page.viewportSize() as { width: number; height: number }
  // The page is shared, so its size is put back even if the test fails.
  onTestFinished(() => page.setViewportSize(usual))
  await tile('13', 'libre').click()
  await page.getByRole('button', { name: 'ABRIR MESA' }).waitFor()
  for (const [width, height] of [
    [360, 560],
    [320, 454],
    [640, 300],
  ]) {
    await page.setViewportSize({ width, height })
    const buttons = page.getByRole('main').getByRole('button')
    const places = () =>
      buttons.evaluateAll(all =>
        all.map(button => button.getBoundingClientRect()).map(({ height, bottom }) => ({ height, bottom })),
      )
    // A button is a misfit if it is lower than 44 pixels or ends below the screen; at 640 × 300,
    // one whose bottom is at 310 would be listed. An empty list means that all of them fit.
    const misfits = async () => (await places()).filter(place => place.height < 44 || place.bottom > height)
    await expect.poll(misfits, { message: `${width} × ${height}` }).toEqual([])
  }
})

test('no table is opened while the till is closed, and at the bar nobody is asked for the guests first', async () => {
  await sql('update apertura_caja set activa = false')
  // The update closes the till for every test that shares this restaurant, so it is reopened even
  // after a failure.
  onTestFinished(async () => {
    await sql('update apertura_caja set activa = true')
  })
  const tables = await sql('select id from mesas')
  const [refusal] = await agreeTo(page, () => press('Mesa Virtual (cliente de pie)'))
  expect(refusal).toContain('LA CAJA ESTÁ CERRADA')
  // A bar table would be a new row, so the unchanged count shows that the refusal came before
  // anything was created. At table 13 the refusal comes only on 'ABRIR MESA'.
  expect(await sql('select id from mesas')).toHaveLength(tables.length)
  await tile('13', 'libre').click()
  const [notice] = await agreeTo(page, () => press('ABRIR MESA'))
  expect(notice).toContain('LA CAJA ESTÁ CERRADA')
  expect(await tableNumbered('13')).toMatchObject({ estado: 'libre' })
})

test('without a network the page keeps what it showed, soon says how old that is, and catches up by itself', async () => {
  // the page hears of what others do
  for (const [calls, state] of [
    [true, 'llama'],
    [false, 'libre'],
  ]) {
    // First shows that changes arrive while connected; otherwise the unchanged tile later on would
    // prove nothing about being offline.
    await sql(`update mesas set llamada_camarero = ${calls} where numero_mesa = '14'`)
    await tile('14', String(state)).waitFor()
  }
  // timers that are older than the page's own clock could not be stopped any more
  await page.clock.setSystemTime(Date.now())
  onTestFinished(() => page.context().setOffline(false))
  await page.context().setOffline(true)
  await page.getByText('Reconectando…').waitFor()
  // Goes straight to the database, which the page's lost network does not touch. The tile must go
  // on showing 'libre' until the page is back online.
  await order('14', [['Paella', 30]])
  await tile('14', 'libre').waitFor()
  const notice = page.getByText('Sin conexión desde las')
  expect(await notice.isVisible()).toBe(false)
  // Moves the page's clock 20 seconds ahead while its timers keep running, so the notice falls due
  // without a real wait.
  await page.clock.setFixedTime(Date.now() + 20_000)
  await notice.waitFor()
  await page.clock.setSystemTime(Date.now())
  await page.context().setOffline(false)
  await tile('14', 'ocupada .*30.00€').waitFor()
  await notice.waitFor({ state: 'detached' })
})

test('the map takes what others do from the feed, row by row, without reading the floor again', async () => {
  await order('15', [['Paella', 30]])
  await tile('15', 'ocupada .*30.00€').waitFor()
  // From here on, reads of tables and orders fail, so the sums below can only come from the feed:
  // 30 + 18 = 48, then 18 once the order of 30 is cancelled. The first order had to be on the map
  // before this.
  await page.route(/\/rest\/(mesas|comandas)\?/, route => route.abort())
  await order('15', [['Vino', 18]])
  await tile('15', 'ocupada .*48.00€').waitFor()
  await sql(`update mesas set llamada_camarero = true where numero_mesa = '15'`)
  await tile('15', 'llama').waitFor()
  await sql(
    `update comandas set estado = 'cancelada' where total = 30 and mesa_id = (select id from mesas where numero_mesa = '15')`,
  )
  await tile('15', 'llama .*18.00€').waitFor()
})
