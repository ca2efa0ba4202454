/** What the operators of the service tell the restaurants, from the console to the staff's devices. */
import type { Page, Route } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { account, aRestaurant, callFunction } from '../support/callers.ts'
import { openConsole, operator } from '../support/console.ts'
import { newRestaurant, openOffice } from '../support/office.ts'
import { browser, db, service, sql, startSite } from '../support/site.ts'

startSite({ settings: { OPERATORS: operator } })
// Both tests share one site, and a notice left by the first would turn up in the lists and counts
// of the second.
beforeEach(() => sql('delete from notificaciones'))

const notice = (page: Page) => page.locator('#zv-notif-toast')
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('a notice comes to open pages, and leaves all of them once one has read it', async () => {
  const id = await newRestaurant(service)
  // Both devices belong to the same restaurant, which is what lets one of them read a notice for
  // the other.
  const devices = await Promise.all(
    ['office', 'handset'].map(size =>
      openOffice({ service, browser }, '', { id, size: size as 'office' | 'handset' }),
    ),
  )
  for (const page of devices) {
    // The reload after installing the clock makes the page set its timers anew, on the clock that
    // the test moves.
    await page.clock.install()
    await page.reload()
    await page.getByText('Dashboard General').waitFor()
  }
  // Just over a minute goes by on both devices at once, so whatever they do once a minute falls
  // due. fastForward fires a due timer at most once.
  const aMinuteLater = () => Promise.all(devices.map(page => page.clock.fastForward(61_000)))

  const console = await openConsole({ service, browser }, 'notificaciones')
  await press(console, 'Enviar notificación')
  await console.getByText('Completa el título y el mensaje').waitFor()
  // The request reaches the service and is carried out, but the console sees it fail. That is the
  // case in which an operator presses the button a second time.
  const loseAnswer = async (route: Route) => {
    await route.fetch()
    await route.abort()
  }
  for (const title of ['Mantenimiento <b>el martes</b>', 'Nueva función']) {
    // Only the first request loses its answer (times: 1); the repeated one goes through.
    await console.route('**/rpc/superadmin_send_notification', loseAnswer, { times: 1 })
    await console.getByLabel('Título').fill(title)
    await console.getByLabel('Mensaje').fill('De 4:00 a 4:15.\nNo hay que hacer nada.')
    await press(console, 'Enviar notificación')
    await console.getByRole('alert').filter({ hasText: 'Error: ' }).waitFor()
    await press(console, 'Enviar notificación')
    // waitFor accepts a single match. If the repeated press had stored a second notice with this
    // title, two articles would match and the test would fail here.
    await console.getByRole('article').filter({ hasText: title }).waitFor()
  }

  await aMinuteLater()
  const [office, phone] = devices
  await notice(office).getByText('Mantenimiento <b>el martes</b>').waitFor()
  await notice(phone).getByText('Mantenimiento <b>el martes</b>').waitFor()
  // put off, it comes back behind the other
  await press(phone, 'Mas tarde')
  await aMinuteLater()
  await notice(phone).getByText('Nueva función').waitFor()
  // "Entendido" counts for the restaurant, not just for this device, whereas "Mas tarde" above
  // merely put the notice off on the phone.
  await press(office, 'Entendido')
  await notice(office).getByText('Nueva función').waitFor()
  // it would lie over an open chat
  await press(office, 'Soporte')
  await notice(office).waitFor({ state: 'hidden' })
  await office
    .getByRole('dialog', { name: 'Chat de soporte' })
    .getByRole('button', { name: 'Cerrar' })
    .click()
  // The notice was hidden and not read, so closing the chat brings it back.
  await notice(office).waitFor()
  // One row is expected although both notices have been on a screen: being shown or put off does
  // not count as read. The polling gives the write time to arrive.
  await expect
    .poll(() => sql('select titulo from notificaciones_vistas join notificaciones on id = notificacion_id'))
    .toEqual([{ titulo: 'Mantenimiento <b>el martes</b>' }])
  // The office has read the first notice, so it leaves the phone too, where it was waiting its
  // turn. With a single notice left there is nothing to put it behind, and "Mas tarde" goes.
  await aMinuteLater()
  await phone.getByRole('button', { name: 'Mas tarde' }).waitFor({ state: 'detached' })
  await press(phone, 'Entendido')
  await notice(phone).waitFor({ state: 'hidden' })
  await aMinuteLater()
  // Now it works the other way round: the phone has read the second notice, and the office drops
  // it at its next turn.
  await notice(office).waitFor({ state: 'hidden' })

  await console.reload()
  // Each notice counts 1 with two devices open, because restaurants are counted and not devices.
  await expect
    .poll(() => console.getByTitle('Locales que la han visto').allInnerTexts())
    .toEqual([expect.stringContaining('1'), expect.stringContaining('1')])
})

test('a restaurant reads what was sent since it exists, a visitor’s demo nothing, and nobody for others', async () => {
  const [before, demo] = [await aRestaurant(db, 'ana@casa.es'), await aRestaurant(db, 'ana@casa.es')]
  await sql('insert into private.demos (local_id) values ($1::text::uuid)', demo)
  // This hits all restaurants there are at this moment, so the one called "after" has to be
  // created later. In time: "before" and "demo" an hour ago, the notice a minute ago, "after" now.
  await sql(`update locales set creado_el = now() - interval '1 hour'`)
  await sql(
    `insert into notificaciones (titulo, mensaje, creado_el) values ('Aviso', 'Hola', now() - interval '1 minute')`,
  )
  const after = await aRestaurant(db, 'ana@casa.es')
  const [owner, stranger] = [await account(db, 'ana@casa.es'), await account(db, 'otra@casa.es')]
  const unread = (caller: typeof owner, p_local_id: string) =>
    db.as(caller, query => query('select titulo from get_unread_notifications($1::text::uuid)', [p_local_id]))
  expect(await unread(owner, before)).toEqual([{ titulo: 'Aviso' }])
  expect(await unread(owner, demo)).toEqual([])
  expect(await unread(owner, after)).toEqual([])
  // Somebody without a part in the restaurant gets an error, not an empty list, which would look
  // the same as having nothing to read.
  await expect(unread(stranger, before)).rejects.toThrow('No tienes permiso')
  // beforeEach has emptied the table and one notice was put in, so the first row is the only one.
  const [{ id: p_notif_id }] = await sql<{ id: string }>('select id::text from notificaciones')
  await expect(
    callFunction(db, stranger, 'mark_notification_as_read', { p_notif_id, p_local_id: before }),
  ).rejects.toThrow('No tienes permiso')
})
