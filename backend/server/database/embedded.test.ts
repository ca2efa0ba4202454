/*
 * Runs the embedded driver against a real Postgres in a temporary folder, one database for all
 * tests. They start work without awaiting it, so that several pieces compete for turns, and then
 * check who was answered, who was stopped and what was stored. The table `orders` is set back to
 * one row before each test, and `heard` collects what the listener gets. The last two tests end
 * the database on purpose, so the driver has to open it again for what follows.
 */
import { mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openEmbedded } from './embedded.ts'
import type { Driver, Query, Turn } from './index.ts'

let folder: string
let db: Driver
const heard: string[] = []
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zantivo-'))
  db = await openEmbedded(folder)
  await db.listen(
    'orders',
    payload => heard.push(payload),
    () => heard.push('missed some'),
  )
  await db.withAllRights(query => query('create table orders (id integer)'))
})
beforeEach(async () => {
  await db.withAllRights(async query => {
    await query('truncate orders')
    await query('insert into orders values (1)')
  })
  // Emptied in place, because the listener keeps pushing into this same array.
  heard.splice(0)
})
afterAll(async () => {
  await db.close()
  rmSync(folder, { recursive: true })
})

/**
 * With a slice of 0.25, work is stopped after a quarter of a second if others are wanting, and
 * done again at rank 3.
 */
const turn = (rank: number, seconds: number): Turn => ({ rank, later: 3, seconds, slice: 0.25 })
const rows = (count: number) => (query: Query) =>
  query<{ count: string }>('select count(*) from generate_series(1, $1::text::bigint)', [`${count}`])
const order = (id: number) => (query: Query) => query(`insert into orders values (${id}) returning id`)

test('a question without end is stopped when its time is over, and nothing of it is stored', async () => {
  const endless = db.withAllRights(
    async query => {
      // This insert succeeds before the endless count begins, so only a rollback can keep id 2 out
      // of the answer below.
      await order(2)(query)
      await rows(1e10)(query)
    },
    turn(0, 1),
  )
  const next = db.withAllRights(query => query('select id from orders'))
  await expect(endless).rejects.toMatchObject({ code: '57014' })
  expect(await next).toEqual([{ id: 1 }])
})

test('an order does not wait for a long list, which is read all the same', async () => {
  let isRead = false
  const list = db.withAllRights(rows(1e7), turn(1, 30)).finally(() => {
    isRead = true
  })
  for (let id = 10; id < 13; id++) {
    // Gives the list time to be at work again, so that the order really has to interrupt it.
    await new Promise(resolve => setTimeout(resolve, 100))
    expect(await db.withAllRights(order(id), turn(0, 5))).toEqual([{ id }])
    // Still unread, so the order has overtaken the list. Each interruption starts the count anew
    // with twice the slice: 0.25, 0.5, 1, then 2 seconds at most.
    expect(isRead).toBe(false)
  }
  expect(await list).toEqual([{ count: 10_000_000 }])
})

/** Nested too deeply for the embedded database, which ends with it. */
const deep = (query: Query) => query('select $1::text::json', ['['.repeat(3_000_000)])

test('a question that breaks the database harms nobody else', async () => {
  const breaking = db.withAllRights(deep)
  const others = [db.withAllRights(order(20)), db.withAllRights(order(21))]
  await expect(breaking).rejects.toMatchObject({ code: '54001' })
  expect(await Promise.all(others)).toEqual([[{ id: 20 }], [{ id: 21 }]])
  // Hearing this shows that the channel is listened to again after the restart; 'missed some' has
  // to come before it.
  await db.withAllRights(query => query(`select pg_notify('orders', 'new')`))
  await expect.poll(() => heard).toEqual(['missed some', 'new'])
})

test('a database that does not open any more is told as away until it does', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const file = join(folder, 'postgres/global/pg_control')
  // Without this file Postgres cannot start, so once `deep` has ended it, it stays away until the
  // file is back.
  renameSync(file, `${file}.away`)
  await expect(db.withAllRights(deep)).rejects.toMatchObject({ code: '54001' })
  const waiting = [30, 31, 32].map(id => db.withAllRights(order(id)))
  for (const answer of await Promise.allSettled(waiting))
    expect(answer).toMatchObject({ reason: { status: 503, code: '08006' } })
  renameSync(`${file}.away`, file)
  // A refusal becomes null, which does not match, so the poll asks again until the database has
  // opened.
  await expect.poll(() => db.withAllRights(order(33)).catch(() => null)).toEqual([{ id: 33 }])
})
