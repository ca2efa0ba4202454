/*
 * Takes one database through three outcomes of `clearOldDemo`: nothing to do, refusal, and
 * emptying. The order matters, as the last drops the tables the others query. With `null` as data
 * folder, no copy is put aside.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { testService } from '../../../tests/support/service.ts'
import type { Service } from '../server.ts'
import { clearOldDemo } from './afresh.ts'

let service: Service
beforeAll(async () => {
  service = await testService({ demo: 'others' })
})
afterAll(() => service.close())

test('while developing, the whole demo makes way for new tables, and nobody else does', async () => {
  const { db } = service.ground
  const sql = (text: string) => db.withAllRights(query => query(text))
  const restaurants = () => sql(`select count(*)::int from public.locales`)
  const all = await restaurants()

  await clearOldDemo(db, null)
  expect(await restaurants()).toEqual(all)

  // The change number stays equal: if it differed too, another restaurant would make the call
  // return quietly instead of throwing.
  await sql(`update private.schema_version set tables = 'otras'`)
  await sql(`insert into public.locales (nombre) values ('Casa Paca')`)
  await expect(clearOldDemo(db, null)).rejects.toThrow(/«Casa Paca».*DATA_DIR=/)
  await sql(`delete from public.locales where nombre = 'Casa Paca'`)
  await clearOldDemo(db, null)
  // `to_regclass` answers null for a missing table, where a select would fail.
  expect(await sql(`select to_regclass('public.locales') as there`)).toEqual([{ there: null }])
})
