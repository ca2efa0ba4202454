/** Gives every empty table a row of one restaurant, made from the table's own description. */
import type { Query } from '../../backend/server/database/index.ts'

interface Column {
  name: string
  type: string
  /** The table whose row it must name. */
  of: string | null
}

const sampleOf: Record<string, string> = {
  text: `'muestra'`,
  date: 'current_date',
  jsonb: `'{}'`,
  uuid: 'gen_random_uuid()',
  boolean: 'false',
  'timestamp with time zone': 'now()',
}

export async function fillEmptyTables(query: Query, restaurant: string) {
  const names = await query<{ name: string }>(
    `select relname::text as name from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r'`,
  )
  // a table may need a row of another: go round until all have one
  let waiting = names.map(({ name }) => name)
  while (waiting.length) {
    const left: string[] = []
    for (const table of waiting) if (!(await hasRow(query, table, restaurant))) left.push(table)
    if (left.length === waiting.length) throw new Error(`No row can be made for: ${left.join(', ')}`)
    waiting = left
  }
}

async function hasRow(query: Query, table: string, restaurant: string) {
  const [{ there }] = await query<{ there: boolean }>(
    `select exists (select from public."${table}") as there`,
  )
  if (there) return true
  const needed = await query<Column>(neededColumns, [table])
  const values: string[] = []
  for (const { type, of } of needed) {
    const [row] = of ? await query<{ id: string }>(someRow(of), of === 'locales' ? [restaurant] : []) : []
    if (of && !row) return false
    values.push(row ? `'${row.id}'` : (sampleOf[type] ?? '1'))
  }
  const columns = needed.map(({ name }) => `"${name}"`)
  await query(`insert into public."${table}" (${columns}) values (${values})`)
  return true
}

/** Rows of one seating belong together, so the oldest row of each table is taken. */
const someRow = (table: string) =>
  `select id::text from public."${table}" ${table === 'locales' ? 'where id = $1::text::uuid' : ''} order by id limit 1`

const neededColumns = `
  select a.attname::text as name, format_type(a.atttypid, null) as type, f.confrelid::regclass::text as of
  from pg_attribute a
  left join pg_constraint f on f.conrelid = a.attrelid and f.contype = 'f' and f.conkey = array[a.attnum]
  where a.attrelid = ('public.' || $1)::regclass and a.attnum > 0 and not a.attisdropped
    and a.attnotnull and not a.atthasdef and a.attidentity = ''`
