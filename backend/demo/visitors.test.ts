/** Visitors' demos: each has its own, strangers reach nothing else with it, and nothing of it stays. */
import { expect, test } from 'vitest'
import { service, sql, startService } from '../../tests/support/site.ts'

// With PROXIES at 1 the tests can choose a visitor's address through x-forwarded-for, on which the
// limits per place depend.
startService({ settings: { PROXIES: '1', MAIL_URL: 'smtp://127.0.0.1:9' } })

const visitor = { nombre: 'Eva', email: 'eva@casa.es', localidad: 'Jerez' }

/**
 * An empty token adds no authorization header at all. The answer is null where the reply holds no
 * JSON.
 */
async function ask(method: string, path: string, body?: object, { token = '', from = '10.0.0.1' } = {}) {
  const reply = await fetch(service.url + path, {
    method,
    headers: {
      'content-type': 'application/json',
      'x-forwarded-for': from,
      prefer: 'return=representation',
      ...(token && { authorization: `Bearer ${token}` }),
    },
    body: body && JSON.stringify(body),
  })
  // biome-ignore lint/suspicious/noExplicitAny: each test knows what it has asked for
  return { status: reply.status, answer: (await reply.json().catch(() => null)) as any }
}

/**
 * Opens a demo as the browser would: the entrada that comes back is traded at /auth/renew for an
 * access token. Status and message are compared together, so that a failure shows the reason too.
 * Without an address, the default of ask applies.
 */
async function openDemo(from?: string) {
  const { status, answer } = await ask('POST', '/functions/create-demo-session', visitor, { from })
  expect([status, answer.message]).toEqual([200, undefined])
  const signIn = await ask('POST', '/auth/renew', { refresh_token: answer.entrada })
  return { id: answer.restaurante.id as string, token: signIn.answer.access_token as string }
}

/**
 * Counts as staff only employees who have a PIN, so it also shows that givePins has finished. A
 * restaurant that is gone gives no row, rather than a row of zeros.
 */
const countsOf = (demo: string) =>
  sql(
    `select (select count(*)::int from productos where local_id = l.id) as dishes,
       (select count(*)::int from employees e where local_id = l.id
          and exists (select from private.pins where employee_id = e.id)) as staff,
       (select count(*)::int from mesas where local_id = l.id) as tables,
       (select count(*)::int from mesas where local_id = l.id and estado = 'ocupada') as taken,
       (select sum(importe)::float from pagos where local_id = l.id) > 0 as sold
     from locales l where id = $1::text::uuid`,
    demo,
  )

test('each visitor has the evening that the tour tells of, and reaches nobody else with it', async () => {
  const [mine, other] = [await openDemo(), await openDemo()]
  // The numbers follow visitors-evening.ts: 3 + 3 + 2 + 2 + 4 dishes, and three tables taken (2, 3
  // and 4), because the guests in sales have paid.
  expect(await countsOf(mine.id)).toEqual([{ dishes: 14, staff: 5, tables: 5, taken: 3, sold: true }])
  const { token } = mine
  const seen = await ask('GET', '/rest/locales?select=id', undefined, { token })
  expect(seen.answer).toEqual([{ id: mine.id }])
  const changed = await ask('PATCH', `/rest/locales?id=eq.${other.id}`, { nombre: 'Mío' }, { token })
  // Another's restaurant looks as if it didn't exist, instead of being reported as forbidden.
  expect(changed.status).toBe(404)
})

test('a demo holds what a visitor needs, and no more', async () => {
  const [{ id, token }, other] = [await openDemo(), await openDemo()]
  const write = (length: number) =>
    ask('PATCH', `/rest/locales?id=eq.${id}`, { telefono: 'x'.repeat(length) }, { token })
  // A single value can be too long by itself, long before the demo as a whole is full.
  expect((await write(300_000)).answer.code).toBe('too_long')
  // Every write replaces the same phone number, so the row never holds more than 190,000
  // characters, while about 11.4 million are sent in all. The limit thus counts what is written,
  // not what remains. The loop ignores its answers, as the limit may be reached within it.
  for (let n = 0; n < 60; n++) await write(190_000)
  expect((await write(190_000)).answer.code).toBe('demo_full')
  const elsewhere = await ask(
    'PATCH',
    `/rest/locales?id=eq.${other.id}`,
    { telefono: '1' },
    { token: other.token },
  )
  // The allowance is counted for each demo: a full one doesn't stop its neighbour.
  expect(elsewhere.status).toBe(200)
})

test('nothing leaves the service in its name, and it keeps no keys', async () => {
  const { id, token } = await openDemo()
  const mails = ['order', 'booking', 'invoice', 'campaign', 'accountant', 'invitation']
  for (const kind of mails) {
    const [{ refusal }] = await sql<{ refusal: string }>(
      `select refusal from private.ask_to_mail($1::text::uuid, $2, 'quien@sea.es', true)`,
      id,
      kind,
    )
    expect(refusal, kind).toContain('no envía correos')
  }
  const key = { local_id: id, openrouter_api_key: 'sk-or-v1-abc' }
  const stored = await ask('POST', '/rest/ai_config', key, { token })
  expect(stored.answer.message).toContain('no se guardan claves')
})

test('a day later all of it is gone, its tickets and its sign-in too, and only then', async () => {
  const { id, token } = await openDemo()
  const end = () => sql('select private.remove_demo($1::text::uuid)', id)
  // Called before the demo's time is up, remove_demo must leave it alone; the count below still
  // finds its row.
  await end()
  expect(await countsOf(id)).toHaveLength(1)
  // Tickets refuse an ordinary delete, even in a demo. Only remove_demo, once the end has come,
  // takes them away.
  await expect(sql('delete from tickets_fiscales where local_id = $1::text::uuid', id)).rejects.toThrow()
  await sql(`update private.demos set ends_at = now() where local_id = $1::text::uuid`, id)
  await end()
  expect(await countsOf(id)).toEqual([])
  const late = await ask('GET', '/rest/locales?select=id', undefined, { token })
  expect(late.status).toBeGreaterThanOrEqual(400)
})

test('one place opens only so many, and others still get theirs', async () => {
  // Books 30 units for this address, as if it had opened that many already, which spares the test
  // from opening them.
  await sql(`insert into private.tries (what, who, units) values ('demo', '10.0.0.9', 30)`)
  const refused = await ask('POST', '/functions/create-demo-session', visitor, { from: '10.0.0.9' })
  expect(refused).toMatchObject({ status: 429, answer: { code: 'too_many_demos' } })
  await openDemo('10.0.0.8')
  for (const wrong of [{ ...visitor, email: 'eva' }, { ...visitor, nombre: ' ' }, {}])
    expect((await ask('POST', '/functions/create-demo-session', wrong)).status).toBe(400)
})

test('when all are taken each place still opens two, and one that nobody uses makes room', async () => {
  // Fills the house with 1000 demos, written straight to the tables because opening each through
  // the service would take far longer.
  await sql(`with houses as (insert into locales (es_demo) select true from generate_series(1, 1000) returning id)
    insert into private.demos (local_id) select id from houses`)
  const open = async (from: string) =>
    (await ask('POST', '/functions/create-demo-session', visitor, { from })).status
  // The calls run in order, so the same address gets its two and is refused the third; the next
  // line shows that another address still gets in.
  expect([await open('10.0.2.1'), await open('10.0.2.1'), await open('10.0.2.1')]).toEqual([200, 200, 429])
  expect(await open('10.0.2.2')).toBe(200)

  const { id, token } = await openDemo('10.0.2.3')
  // Makes every demo look idle, the one just opened included. Only the request that follows sets
  // that one apart.
  await sql(`update private.demos set used_at = now() - interval '11 minutes'`)
  // somebody looks at this one
  await ask('GET', '/rest/locales?select=id', undefined, { token })
  const isOver = async () =>
    (await sql('select ends_at <= now() as over from private.demos where local_id = $1::text::uuid', id))[0]
      .over
  // The use is noted without holding up the request, so the test has to wait until it shows in the
  // table.
  await expect
    .poll(() => sql(`select from private.demos where used_at > now() - interval '1 minute'`))
    .toHaveLength(1)
  // The address refused above now gets a demo, since an idle one can give way. The one just looked
  // at must not be the one to end.
  expect(await open('10.0.2.1')).toBe(200)
  expect(await isOver()).toBe(false)
  expect(await sql('select from private.demos where ends_at <= now()')).not.toHaveLength(0)
})
