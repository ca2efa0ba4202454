/** Live rows against a running service, on which other devices change the same tables. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { aRestaurant, staff } from '../../../tests/support/callers.ts'
import { testService } from '../../../tests/support/service.ts'
import { backendClient, connectBackend } from '../backend/index.ts'
import { liveRows } from './index.ts'

type Table = Rows['mesas']

let service: Awaited<ReturnType<typeof testService>>
let local_id: string
let tables: ReturnType<typeof followTables>
const told: string[] = []
const asked: string[] = []

beforeAll(async () => {
  service = await testService()
  local_id = await aRestaurant(service.ground.db)
  const { claims } = await staff(service.ground.db, local_id, 'Manager')
  const access_token = await service.ground.tokens.sign('staff', claims)
  const signIn = JSON.stringify({ access_token, expires_at: Date.now() / 1000 + 3600 })
  // Kept before `fetch` is replaced below; otherwise `send` would call itself without end.
  const direct = fetch
  const send = async (path: string, options: RequestInit) => {
    asked.push(path.replace(/\?.*/, ''))
    if (path.startsWith('/rest/mesas')) await beforeRead()
    const answer = await direct(new URL(path, service.url), options)
    // Waits until the service has answered the write: a hook that throws here loses the answer,
    // not the change.
    if (options.method === 'PATCH') await beforeAnswer()
    return answer
  }
  vi.stubGlobal('location', new URL(service.url))
  vi.stubGlobal('localStorage', { getItem: () => signIn, setItem() {}, removeItem() {} })
  vi.stubGlobal('fetch', send)
  await connectBackend()
})
afterAll(() => service.close())

/**
 * Read anew by `isFollowed` at each call, so a test can move the limit under a list that already
 * stands.
 */
let fewestSeats = 3

/** The tables with more than two seats. */
function followTables() {
  const followed = liveRows('mesas', {
    restaurant: () => local_id,
    // Looks up `readTables` only when called, so a test may swap it after the list is made.
    read: () => readTables(),
    isFollowed: (table: Table) => (table.capacidad ?? 0) >= fewestSeats,
    inOrder: (one, other) => Number(one.numero_mesa) - Number(other.numero_mesa),
    changed: () => {},
  })
  // A dash stands for a missing row as well as for one without `pax`: "- → -" may be a new table,
  // a deleted one or an unchanged count.
  followed.onNews((before, now) => told.push(`${before?.pax ?? '-'} → ${now?.pax ?? '-'}`))
  return followed
}

/**
 * Stays at more than two seats even when `fewestSeats` is raised; the list then has to sort out
 * the rest itself.
 */
const read = () => backendClient.from('mesas').select().eq('local_id', local_id).gt('capacidad', 2)
let readTables = read

/** What happens while the answer to a write is on its way. */
let beforeAnswer = async () => {}

/** What happens to a request for rows on its way. */
let beforeRead = async () => {}

/**
 * Writes straight into the database, so the page learns of it only by a read or a call of `hear`.
 * Values go in unquoted, which suits numbers.
 */
const elsewhere = async (id: string, changes: Partial<Table>) => {
  const columns = Object.entries(changes).map(([name, value]) => `${name} = ${value}`)
  await service.ground.db.withAllRights(query => query(`update mesas set ${columns} where id = '${id}'`))
}
const addTable = async (numero_mesa: string) =>
  (await backendClient.from('mesas').insert({ local_id, numero_mesa, capacidad: 4 }).select().single())
    .data as Table

beforeEach(async () => {
  await backendClient.from('mesas').delete().eq('local_id', local_id)
  readTables = read
  beforeAnswer = async () => {}
  // A new list for each test, as the old one remembers rows that have left it.
  tables = followTables()
  told.length = 0
})

const shown = () => tables.all().map(({ numero_mesa, pax }) => `${numero_mesa}: ${pax ?? '-'}`)

test('a step shows at once, on top of what others store, and goes back when it is refused', async () => {
  const { id } = await addTable('1')
  await tables.refresh()
  await elsewhere(id, { pax: 5 })
  const added = tables.change(id, ({ pax }) => ({ pax: (pax ?? 0) + 2 }))
  // Nothing is awaited before this, so the page still counts on the empty `pax` it knows: 0 + 2.
  // The write then finds 5, runs the step again on that row and stores 7.
  expect(shown()).toEqual(['1: 2'])
  expect(await added).toMatchObject({ done: true, error: null })
  expect(shown()).toEqual(['1: 7'])

  const refused = tables.change(id, () => ({ pax: -3 }))
  expect(shown()).toEqual(['1: -3'])
  // PostgreSQL's code for a violated check constraint. The step is taken off, and the stored 7
  // shows again.
  expect((await refused).error?.code).toBe('23514')
  expect(shown()).toEqual(['1: 7'])
})

test('a step counts once, also when the feed tells of it before its answer is there', async () => {
  const before = await addTable('1')
  await tables.refresh()
  told.length = 0
  // The feed's row holds the 2 already. Until the answer comes the step is laid on the row kept in
  // `writtenOn`, which gives 0 + 2; on the newer row it would give 4.
  beforeAnswer = async () => {
    const { data: now } = await read().single()
    tables.hear({ table: 'mesas', event: 'UPDATE', new: now as Table, old: before })
    expect(shown()).toEqual(['1: 2'])
  }
  const add = ({ pax }: Table) => ({ pax: (pax ?? 0) + 2 })
  await tables.change(before.id, add)
  expect(shown()).toEqual(['1: 2'])
  expect(told).toEqual(['2 → 2'])
})

test('what others do while a step is on its way is heard, also when the step is refused', async () => {
  const before = await addTable('1')
  await tables.refresh()
  told.length = 0
  // Version 9 makes the feed's row the newer one; with the version of `before` it would be passed
  // over.
  beforeAnswer = async () =>
    tables.hear({ table: 'mesas', event: 'UPDATE', new: { ...before, version: 9, pax: 5 }, old: before })
  expect((await tables.change(before.id, () => ({ pax: -3 }))).error).not.toBeNull()
  expect(shown()).toEqual(['1: 5'])
  // A refused step is taken off before the news is put together, so it starts from the empty `pax`
  // and not from -3.
  expect(told).toEqual(['- → 5'])
})

test('a patient step is sent until there is an answer, and was done though the first one was lost', async () => {
  const { id } = await addTable('1')
  await tables.refresh()
  beforeAnswer = async () => {
    // Only the first write loses its answer; the one sent after the pause goes through.
    beforeAnswer = async () => {}
    throw new Error('The line is cut')
  }
  // Null where the work is done already: the second try finds 3 and changes nothing, and counts as
  // done because the first was in doubt.
  const sitDown = ({ pax }: Table) => (pax === 3 ? null : { pax: 3 })
  expect(await tables.change(id, sitDown, { patient: true })).toMatchObject({ done: true, error: null })
  expect(shown()).toEqual(['1: 3'])
})

test('the newest version stands, whatever arrives last', async () => {
  const first = await addTable('1')
  await tables.refresh()
  await tables.change(first.id, () => ({ pax: 3 }))
  // `first` still bears the version from before the change, so its `pax` of 1 is not taken over.
  tables.hear({ table: 'mesas', event: 'UPDATE', new: { ...first, pax: 1 }, old: first })
  expect(shown()).toEqual(['1: 3'])
  // what the page did itself was no news
  expect(told).toEqual(['- → -', '3 → 3'])
})

test('an answer that names some columns stands, though word of what others did before comes later', async () => {
  const first = await addTable('1')
  await tables.refresh()
  const { id, version } = first
  // Two versions ahead means that somebody else's change lies between. The row takes `pax` 4 but
  // keeps its old version, and remembers up to which one it is partly known.
  const step = { done: true, error: null, rows: [{ id, version: version + 2, pax: 4 }] }
  await tables.show(
    [id],
    () => ({ pax: 4 }),
    async () => step,
  )
  const hear = (now: Partial<Table>) =>
    tables.hear({ table: 'mesas', event: 'UPDATE', new: { ...first, ...now }, old: first })
  // One version ahead is newer than the row but older than that answer; taking it whole would lose
  // the 4.
  hear({ version: version + 1, numero_mesa: '7' })
  expect(shown()).toEqual(['1: 4'])
  hear({ version: version + 2, numero_mesa: '7', pax: 4 })
  expect(shown()).toEqual(['7: 4'])
})

test('a read repairs what was missed, and takes nothing away that came after it was asked for', async () => {
  const [freed, moved] = [await addTable('1'), await addTable('2')]
  await tables.refresh()
  await service.ground.db.withAllRights(query => query(`delete from mesas where id = '${freed.id}'`))
  await elsewhere(moved.id, { capacidad: 2, pax: 9 })
  // Table 3 is stored and heard of after the answer was taken but before it is handed over. It is
  // missing there, yet was heard later than the read was asked for, so it stays.
  readTables = (async () => {
    const answer = await read()
    const late = await addTable('3')
    tables.hear({ table: 'mesas', event: 'INSERT', new: late, old: {} })
    return answer
  }) as unknown as typeof read
  told.length = 0
  await tables.refresh()
  expect(shown()).toEqual(['3: -'])
  // Sorted, as only the set counts: table 3 came, table 1 was deleted, and table 2 was looked up
  // by its id and left with 9.
  expect(told.sort()).toEqual(['- → -', '- → -', '- → 9'])
  // a late word of them does not bring the tables back
  for (const late of [freed, moved]) tables.hear({ table: 'mesas', event: 'UPDATE', new: late, old: late })
  expect(shown()).toEqual(['3: -'])
})

test('what is followed may depend on the hour: a row leaves and returns with a read, though nobody has changed it', async () => {
  await addTable('1')
  await tables.refresh()
  // This look also builds the list that `tidy` later compares with the rows now followed; without
  // that comparison the old list would go on standing.
  expect(shown()).toEqual(['1: -'])
  fewestSeats = 5
  await tables.refresh()
  expect(shown()).toEqual([])
  fewestSeats = 3
  await tables.refresh()
  expect(shown()).toEqual(['1: -'])
})

test('a look reads only what was missed: nothing when there is nothing, or when the feed has told it', async () => {
  const [first, second] = [await addTable('1'), await addTable('2')]
  await tables.refresh()
  // The first refresh reads all without a mark, the second fetches the mark and reads all once
  // more. Only from the third on are news enough.
  await tables.refresh()
  const look = async () => {
    asked.length = 0
    await tables.refresh()
    return asked
  }
  expect(await look()).toEqual(['/rest/rpc/rpc_novedades'])
  await elsewhere(first.id, { pax: 2 })
  const { data } = await read().eq('id', first.id).single()
  // Brings the version that the news will name, so the row need not be read again.
  tables.hear({ table: 'mesas', event: 'UPDATE', new: data as Table, old: first })
  expect(await look()).toEqual(['/rest/rpc/rpc_novedades'])

  await elsewhere(second.id, { pax: 5 })
  await elsewhere(first.id, { capacidad: 2 })
  // Both tables are fetched by id in one request. That request has no limit on seats, so table 1
  // arrives with its 2 and leaves the list.
  expect(await look()).toEqual(['/rest/rpc/rpc_novedades', '/rest/mesas'])
  expect(shown()).toEqual(['2: 5'])
})

test('changed rows that could not be read are read with the next look', async () => {
  const { id } = await addTable('1')
  await tables.refresh()
  await tables.refresh()
  await elsewhere(id, { pax: 5 })
  beforeRead = async () => {
    beforeRead = async () => {}
    throw new Error('The line is cut')
  }
  // The mark has moved on by now, so the next news need not name this row again; it is read
  // because its id stays among the unread ones.
  expect(await tables.refresh()).toMatchObject({ code: 'network' })
  expect(await tables.refresh()).toBeNull()
  expect(shown()).toEqual(['1: 5'])
})
