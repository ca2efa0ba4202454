/**
 * Turns what an address asks for into SQL. Names come from the catalogue; everything else that was sent
 * becomes a parameter.
 */
import type { Caller, Value } from '../database/index.ts'
import {
  type Comparison,
  type Condition,
  type Embedded,
  listed,
  type Order,
  type Place,
  type Selection,
  unreadable,
} from './address.ts'
import type { Table } from './catalogue.ts'

const comparisons: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
}
const states: Record<string, string> = { null: 'null', true: 'true', false: 'false', unknown: 'unknown' }

export const quote = (name: string) => `"${name.replaceAll('"', '""')}"`
export const literal = (text: string) => `'${text.replaceAll("'", "''")}'`
export const tableName = (table: Table) => `public.${quote(table.name)}`

/** A statement in the making: its parameters, and the names that its tables go by. */
export class Statement {
  readonly values: Value[] = []
  readonly role: Caller['role']
  #tables = 0

  constructor(role: Caller['role']) {
    this.role = role
  }

  value(text: Value) {
    return `$${this.values.push(text)}::text`
  }

  newTable() {
    return `t${this.#tables++}`
  }

  /** The columns of `*`: those that the caller may read. */
  readable(table: Table) {
    return table.readable[this.role]
  }
}

// ---------------------------------------------------------------- columns

/** What is selected of the table that goes by `t`. */
export function columnsSql(statement: Statement, t: string, selection: Selection): string {
  const all = selection.everyColumn ? statement.readable(selection.table) : []
  const columns = [
    ...all.map(column => `${columnSql(t, selection.table, column)} as ${quote(column)}`),
    // without any readable column the database itself says so
    ...(selection.everyColumn && !all.length ? [`${t}.*`] : []),
    ...selection.columns.map(
      ({ as, place }) => `${placeSql(statement, t, selection.table, place)} as ${quote(as)}`,
    ),
    ...(selection.count ? ['count(*) as count'] : []),
    ...selection.embedded
      .filter(shown)
      .map(inside => `${embeddedSql(statement, t, inside)} as ${quote(inside.as)}`),
  ]
  return columns.join(', ')
}

/** A table may be named only to filter by it: `menus!inner()`. */
const shown = (inside: Selection): boolean =>
  inside.everyColumn || inside.count || inside.columns.length > 0 || inside.embedded.some(shown)

function embeddedSql(statement: Statement, outer: string, inside: Embedded) {
  const t = statement.newTable()
  const rows = `select ${columnsSql(statement, t, inside)} from ${tableName(inside.table)} ${t}
    where ${linkSql(outer, t, inside)}${andConditions(statement, t, inside)}`
  return inside.many
    ? `(select coalesce(json_agg(_row), '[]') from (${rows}) _row)`
    : `(select row_to_json(_row) from (${rows}) _row)`
}

function linkSql(outer: string, t: string, { link, many }: Embedded) {
  const [pointing, pointed] = many ? [t, outer] : [outer, t]
  return link.from
    .map((column, place) => `${pointing}.${quote(column)} = ${pointed}.${quote(link.to[place])}`)
    .join(' and ')
}

/** The column as the caller may see it, wherever it is named: a filter must not tell what is hidden. */
const columnSql = (t: string, table: Table, column: string) =>
  table.partlyShown[column] ? `(${table.partlyShown[column]})` : `${t}.${quote(column)}`

function placeSql(statement: Statement, t: string, table: Table, { column, keys, asText }: Place) {
  const steps = keys.map(
    (key, place) => ` ${asText && place === keys.length - 1 ? '->>' : '->'} ${statement.value(key)}`,
  )
  return `${columnSql(t, table, column)}${steps.join('')}`
}

// ---------------------------------------------------------------- conditions

/** All conditions on the table that goes by `t`, and on the tables that must have a match. */
export function conditionsSql(statement: Statement, t: string, selection: Selection): string[] {
  return [
    ...selection.conditions.map(condition => conditionSql(statement, t, condition, selection.table)),
    ...selection.embedded
      .filter(({ inner }) => inner)
      .map(inside => {
        const matched = statement.newTable()
        return `exists (select from ${tableName(inside.table)} ${matched}
          where ${linkSql(t, matched, inside)}${andConditions(statement, matched, inside)})`
      }),
  ]
}

function andConditions(statement: Statement, t: string, selection: Selection) {
  return conditionsSql(statement, t, selection)
    .map(condition => ` and ${condition}`)
    .join('')
}

function conditionSql(statement: Statement, t: string, condition: Condition, table: Table): string {
  const sql = positiveSql(statement, t, condition, table)
  return condition.not ? `not (${sql})` : sql
}

function positiveSql(statement: Statement, t: string, condition: Condition, table: Table): string {
  if ('place' in condition) return comparisonSql(statement, t, condition, table)
  const [conditions, word] = 'all' in condition ? [condition.all, ' and '] : [condition.any, ' or ']
  if (!conditions.length) throw unreadable('()')
  return `(${conditions.map(inside => conditionSql(statement, t, inside, table)).join(word)})`
}

function comparisonSql(
  statement: Statement,
  t: string,
  { place, operator, value }: Comparison,
  table: Table,
) {
  const compared = placeSql(statement, t, table, place)
  const type = place.keys.length ? (place.asText ? 'text' : 'jsonb') : table.columns.get(place.column)?.type
  if (operator === 'is') {
    if (!Object.hasOwn(states, value)) throw unreadable(`is.${value}`)
    return `${compared} is ${states[value]}`
  }
  if (operator === 'in') {
    const values = listed(value).filter(each => type !== 'uuid' || isUuid(each))
    // one parameter a value: so the planner can tell that a partial index holds them all
    const list = values.map(each => `${statement.value(each)}::${type}`)
    return `${compared} = any (array[${list.join(', ')}]::${type}[])`
  }
  if (!Object.hasOwn(comparisons, operator)) throw unreadable(`${operator}.${value}`)
  if (operator.endsWith('like'))
    // nobody looks for a word in a picture, which takes a second
    return `left(${compared}, 10000) ${comparisons[operator]} ${statement.value(value.replace(/\\.|\*/gs, stars))}`
  // pages ask for the restaurant "global", which none is
  const known = type !== 'uuid' || operator !== 'eq' || isUuid(value)
  return `${compared} ${comparisons[operator]} ${statement.value(known ? value : null)}::${type}`
}

/** `*` stands for any text, as `%` does; `\*` is a star. */
const stars = (found: string) => (found === '*' ? '%' : found)

const isUuid = (text: string) => /^[0-9a-f]{8}(-?[0-9a-f]{4}){4}[0-9a-f]{8}$/i.test(text)

// ---------------------------------------------------------------- order and range

export function orderSql(statement: Statement, t: string, table: Table, order: Order[]) {
  const columns = order.map(({ place, descending, nulls }) => {
    const column = `${placeSql(statement, t, table, place)}${descending ? ' desc' : ''}`
    return nulls ? `${column} nulls ${nulls}` : column
  })
  return columns.length ? ` order by ${columns.join(', ')}` : ''
}

export function rangeSql(statement: Statement, limit?: string, offset?: string) {
  const part = (word: string, number?: string) => {
    if (number === undefined) return ''
    if (!/^\d{1,15}$/.test(number)) throw unreadable(`${word}=${number}`)
    return ` ${word} ${statement.value(number)}::bigint`
  }
  return part('limit', limit) + part('offset', offset)
}
