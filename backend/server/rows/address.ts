/** Reads a request's address: which columns, embedded tables, conditions and order it asks for. */
import { RequestError } from '../errors.ts'
import type { Catalogue, Link, Table } from './catalogue.ts'

/** A column, or a value inside a JSON column: `datos_cliente->>nombre`. */
export interface Place {
  column: string
  keys: string[]
  asText: boolean
}

export type Condition = { all: Condition[]; not: boolean } | { any: Condition[]; not: boolean } | Comparison

export interface Comparison {
  place: Place
  operator: string
  not: boolean
  value: string
}

/** What is read of a table, with the tables embedded in its rows. */
export interface Selection {
  table: Table
  everyColumn: boolean
  columns: { as: string; place: Place }[]
  /** Only the number of rows: `pedidos_lineas(count)`. */
  count: boolean
  embedded: Embedded[]
  conditions: Condition[]
}

export interface Embedded extends Selection {
  as: string
  link: Link
  /** The rows that point here, rather than the one that is pointed at. */
  many: boolean
  /** Rows of the outer table without a match are left out. */
  inner: boolean
}

export interface Order {
  place: Place
  descending: boolean
  nulls: 'first' | 'last' | null
}

export type Search = Record<string, string | string[] | undefined>

/** Words of the address that are no conditions. */
const notConditions = new Set(['select', 'order', 'limit', 'offset', 'on_conflict'])

export const unreadable = (what: string) =>
  new RequestError(400, 'PGRST100', `No se entiende la consulta: «${what}».`)

export const unknownColumn = (code: string, table: Table, column: string) =>
  new RequestError(400, code, `column ${table.name}.${column} does not exist`)

export function readSelection(search: Search, table: Table, catalogue: Catalogue): Selection {
  const selection = selectionOf(one(search.select) ?? '*', table, catalogue)
  if (costOf(selection) > mostEmbedded) throw unreadable('select')
  for (const [key, given] of Object.entries(search)) {
    if (notConditions.has(key)) continue
    for (const text of [given ?? []].flat()) addCondition(selection, key, text)
  }
  const comparisons = comparisonsIn(selection)
  const patterns = comparisons.filter(({ operator }) => operator.endsWith('like'))
  if (comparisons.length > mostComparisons || patterns.length > mostPatterns)
    throw new RequestError(400, 'PGRST100', 'La consulta tiene demasiadas condiciones.')
  if (patterns.some(({ value }) => value.length > longestPattern))
    throw new RequestError(400, 'PGRST100', 'El texto que se busca es demasiado largo.')
  return selection
}

export const one = (given: string | string[] | undefined) => (Array.isArray(given) ? given.at(-1) : given)

// ---------------------------------------------------------------- columns and embedded tables

function selectionOf(list: string, table: Table, catalogue: Catalogue): Selection {
  const selection: Selection = {
    table,
    everyColumn: false,
    columns: [],
    count: false,
    embedded: [],
    conditions: [],
  }
  for (const item of parts(list).map(part => part.trim())) {
    const [, alias, name, inside] = /^(?:([^:()"]+):)?([^:()"]+)(\(.*\))?$/s.exec(item) ?? []
    if (!name) throw unreadable(item)
    if (inside) selection.embedded.push(embed(table, name, alias, inside.slice(1, -1), catalogue))
    else if (name === '*') selection.everyColumn = true
    else if (name === 'count' && !table.columns.has(name)) selection.count = true
    else {
      const place = placeOf(name, table)
      selection.columns.push({ as: alias ?? place.keys.at(-1) ?? place.column, place })
    }
  }
  return selection
}

/** No page embeds more tables at once, or asks one for more columns. */
const mostEmbedded = 10
const mostColumns = 200

/**
 * How many tables are embedded. What a row points at belongs to many others too: a list in there would be read again
 * for each of them, and one short question could keep everybody waiting.
 */
function costOf({ columns, embedded }: Selection, isShared = false): number {
  if (columns.length > mostColumns) return Infinity
  return embedded
    .map(inside => (isShared && inside.many ? Infinity : 1 + costOf(inside, isShared || !inside.many)))
    .reduce((sum, cost) => sum + cost, 0)
}

/** `menu_items!inner(*)`, `mesas!mesa_id(numero_mesa)`: the table, how it is linked where several ways lead there. */
function embed(
  outer: Table,
  item: string,
  alias: string | undefined,
  list: string,
  catalogue: Catalogue,
): Embedded {
  const [name, ...marks] = item.split('!')
  const inner = marks.includes('inner')
  const way = marks.find(mark => mark !== 'inner')
  const ways = catalogue.links
    .flatMap(link => [
      ...(link.table === outer.name && link.target === name ? [{ link, many: false }] : []),
      ...(link.target === outer.name && link.table === name ? [{ link, many: true }] : []),
    ])
    .filter(({ link }) => !way || link.name === way || link.from.includes(way))
  const table = catalogue.tables.get(name)
  if (!table || !ways.length)
    throw new RequestError(400, 'PGRST200', `«${outer.name}» no tiene relación con «${item}».`)
  if (ways.length > 1) {
    const columns = ways.map(({ link }) => `${name}!${link.from[0]}`).join(', ')
    throw new RequestError(
      400,
      'PGRST201',
      `«${name}» tiene varias relaciones con «${outer.name}»: ${columns}.`,
    )
  }
  return { ...selectionOf(list, table, catalogue), ...ways[0], inner, as: alias ?? name }
}

function placeOf(text: string, table: Table): Place {
  const [column, ...keys] = text.split(/->>?/)
  if (keys.length > deepest) throw unreadable(text)
  if (!table.columns.has(column)) throw unknownColumn('42703', table, column)
  return { column, keys, asText: keys.length > 0 && text.lastIndexOf('->>') === text.lastIndexOf('->') }
}

// ---------------------------------------------------------------- conditions

/** No page has more; each pattern is looked for in every row. */
const mostComparisons = 100
const mostPatterns = 10
const longestPattern = 300

const comparisonsIn = ({ conditions, embedded }: Selection): Comparison[] => [
  ...conditions.flatMap(comparisonsOf),
  ...embedded.flatMap(comparisonsIn),
]

function comparisonsOf(condition: Condition): Comparison[] {
  if ('place' in condition) return [condition]
  return ('all' in condition ? condition.all : condition.any).flatMap(comparisonsOf)
}

/** `estado=eq.listo`, `or=(…)`, and for an embedded table `mesas.estado=eq.libre`. */
function addCondition(selection: Selection, key: string, text: string) {
  const [path] = key.split('->')
  const dot = path.indexOf('.')
  if (dot < 0 || key.startsWith('not.')) {
    const group = /^(not\.)?(and|or)$/.test(key)
    selection.conditions.push(
      group ? conditionOf(key + text, selection.table) : compare(key, text, selection.table),
    )
    return
  }
  const embedded = selection.embedded.find(({ as, table }) => [as, table.name].includes(key.slice(0, dot)))
  if (!embedded) throw unreadable(key)
  addCondition(embedded, key.slice(dot + 1), text)
}

/** One condition of a group: `estado.eq.listo`, or a group of its own. */
function conditionOf(text: string, table: Table): Condition {
  const [, not, kind, inside] = /^(not\.)?(and|or)\((.*)\)$/s.exec(text) ?? []
  if (kind) {
    const conditions = parts(inside).map(part => conditionOf(part.trim(), table))
    return kind === 'and' ? { all: conditions, not: !!not } : { any: conditions, not: !!not }
  }
  const dot = text.indexOf('.')
  if (dot < 0) throw unreadable(text)
  const condition = compare(text.slice(0, dot), text.slice(dot + 1), table)
  // here commas and brackets mean something, so a text may stand in quotes
  return 'value' in condition && condition.operator !== 'in'
    ? { ...condition, value: unquoted(condition.value) }
    : condition
}

function compare(column: string, text: string, table: Table): Condition {
  const [, not, operator, value] = /^(not\.)?([a-z]+)\.(.*)$/s.exec(text) ?? []
  if (!operator) throw unreadable(`${column}=${text}`)
  return { place: placeOf(column, table), operator, not: !!not, value }
}

/** The values of `(a,b,"c,d")`. */
export function listed(text: string): string[] {
  const [, inside] = /^\((.*)\)$/s.exec(text) ?? []
  if (inside === undefined) throw unreadable(text)
  return inside === '' ? [] : parts(inside).map(unquoted)
}

const unquoted = (text: string) =>
  text.length > 1 && text.startsWith('"') && text.endsWith('"')
    ? text.slice(1, -1).replace(/\\(.)/gs, '$1')
    : text

/** No page nests deeper, or sorts by more columns; a question without end would keep all others waiting. */
const deepest = 10

/** Splits at the commas that stand outside brackets and quoted texts. */
function parts(text: string): string[] {
  const found: string[] = []
  let start = 0
  let depth = 0
  for (let at = 0; at < text.length; at++) {
    const letter = text[at]
    if (letter === '"' && (at === 0 || '.,('.includes(text[at - 1]))) at = endOfQuote(text, at)
    else if (letter === '(' && depth < deepest) depth++
    else if (letter === '(') throw unreadable(text)
    else if (letter === ')') depth--
    else if (letter === ',' && depth === 0) {
      found.push(text.slice(start, at))
      start = at + 1
    }
  }
  if (depth !== 0) throw unreadable(text)
  return text.trim() === '' ? [] : [...found, text.slice(start)]
}

function endOfQuote(text: string, start: number) {
  for (let at = start + 1; at < text.length; at++) {
    if (text[at] === '\\') at++
    else if (text[at] === '"') return at
  }
  throw unreadable(text)
}

// ---------------------------------------------------------------- order

const orderMarks = new Set(['asc', 'desc', 'nullsfirst', 'nullslast'])

/** `fecha.desc.nullslast,hora` */
export function readOrder(text: string | undefined, table: Table): Order[] {
  const columns = parts(text ?? '')
  if (columns.length > deepest) throw unreadable('order')
  return columns.map(part => {
    const [column, ...marks] = part.trim().split('.')
    const nulls = marks.includes('nullsfirst') ? 'first' : marks.includes('nullslast') ? 'last' : null
    if (marks.some(mark => !orderMarks.has(mark))) throw unreadable(part)
    return { place: placeOf(column, table), descending: marks.includes('desc'), nulls }
  })
}
