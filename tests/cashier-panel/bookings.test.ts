/** A guest books by telephone: found by the number, given a free table, changed by two cashiers at once, and seated. */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { dish, sendOrder } from '../support/kitchen.ts'
import { setPaper, ticketsOf } from '../support/paper.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { openTill, switchOn } from '../support/till.ts'
import { loseNextAnswer, openRestaurant } from '../support/waiter.ts'

startSite()

let one: Page
let two: Page
// The client's number is stored with spaces, and without a country code. The first test types it
// in another form.
beforeAll(async () => {
  const restaurant = await openRestaurant(service, 8)
  await sql(`insert into clientes (local_id, nombre, telefono, is_vip)
    select id, 'Ana Ruiz', '600 000 311', true from locales`)
  one = await openTill(browser, service, restaurant)
  two = await openTill(browser, service, restaurant, 'Caja 2')
})
// Bookings are cleared before the pages open, because openBookings waits for the empty list. The
// phone number and the time zone are put back since tests below change them. Table 7, which one of
// them deletes, does not come back, so later tests must do without it.
beforeEach(async () => {
  await sql('delete from reservas')
  await sql('update locales set zona_horaria = default')
  await sql(`update clientes set telefono = '600 000 311'`)
  await Promise.all([one, two].map(openBookings))
})

async function openBookings(till: Page) {
  await switchOn(till)
  await till.getByRole('button', { name: 'Reservas' }).tap()
  await till.getByText('No se encontraron reservas con estos filtros.').waitFor()
  // whatever the hour of the test
  for (const service of ['Almuerzo', 'Cena']) {
    const filter = till.getByRole('button', { name: service, exact: true })
    // The filters are switches, so each is tapped only when it is off; a blind tap could hide the
    // bookings that a test looks for.
    if ((await filter.getAttribute('aria-pressed')) === 'false') await filter.tap()
  }
}

/**
 * Dialogs can lie on top of each other, and the last one in the page is meant.
 */
const press = (till: Page, name: string | RegExp) =>
  till
    .getByRole('dialog')
    .last()
    .getByRole('button', { name, exact: typeof name === 'string' })
    .tap()

const card = (till: Page, name: string) => till.getByRole('article', { name })

/**
 * The menu is looked for on the whole page and not within the card.
 */
async function act(till: Page, name: string, action: string) {
  await card(till, name).getByRole('button', { name: 'Acciones' }).tap()
  await till.getByRole('menuitem', { name: action }).tap()
}

/**
 * The default is UTC because days are passed in as midnight UTC. Read in a zone to the west, the
 * same moment would fall on the day before.
 */
const inWords = (date: Date, timeZone = 'UTC') =>
  date.toLocaleDateString('es-ES', { weekday: 'long', day: 'numeric', month: 'long', timeZone })

/** As a guest does it on the restaurant's own page. */
const guestBooks = (name: string, time: string, table: number) =>
  sql(`insert into reservas (local_id, fecha, hora, pax, nombre_cliente, telefono_cliente, mesa_id)
    select m.local_id, (now() at time zone l.zona_horaria)::date + 1, '${time}', 2, '${name}', '600 000 999', m.id
    from mesas m join locales l on l.id = m.local_id where numero_mesa = '${table}'`)

/** The day for which the guests have booked, who wait for an answer. */
async function showDay(till: Page) {
  // guestBooks puts its bookings on tomorrow, by the restaurant's clock, so the latest date is the
  // day wanted.
  const [{ day }] = await sql<{ day: string }>(
    `select to_char(max(fecha), 'YYYY-MM-DD') as day from reservas`,
  )
  const month = new Date(`${day}T00:00Z`).toLocaleDateString('es-ES', { month: 'long', timeZone: 'UTC' })
  // On the last day of a month tomorrow lies in the next one, and the calendar has to be turned
  // first.
  if (!(await till.getByRole('heading', { name: new RegExp(month, 'i') }).count()))
    await till.getByRole('button', { name: 'Mes siguiente' }).tap()
  // The label carries these words only while a booking of that day awaits confirmation, so a test
  // that calls this needs at least one such booking.
  await till
    .getByRole('button', { name: `${inWords(new Date(`${day}T00:00Z`))}, con reservas por confirmar` })
    .tap()
}

test('a table is booked while the telephone is held, whatever others do meanwhile', async () => {
  await one.getByRole('button', { name: 'Nueva Reserva' }).tap()
  await press(one, 'Mañana')
  await press(one, 'Cena')
  await press(one, '21:30')
  await one.getByLabel('Teléfono Móvil').fill('+34 600000311')
  // Written with a country code and without spaces, the number still finds the client.
  await press(one, /^Ana Ruiz/)
  await one.getByText('Primeriza/o').waitFor()
  await one.getByLabel('Pax').fill('6')

  // a guest books from home: the map knows it, and what has been typed stays
  await guestBooks('Eva Paz', '20:00', 2)
  // Both guests come earlier than 21:30. Table 3 is offered as free after a booking at 19:30,
  // while table 2, booked for 20:00, still shows its guest.
  await guestBooks('Leo Sanz', '19:30', 3)
  await one.getByRole('button', { name: 'Mesa 2, Eva Paz 20:00' }).tap()
  await one.getByText('Mesa 2: Eva Paz 20:00').waitFor()
  await one.getByRole('button', { name: 'Mesa 3, 4 personas' }).tap()
  // A second tap lets table 2 go again, which leaves table 3 alone with its four seats for six
  // people. That is why the warning below speaks of a capacity of 4.
  await one.getByRole('button', { name: 'Mesa 2, Eva Paz 20:00' }).tap()
  await one.getByLabel('Notas Internas').fill('Celiaca')

  await press(one, 'Confirmar Reserva')
  await one.getByText('6 personas en una capacidad total de 4').waitFor()
  await one.locator('#zv-confirm-cancel').tap()
  // Declining the warning leaves the form open with all that was typed. With table 4 added there
  // are eight seats, and the question does not come again.
  await one.getByRole('button', { name: 'Mesa 4, 4 personas' }).tap()
  // the network fails just when the answer comes
  await loseNextAnswer(one, '**/rest/reservas*')
  await press(one, 'Confirmar Reserva')
  await one.getByRole('alert').waitFor()
  // sooner it would be a nervous second tap, which the page takes back
  await one.waitForTimeout(350)
  await press(one, 'Confirmar Reserva')
  await one.getByText(/Reserva confirmada con éxito: .* de .*, a las 21:30/).waitFor()

  // Only bookings linked to a client pass the join, so Eva and Leo, inserted without one, are left
  // out. A booking stored twice because of the lost answer would show as a second row.
  expect(
    await sql(`select r.estado, r.hora, r.pax, r.notas, c.nombre, (select array_agg(numero_mesa order by numero_mesa)
      from mesas m where m.id = any (r.mesas_ids)) as mesas
      from reservas r join clientes c on c.id = r.cliente_id`),
  ).toEqual([
    { estado: 'confirmada', hora: '21:30', pax: 6, notas: 'Celiaca', nombre: 'Ana Ruiz', mesas: ['3', '4'] },
  ])
  // The number was recognised, so no second Ana Ruiz was created.
  expect(await sql('select nombre from clientes')).toHaveLength(1)
})

test('while all tills show the bookings, the kitchen gets its tickets, and they hear of one that fails', async () => {
  await sendOrder(service, '6', [dish('Gazpacho')])
  const printed = async () => (await ticketsOf(service)).filter(({ text }) => text.includes('Gazpacho'))
  // Two tills are open, yet the order must give one ticket and not two.
  await expect.poll(printed, { timeout: 5000 }).toHaveLength(1)
  await setPaper(service, false)
  await sendOrder(service, '6', [dish('Lubina')])
  const failure = 'Mesa 6 · Comanda sin imprimir'
  for (const till of [one, two]) await till.getByText(failure).waitFor()
  await setPaper(service, true)
  // One till tries again, and the notice has to go from both.
  await one.getByRole('button', { name: 'Reintentar' }).tap()
  for (const till of [one, two]) await till.getByText(failure).waitFor({ state: 'hidden' })
  // beforeEach does not clear orders, so the test takes its own away.
  await sql('delete from comandas')
})

test('two cashiers change one booking, and what each of them wrote stays', async () => {
  await guestBooks('Eva Paz', '20:00', 2)
  await guestBooks('Ana Ruiz', '21:30', 7)
  // Makes Ana's booking a confirmed one for tables 7 and 8 and links it to the client of the same
  // name. Eva has no such client, so hers stays unconfirmed, and showDay needs that to find the
  // day.
  await sql(`update reservas r set estado = 'confirmada', pax = 6, notas = 'Celiaca', cliente_id = c.id,
      mesas_ids = array(select id from mesas where numero_mesa in ('7', '8') order by numero_mesa)
    from clientes c where nombre_cliente = c.nombre`)
  // Both forms are opened before anything is written, so both cashiers start from the same old
  // state.
  for (const till of [one, two]) {
    await showDay(till)
    await act(till, 'Ana Ruiz', 'Editar')
  }
  // the office has put the number right, and taken a table away
  await sql(`update clientes set telefono = '600 000 312'`)
  await sql(`delete from mesas where numero_mesa = '7'`)
  // The open form must notice that table 7 has gone, before anybody saves.
  await one.getByText('1 mesas seleccionadas').waitFor()
  await one.getByLabel('Notas Internas').fill('Celiaca, junto a la ventana')
  await one.getByLabel('Pax').fill('7')
  await two.getByLabel('Notas Internas').fill('Celiaca, cumpleaños')
  await press(two, '22:00')
  // The first till saves before the second, whose form still began from the old values. It must
  // not undo what the first one wrote.
  for (const till of [one, two]) {
    await press(till, 'Guardar Cambios')
    // the table that is left has four seats
    await till.locator('#zv-confirm-ok').tap()
    await till.getByText('Reserva actualizada').waitFor()
  }
  // The number of guests comes from the first till and the hour from the second; the notes, which
  // both changed, are kept one below the other in the order of saving. Table 8 has taken the place
  // of the deleted 7, and the office's new phone number is not overwritten by the old one.
  expect(
    await sql(`select hora, r.pax, notas, cardinality(mesas_ids) as mesas, numero_mesa, c.telefono
      from reservas r join mesas m on m.id = r.mesa_id join clientes c on c.id = r.cliente_id`),
  ).toEqual([
    {
      hora: '22:00',
      pax: 7,
      notas: 'Celiaca, junto a la ventana\nCeliaca, cumpleaños',
      mesas: 1,
      numero_mesa: '8',
      telefono: '600 000 312',
    },
  ])
})

test('guests are confirmed, seated and cancelled, and the other till sees it', async () => {
  await guestBooks('Eva Paz', '20:00', 2)
  await guestBooks('Leo Sanz', '19:30', 3)
  for (const till of [one, two]) await showDay(till)
  // also when the answer is lost the guest gets the mail
  await loseNextAnswer(one, '**/rest/reservas*', 'PATCH')
  // The wait is set up before the action, since a request sent in between would be missed. It is
  // awaited only afterwards.
  const mail = one.waitForRequest('**/functions/send-reservation-confirmation')
  await act(one, 'Eva Paz', 'Confirmar')
  await mail
  await card(two, 'Eva Paz').getByText('CONFIRMADA').waitFor()
  // WhatsApp knows no number without its country
  const reminder = two
    .context()
    .waitForEvent('request', request => request.url().includes('/34600000999?text='))
  // Stops the outside page from loading; the address of the request is all the test needs. The
  // guest gave 600 000 999, and 34 has to be put before it.
  await two.context().route(/\?text=/, route => route.abort())
  await act(two, 'Eva Paz', 'WhatsApp')
  await reminder
  await act(two, 'Eva Paz', 'Sentar')
  // Seated guests leave the list on the other till, and come back only when it is asked to show
  // them.
  await card(one, 'Eva Paz').waitFor({ state: 'detached' })
  await one.getByRole('button', { name: 'Ver Sentadas' }).tap()
  await card(one, 'Eva Paz').getByText('SENTADA').waitFor()
  await act(one, 'Leo Sanz', 'Cancelar')
  await one.locator('#zv-confirm-ok').tap()
  await card(two, 'Leo Sanz').waitFor({ state: 'detached' })
  // A cancelled booking leaves the day's list too, but the history keeps it.
  await two.getByRole('button', { name: 'Historial' }).tap()
  await card(two, 'Leo Sanz').getByText('CANCELADA').waitFor()
  // a search goes back farther than the list
  await sql(`insert into reservas (local_id, estado, fecha, hora, pax, nombre_cliente)
    select (select local_id from reservas limit 1), 'no_show', current_date - n, '21:00', 2,
      case n when 150 then 'Inés Rey' else 'Otra' end from generate_series(1, 150) n`)
  await two.getByPlaceholder('Buscar...').fill('ines rey')
  await card(two, 'Inés Rey').getByText('NO SHOW').waitFor()
  await two.getByRole('link', { name: 'Salón' }).tap()
  await two.waitForURL('**/cashier-panel/index')
})

test('a page that stays open goes on to the next day', async () => {
  // Chooses today as the restaurant's clock has it, before that clock is changed.
  await one.getByRole('button', { name: inWords(new Date(), 'Europe/Madrid') }).tap()
  // somewhere it is another day
  const zone = ['Pacific/Kiritimati', 'Pacific/Pago_Pago'].find(
    zone => inWords(new Date(), zone) !== inWords(new Date(), 'Europe/Madrid'),
  )
  // The two zones are 25 hours apart, so they never share a date, and at least one of them differs
  // from Madrid at any hour. Changing the zone thus brings another day without waiting for
  // midnight.
  await sql(`update locales set zona_horaria = '${zone}'`)
  // The page is not reloaded: the heading has to move on to the new day by itself.
  await one.locator('main > header').getByText(inWords(new Date(), zone)).first().waitFor()
})
