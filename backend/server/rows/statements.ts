/** The one statement of each request. It answers with the rows as JSON text, made by the database itself. */
import { RequestError } from '../errors.ts'
import { type Order, type Selection, unknownColumn } from './address.ts'
import type { Table } from './catalogue.ts'
import {
  columnsSql,
  conditionsSql,
  literal,
  orderSql,
  quote,
  rangeSql,
  type Statement,
  tableName,
} from './sql.ts'

/** What a statement answers with. */
export interface Found {
  /** The rows as a JSON list. */
  body: string
  rows: number
  /** How many rows match, whatever the limit; only when asked. */
  total?: string
}

export type NewRow = Record<string, unknown>

const where = (conditions: string[]) => (conditions.length ? ` where ${conditions.join(' and ')}` : '')

const asJson = (rows: string, more = '') =>
  `select access.fitting_answer(coalesce(json_agg(_row), '[]')::text) as body, count(*)::int as rows${more}
    from (${rows}) _row`

export function readSql(
  statement: Statement,
  selection: Selection,
  { order, limit, offset, count }: { order: Order[]; limit?: string; offset?: string; count: boolean },
) {
  const t = statement.newTable()
  const rows = [
    `select ${columnsSql(statement, t, selection)} from ${tableName(selection.table)} ${t}`,
    where(conditionsSql(statement, t, selection)),
    orderSql(statement, t, selection.table, order),
    rangeSql(statement, limit, offset),
  ]
  return asJson(rows.join(''), count ? `, (${countSql(statement, selection)}) as total` : '')
}

export function countSql(statement: Statement, selection: Selection) {
  const t = statement.newTable()
  const conditions = where(conditionsSql(statement, t, selection))
  return `select count(*)::text as total from ${tableName(selection.table)} ${t}${conditions}`
}

// ---------------------------------------------------------------- changes

/** A change, with the changed rows read back when `returned` says so. */
export function changeSql(
  statement: Statement,
  selection: Selection,
  change: string,
  { order, returned }: { order: Order[]; returned: boolean },
) {
  if (!returned)
    return `with _changed as (${change} returning 1) select '' as body, count(*)::int as rows from _changed`
  const t = statement.newTable()
  // what is shown in part comes so from the change itself
  const table = { ...selection.table, partlyShown: {} }
  const columns = columnsSql(statement, t, { ...selection, table })
  const rows = `select ${columns} from _changed ${t}${orderSql(statement, t, table, order)}`
  return `with _changed as (${change} returning ${needed(statement, selection, order)}) ${asJson(rows)}`
}

/** The columns that reading back asks for; a caller need not be allowed to read the others. */
function needed(statement: Statement, selection: Selection, order: Order[]) {
  const { partlyShown } = selection.table
  const columns = new Set([
    ...(selection.everyColumn ? statement.readable(selection.table) : []),
    ...selection.columns.map(({ place }) => place.column),
    ...selection.embedded.flatMap(({ link, many }) => (many ? link.to : link.from)),
    ...order.map(({ place }) => place.column),
  ])
  const shown = [...columns].map(column =>
    partlyShown[column] ? `${partlyShown[column]} as ${quote(column)}` : quote(column),
  )
  return shown.join(', ') || '*'
}

/** Adds rows; a key that is missing from a row takes the column's default. */
export function insertSql(statement: Statement, table: Table, rows: NewRow[], conflict: string[] | null) {
  const columns = [...new Set(rows.flatMap(Object.keys))]
  checkColumns(table, columns)
  if (!columns.length) columns.push(...table.key)
  const given = `${statement.value(JSON.stringify(rows))}::jsonb`
  const values = columns.map(column =>
    rows.every(row => Object.hasOwn(row, column))
      ? `_new.${quote(column)}`
      : `case when _given ? ${literal(column)} then _new.${quote(column)}
          else ${table.columns.get(column)?.usual ?? 'null'} end`,
  )
  return `insert into ${tableName(table)} (${columns.map(quote).join(', ')}) select ${values.join(', ')}
    from jsonb_array_elements(${given}) with ordinality _all (_given, _place),
      jsonb_populate_record(null::${tableName(table)}, _given) _new order by _place
    ${conflict ? onConflict(table, columns, conflict) : ''}`
}

/** Rows that exist already get the columns that were sent; the others stay. */
function onConflict(table: Table, columns: string[], conflict: string[]) {
  const key = conflict.length ? conflict : table.key
  checkColumns(table, key)
  const changed = columns.filter(column => !key.includes(column))
  const set = (changed.length ? changed : key).map(column => `${quote(column)} = excluded.${quote(column)}`)
  return `on conflict (${key.map(quote).join(', ')}) do update set ${set.join(', ')}`
}

/** Pages write long texts, and photos, into one row at a time: in thousands of them a short request would fill the disk. */
const longestForMany = 20_000

const isOfOne = ({ conditions }: Selection) =>
  conditions.some(
    condition =>
      'place' in condition &&
      condition.place.column === 'id' &&
      condition.operator === 'eq' &&
      !condition.not,
  )

export function updateSql(statement: Statement, selection: Selection, changes: NewRow) {
  const columns = Object.keys(changes)
  checkColumns(selection.table, columns)
  if (!columns.length) throw new RequestError(400, 'PGRST102', 'No hay nada que cambiar.')
  const sent = JSON.stringify(changes)
  if (sent.length > longestForMany && !isOfOne(selection))
    throw new RequestError(413, 'too_long', 'Un texto tan largo se guarda de uno en uno.')
  const name = tableName(selection.table)
  const t = statement.newTable()
  const given = `jsonb_populate_record(null::${name}, ${statement.value(sent)}::jsonb) _new`
  return `update ${name} ${t} set (${columns.map(quote).join(', ')}) =
    (select ${columns.map(column => `_new.${quote(column)}`).join(', ')} from ${given})
    ${chosen(statement, t, selection)}`
}

export function deleteSql(statement: Statement, selection: Selection) {
  const t = statement.newTable()
  return `delete from ${tableName(selection.table)} ${t} ${chosen(statement, t, selection)}`
}

/** A change without any condition would reach every row. */
function chosen(statement: Statement, t: string, selection: Selection) {
  if (!selection.conditions.length) throw new RequestError(400, '21000', 'Falta decir qué filas cambian.')
  return where(conditionsSql(statement, t, selection))
}

function checkColumns(table: Table, columns: string[]) {
  const unknown = columns.find(column => !table.columns.has(column))
  if (unknown !== undefined) throw unknownColumn('PGRST204', table, unknown)
}
