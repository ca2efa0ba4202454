/** The rows and functions of the database, as pages ask for them. */
import type { Changes, Functions, NewRows, Rows } from '../../../domain/rows.ts'
import type { ColumnList, Comparable, Path, Picked } from './columns.ts'
import { type BackendError, type Connection, request } from './request.ts'

export type TableName = keyof Rows & string
export type FunctionName = keyof Functions & string
/** Functions whose arguments may all be left out are called by name alone. */
export type ArgumentsOf<Name extends FunctionName> =
  Record<string, never> extends Functions[Name]['args']
    ? [args?: Functions[Name]['args']]
    : [args: Functions[Name]['args']]

export type Answer<Data> =
  { data: Data; error: null; count: number | null } | { data: null; error: BackendError; count: null }

/** The rows that a list of columns reads, so that each column is named once: `Read<'mesas', typeof columns>`. */
export type Read<Name extends TableName, List extends string> = Picked<Rows[Name], unknown, List>

interface ReadOptions {
  /** Asks for the number of all rows that match, whatever the limit. */
  count?: 'exact'
  /** Asks for the count alone. */
  head?: boolean
}
type WriteOptions = Omit<ReadOptions, 'head'>
type Operator = 'eq' | 'neq' | 'gt' | 'gte' | 'lt' | 'lte' | 'like' | 'ilike'

/** What a request starts from. */
interface Start {
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  body?: unknown
  prefer?: string[]
  onConflict?: string
}

/** What can be done with a table's rows: `backendClient.from('mesas')`. */
export const table = <Name extends TableName, Row = Rows[Name]>(connection: Connection, name: Name) => {
  type NewRow = NewRows[Name]
  const start = (how: Start) => new RowRequest<Row, null>(connection, name, how)
  const select = (...what: []) => start({ method: 'GET' }).select(...what)
  return {
    select: select as RowRequest<Row, null>['select'],
    /** Names the tables that the list embeds: `embedding<{ mesas: { numero_mesa: string } }>().select('*, mesas(numero_mesa)')`. */
    embedding: <Embedded extends object>() => ({
      select: select as RowRequest<Row, null, Embedded>['select'],
    }),
    insert: (rows: NewRow | NewRow[]) => start({ method: 'POST', body: rows }),
    /** Adds rows, or changes the given columns of those that exist already. */
    upsert: (rows: NewRow | NewRow[], { onConflict }: { onConflict?: string } = {}) =>
      start({ method: 'POST', body: rows, prefer: ['resolution=merge-duplicates'], onConflict }),
    update: (changes: Changes[Name], options?: WriteOptions) =>
      start({ method: 'PATCH', body: changes, prefer: counting(options) }),
    delete: (options?: WriteOptions) => start({ method: 'DELETE', prefer: counting(options) }),
  }
}

const counting = (options?: WriteOptions) => (options?.count ? [`count=${options.count}`] : [])

/** A request for a table's rows. It is sent when it is awaited, and answers `{ data, error, count }`. */
class RowRequest<Row, Data, Embedded = unknown> implements PromiseLike<Answer<Data>> {
  readonly #connection: Connection
  readonly #path: string
  readonly #start: Start
  readonly #search = new URLSearchParams()
  readonly #prefer: string[]
  readonly #order: string[] = []
  #nameColumn = ''
  #countOnly = false
  #expects: 'all' | 'one' | 'one or none' = 'all'
  #answer: Promise<Answer<Data>> | undefined

  constructor(connection: Connection, name: string, start: Start) {
    this.#connection = connection
    this.#path = `/rest/${name}`
    this.#start = start
    this.#prefer = [...(start.prefer ?? [])]
    if (start.onConflict) this.#search.set('on_conflict', start.onConflict.replace(/\s+/g, ''))
  }

  /** The columns to read, all by default. */
  select(): RowRequest<Row, Row[]>
  select<List extends string>(
    columns: ColumnList<Row & Embedded, List>,
    options?: ReadOptions,
  ): RowRequest<Row, Picked<Row, Embedded, List>[]>
  select(columns = '*', { count, head = false }: ReadOptions = {}): unknown {
    this.#search.set('select', columns.replace(/\s+/g, ''))
    if (this.#start.method !== 'GET') this.#prefer.push('return=representation')
    if (count) this.#prefer.push(`count=${count}`)
    this.#countOnly = head
    return this
  }

  eq<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'eq', value)
  }
  neq<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'neq', value)
  }
  gt<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'gt', value)
  }
  gte<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'gte', value)
  }
  lt<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'lt', value)
  }
  lte<At extends Path<Row>>(column: At, value: Comparable<Row, At>): this {
    return this.#filter(column, 'lte', value)
  }
  /** `%` stands for any text; typed text goes through `literally`. */
  like(column: Path<Row>, pattern: string): this {
    return this.#filter(column, 'like', pattern)
  }
  /** As `like`, whatever the case. */
  ilike(column: Path<Row>, pattern: string): this {
    return this.#filter(column, 'ilike', pattern)
  }
  is(column: Path<Row>, value: null | boolean): this {
    return this.#filter(column, 'is', value)
  }
  in<At extends Path<Row>>(column: At, values: readonly Comparable<Row, At>[]): this {
    return this.#filter(column, 'in', values)
  }
  not(column: Path<Row>, operator: 'is', value: null | boolean): this
  not<At extends Path<Row>>(column: At, operator: 'in', values: readonly Comparable<Row, At>[]): this
  not<At extends Path<Row>>(column: At, operator: Operator, value: Comparable<Row, At>): this
  not(column: string, operator: string, value: unknown): this {
    return this.#filter(column, `not.${operator}`, value)
  }
  /** One of these holds: `or('a.eq.1,b.is.null')`. Typed text goes through `quoted`. */
  or(conditions: string): this {
    this.#search.append('or', `(${conditions})`)
    return this
  }

  order(
    column: Path<Row>,
    { ascending = true, nullsFirst }: { ascending?: boolean; nullsFirst?: boolean } = {},
  ): this {
    const nulls = nullsFirst === undefined ? '' : nullsFirst ? '.nullsfirst' : '.nullslast'
    this.#order.push(`${column}.${ascending ? 'asc' : 'desc'}${nulls}`)
    return this
  }
  /**
   * All of them by name, as people look for it: «Ácido» before «Bacon», «9. Sopa» before «10. Arroz». The database knows only the
   * codes of letters.
   */
  byName(column: keyof Row & string = 'nombre' as never): this {
    this.#nameColumn = column
    return this.order(column as Path<Row>)
  }
  limit(rows: number): this {
    this.#search.set('limit', String(rows))
    return this
  }
  /** The rows from one place to another, both included and counted from 0. */
  range(from: number, to: number): this {
    this.#search.set('offset', String(from))
    return this.limit(to - from + 1)
  }

  /** Exactly one row; none or several is an error ("PGRST116"). */
  single(): RowRequest<Row, One<Data>> {
    this.#expects = 'one'
    return this as never
  }
  /** One row, or null when there is none. */
  maybeSingle(): RowRequest<Row, One<Data> | null> {
    this.#expects = 'one or none'
    return this as never
  }

  // biome-ignore lint/suspicious/noThenProperty: awaiting the request sends it
  then<Done = Answer<Data>, Failed = never>(
    done?: ((answer: Answer<Data>) => Done | PromiseLike<Done>) | null,
    failed?: ((reason: unknown) => Failed | PromiseLike<Failed>) | null,
  ): Promise<Done | Failed> {
    // awaited twice, it is still sent once
    this.#answer ??= this.#send()
    return this.#answer.then(done, failed)
  }

  #filter(column: string, operator: string, value: unknown): this {
    const text = Array.isArray(value) ? `(${value.map(each => quoted(String(each))).join(',')})` : value
    this.#search.append(column, `${operator}.${text}`)
    return this
  }

  async #send(): Promise<Answer<Data>> {
    if (this.#order.length) this.#search.set('order', this.#order.join(','))
    const { method, body } = this.#start
    const { data, error, headers } = await request(this.#connection, `${this.#path}?${this.#search}`, {
      method: this.#countOnly ? 'HEAD' : method,
      headers: {
        ...(this.#prefer.length ? { Prefer: this.#prefer.join(',') } : {}),
        ...(this.#expects === 'one' ? { Accept: 'application/vnd.pgrst.object+json' } : {}),
      },
      json: body,
    })
    if (error) return { data: null, error, count: null }
    if (this.#nameColumn) sortByName(data as Record<string, string | null>[], this.#nameColumn)
    const total = headers.get('Content-Range')?.split('/')[1]
    const count = total && total !== '*' ? Number(total) : null
    if (this.#expects !== 'one or none') return { data: data as Data, error: null, count }
    const rows = (data ?? []) as unknown[]
    if (rows.length > 1) return { data: null, error: several(rows.length), count: null }
    return { data: (rows[0] ?? null) as Data, error: null, count }
  }
}

const spanish = new Intl.Collator('es', { numeric: true })
const sortByName = (rows: Record<string, string | null>[], column: string) =>
  rows.sort((one, other) => spanish.compare(one[column] ?? '', other[column] ?? ''))

type One<Data> = Data extends (infer Row)[] ? Row : Data

const several = (rows: number): BackendError => ({
  code: 'PGRST116',
  message: 'Se esperaba una sola fila.',
  details: `The result contains ${rows} rows`,
  hint: null,
})

/** Calls a function of the database with its arguments by name. */
export async function callFunction<Name extends FunctionName>(
  connection: Connection,
  name: Name,
  args: object = {},
): Promise<Answer<Functions[Name]['answer']>> {
  const { data, error } = await request(connection, `/rest/rpc/${name}`, { method: 'POST', json: args })
  return error
    ? { data: null, error, count: null }
    : { data: data as Functions[Name]['answer'], error: null, count: null }
}

/** A text as one value inside `or(…)`, whatever commas, brackets or quotes it holds. */
export const quoted = (text: string) => (/^[\w-]+$/.test(text) ? text : `"${text.replace(/["\\]/g, '\\$&')}"`)

/** A typed text for `like` and `ilike`, in which `%`, `_` and `*` are mere letters. */
export const literally = (text: string) => text.replace(/[%_*\\]/g, '\\$&')
