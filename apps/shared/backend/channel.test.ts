/** Live channels between the page's client and a running service. */
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { SignJWT } from 'jose'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { Caller } from '../../../backend/server/database/index.ts'
import { startService } from '../../../backend/server/server.ts'
import { aRestaurant, nobody, staff } from '../../../tests/support/callers.ts'
import { testService } from '../../../tests/support/service.ts'
import { type Change, type Channel, openChannels } from './channel.ts'

/** The lines of all pages, so that a test can cut one. */
const lines: WebSocket[] = []
/**
 * Keeps the lines that are made through the global, which is how `cutLine` finds them. Sockets
 * that a test opens by hand come from the imported class and are not in the list.
 */
class Line extends WebSocket {
  constructor(address: URL, protocols: string[]) {
    super(address, protocols)
    lines.push(this)
    // a browser lets an error pass that nobody listens to
    this.on('error', () => {})
  }
}
// Done while the module loads, before a test makes its first page.
Object.assign(globalThis, { WebSocket: Line })

let service: Awaited<ReturnType<typeof testService>>
let restaurant: string
let waiter: Caller
const opened: Channel[] = []
let pages = 0

beforeAll(async () => {
  // The real `fetch` is taken before the stub replaces it, or the wrapper would call itself. The
  // name has to go because `fetch` refuses an address with a user name in it.
  const { fetch } = globalThis
  // the name of a page's line is none of the service's address
  vi.stubGlobal('fetch', (address: string, how: RequestInit) => fetch(address.replace(/page-\d+@/, ''), how))
  service = await testService()
})
afterAll(() => {
  vi.unstubAllGlobals()
  return service.close()
})
beforeEach(async () => {
  // A new restaurant for each test keeps the rows of earlier ones out of what its waiter hears.
  restaurant = await aRestaurant(service.ground.db)
  waiter = await staff(service.ground.db, restaurant, 'Camarero')
})
afterEach(() => {
  // `splice(0)` empties the list as it hands it over, so the next test does not leave these
  // channels again.
  for (const channel of opened.splice(0)) channel.leave()
})

/**
 * Works past the access rules, as if the change came from elsewhere. Values go in as strings,
 * which is why the statements cast them.
 */
const own = (sql: string, ...values: string[]) =>
  service.ground.db.withAllRights(query => query<Record<string, string>>(sql, values))

async function aTable(local = restaurant) {
  const [table] = await own(
    'insert into mesas (local_id) values ($1::text::uuid) returning id, qr_code_data',
    local,
  )
  // The content of the table's QR code is what a guest's page presents as its `tableToken`.
  return { id: table.id, token: table.qr_code_data }
}

/** A page of its own, signed in as this caller. */
async function page(caller: Caller, backendUrl = service.url) {
  const { tokens } = service.ground
  const token = () => (caller.role === 'anon' ? tokens.anonKey : tokens.sign(caller.role, caller.claims))
  let current = await token()
  // a name in the address tells its line from those of other pages, which come and go as they like
  const name = `//page-${++pages}@`
  // `accessToken` reads `current` at each call, so `signIn` changes the token of a page that is
  // already running. `renew` gives nothing unless a test replaces it.
  const connection = {
    settings: { backendUrl: backendUrl.replace('//', name), backendAnonKey: tokens.anonKey },
    auth: { accessToken: async () => current, renew: vi.fn(async () => ({ data: null, error: null })) },
    tableToken: caller.tableToken,
  }
  const { channel } = openChannels(connection)
  return {
    connection,
    // After a reconnection a page has several lines under one name, and the newest is the live
    // one. `terminate` drops it without a closing handshake, as a lost connection would.
    cutLine: () => lines.findLast(line => line.url.includes(name))?.terminate(),
    signIn: (token: string) => {
      current = token
    },
    channel: (name: string) => {
      const made = channel(name)
      opened.push(made)
      return made
    },
  }
}

/**
 * Resolves to 'SUBSCRIBED', or to the reason when the channel is refused. 'CLOSED' is passed over
 * because the channel may still come back; statuses after the first that counts change nothing, as
 * a promise settles once.
 */
const joined = (channel: Channel) =>
  new Promise<string>(resolve =>
    channel.join((status, reason) => status !== 'CLOSED' && resolve(reason ?? status)),
  )

/** Changes are told in their order: when a page hears of the new room, all before it have been told. */
async function allTold() {
  // Works as a marker: a room is inserted last, and once this page hears of it, the changes before
  // it have gone out too.
  const { channel } = await page(waiter)
  let told = () => {}
  const heard = new Promise<void>(resolve => {
    told = resolve
  })
  // The join must be complete before the insert, or the marker itself could be missed and the wait
  // would not end.
  await joined(channel('rooms').onChange({ table: 'salones' }, () => told()))
  await own(`insert into salones (local_id, nombre) values ($1::text::uuid, 'Terraza')`, restaurant)
  await heard
  // Order holds along one page's line. The short pause gives the lines of other pages time to
  // deliver as well.
  await pause(20)
}

/** What a caller hears of a table's changes while something is done. */
async function heardBy(
  caller: Caller,
  table: 'mesas' | 'comandas' | 'menus',
  filter: string | undefined,
  act: () => Promise<unknown>,
) {
  // The channel stays open until the test is over, so this array can still grow after it has been
  // returned. Tests that expect late changes poll it.
  const heard: Change<Record<string, unknown>>[] = []
  const { channel } = await page(caller)
  const followed = channel('any').onChange({ table, filter }, change => heard.push(change as never))
  // `act` must wait for this, since changes made before the join would not be heard.
  expect(await joined(followed)).toBe('SUBSCRIBED')
  await act()
  await allTold()
  return heard
}

test('a change arrives whole, in order, with the row as it was', async () => {
  const heard = await heardBy(waiter, 'mesas', `local_id=eq.${restaurant}`, async () => {
    const { id } = await aTable()
    await own(`update mesas set capacidad = 7 where id = $1::text::uuid`, id)
    await own('delete from mesas where id = $1::text::uuid', id)
  })
  // `undefined` means that there is no row on that side, null that the column is empty. The insert
  // therefore goes from undefined to null, and the delete from 7 to undefined.
  expect(heard.map(change => [change.event, change.old.capacidad, change.new.capacidad])).toEqual([
    ['INSERT', undefined, null],
    ['UPDATE', null, 7],
    ['DELETE', 7, undefined],
  ])
})

test('what is too long to be told is read, and told in its order', async () => {
  const items = [{ nombre: 'Sopa', precio_unitario: 5, notas: 'x'.repeat(30_000) }]
  const heard = await heardBy(waiter, 'comandas', `local_id=eq.${restaurant}`, async () => {
    await own(
      'insert into comandas (local_id, items) values ($1::text::uuid, $2::text::jsonb)',
      restaurant,
      JSON.stringify(items),
    )
    // Touches only `urgente`, yet the long `items` are expected whole in this change too.
    await own('update comandas set urgente = true where local_id = $1::text::uuid', restaurant)
  })
  // A row that has to be read first may come after `heardBy` has returned, so the second change is
  // waited for here.
  await expect.poll(() => heard.length).toBe(2)
  expect(heard.map(change => [change.event, change.old.urgente, change.new.items])).toEqual([
    ['INSERT', undefined, items],
    ['UPDATE', false, items],
  ])
  await own('update comandas set urgente = false where local_id = $1::text::uuid', restaurant)
  await own('delete from comandas where local_id = $1::text::uuid', restaurant)
  await expect.poll(() => heard.at(-1)?.event).toBe('DELETE')
  // The notes alone have 30,000 characters, so a maximum below 10,000 shows that no recorded
  // change holds that row in full. The query looks at the changes of all tests, not just of this
  // one.
  const [{ kept }] = await own(`select max(length(new_row::text)) as kept from private.changes`)
  expect(Number(kept)).toBeLessThan(10_000)
})

test('of hundreds of rows that change at once every one is told, in their order', async () => {
  const heard = await heardBy(waiter, 'mesas', undefined, async () => {
    await own(
      `insert into mesas (local_id, capacidad) select $1::text::uuid, n from generate_series(1, 450) n`,
      restaurant,
    )
    await own('update mesas set capacidad = 0 where local_id = $1::text::uuid and capacidad = 1', restaurant)
  })
  // Expects 1 to 450 from the inserts and then 0, from the later update of the row that had 1. A
  // lost, doubled or misplaced change breaks the comparison.
  expect(heard.map(change => change.new.capacidad)).toEqual([...Array(450).keys()].map(n => n + 1).concat(0))
})

test('nobody hears of rows or columns that they may not read', async () => {
  const other = await aRestaurant(service.ground.db)
  const [mine, next] = [await aTable(), await aTable()]
  // Runs three times below. From the second run on `pax` is 3 already, and the update is still
  // expected to be told. The other restaurant's table is inserted and deleted in each run, and
  // must not show up for the waiter or the guest.
  const act = async () => {
    await own('update mesas set pax = 3 where id = any ($1::text::uuid[])', `{${mine.id},${next.id}}`)
    await own('delete from mesas where id = $1::text::uuid', (await aTable(other)).id)
  }
  expect((await heardBy(waiter, 'mesas', undefined, act)).map(change => change.new.id)).toEqual([
    mine.id,
    next.id,
  ])
  // Naming the id of a table in the filter does not open it: this cashier works in the other
  // restaurant and hears nothing.
  expect(
    await heardBy(await staff(service.ground.db, other, 'Cajero'), 'mesas', `id=eq.${mine.id}`, act),
  ).toEqual([])

  // The guest follows without a filter and gets one change, that of the guest's own table,
  // although two were updated. Of its columns just the two expected below arrive.
  const [atTable, ...more] = await heardBy({ ...nobody, tableToken: mine.token }, 'mesas', undefined, act)
  expect(more).toEqual([])
  expect(atTable.new).toEqual({ id: mine.id, sesion_actual_id: null })

  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The cast gets a table past the compiler that the type does not offer, to see the service
  // refuse it by name.
  const stranger = (await page(nobody)).channel('any').onChange({ table: 'employees' as 'mesas' }, () => {})
  expect(await joined(stranger)).toMatch('employees')
  errors.mockRestore()
})

test('a row that leaves what a page may read is told as deleted', async () => {
  const { token } = await aTable()
  const [menu] = await own(
    `insert into menus (local_id, nombre) values ($1::text::uuid, 'Del día') returning id`,
    restaurant,
  )
  const heard = await heardBy({ ...nobody, tableToken: token }, 'menus', `local_id=eq.${restaurant}`, () =>
    own('update menus set activo = false where id = $1::text::uuid', menu.id),
  )
  // The statement was an update. For a guest the menu is out of sight once it is inactive, so
  // `new` is empty and `old` says which one to remove.
  expect(heard).toMatchObject([{ event: 'DELETE', new: {}, old: { id: menu.id } }])
})

test('a delivery that one rider takes is gone for the others', async () => {
  const riders = await Promise.all([1, 2].map(() => staff(service.ground.db, restaurant, 'Repartidor')))
  const [{ id }] = await own(
    `insert into comandas (local_id, tipo) values ($1::text::uuid, 'Domicilio') returning id`,
    restaurant,
  )
  // Both pages run `take`, and neither may call the function before the other has joined, or the
  // later page would miss the change. The counter holds them until it reaches 2.
  let listening = 0
  const take = async () => {
    listening++
    await vi.waitFor(() => expect(listening).toBe(riders.length), 10_000)
    // Called once from each page, both times as the first rider. Still one change is expected per
    // page: an update for the rider who has it, a deletion for the other.
    await service.ground.db.as(riders[0], query =>
      query(`select rpc_aceptar_reparto($1::text::uuid, 'Ana')`, [id]),
    )
  }
  const heard = await Promise.all(riders.map(rider => heardBy(rider, 'comandas', undefined, take)))
  expect(heard.map(changes => changes.map(({ event }) => event))).toEqual([['UPDATE'], ['DELETE']])
})

test('tills hear their staff, however long the message, and nobody else', async () => {
  const name = `cashier-global-changes-${restaurant}`
  const table = await aTable()
  const heard: unknown[] = []
  const till = (await page(await staff(service.ground.db, restaurant, 'Cajero'))).channel(name)
  for (const event of ['force_sync', 'mesa_compartida'])
    till.onBroadcast(event, payload => heard.push([event, payload]))
  await joined(till)

  // The name comes to 12,000 characters, 2000 times six.
  const long = { mesa_num: '4', items: [{ nombre: 'Gambas'.repeat(2000) }] }
  // The join is not waited for. What is sent before it is complete must still arrive, and in the
  // order in which it was sent.
  const waiterPage = (await page(waiter)).channel(name).join()
  waiterPage.send('mesa_compartida', long)
  waiterPage.send('force_sync', { mesa_id: table.id, source: 'abrir_mesa' })
  await vi.waitFor(() => expect(heard).toHaveLength(2))

  expect(heard).toEqual([
    ['mesa_compartida', long],
    ['force_sync', { mesa_id: table.id, source: 'abrir_mesa' }],
  ])

  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Refused are, in this order: somebody without a sign-in, a guest at the tills' channel, a guest
  // at the kitchen's, a guest at the presence of another table, and a manager of another
  // restaurant. The role alone is thus not enough, nor is a valid table token.
  for (const [caller, closed] of [
    [nobody, name],
    [{ ...nobody, tableToken: table.token }, name],
    [{ ...nobody, tableToken: table.token }, `kds-cancel-broadcast-${restaurant}`],
    [{ ...nobody, tableToken: (await aTable()).token }, `mesa_presencia:${table.id}`],
    [await staff(service.ground.db, await aRestaurant(service.ground.db), 'Manager'), name],
  ] as const)
    expect(await joined((await page(caller)).channel(closed))).toBe('No tienes acceso a este canal.')
  errors.mockRestore()
})

test('whoever has a table open at work hears of its bill, and its guests neither hear nor tell', async () => {
  const table = await aTable()
  const name = `mesa_eventos:${table.id}`
  const heard: unknown[] = []
  // Notes with each message who heard it, so that one list shows both who was reached and who was
  // not.
  const follow = async (who: string, caller: Caller) => {
    const channel = (await page(caller)).channel(name)
    for (const event of ['sync_table_status', 'table_settled'])
      channel.onBroadcast(event, payload => heard.push([who, event, payload]))
    await joined(channel)
    return channel
  }
  const till = await follow('till', waiter)
  await follow('handset', waiter)
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const guest = (await page({ ...nobody, tableToken: table.token })).channel(name)
  expect(await joined(guest)).toMatch('No tienes acceso')
  // Sent by a page whose join was refused, with an amount that would show up in `heard` if it were
  // passed on.
  guest.send('table_settled', { mesa_id: table.id, payment_data: { amount: 90 } })
  till.send('table_settled', { mesa_id: table.id })
  // The exact list says two things: the guest's message is not in it, and the till does not hear
  // what it has sent itself.
  await vi.waitFor(() => expect(heard).toEqual([['handset', 'table_settled', { mesa_id: table.id }]]))
  errors.mockRestore()
})

test('the people at a table see who comes, changes and goes', async () => {
  const table = await aTable()
  const seen: string[] = []
  const phone = () => page({ ...nobody, tableToken: table.token })
  const ana = (await phone()).channel(`mesa_presencia:${table.id}`)
  // Each report brings everybody present, not just the difference, and is noted as text such as
  // 'ana false,luis true'.
  ana.onPresence(people => seen.push(people.map(({ id, listo }) => `${id} ${listo}`).join()))
  await joined(ana)
  // Looks at the newest report alone, since others may come in between.
  const sees = (people: string) => vi.waitFor(() => expect(seen.at(-1)).toBe(people))
  ana.track({ id: 'ana', listo: false })
  await sees('ana false')
  const hisPhone = await phone()
  const luis = hisPhone.channel(`mesa_presencia:${table.id}`)
  // Tracked before the join, and expected to be seen once the channel is joined.
  luis.track({ id: 'luis', listo: false })
  await joined(luis)
  await sees('ana false,luis false')
  luis.track({ id: 'luis', listo: true })
  await sees('ana false,luis true')
  // a lost connection comes back, often before anybody has missed the person
  const before = seen.length
  hisPhone.cutLine()
  // The list looks the same before and after the cut. Without waiting for a further report, the
  // next line would be content with the old one.
  await vi.waitFor(() => expect(seen.length).toBeGreaterThan(before))
  await sees('ana false,luis true')
  luis.leave()
  await sees('ana false')
})

test('after an interruption the page joins again, and what was said meanwhile is sent', async () => {
  const name = `cashier-global-changes-${restaurant}`
  const heard: unknown[] = []
  const till = (await page(waiter)).channel(name).onBroadcast('force_sync', payload => heard.push(payload))
  await joined(till)
  const statuses: string[] = []
  const handset = await page(waiter)
  const sender = handset.channel(name)
  // Sends at the very moment the line is reported closed, so the message can reach the till only
  // after the page has joined again.
  sender.join(status => {
    statuses.push(status)
    if (status === 'CLOSED') sender.send('force_sync', { mesa_id: '7' })
  })
  // The cut must come after the first join, or there would be no interruption to report.
  await vi.waitFor(() => expect(statuses).toHaveLength(1))
  handset.cutLine()
  await vi.waitFor(() => expect(heard).toEqual([{ mesa_id: '7' }]))
  expect(statuses).toEqual(['SUBSCRIBED', 'CLOSED', 'SUBSCRIBED'])
})

test('a sign-in that runs out ends the channels until it is renewed', async () => {
  // The token is signed here with the service's own key, because the test needs one that runs out
  // after two seconds.
  const [{ value }] = await own(`select value from private.keys where name = 'tokens'`)
  const short = await new SignJWT({ ...waiter.claims, role: 'staff' })
    .setProtectedHeader({ alg: 'HS256' })
    .setExpirationTime('2s')
    .sign(Buffer.from(value, 'base64'))
  const handset = await page(waiter)
  // Taken before `signIn(short)` replaces it, to be handed back as the renewed one.
  const lasting = await handset.connection.auth.accessToken()
  handset.signIn(short)
  // Stands for a successful renewal: the page gets its new token from `accessToken`, not from this
  // answer.
  handset.connection.auth.renew.mockImplementation(async () => {
    handset.signIn(lasting)
    return { data: null, error: null }
  })
  const statuses: string[] = []
  handset
    .channel('any')
    .onChange({ table: 'mesas' }, () => {})
    .join(status => statuses.push(status))
  // The wait has to cover the two seconds of the token as well as the new join, which is more than
  // `waitFor` allows by default.
  await vi.waitFor(() => expect(statuses).toEqual(['SUBSCRIBED', 'CLOSED', 'SUBSCRIBED']), 5000)
})

test('whoever stops working there stops hearing, while colleagues with the same role go on', async () => {
  const { db } = service.ground
  const [gone, stays] = [await staff(db, restaurant, 'Cocina'), await staff(db, restaurant, 'Cocina')]
  const heard: string[] = []
  for (const [who, caller] of Object.entries({ gone, stays }))
    await joined((await page(caller)).channel('any').onChange({ table: 'mesas' }, () => heard.push(who)))
  await aTable()
  // Sorted, because the two pages have lines of their own and either may be told first.
  await vi.waitFor(() => expect(heard.toSorted()).toEqual(['gone', 'stays']))
  // The `session` claim is the id of the sign-in, and that leads to the employee who is to go.
  await own(
    `update employees set estado = 'baja'
    where id = (select employee_id from private.sign_ins where id = $1::text::uuid)`,
    gone.claims.session as string,
  )
  await aTable()
  await allTold()
  // The first two entries are from the table that both heard of. The second table must add 'stays'
  // and nothing else.
  expect(heard.slice(2)).toEqual(['stays'])
})

test('strangers make room for each other, not staff or diners for them', async () => {
  const table = await aTable()
  const statuses: string[] = []
  for (const caller of [waiter, { ...nobody, tableToken: table.token }]) {
    const followed = (await page(caller)).channel('any').onChange({ table: 'mesas' }, () => {})
    followed.join(status => statuses.push(status))
  }
  await vi.waitFor(() => expect(statuses).toEqual(['SUBSCRIBED', 'SUBSCRIBED']))
  const strangers = await Promise.all(
    Array.from({ length: 60 }, async () => {
      const socket = new WebSocket(`${service.url.replace('http', 'ws')}/live`)
      await once(socket, 'open')
      // Identifies without any token, which makes this line a stranger's.
      socket.send('{"type":"identify"}')
      return socket
    }),
  )
  const left = () => strangers.filter(({ readyState }) => readyState === WebSocket.OPEN)
  // Of the 60, ten must have been cut. `left` counts anew at each try, because the lines close one
  // after another.
  await vi.waitFor(() => expect(left()).toHaveLength(50))
  // Still just the two joins: a 'CLOSED' here would mean that the waiter or the diner had to give
  // way.
  expect(statuses).toHaveLength(2)
  for (const socket of strangers) socket.terminate()
})

// 1006 is what a socket reports when the line ended without a closing message, 1009 stands for a
// message that is too big and 1007 for content that does not fit. The stranger's 20,000 characters
// are far below the 256 KiB of the case before, so a smaller limit applies to strangers. 'null' is
// valid JSON, but no message.
test.each([
  ['speaks without end', () => Array(201).fill('{"type":"alive"}'), 1006],
  ['says too much at once', () => [JSON.stringify({ type: 'alive', more: 'x'.repeat(256 * 1024) })], 1009],
  [
    'is a stranger’s and says much',
    () => [JSON.stringify({ type: 'alive', more: 'x'.repeat(20_000) })],
    1006,
  ],
  ['makes no sense', () => ['null'], 1007],
])('a page that %s is cut off', async (_, messages, code) => {
  const socket = new WebSocket(`${service.url.replace('http', 'ws')}/live`)
  // `ws` throws when something is sent while it is still connecting.
  await once(socket, 'open')
  for (const message of messages()) socket.send(message)
  expect((await once(socket, 'close'))[0]).toBe(code)
})

// Skipped unless the variable names a database, since two processes have to share one.
test.runIf(process.env.TEST_DATABASE_URL)(
  'processes on one database pass everything on to each other',
  async () => {
    const { settings } = service.ground
    // Has the same settings and so the same database. Port 0 lets the system choose a free one
    // beside the first service.
    const second = await startService({ ...settings, port: 0 })
    const name = `cashier-global-changes-${restaurant}`
    const heard: unknown[] = []
    const statuses: string[] = []
    // The till is connected to the second process and the handset to the first, so what they tell
    // each other has to cross over.
    const till = (await page(waiter, second.url)).channel(name)
    till.onChange({ table: 'mesas' }, change => heard.push(change.event))
    till.onBroadcast('force_sync', payload => heard.push(payload))
    till.join(status => statuses.push(status))
    const handset = (await page(waiter)).channel(name)
    await joined(handset)
    await vi.waitFor(() => expect(statuses).toEqual(['SUBSCRIBED']))

    await aTable()
    // Waited for before the handset sends, so that the order of `heard` is certain.
    await vi.waitFor(() => expect(heard).toEqual(['INSERT']))
    handset.send('force_sync', { mesa_id: '7' })
    await vi.waitFor(() => expect(heard).toEqual(['INSERT', { mesa_id: '7' }]))

    // changes may have passed while the database was not listened to: the pages join anew and read again
    // other tests have theirs on the same server
    await own(`select pg_terminate_backend(pid) from pg_stat_activity
      where query ilike 'listen%' and datname = current_database()`)
    // Nothing was wrong with the page's own line. It is closed all the same, so that the page
    // joins again and can read what it may have missed.
    await vi.waitFor(() => expect(statuses).toEqual(['SUBSCRIBED', 'CLOSED', 'SUBSCRIBED']), 5000)
    // Leaves before its service closes, so that the page does not take the end for an interruption
    // and try to come back.
    till.leave()
    await second.close()
  },
)
