import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openEmbedded } from './embedded.ts'

test('a question without end is stopped; the others go on with what was stored', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zantivo-'))
  const db = await openEmbedded(folder, 1)
  const heard: string[] = []
  await db.listen(
    'orders',
    payload => heard.push(payload),
    () => heard.push('missed some'),
  )
  await db.own(query => query('create table orders as select 1 as id'))

  const endless = db.own(async query => {
    await query('insert into orders values (2)')
    await query('select count(*) from generate_series(1, 10000000000)')
  })
  const next = db.own(async query => {
    await query(`select pg_notify('orders', 'new')`)
    return query('select id from orders')
  })
  await expect(endless).rejects.toMatchObject({ code: '57014' })
  expect(await next).toEqual([{ id: 1 }])
  expect(heard).toEqual(['missed some', 'new'])

  await db.close()
  rmSync(folder, { recursive: true })
})
