/** Cooks at work on two screens, while waiters and the till change the same orders. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import type { BackendClient } from '../../apps/shared/backend/index.ts'
import {
  dish,
  emptyBoards,
  openKitchen,
  openKitchenPage,
  sendOrder,
  standingOf,
  stations,
} from '../support/kitchen.ts'
import { setPaper, ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

startSite()

let page: Page
let other: Page
let restaurant: string
beforeAll(async () => {
  restaurant = await openKitchen(service)
  page = await openKitchenPage(browser, service, restaurant)
  // A second screen of the same restaurant. Both pages stay open for all tests, so a test that
  // changes the station or the view has to change it back.
  other = await openKitchenPage(browser, service, restaurant)
})

/**
 * Finds a dish by part of its text, so the dishes on the board at one time should not have names
 * that contain each other.
 */
const row = (name: string, on = page) => on.locator('[id^=item-]', { hasText: name.toUpperCase() })
const press = (name: string, on = page) => on.getByRole('button', { name, exact: true }).click()

/**
 * Gives the stored order as one line, its own state first and then each dish with its state, such
 * as «en_cocina: Sopa en_pase, Flan en_cocina».
 */
const standing = (order: string) => standingOf(service, order)

/**
 * The newest ticket comes first. Tickets of earlier tests stay in the list, which is why the tests
 * compare counts with a number taken at their start.
 */
const printed = async () => (await ticketsOf(service)).map(ticket => ticket.text)

// Table numbers and dish names are used again from test to test, so an order left on the board
// would be found in place of the new one.
beforeEach(() => emptyBoards(service, page, other))

test('two screens move the dishes of one order, each its own and one dish together', async () => {
  const order = await sendOrder(service, '1', [dish('Sopa'), dish('Pulpo'), dish('Flan')])
  await Promise.all([row('Sopa').waitFor(), row('Sopa', other).waitFor()])
  const before = (await printed()).length
  const tap = async (on: Page, dishes: string[]) => {
    for (const name of dishes) await row(name, on).click()
  }
  // neither hears of the other's tap before its own
  let store = () => {}
  // The function given to a promise runs at once, so store already releases the requests when the
  // routes below are set up.
  const allTapped = new Promise<void>(resolve => {
    store = resolve
  })
  for (const screen of [page, other])
    await screen.route('**/functions/take-step', async route => {
      // The requests of both screens wait here until all four taps are made, so neither screen can
      // have learnt of the other's step when it taps.
      await allTapped
      await route.continue()
    })
  await Promise.all([tap(page, ['Flan', 'Sopa']), tap(other, ['Flan', 'Pulpo'])])
  store()
  // Flan was tapped on both screens. A second tap normally serves a dish that is at the pass, but
  // both cooks meant the same step, and it must be taken once.
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_pase, Pulpo en_pase, Flan en_pase')
  await Promise.all([page, other].map(screen => screen.getByText('TODO LISTO').waitFor()))
  for (const screen of [page, other]) await screen.unrouteAll()
  // Three dishes, three tickets: the double tap on Flan printed no second one.
  await expect.poll(async () => (await printed()).length - before).toBe(3)

  await press('TODO LISTO')
  await row('Sopa', other).waitFor({ state: 'detached' })
  expect(await standing(order)).toBe('listo: Sopa servido, Pulpo servido, Flan servido')
  await press('Deshacer')
  await row('Sopa', other).waitFor()
  // Serving everything was one step, so one undo brings all three dishes back to the pass and
  // reopens the order.
  expect(await standing(order)).toBe('en_cocina: Sopa en_pase, Pulpo en_pase, Flan en_pase')
})

test('undo takes back what the cook did, not what the waiter has done since', async () => {
  const order = await sendOrder(service, '2', [dish('Sopa'), dish('Pulpo')])
  await row('Sopa').click()
  await row('Pulpo').click()
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_pase, Pulpo en_pase')
  // Stands for the waiter: in one update it serves the dish at index 1, which is Pulpo, and adds a
  // Café.
  await sql(
    `update comandas set items = jsonb_set(items, '{1,estado_item}', '"servido"') || $2::text::jsonb
     where id = $1::text::uuid`,
    order,
    JSON.stringify(dish('Café')),
  )
  // The change has to be on this screen before the undo, or the page would decide from the old
  // order.
  await row('Café').waitFor()
  await press('Deshacer')
  // The last step was Pulpo, which the waiter has served since, so there is nothing left of it to
  // take back. The step is used up all the same, and the next press reaches Sopa.
  await page.getByText('No hay nada que deshacer').waitFor()
  await press('Deshacer')
  // Sopa goes back, while the waiter's serving of Pulpo and his new Café remain.
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_cocina, Pulpo servido, Café en_cocina')
})

test('a paid order stays paid while its last dishes go out, and when one comes back', async () => {
  const order = await sendOrder(service, '3', [dish('Sopa', { estado_item: 'en_pase' })])
  await row('Sopa').waitFor()
  await sql(`update comandas set estado = 'pagada', pagado = true where id = $1::text::uuid`, order)
  await row('Sopa').click()
  await row('Sopa').waitFor({ state: 'detached' })
  // Serving the last dish turns an open order into «listo», but a paid one has to stay «pagada».
  expect(await standing(order)).toBe('pagada: Sopa servido')
  await press('Deshacer')
  await row('Sopa').getByText('EN PASE').waitFor()
  // The undo, too, changes the dish and leaves the payment alone; an unpaid order would go back to
  // «en_cocina».
  await expect.poll(() => standing(order)).toBe('pagada: Sopa en_pase')
})

test('a tap holds on the screen while it is stored, and is put back with a word when it is refused', async () => {
  const order = await sendOrder(service, '4', [dish('Sopa')])
  await row('Sopa').waitFor()
  let answer = (_status: number) => {}
  // Keeps the answer open until the test decides on a status, so that what the screen shows in
  // between can be looked at.
  const decided = new Promise<number>(resolve => {
    answer = resolve
  })
  // The request is answered here and does not reach the service, so the stored dish stays in the
  // kitchen the whole time.
  await page.route('**/functions/take-step', async route =>
    route.fulfill({ status: await decided, json: { message: 'Sin permiso', code: '42501' } }),
  )
  await row('Sopa').click()
  // news of the stored order, which the tap has not reached yet
  await sql(`update comandas set urgente = true where id = $1::text::uuid`, order)
  // The other screen shows when the news has gone out. Its copy of the order still has Sopa in the
  // kitchen, and this must not push the waiting tap off the first screen.
  await other.getByText('URGENTE / REPETICIÓN').waitFor()
  await row('Sopa').getByText('EN PASE').waitFor()
  answer(403)
  await page.getByText('No se ha guardado: Sin permiso').waitFor()
  // The refused tap falls back to the stored state, while the urgent mark that came in meanwhile
  // is kept.
  await row('Sopa').getByText('COCINA').waitFor()
  await page.getByText('URGENTE / REPETICIÓN').waitFor()
  expect(await standing(order)).toBe('en_cocina: Sopa en_cocina')
  await page.unrouteAll()
})

test('without a network the board says so, and taps are stored when it is back', async () => {
  const order = await sendOrder(service, '4', [dish('Sopa')])
  await row('Sopa').waitFor()
  // timers that are older than the page's own clock could not be stopped any more
  await page.clock.setSystemTime(Date.now())
  await page.context().setOffline(true)
  await row('Sopa').click()
  // Moves the page's clock 20 seconds ahead, so that the connection counts as lost without a real
  // wait.
  await page.clock.setFixedTime(Date.now() + 20_000)
  await page.getByText('Sin conexión desde las').waitFor()
  await page.clock.setSystemTime(Date.now())
  await page.context().setOffline(false)
  // Nobody taps again: the step made without a network was kept and is sent by itself.
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_pase')
  await row('Sopa').getByText('EN PASE').waitFor()
})

test('a long press takes a dish back, a finger that slides does nothing', async () => {
  const order = await sendOrder(service, '5', [dish('Sopa', { estado_item: 'en_pase' }), dish('Flan')])
  await row('Flan').hover()
  // Presses on Flan and slides away before letting go. Had this counted as a tap, Flan would be at
  // the pass in the last line.
  await page.mouse.down()
  await page.mouse.move(200, 600, { steps: 3 })
  await page.mouse.up()
  // Holding for 800 milliseconds makes it a long press, which goes from the pass back to the
  // kitchen where a short tap would serve the dish.
  await row('Sopa').click({ delay: 800 })
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_cocina, Flan en_cocina')
})

test('after a lost answer a dish gets its ticket once, from the screen that brought it to the pass', async () => {
  const order = await sendOrder(service, '1', [dish('Sopa'), dish('Pan')])
  await row('Pan').waitFor()
  const before = (await printed()).length
  // The step is stored but the page does not hear of it. It has to ask again, and still print the
  // ticket once.
  await loseNextAnswer(page, '**/functions/take-step')
  await row('Sopa').click()
  await expect.poll(async () => (await printed()).length).toBe(before + 1)
  await page.unrouteAll()

  // this time the step never arrives, and a colleague takes the dish there meanwhile
  await page.route('**/functions/take-step', route => route.abort())
  // The listener is set before the tap, because the request may have failed by the time the click
  // returns.
  const isLost = page.waitForEvent('requestfailed')
  await row('Pan').click()
  await isLost
  // The colleague's step is the one that is stored, so the ticket belongs to that screen.
  await row('Pan', other).click()
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_pase, Pan en_pase')
  // Also waited for from before the route is lifted, so that the repeated request cannot slip by.
  const asksAgain = page.waitForResponse('**/functions/take-step')
  await page.unrouteAll()
  await asksAgain
  // Leaves time for a second ticket of Pan, which would come from the first screen once it has its
  // answer.
  await page.waitForTimeout(500)
  // New tickets stand in front, so the old ones are cut off the end. With none before, slice(0,
  // -0) would return nothing, and undefined takes the whole list instead.
  const since = (await printed()).slice(0, -before || undefined)
  expect(since.map(ticket => /1x (\w+)/.exec(ticket)?.[1])).toEqual(['PAN', 'SOPA'])
})

test('a course that two cooks start at once begins once, in all orders of the guests, and can be taken back', async () => {
  const held = { pase: 2, estado_item: 'en_espera' as const }
  // Two orders of the same table: the course has to start in both, though Lubina's order has no
  // dish of the first course.
  const orders = [
    await sendOrder(service, '5', [dish('Sopa', { pase: 1 }), dish('Pulpo', held)]),
    await sendOrder(service, '5', [dish('Lubina', held)]),
  ]
  const both = async () => (await Promise.all(orders.map(standing))).join(' | ')
  const screens = [page, other]
  await Promise.all(screens.map(screen => row('Lubina', screen).waitFor()))
  // The text of the undo button changes with the steps that a screen can take back, so comparing
  // it tells which screen has gained one.
  const stepsOn = (screen: Page) => screen.getByRole('button', { name: 'Deshacer' }).innerText()
  const [before, steps] = [(await printed()).length, await Promise.all(screens.map(stepsOn))]
  await loseNextAnswer(page, '**/functions/take-step')
  // The buttons are looked up beforehand and clicked inside the page. A normal click would first
  // wait for the button to be ready, and by then the other cook's start might have removed it.
  const buttons = await Promise.all(
    screens.map(screen =>
      screen
        .getByRole('button', { name: /^Marchar Pase 2º/ })
        .first()
        .elementHandle(),
    ),
  )
  await Promise.all(buttons.map(button => button?.evaluate(one => (one as HTMLElement).click())))
  // Starting the second course also serves Sopa, which belongs to the first.
  await expect.poll(both).toBe('en_cocina: Sopa servido, Pulpo en_cocina | en_cocina: Lubina en_cocina')
  // each dish, and each order's course
  await expect.poll(async () => (await printed()).length - before).toBe(4)

  // one of them was first, and only that one has something to take back
  const changed = async () => {
    const now = await Promise.all(screens.map(stepsOn))
    return screens.filter((_screen, place) => now[place] !== steps[place])
  }
  // The other cook's press changed nothing, so an undo there would have taken back a colleague's
  // step. The lost answer must not cost the first screen its step either.
  await expect.poll(changed).toHaveLength(1)
  await press('Deshacer', (await changed())[0])
  // One undo reverses the whole start in both orders, including the Sopa that was served with it.
  await expect.poll(both).toBe('en_cocina: Sopa en_cocina, Pulpo en_espera | en_cocina: Lubina en_espera')
  expect((await printed()).length - before).toBe(4)
  await page.unrouteAll()
})

test('marching a course serves the rest and prints its dishes; a printer without paper holds nobody up', async () => {
  const order = await sendOrder(service, '6', [
    dish('Sopa', { pase: 1 }),
    dish('Pan', { pase: 1, estado_item: 'en_pase' }),
    dish('Pulpo', { pase: 2, estado_item: 'en_espera' }),
    dish('Lubina', { pase: 2, estado_item: 'en_espera' }),
  ])
  const before = (await printed()).length
  await press('Marchar Pase 2º y Servir Resto')
  await expect
    .poll(() => standing(order))
    .toBe('en_cocina: Sopa servido, Pan servido, Pulpo en_cocina, Lubina en_cocina')
  // Two started dishes and one course ticket; Sopa and Pan, which are served, add none.
  await expect.poll(async () => (await printed()).length - before).toBe(3)
  // The s flag lets the dots run across line ends, so both dishes must be on one ticket, below the
  // table and the station.
  expect(await printed()).toContainEqual(expect.stringMatching(/MESA 6\nPlancha.*1x PULPO.*1x LUBINA/s))

  await setPaper(service, false)
  // Registered right after the paper is taken out, so it is put back even if the test fails;
  // without paper the ticket counts of later tests would be wrong.
  onTestFinished(async () => {
    await setPaper(service, true)
  })
  await row('Pulpo').click()
  await page.getByText('Error ePOS (EPTR_REC_EMPTY): revisa papel/tapa — Pase M6 · Pulpo').waitFor()
  // The ticket failed, but the step is stored: printing does not decide whether a dish moves on.
  expect(await standing(order)).toContain('Pulpo en_pase')
})

test('a course that one station starts is started for all, and the others keep what they are cooking', async () => {
  const cold = { estacion_id: stations.cold }
  const order = await sendOrder(service, '2', [
    dish('Sopa', { pase: 1 }),
    dish('Ensalada', { pase: 1, ...cold }),
    dish('Pulpo', { pase: 2, estado_item: 'en_espera' }),
    dish('Tartar', { pase: 2, estado_item: 'en_espera', ...cold }),
  ])
  // From here the board shows one station, and «Servir Resto» means the rest of that station.
  await press('Plancha')
  await press('Marchar Pase 2º y Servir Resto')
  // Ensalada is of the first course but belongs to the cold station, so it keeps cooking. Tartar
  // is cold too and starts all the same, because the second course begins for the whole table.
  await expect
    .poll(() => standing(order))
    .toBe('en_cocina: Sopa servido, Ensalada en_cocina, Pulpo en_cocina, Tartar en_cocina')
  await press('TODOS')
})

test('a dish of a category that no station has is cooked at the general one', async () => {
  const category = crypto.randomUUID()
  // The cold station gets a category of its own, and the dish further down gets another random one
  // that no station lists.
  await sql(
    `update kds_stations set categorias_asignadas = array[$1::text::uuid] where nombre = 'Fríos'`,
    category,
  )
  await press('Plancha')
  await press('Fríos', other)
  await sendOrder(service, '3', [{ nombre: 'Paella nueva', categoria_id: crypto.randomUUID() }])
  await row('Paella nueva').waitFor()
  // Checked after the dish has appeared on the first screen.
  expect(await row('Paella nueva', other).count()).toBe(0)
  // Gives the station back its empty list, so that later dishes are not sorted by this category.
  await sql(`update kds_stations set categorias_asignadas = '{}'`)
  await press('TODOS')
  await press('TODOS', other)
})

test('an allergy that was written for the rider stands on the kitchen’s card, the address does not reach it', async () => {
  const bag = { nombre: 'Marta', direccion: 'Calle Mayor 3', notas_reparto: 'Alergia a frutos secos' }
  await sql(
    `insert into comandas (local_id, tipo, items, datos_cliente)
     values ($1::text::uuid, 'Domicilio', '[{"nombre": "Tarta"}]', $2::text::jsonb)`,
    restaurant,
    JSON.stringify(bag),
  )
  // The order has no table, so its card is found by the name of the guest.
  const card = page.getByRole('article', { name: /Marta/ })
  await card.getByText('Alergia a frutos secos').waitFor()
  // The note is already visible at this point, so the card is filled and a missing address is not
  // just a late one.
  expect(await card.getByText('Calle Mayor').count()).toBe(0)
})

test('a table cancelled at the till gets one red card, whichever of its two messages comes first', async () => {
  const order = await sendOrder(service, '3', [dish('Sopa'), dish('Pan', { estado_item: 'servido' })])
  // Everything at this table has been served, so its cancellation leaves the kitchen nothing to
  // stop and must raise no card.
  const served = await sendOrder(service, '4', [dish('Vino', { estado_item: 'servido' })])
  await row('Sopa').waitFor()
  // Sends the till's message through the backend client of the other page, without changing the
  // stored order. So the message and the database change can be made to arrive one after the
  // other.
  const sayCancelled = (id: string, table: string) =>
    other.evaluate(
      ([name, comanda_id, mesa_num]) => {
        const { backendClient } = globalThis as unknown as { backendClient: BackendClient }
        backendClient.channel(name).join().send('comanda-cancelada', { comanda_id, mesa_num })
      },
      [`kds-cancel-broadcast-${restaurant}`, id, table],
    )
  // Sent ahead of the real one, so that a wrong card for table 4 would be there when the cards are
  // counted.
  await sayCancelled(served, '4')
  await sayCancelled(order, '3')
  const card = page.getByRole('alert').filter({ hasText: 'MESA 3 — ANULADA' })
  // The card comes from the message alone; the order is not cancelled in the database until the
  // next step.
  await card.getByText('1x SOPA').waitFor()
  await sql(`update comandas set estado = 'cancelada' where id = $1::text::uuid`, order)
  await row('Sopa').waitFor({ state: 'detached' })
  // Still one card after the second piece of news, and none for table 4.
  expect(await page.getByText('— ANULADA').count()).toBe(1)
  // Pan was served before the cancellation, so the cook has nothing to stop there.
  expect(await card.getByText('PAN').count()).toBe(0)
})

test('dishes that are taken off together get one red card, and stand on their order until it is taken note of', async () => {
  const order = await sendOrder(service, '2', [dish('Sopa'), dish('Pan'), dish('Flan')])
  await row('Flan').waitFor()
  // Rebuilds the list of dishes in a single update: Flan stays as it is, and the others are marked
  // as cancelled at the same moment, so one card has to name them both.
  await sql(
    `update comandas set items = (select jsonb_agg(case when line ->> 'nombre' = 'Flan' then line
       else line || '{"estado_item": "cancelado"}' end) from jsonb_array_elements(items) line) where id = $1::text::uuid`,
    order,
  )
  await page.getByRole('alert').filter({ hasText: 'MESA 2 — PLATOS ANULADOS' }).getByText('1x PAN').waitFor()
  // A cancelled dish stays in its place, marked, so that it does not vanish from under the cook's
  // hands. «ENTENDIDO» then removes it.
  await row('Sopa').getByText('ANULADO').waitFor()
  await press('ENTENDIDO')
  await row('Sopa').waitFor({ state: 'detached' })
  expect(await row('Flan').count()).toBe(1)
})

test('one piece of bread that was sent on its own and taken back is no cancelled table', async () => {
  const order = await sendOrder(service, '2', [dish('Pan')])
  await row('Pan').waitFor()
  // The order and its one dish are cancelled in the same update. The card has to speak of a dish,
  // «PLATO ANULADO», and not of the table.
  await sql(
    `update comandas set estado = 'cancelada', items = jsonb_set(items, '{0,estado_item}', '"cancelado"')
     where id = $1::text::uuid`,
    order,
  )
  await page.getByText('MESA 2 — PLATO ANULADO').waitFor()
})

test('a finished order comes back from the history', async () => {
  const order = await sendOrder(service, '1', [
    dish('Sopa', { estado_item: 'servido' }),
    dish('Pan', { estado_item: 'cancelado' }),
  ])
  await sql(`update comandas set estado = 'listo' where id = $1::text::uuid`, order)
  await press('Historial')
  // the newest stands first
  await page.getByRole('button', { name: 'Revivir comanda' }).first().click()
  await press('Sí, revivir')
  await row('Sopa').getByText('COCINA').waitFor()
  // The served dish returns to the kitchen, but the cancelled one stays cancelled: reviving an
  // order does not bring back what was taken off it.
  await expect.poll(() => standing(order)).toBe('en_cocina: Sopa en_cocina, Pan cancelado')
})

test('the tasks of the kitchen are one list on all of its screens', async () => {
  for (const one of [page, other]) {
    await press('Cocina', one)
    await one.getByRole('button', { name: 'Tareas' }).click()
  }
  await press('Nueva Tarea')
  // The text field has the focus as soon as the form opens. Saving it empty is refused, and the
  // form stays open for the text.
  await page.locator('textarea:focus').waitFor()
  await press('Guardar')
  await page.getByText('Escribe una descripción').waitFor()
  await page.getByPlaceholder('Describe la tarea...').fill('Afilar cuchillos')
  await page.getByLabel('Turno').last().selectOption('Mañana')
  await page.getByPlaceholder('Tu nombre (opcional)').fill('Toni')
  await press('Guardar')

  const task = (on: Page) => on.getByRole('listitem').filter({ hasText: 'Afilar cuchillos' })
  await task(other).getByText('· Toni').waitFor()
  // The task is for the morning, so the afternoon filter hides it on this screen until all shifts
  // are shown again.
  await press('Tarde', other)
  await task(other).waitFor({ state: 'detached' })
  await press('Todas', other)
  await task(other).getByRole('checkbox').click()
  // Ticked on one screen, the task leaves the open list on the other, where it is then found among
  // those done.
  await task(page).waitFor({ state: 'detached' })
  await press('Hechas')
  await task(page).waitFor()
  for (const one of [page, other]) await press('KDS', one)
})
