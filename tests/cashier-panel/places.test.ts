/** Two tills at work at once: guests move, leave or cancel, dishes go out from the pass, and services are paused. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { dish, openKitchen, openKitchenPage, sendOrder, standingOf, stations } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { agreeTo, loseNextAnswer } from '../support/waiter.ts'

startSite()

let restaurant: string
let till: Page
let other: Page
// Both tills and the database serve the whole file. The tests keep out of each other's way by
// their tables: 1 to 3, 4 and 5, 6, 7, and 8. Table 7 is used twice, the second time after it was
// freed.
beforeAll(async () => {
  restaurant = await openKitchen(service, 8)
  till = await openTill(browser, service, restaurant)
  other = await openTill(browser, service, restaurant, 'Caja 2')
})
beforeEach(() => switchOn(till, other))

const press = (name: string | RegExp, on = till) =>
  on.getByRole('button', { name, exact: typeof name === 'string' }).click()

/**
 * `state` may go on with the amount, as in 'ocupada, 28.00€', which then also waits for the right
 * bill. The comma keeps table 1 from matching table 10.
 */
const tile = (number: string, state: string, on = till) =>
  on.getByRole('button', { name: new RegExp(`^Mesa ${number}, ${state}`) })

/**
 * An order sent a moment ago reaches the till with some delay; the click waits for the tile to say
 * that the table is taken. The button shows that its panel is there.
 */
async function openTable(number: string, on = till) {
  await tile(number, 'ocupada', on).click()
  await on.getByRole('button', { name: 'Cambiar de Mesa' }).waitFor()
}

/**
 * This chooses and does not move yet. The tests change things between the choice and the press
 * that confirms it.
 */
const chooseTable = async (entry: string, on = till) => {
  await press('Cambiar de Mesa', on)
  await on.getByLabel('Selecciona Mesa Libre').selectOption({ label: entry })
}

const priced = (name: string, precio_unitario: number) => dish(name, { precio_unitario })

/**
 * Asks the database, not a screen, where an order is. An id without an order or a table makes it
 * throw.
 */
const tableOf = async (order: string) => {
  const [{ numero_mesa }] = await sql<{ numero_mesa: string }>(
    'select numero_mesa from mesas m join comandas c on c.mesa_id = m.id where c.id = $1::text::uuid',
    order,
  )
  return numero_mesa
}

test('two tills move guests at once: the second hears what has changed, and nobody is moved by mistake', async () => {
  const [soup, squid] = [
    await sendOrder(service, '1', [priced('Sopa', 8)]),
    await sendOrder(service, '3', [priced('Pulpo', 20)]),
  ]
  await openTable('1')
  await openTable('3', other)
  await chooseTable('Mesa 2 (libre)')
  // Both tills choose table 2 while it is free. Just one choice can still be true when its turn
  // comes.
  await chooseTable('Mesa 2 (libre)', other)
  // The move is carried out and its answer lost, so the till has to find out that it succeeded.
  // Taking the silence for a failure would send the guests on their way a second time.
  await loseNextAnswer(till, '**/rpc/rpc_cambiar_mesa')
  await press('Mover a nueva mesa')
  await till.getByText('✅ Mesa cambiada').waitFor()
  await expect.poll(() => till.getByRole('button', { name: 'Cambiar de Mesa' }).count()).toBe(0)

  // the free table has guests by now
  await tile('2', 'ocupada', other).waitFor()
  // The question has to be listened for before the press. The press cannot be awaited first, as
  // Playwright's click does not end while a browser dialog is open; that is why `pressed` is
  // awaited after the answer.
  const asked = other.waitForEvent('dialog')
  const pressed = press('Mover a nueva mesa', other)
  expect((await asked).message()).toContain('¿Juntar Mesa 3 con Mesa 2?')
  await (await asked).dismiss()
  await pressed
  // Declined, the question leaves both where they are: the soup at table 2, where the first till
  // put it, the squid at 3.
  expect([await tableOf(soup), await tableOf(squid)]).toEqual(['2', '3'])

  await agreeTo(other, () => press('Mover a nueva mesa', other))
  await other.getByText('✅ Mesas juntadas correctamente').waitFor()
  // 8 for the soup and 20 for the squid make the joint bill, seen on the till that did not join
  // them.
  await tile('2', 'ocupada, 28.00€').waitFor()
  await tile('3', 'libre').waitFor()
})

test('other guests sit at the table by now: they stay', async () => {
  await sendOrder(service, '4', [priced('Flan', 5)])
  await openTable('4')
  await chooseTable('Mesa 5 (libre)')
  // The guests leave and others come while the panel of the first till stays open with its choice.
  // It is done in the database, as if from elsewhere.
  await sql(
    `update comandas set estado = 'cancelada' where mesa_id = (select id from mesas where numero_mesa = '4')`,
  )
  await sql(`update mesas set estado = 'libre' where numero_mesa = '4'`)
  const newcomers = await sendOrder(service, '4', [priced('Tarta', 6)])
  // The amount tells the newcomers' 6.00 from the 5.00 of those who left. Seen on the second till,
  // it shows that the change has gone round.
  await tile('4', 'ocupada, 6.00€', other).waitFor()
  await press('Mover a nueva mesa')
  await till.getByText('En la mesa hay ya otros clientes').waitFor()
  await press('Cancelar')
  expect(await tableOf(newcomers)).toBe('4')
  await press('Liberar')
  // One order of 6.00 is counted: the cancelled one of 5 no longer belongs to the table.
  await till.getByText('⚠️ Mesa 4 tiene 1 comanda(s) sin cobrar por 6.00€. ¿Liberar igualmente?').waitFor()
  await loseNextAnswer(till, '**/rpc/rpc_liberar_mesa')
  await press('Liberar y cancelar comandas')
  await tile('4', 'libre').waitFor()
  // The side panel must go although the answer to freeing the table was lost.
  await till.getByRole('complementary').waitFor({ state: 'detached' })
})

test('a cancelled table leaves the kitchen, also when the answer is lost on the way', async () => {
  const kitchen = await openKitchenPage(browser, service, restaurant)
  // Two orders for one table, and a wine that is served already: cancelling the table has to reach
  // both orders and every state of a dish.
  const orders = [
    await sendOrder(service, '6', [priced('Paella', 30), { ...priced('Vino', 4), estado_item: 'servido' }]),
    await sendOrder(service, '6', [priced('Fideuá', 25)]),
  ]
  // The second order is the last to come. Once the kitchen shows it, the cancelling concerns
  // dishes that the cooks have seen.
  await kitchen.getByText('FIDEUÁ').waitFor()
  await openTable('6')
  await loseNextAnswer(till, '**/rpc/rpc_cancelar_mesa')
  await press(/CANCELAR COMANDA/)
  await till.getByText('¿Cancelar toda la comanda de Mesa 6?').waitFor()
  await press('Cancelar Comanda')
  await kitchen.getByText('MESA 6 — ANULADA').first().waitFor()
  await tile('6', 'libre').waitFor()
  await expect.poll(() => till.getByRole('button', { name: 'Cambiar de Mesa' }).count()).toBe(0)
  // The answer was lost, yet the table is cancelled, so no error may be left on the screen.
  expect(await till.getByText('Error al cancelar').count()).toBe(0)
  // The Fideuá stands in both orders by now, in the first one beside that order's own dishes. The
  // wine is cancelled too, although it had been served.
  expect(await Promise.all(orders.map(order => standingOf(service, order)))).toEqual([
    'cancelada: Paella cancelado, Vino cancelado, Fideuá cancelado',
    'cancelada: Fideuá cancelado',
  ])
  await kitchen.context().close()
})

test('of a table that has paid a part only the rest can be cancelled: it is freed', async () => {
  // The time of payment is kept with the dish, so one order can be paid in part. The 2 for the
  // coffee are settled and 9.00 are still due.
  const order = await sendOrder(service, '7', [
    { ...priced('Café', 2), estado_item: 'servido', pagado_el: new Date().toISOString() },
    priced('Copa', 9),
  ])
  await openTable('7')
  await press(/CANCELAR COMANDA/)
  await till.getByText('ya ha pagado una parte').waitFor()
  await press('Liberar mesa')
  await till.getByText('1 comanda(s) sin cobrar por 9.00€').waitFor()
  await press('Liberar y cancelar comandas')
  await tile('7', 'libre').waitFor()
  // With a part paid, the order ends as paid and not as cancelled. The coffee keeps its state, and
  // just the unpaid drink is struck out.
  expect(await standingOf(service, order)).toBe('pagada: Café servido, Copa cancelado')
})

test('guests who have eaten for nothing are let go without a word of unpaid orders, and none is cancelled', async () => {
  // A gift at a price of 0 leaves nothing to pay. The till asks its plain question, without a sum,
  // and the order counts as paid afterwards.
  const invited = { ...priced('Flan', 0), es_regalo: true, estado_item: 'servido' as const }
  const order = await sendOrder(service, '7', [invited])
  await openTable('7')
  await press('Liberar')
  await till.getByText('¿Liberar Mesa 7? La mesa quedará disponible para nuevos clientes.').waitFor()
  await press('Liberar mesa')
  await tile('7', 'libre').waitFor()
  expect(await standingOf(service, order)).toBe('pagada: Flan servido')
})

test('dishes are served from the list of the pass, each alone or a table at once', async () => {
  const ready = { estado_item: 'en_pase' as const, precio_unitario: 5 }
  const order = await sendOrder(service, '8', [
    dish('Gazpacho', { ...ready, estacion_id: stations.cold }),
    dish('Chuleta', ready),
    dish('Chuletón', { ...ready, cantidad: 2 }),
    dish('Flan', { precio_unitario: 5 }),
  ])
  await press(/Pase/)
  const list = till.getByRole('region', { name: 'Platos en el Pase' })
  // Portions are counted, not lines: Gazpacho 1, Chuleta 1 and Chuletón 2 make 4. The Flan is
  // still in the kitchen and left out. Serving the Chuleta leaves 3.
  await list.getByText('4 platos').waitFor()
  await expect
    .poll(() => list.getByRole('heading', { level: 3 }).allInnerTexts())
    .toEqual(['Fríos', 'Plancha'])
  // `press` takes a string as the whole name, so the Chuletón, which begins with the same letters,
  // is not hit.
  await press('Servido: Chuleta')
  await list.getByText('3 platos').waitFor()
  await expect
    .poll(() => standingOf(service, order))
    .toBe('en_cocina: Gazpacho en_pase, Chuleta servido, Chuletón en_pase, Flan en_cocina')

  // what is not stored is not told as served
  await till.route('**/functions/take-step', route => route.abort())
  await press('Todo')
  await till.getByText('No se pudo marcar como servido').waitFor()
  // The dishes are on the list after the failure, so they can be served with another press as soon
  // as the line is back.
  await list.getByText('3 platos').waitFor()
  await till.unroute('**/functions/take-step')
  await press('Todo')
  await till.getByText('✅ Mesa 8 — todos los platos servidos').waitFor()
  await list.getByText('No hay platos listos').waitFor()
  // Serving the whole table takes what is ready and nothing else: the Flan stays in the kitchen.
  expect(await standingOf(service, order)).toContain(
    'Gazpacho servido, Chuleta servido, Chuletón servido, Flan en_cocina',
  )
})

test('two tills pause services without undoing each other, and nothing is changed that could not be read', async () => {
  // This goes up to the last question and stops there. Both tills are thus ready before either
  // confirms, and the two confirmations can be sent together.
  const pause = async (on: Page, service: string) => {
    await press('Ajustes', on)
    await on.getByRole('article').filter({ hasText: service }).getByRole('button', { name: 'Pausar' }).click()
    await on.getByRole('button', { name: 'Estamos a tope, vuelve en breve' }).click()
  }
  await Promise.all([pause(till, 'Domicilio'), pause(other, 'Para llevar')])
  await Promise.all(
    [till, other].map(on => on.getByRole('dialog').last().getByRole('button', { name: 'Pausar' }).click()),
  )
  // The hour depends on when the test runs, so its form alone is checked.
  await Promise.all(
    [till, other].map(on =>
      on
        .getByText(/Reactiva a las \d\d:\d\d/)
        .first()
        .waitFor(),
    ),
  )
  const stored = async () => {
    const [{ pausa_servicios }] = await sql<{ pausa_servicios: object }>(
      'select pausa_servicios from locales',
    )
    return pausa_servicios
  }
  const paused = { pausado: true, motivo: 'Estamos a tope, vuelve en breve' }
  // Both pauses live in one column of the house. A till that wrote back its own old copy would
  // wipe out the pause of the other. Further fields, such as the time it ends, are not compared.
  expect(await stored()).toMatchObject({ delivery: paused, llevar: paused })

  // Reading and writing the house both fail on this till. Its change must be given up, and both
  // pauses stay as they were stored.
  await till.route('**/rest/locales?**', route => route.abort())
  await till.getByRole('button', { name: 'Reactivar' }).first().click()
  await till.getByText('No se ha guardado').waitFor()
  expect(await stored()).toMatchObject({ delivery: paused, llevar: paused })
})
