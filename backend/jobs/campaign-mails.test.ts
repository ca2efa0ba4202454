/** Mails on their way: once and in time, whatever happens in the middle. */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { account, aRestaurant, staff } from '../../tests/support/callers.ts'
import { customer, launch, saved, sql } from '../../tests/support/campaigns.ts'
import { openMailServer } from '../../tests/support/mail-server.ts'
import { testData, testService } from '../../tests/support/service.ts'
import { type Service, startService } from '../server/server.ts'
import { readSettings } from '../server/settings.ts'

let service: Service
let server: Awaited<ReturnType<typeof openMailServer>>

// The mail server comes first because the service needs its address to start. The first and the
// last test share this service; the two between them start their own.
beforeAll(async () => {
  server = await openMailServer()
  service = await testService({ settings: { MAIL_URL: server.url } })
})
afterAll(async () => {
  // The service stops before the mail server does, so that a mail still on its way finds it there.
  await service.close()
  server.close()
})

test('an automatic campaign goes by day to whom it has missed, and not again before its time', async () => {
  const { ground } = service
  const { db } = ground
  await account(db, 'duena@casa.es')
  const place = await aRestaurant(db, 'duena@casa.es')
  const boss = await staff(db, place, 'Manager')
  await customer(db, place, 'hace-dias@casa.es', `now() - interval '31 days'`)
  // Too recent for the campaign of 30 days but not for that of 20, so this customer shows that the
  // second one works. The one of 31 days is missed by both and must still get one mail.
  await customer(db, place, 'hace-poco@casa.es', `now() - interval '29 days'`)
  // the same person came yesterday, and left another phone
  await customer(db, place, 'hace-nada@casa.es', `now() - interval '31 days'`)
  await customer(db, place, 'hace-nada@casa.es', `now() - interval '1 day'`)
  // one mail a day, however many campaigns miss the same customer
  for (const trigger_dias of [30, 20])
    await saved(ground, boss, {
      local_id: place,
      tipo: 'automatica',
      estado: 'activa',
      trigger_tipo: 'inactividad_general',
      trigger_dias,
    })
  // Moves the restaurant instead of the clock: it gets a time zone in which it is now the wanted
  // hour. At 12:40 UTC, hour 3 needs a zone nine hours behind.
  const atHour = (hour: number) =>
    sql(
      db,
      `update locales set zona_horaria = (select name from pg_timezone_names where name like 'Etc/GMT%'
         and extract(hour from now() at time zone name) = $2::text::int limit 1) where id = $1::text::uuid`,
      place,
      String(hour),
    )
  // Empties the list in place, as the server goes on adding to this same array.
  server.taken.splice(0)
  const got = () => server.taken.filter(({ to }) => to.startsWith('hace-')).map(({ to }) => to)
  // Makes every campaign due again and launches by hand, rather than wait for the job that looks
  // once a minute.
  const look = async () => {
    await sql(db, 'update campanas set buscar_el = now()')
    await sql(db, 'select private.launch_due_campaigns($1::text::uuid)', place)
  }
  // Selects no columns: only the number of rows matters here.
  const mails = () =>
    sql(
      db,
      `select from envios_campana join clientes c on c.id = cliente_id where local_id = $1::text::uuid`,
      place,
    )
  // At three at night the launch may not even note a mail; the same launch at noon writes to both.
  await atHour(3)
  await look()
  expect(await mails()).toEqual([])
  await atHour(12)
  await look()
  // Sorted, because mails sent side by side arrive in no fixed order.
  await vi.waitFor(() => expect(got().sort()).toEqual(['hace-dias@casa.es', 'hace-poco@casa.es']), 20_000)
  // Looks once more though both have been written to: the two rows must not become more.
  await look()
  expect(await mails()).toHaveLength(2)
  for (const { content } of server.taken) expect(content).toContain('\r\nReply-To: duena@casa.es\r\n')
})

test('a restart in the middle of a launch leaves nobody out and writes to nobody twice', async () => {
  const slow = await openMailServer({ slow: 150 })
  const data = await testData()
  const settings = { PORT: '0', DEMO: '0', MAIL_URL: slow.url, ...data.settings }
  const first = await startService(readSettings(settings))
  const place = await aRestaurant(first.ground.db)
  const boss = await staff(first.ground.db, place, 'Manager')
  await sql(
    first.ground.db,
    `insert into clientes (local_id, email, acepta_marketing) select $1::text::uuid, 'c' || n || '@casa.es', true
     from generate_series(1, 30) n`,
    place,
  )
  const id = await saved(first.ground, boss, { local_id: place })
  // Not awaited, since the service is to close while this runs. The catch is attached at once, so
  // that a launch cut short does not fail the test as an unhandled rejection.
  const answer = launch(first.ground, boss, id).catch(() => {})
  await vi.waitFor(() => expect(slow.taken.length).toBeGreaterThan(4), 5000)
  await first.close()
  await answer
  // Proves that the stop came in the middle. Had all 30 gone out already, the rest of the test
  // would show nothing about restarts.
  expect(slow.taken.length).toBeLessThan(30)

  // Starts on the same data, and nobody launches again: the mails left over must go out by the
  // service's own job.
  const second = await startService(readSettings(settings))
  await vi.waitFor(() => expect(slow.taken).toHaveLength(30), 10_000)
  // The list holds the mails of both services, so 30 mails to 30 different addresses mean that
  // nobody was left out or written to twice.
  expect(new Set(slow.taken.map(({ to }) => to)).size).toBe(30)
  await second.close()
  slow.close()
  await data.remove()
}, 60_000)

test('a mail server that is away gets the mails later, and their codes wait with them', async () => {
  // Nothing is expected to listen on this port, so each try to connect fails.
  const away = await testService({ settings: { MAIL_URL: 'smtp://127.0.0.1:1' } })
  const { db } = away.ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  await customer(db, place, 'ana@casa.es')
  const id = await saved(away.ground, boss, { local_id: place })
  void launch(away.ground, boss, id).catch(() => {})
  // Mails not yet tried are filtered out, so the list stays empty until the first failure is
  // noted. `waits` tells that the next try lies in the future.
  const mails = () =>
    sql(db, `select estado, intentos, desde > now() as waits from envios_campana where intentos > 0`)
  await vi.waitFor(
    async () => expect(await mails()).toEqual([{ estado: 'pendiente', intentos: 1, waits: true }]),
    5000,
  )
  // While a mail is still pending, launching the same campaign again is refused.
  await expect(launch(away.ground, boss, id)).rejects.toThrow('todavía se está enviando')
  await away.close()
})

test('a new restaurant that has sent all that it may in a day goes on the next one', async () => {
  const { ground } = service
  const { db } = ground
  const place = await aRestaurant(db)
  const boss = await staff(db, place, 'Manager')
  for (const email of ['uno@casa.es', 'dos@casa.es', 'tres@casa.es']) await customer(db, place, email)
  // Notes 99 mails as already sent for this restaurant today, which leaves room for just one of
  // the three.
  await sql(
    db,
    `insert into private.tries (what, who) select 'campaign mail ' || $1, n || '@casa.es' from generate_series(1, 99) n`,
    place,
  )
  void launch(ground, boss, await saved(ground, boss, { local_id: place })).catch(() => {})
  const mails = () =>
    sql(
      db,
      `select e.estado, desde > now() as later from envios_campana e join campanas c on c.id = campana_id
       where local_id = $1::text::uuid order by 1`,
      place,
    )
  // Which customer gets the one mail does not matter: the rows are ordered by state, and both
  // others must look like this.
  const waiting = { estado: 'pendiente', later: true }
  await vi.waitFor(
    async () => expect(await mails()).toEqual([{ estado: 'enviado', later: false }, waiting, waiting]),
    5000,
  )
})
