/** Adds the demo's rows to the database, and makes their ids. */
import { createHash } from 'node:crypto'
import type { Rows } from '../../domain/rows.ts'
import type { Query } from '../server/database/index.ts'

/** The demo is the same on every first start, so that links to it keep: a row's id comes from what the row is called. */
export function idOf(kind: string, name: string) {
  const hash = createHash('sha256').update(`${kind} ${name}`).digest('hex')
  return `${hash.slice(0, 8)}-${hash.slice(8, 12)}-8${hash.slice(13, 16)}-a${hash.slice(17, 20)}-${hash.slice(20, 32)}`
}

/** All rows must give the same columns; those that none gives get their usual value. */
export async function add<Table extends keyof Rows>(
  query: Query,
  table: Table,
  rows: Partial<Rows[Table]>[],
) {
  const columns = Object.keys(rows[0]).join(', ')
  await query(
    `insert into public.${table} (${columns})
     select ${columns} from jsonb_populate_recordset(null::public.${table}, $1::text::jsonb)`,
    [JSON.stringify(rows)],
  )
}
