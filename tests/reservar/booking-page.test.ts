/** The guests' own pages: from a restaurant's web button to the stored booking, and the link that confirms or cancels it. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { linkOf } from '../../domain/web-buttons.ts'
import { sizes } from '../support/browser.ts'
import { browser, service, sql, startSite } from '../support/site.ts'
import { loseNextAnswer } from '../support/waiter.ts'

// Walks guests through the booking pages in a browser and checks the rows that result in
// `reservas`. smallRestaurant stores a restaurant whose hours, closed day, block and single table
// decide which times can be had; openPage visits it as a guest, and fillContact leads to the
// calendar of next month. The tests then change rows or cut requests between two steps, to see
// what the page does when the answer is lost or the restaurant has changed meanwhile.
startSite()

/** The 10th to the 12th of next month: always ahead, and in one view of the calendar. */
const nextMonth = new Date(Date.UTC(new Date().getUTCFullYear(), new Date().getUTCMonth() + 1, 1))
/**
 * The first eight characters of the ISO text are year and month with the dash after them, so
 * `2031-05-` and 11 make 2031-05-11. The number needs two digits. In December the month index 12
 * rolls over to January of the next year.
 */
const day = (date: number) => `${nextMonth.toISOString().slice(0, 8)}${date}`
/**
 * Two services a day. The times expected below follow from them in steps of half an hour, with the
 * end left out: 20:00 to 22:00 gives 20:00, 20:30, 21:00 and 21:30.
 */
const evening = {
  abierto: true,
  inicio: '13:00',
  fin: '15:00',
  turno2: { activo: true, inicio: '20:00', fin: '22:00' },
}
/**
 * Each weekday has the same hours, because the 10th to the 12th fall on other weekdays each month.
 */
const week = Object.fromEntries(
  ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'].map(name => [name, evening]),
)

/** One table; the 10th is closed, on the 11th the lunch is blocked until 14:00 and the evening is full. */
async function smallRestaurant() {
  const [{ id }] = await sql<{ id: string }>(
    `insert into locales (nombre, horarios, datos_fiscales, dias_cerrados, pausa_servicios)
     values ('Casa Paca & Hijos', $1::text::jsonb, '{"telefono": "956 000 111"}', $2::text::jsonb, $3::text::jsonb) returning id`,
    JSON.stringify(week),
    JSON.stringify([{ fecha: day(10), motivo: 'Fiesta local', cerrado_completo: true }]),
    JSON.stringify({
      reservas: { bloqueos: [{ fecha: day(11), desde: '13:00', hasta: '14:00', motivo: 'Boda' }] },
    }),
  )
  // With a single table, the one booking at 20:30 is enough to fill the evening.
  await sql(`insert into mesas (local_id) values ($1::text::uuid)`, id)
  await sql(
    `insert into reservas (local_id, estado, fecha, hora, pax) values ($1::text::uuid, 'confirmada', $2::text::date, '20:30', 2)`,
    id,
    day(11),
  )
  return id
}

async function openPage(address: string) {
  // This zone is many hours ahead of Europe, so a page that took dates from the guest's device
  // could be a day off.
  const context = await browser.newContext({ viewport: sizes.handset, timezoneId: 'Pacific/Auckland' })
  context.setDefaultTimeout(20_000)
  const page = await context.newPage()
  await page.goto(address)
  return page
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const see = (page: Page, text: string) => page.getByText(text).first().waitFor()
/**
 * nextMonth is midnight UTC on the first. Formatted in a zone west of that, it would give the name
 * of the month before.
 */
const monthName = nextMonth.toLocaleDateString('es-ES', { month: 'long', timeZone: 'UTC' })
/**
 * The comma before the number and the month after it tie the pattern to the date within the
 * button's longer name.
 */
const dayButton = (page: Page, date: number) =>
  page.getByRole('button', { name: new RegExp(`, ${date} de ${monthName}`, 'i') })

/**
 * Ends on the calendar of next month, where the days of smallRestaurant lie. The markup and the
 * shrimp in the default name must come out again as plain text, on the page and in the database.
 */
async function fillContact(page: Page, name = 'Ana <b>Ruiz</b> 🦐') {
  await page.getByLabel('Nombre').fill(name)
  await page.getByLabel('Teléfono').fill('600 111 222')
  await page.getByLabel('Email').fill('ana@casa')
  // An address without a dot in its domain is not enough: the button stays disabled until the
  // address is complete.
  await expect.poll(() => page.getByRole('button', { name: 'Siguiente →' }).isDisabled()).toBe(true)
  await page.getByLabel('Email').fill('ana@casa.es')
  await press(page, 'Siguiente →')
  await press(page, 'Mes siguiente')
}

test('a guest books from the web button; a lost answer makes no second booking', async () => {
  const id = await smallRestaurant()
  const page = await openPage(linkOf('reservas', service.url, id))
  await fillContact(page)
  await expect.poll(() => dayButton(page, 10).isDisabled()).toBe(true)
  await expect.poll(() => dayButton(page, 10).getAttribute('title')).toBe('Fiesta local')
  await dayButton(page, 11).click()
  await see(page, 'Algunas franjas no están disponibles: Boda')
  // Lunch runs from 13:00 to 15:00 and is blocked until 14:00, which leaves 14:00 and 14:30. The
  // evening is offered although it is full, since tables are checked after a time has been chosen.
  await expect
    .poll(() => page.locator('#times button').allTextContents())
    .toEqual(['14:00', '14:30', '20:00', '20:30', '21:00', '21:30'])
  // The party of 20:30 still holds the only table at 21:30, so this choice must fail at the next
  // step.
  await press(page, '21:30')
  await press(page, 'Siguiente →')
  await see(page, 'Sin disponibilidad para esta fecha y hora')
  await see(page, 'Prueba otro horario o llamanos al 956 000 111')

  // the telephone's own way back loses nothing
  await page.goBack()
  await press(page, '14:30')
  await press(page, 'Siguiente →')
  await see(page, '1 de 1 mesas disponibles')
  await page.getByLabel('Comensales').selectOption('1 persona')
  await page.getByLabel('Alergias').fill('Nueces')
  await page.getByLabel('Notas').fill('Cumpleaños')
  await loseNextAnswer(page, '**/functions/request-booking')
  // Counts the requests of both presses on the confirm button. Two requests against one stored row
  // show that the second was taken as a repetition of the first.
  let sent = 0
  page.on('request', request => {
    if (request.url().includes('request-booking')) sent++
  })
  // a second tap does not press the button that comes to lie there
  await page.getByRole('button', { name: 'Ver resumen →' }).dblclick()
  // The summary must still stand here. Had the second tap of the double click confirmed the
  // booking, the lost answer would have been used up and the count below would be wrong.
  await see(page, 'Ana <b>Ruiz</b> 🦐')
  await press(page, '✓ Confirmar Reserva')
  await see(page, 'Error: No hay conexión')
  await press(page, '✓ Confirmar Reserva')
  await see(page, 'Reserva pendiente de confirmacion')
  await see(page, '1 persona')
  expect(sent).toBe(2)
  // The filter on `pendiente` leaves out the confirmed booking that smallRestaurant stored.
  // Allergies and notes arrive joined in one column, allergies first.
  expect(
    await sql(
      `select nombre_cliente, telefono_cliente, email_cliente, fecha::text, hora, pax, notas, estado
       from reservas where local_id = $1::text::uuid and estado = 'pendiente'`,
      id,
    ),
  ).toEqual([
    {
      nombre_cliente: 'Ana <b>Ruiz</b> 🦐',
      telefono_cliente: '600 111 222',
      email_cliente: 'ana@casa.es',
      fecha: day(11),
      hora: '14:30',
      pax: 1,
      notas: 'Alergias: Nueces | Cumpleaños',
      estado: 'pendiente',
    },
  ])
})

test('a restaurant that has set no hours takes bookings when its office shows it open', async () => {
  const id = await smallRestaurant()
  // The block goes as well as the hours, so that neither shapes the times; the closed 10th stays
  // but is not the day chosen here.
  await sql(`update locales set horarios = '{}', pausa_servicios = '{}' where id = $1::text::uuid`, id)
  const page = await openPage(linkOf('reservas', service.url, id))
  await fillContact(page)
  await dayButton(page, 12).click()
  // With no hours stored, the page falls back on six starts from 13:00 to 15:30.
  await expect
    .poll(() => page.locator('#times button').allTextContents())
    .toEqual(['13:00', '13:30', '14:00', '14:30', '15:00', '15:30'])
})

test('a time that is blocked while the guest thinks is chosen anew, and nothing else', async () => {
  const id = await smallRestaurant()
  const page = await openPage(linkOf('reservas', service.url, id))
  await fillContact(page)
  await dayButton(page, 12).click()
  await press(page, '20:00')
  await press(page, 'Siguiente →')
  await press(page, 'Ver resumen →')
  // The guest already has the summary before him with 20:00 in it, so the block can come to light
  // only when the booking is sent.
  await sql(
    `update locales set pausa_servicios = $2::text::jsonb where id = $1::text::uuid`,
    id,
    JSON.stringify({
      reservas: { bloqueos: [{ fecha: day(12), desde: '20:00', hasta: '21:00', motivo: '' }] },
    }),
  )
  await press(page, '✓ Confirmar Reserva')
  await see(page, 'Esa hora ya no está disponible')
  // The block ends at 21:00 and that time can be had, so its end does not belong to it. The guest
  // fills in no contact details again, which shows that they were kept.
  await press(page, '21:00')
  await press(page, 'Siguiente →')
  await press(page, 'Ver resumen →')
  await press(page, '✓ Confirmar Reserva')
  await see(page, 'Hemos recibido tu solicitud')
})

test('a link to nowhere, a restaurant without online bookings, and a moment without network say what they are', async () => {
  await see(await openPage(`${service.url}/reservar/`), 'Enlace no valido')
  // `x` is not even a well-formed id, and must still lead to a plain message rather than an error.
  await see(await openPage(`${service.url}/reservar/?local=x`), 'Restaurante no encontrado')
  const id = await smallRestaurant()
  await sql(`update locales set config_servicio = '{"reservas": false}' where id = $1::text::uuid`, id)
  const page = await openPage(linkOf('reservas', service.url, id))
  await see(page, 'Este restaurante no acepta reservas por internet.')
  // Only the data calls are cut; the page itself still loads and can tell what is wrong.
  await page.route('**/rest/rpc/*', route => route.abort())
  await page.reload()
  await see(page, 'No hay conexión')
  // The route has to go before the press, so that the retry reaches the service without another
  // reload.
  await page.unroute('**/rest/rpc/*')
  await press(page, 'Reintentar')
  await see(page, 'Casa Paca & Hijos')
})

// The token holds `&` and `=`, so a link that did not encode it would be cut off at `a`. No state
// is given on insert; the test finds it as `pendiente` further down.
test('the link of a booking confirms it, cancels it, and then only says so', async () => {
  const id = await smallRestaurant()
  const [{ token }] = await sql<{ token: string }>(
    `insert into reservas (local_id, fecha, hora, pax, confirmation_token)
     values ($1::text::uuid, $2::text::date, '20:30:00', 4, 'a&b=c') returning confirmation_token as token`,
    id,
    day(12),
  )
  // Asks the database each time it is called, so it tells what was stored and not what the page
  // claims.
  const state = async () =>
    (await sql<{ estado: string }>(`select estado from reservas where confirmation_token = $1`, token))[0]
      .estado
  const address = `${service.url}/confirmar-reserva?token=${encodeURIComponent(token)}`
  // whoever only checks the link decides nothing
  await fetch(
    `${service.url}/functions/v1/reserva-confirm?action=cancel&token=${encodeURIComponent(token)}`,
    {
      method: 'HEAD',
    },
  )
  const page = await openPage(address)
  await see(page, '20:30:00')
  // Covers both harmless visits at once: the HEAD request with a cancel action, and the opening of
  // the page.
  expect(await state()).toBe('pendiente')
  // The confirmation is stored but its answer gets lost. The retry therefore finds the booking
  // confirmed and says so, instead of failing or confirming twice.
  await loseNextAnswer(page, '**/reserva-confirm*', 'GET')
  await press(page, '✅ Sí, confirmo mi reserva')
  await see(page, 'Hubo un problema.')
  await press(page, 'Reintentar')
  await see(page, '✅ Ya confirmada')
  // Puts the booking back, so that the ordinary confirmation with its full message can be seen
  // too.
  await sql(`update reservas set estado = 'pendiente' where confirmation_token = $1`, token)
  await page.reload()
  await press(page, '✅ Sí, confirmo mi reserva')
  await see(
    page,
    `Perfecto, te esperamos el ${day(12)} a las 20:30 (4 personas) en Casa Paca & Hijos. ¡Hasta pronto!`,
  )
  expect(await state()).toBe('confirmada')

  await page.reload()
  await see(page, '✅ Ya confirmada')
  // A confirmed booking can still be cancelled; after that, the reload offers no more than the
  // news of it.
  await press(page, 'Cancelar reserva')
  await see(page, 'Tu reserva en Casa Paca & Hijos ha sido cancelada.')
  expect(await state()).toBe('cancelada')

  await page.reload()
  await see(page, 'Esta reserva ya fue cancelada.')
  // An unknown token and an empty one have different messages: the first was looked for in vain,
  // the second is no link at all.
  await see(await openPage(`${service.url}/confirmar-reserva?token=otro`), 'No encontramos esta reserva')
  await see(await openPage(`${service.url}/confirmar-reserva?token=`), 'Enlace inválido.')
})
