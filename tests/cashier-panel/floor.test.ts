/** The floor of the till, while other tills and handsets change it. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { sizes } from '../support/browser.ts'
import { dish, sendOrder } from '../support/kitchen.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { openRestaurant, openWaiterPage } from '../support/waiter.ts'

// Keeps two tills open on the floor plan and changes tables, calls and bookings from a handset,
// from the other till or straight in the database, then waits for the tiles and notices to follow.
// The tills are shared by the tests, so changes to the window are undone at the end; the test that
// replaces the clock opens a till of its own.
startSite()

let restaurant: string
let tills: Page[]
beforeAll(async () => {
  restaurant = await openRestaurant(service)
  tills = [
    await openTill(browser, service, restaurant),
    await openTill(browser, service, restaurant, 'Caja 2'),
  ]
})
beforeEach(() => switchOn(...tills))

/**
 * Matches only the start of the name, so a state can be given alone or with the amount after it.
 * The comma keeps table 1 apart from table 10.
 */
const tile = (till: Page, number: string, state: string) =>
  till.getByRole('button', { name: new RegExp(`^Mesa ${number}, ${state}`) })

/** On every till, within a moment. */
const allSee = (number: string, state: string) =>
  Promise.all(tills.map(till => tile(till, number, state).waitFor({ timeout: 10_000 })))

test('two tills see what a handset, the guests and each of them do to a table', async () => {
  const handset = await openWaiterPage(browser, service, restaurant)
  await handset.getByRole('button', { name: /^2 libre/ }).click()
  await handset.getByRole('button', { name: '4 comensales' }).click()
  await handset.getByRole('button', { name: 'ABRIR MESA' }).click()
  await allSee('2', 'ocupada, 0.00€')

  const [one, other] = tills
  await sql(`update mesas set llamada_camarero = true where numero_mesa = '2'`)
  await allSee('2', 'llama')
  for (const till of tills) await till.getByRole('alert').getByText('Mesa 2').waitFor()
  // Tapping a table that calls answers the call on both tills and does not open the table, which
  // is why no panel may be there afterwards.
  await tile(one, '2', 'llama').click()
  await allSee('2', 'ocupada')
  // the call is answered: nobody is asked to go there any more
  await expect.poll(() => other.getByRole('alert').count()).toBe(0)
  expect(await one.getByRole('complementary').count()).toBe(0)

  await sql(
    `insert into comandas (local_id, mesa_id, estado, items)
    select local_id, id, 'pendiente_pago', '[{"nombre": "Pulpo", "precio_unitario": 19.5, "cantidad": 2}]'
    from mesas where numero_mesa = '2'`,
  )
  // Only an order was inserted and the table's own row is untouched, so the tile takes its state
  // from the order. The amount respects the quantity: 2 x 19.50 = 39.00.
  await allSee('2', 'espera para pagar, 39.00€')
})

test('a bar table that nobody has sat down at is given again, and shows its panel', async () => {
  const [till, other] = tills
  const make = till.getByRole('navigation').getByRole('button', { name: 'Mesa Virtual' })
  await make.click()
  await till.getByRole('complementary', { name: 'Mesa B1' }).waitFor()
  await till.getByRole('button', { name: 'Comedor' }).click()
  await till.getByRole('button', { name: 'VOLVER' }).click()
  // Nobody has sat down at B1 in the meantime, so asking again must return it; a second row
  // beginning with B would mean a new table was made.
  await make.click()
  await till.getByRole('complementary', { name: 'Mesa B1' }).waitFor()
  expect(await sql('select from mesas where numero_mesa like $1', 'B%')).toHaveLength(1)

  await sql(`update mesas set estado = 'ocupada' where numero_mesa = 'B1'`)
  await other.getByRole('button', { name: 'Barra (1)' }).click()
  await tile(other, 'B1', 'ocupada').waitFor()
  // with its last guest the bar makes way for the dining room
  await sql(`update mesas set estado = 'libre' where numero_mesa = 'B1'`)
  await tile(other, '1', 'libre').waitFor()
})

test('pending bookings are counted, and the cashier hears of one that is cancelled before its day', async () => {
  const [till] = tills
  // Of these four only Luis and Eva count: Ana's day is past, and Pepe is waiting rather than
  // pending.
  await sql(
    `insert into reservas (local_id, fecha, hora, pax, nombre_cliente, estado)
    select $1::text::uuid, now()::date + days, '21:30', 5, name, state
    from (values (-2, 'Ana', 'pendiente'), (0, 'Luis', 'pendiente'), (0, 'Pepe', 'espera'), (3, 'Eva', 'pendiente'))
      booked (days, name, state)`,
    restaurant,
  )
  await till.getByRole('button', { name: '2 Reservas' }).waitFor()
  // Cancels three bookings at once, but only that of Luis, pending and still to come, is
  // announced. Eva's remains, so the count falls to 1.
  await sql(`update reservas set estado = 'cancelada' where nombre_cliente <> 'Eva'`)
  await till.getByText('RESERVA CANCELADA — Luis (HOY · 21:30 · 5 pax)').waitFor()
  await till.getByRole('button', { name: '1 Reservas' }).waitFor()
  expect(await till.getByText('RESERVA CANCELADA').count()).toBe(1)
})

test('every table can be tapped, at any size of the window and beside the open panel', async () => {
  const [till] = tills
  // a wall along the edge, turned upright
  await sql(
    `insert into mesas (local_id, salon_id, numero_mesa, pos_x, pos_y, forma, qr_code_data)
    select local_id, salon_id, 'MUR', 900, 400, 'wall_h:700:20:90', null from mesas where numero_mesa = '1'`,
  )
  // The panel of the table tapped before stays open while the next one is tapped. Playwright's
  // click does not go through if something else covers the tile, be it the wall or the panel.
  for (const width of [1366, 1024]) {
    await till.setViewportSize({ width, height: 768 })
    for (const number of ['1', '6']) {
      await till.getByRole('button', { name: new RegExp(`^Mesa ${number},`) }).click()
      await till.getByRole('complementary', { name: `Mesa ${number}` }).waitFor()
    }
  }
  await till.setViewportSize(sizes.till)
})

test('a till whose scripts come late or not at once opens what was tapped last, and only that', async () => {
  const [, till] = tills
  // The promise's function runs at once, so the real resolver has replaced this empty one before
  // any request is held.
  let letCome = () => {}
  const tapped = new Promise<void>(resolve => {
    letCome = resolve
  })
  let asked = 0
  // The first request fails and the second is held until the taps are done. The till has to ask
  // again by itself, and the wait for a count of 2 proves that it did.
  await till.route(/\/rest[.-][^/]*$/, async route => {
    if (++asked === 1) return route.abort()
    await tapped
    return route.continue()
  })
  await till.reload()
  await expect.poll(() => asked, { timeout: 20_000 }).toBe(2)
  // All three taps fall while the scripts are missing. Once they arrive, only the last wish may be
  // carried out: no gift card dialog, and the settings once despite two taps.
  for (const name of ['Regalo', 'Ajustes', 'Ajustes']) await till.getByRole('button', { name }).click()
  letCome()
  await till.getByRole('dialog', { name: 'Configuración' }).waitFor()
  expect(await till.getByRole('dialog').count()).toBe(1)
  await till.unroute(/\/rest[.-][^/]*$/)
})

test('a table that calls again is told anew, though the notice of its first call was closed', async () => {
  // whose clock is nobody else's
  const till = await openTill(browser, service, restaurant, 'Caja 3')
  await sendOrder(service, '3', [dish('Pulpo')])
  const call = (calls: boolean) => sql(`update mesas set llamada_camarero = ${calls} where numero_mesa = '3'`)
  const notice = till.getByRole('alert').filter({ hasText: 'Mesa 3' })
  await till.clock.install()
  await call(true)
  await notice.getByRole('button', { name: 'Cerrar' }).click()
  await call(false)
  // The till must have seen the call withdrawn; otherwise the next one might look like the same
  // call going on.
  await tile(till, '3', 'ocupada').waitFor()
  // Lets ten seconds of the page's time pass, so that timers left from the closed notice run out
  // before the table calls again.
  await till.clock.runFor(10_000)
  await call(true)
  await notice.waitFor()
  // The new notice must last these seven seconds in its own right and not be cut short by anything
  // left from the first.
  await till.clock.runFor(7000)
  expect(await notice.isVisible()).toBe(true)
  await till.context().close()
})
