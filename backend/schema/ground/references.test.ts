/*
 * Asks the Postgres catalogue for the foreign keys of the public and private schemas that no
 * suitable index serves, and expects none.
 */
import { expect, test } from 'vitest'
import { db, startService } from '../../../tests/support/site.ts'

startService()

test('an index leads from each row to those that name it, so that nobody who removes one reads whole tables', async () => {
  // The first column of the index must belong to the key, and local_id counts only when it is the
  // whole key: (local_id, mesa_id) needs an index that starts with mesa_id. A partial index counts
  // only if it leaves out just the nulls of that column.
  const withoutIndex = await db.withAllRights(query =>
    query<{ reference: string }>(`
      select conrelid::regclass || ' (' || names || ')' as reference
      from pg_constraint c,
        lateral (select string_agg(attname, ', ' order by place) as names, array_agg(attname::text) as columns
          from unnest(conkey) with ordinality keys (key, place) join pg_attribute on attrelid = conrelid and attnum = key) named
      where contype = 'f' and connamespace = any ('{public,private}'::regnamespace[]) and not exists (
        select from pg_index join pg_attribute on attrelid = indrelid and attnum = indkey[0]
        where indrelid = conrelid and (indpred is null or pg_get_expr(indpred, indrelid) = format('(%I IS NOT NULL)', attname))
          -- whose restaurant it is narrows nothing down
          and attname = any (case when columns = '{local_id}' then columns else array_remove(columns, 'local_id') end))
      order by 1`),
  )
  expect(withoutIndex).toEqual([])
})
