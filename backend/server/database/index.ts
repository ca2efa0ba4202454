/** What the database is to everybody else, the same over the embedded Postgres and over a Postgres server. */
import { RequestError } from '../errors.ts'
import type { Place } from './turns.ts'

/** Values go as text or null; the SQL casts them (`$1::text::uuid`), so both databases read them alike. */
export type Value = string | null

export type Query = <Row = Record<string, unknown>>(sql: string, values?: Value[]) => Promise<Row[]>

type Work<Result> = (query: Query) => Promise<Result>

/** What the sign-in says about the person; the access rules read it as `access.claims()`. */
export interface Claims {
  /** The account's or the staff sign-in's id. */
  sub?: string
  /** The sign-in that the token belongs to; ending it ends the token. */
  session?: string
  local_id?: string
  employee_id?: string | null
  roles?: string[]
  /** The restaurant is a visitor's demo. */
  demo?: true
}

/** Who asks: the database role and what is known of the person and the device. */
export interface Caller {
  role: 'anon' | 'account' | 'staff'
  claims: Claims
  /** The QR token that a diner's page sends with every request. */
  tableToken?: string
  /** Where the request comes from, for limits by place. */
  address?: string
  /** The name under which the caller has opened the site, with its port: one machine may have several. */
  host?: string
}

/** When work is done, and how much time it has. */
export interface Turn extends Place {
  /** It is stopped then, and others get their turn. */
  seconds: number
  /** After as many seconds it is stopped if it holds others up, and done again later. */
  slice?: number
  /** Devices ask it all day, and it is over in no time: it may wait a moment for others like it. */
  isSmall?: boolean
}

/**
 * Staff go first, and orders before lists. Anybody can make an account, so it waits like a stranger; but a year's report
 * of an owner may take its time.
 */
const turns: Record<Caller['role'], Record<'change' | 'list', Turn>> = {
  staff: {
    change: { rank: 0, later: 1, seconds: 15, slice: 0.5 },
    list: { rank: 1, later: 3, seconds: 15, slice: 0.25 },
  },
  account: {
    change: { rank: 2, later: 3, seconds: 15, slice: 0.25 },
    list: { rank: 3, later: 4, seconds: 15, slice: 0.25 },
  },
  anon: {
    change: { rank: 2, later: 4, seconds: 5, slice: 0.25 },
    list: { rank: 4, later: 5, seconds: 3, slice: 0.25 },
  },
}

/** Whoever has not signed in, or sits at a table: then the sign-in counts for nothing. */
export const isStranger = ({ role }: Caller) => role === 'anon'

/**
 * From whose share a request takes, wherever nobody may have everything: the restaurant's in which its staff are signed in,
 * the account's on all its devices, else a place's.
 */
export const shareOf = ({ claims, address = '' }: Caller) =>
  claims.local_id ?? claims.sub ?? claims.session ?? address

/** One of several who share it as a restaurant's staff: each leaves room to the others. */
export const personOf = ({ claims: { local_id, employee_id, session } }: Caller) =>
  local_id ? `${local_id} ${employee_id ?? session}` : null

/** What a caller may use up: anybody can open a demo, as anybody can make an account. */
export const standingOf = ({ role, claims }: Caller) => (claims.demo ? 'account' : role)

/** For what is done in a caller's name. */
export const turnOf = (caller: Caller, isList = false): Turn => ({
  ...turns[standingOf(caller)][isList ? 'list' : 'change'],
  who: shareOf(caller),
  device: caller.claims.session,
})

/** The service's own work. */
export const unhurried: Turn = { rank: 0, seconds: 30 }

export const { list: usualList } = turns.staff
export const strangersChange = turns.anon.change

export interface Question {
  sql: string
  values?: Value[]
  /** It is planned once for all values. A list is not: an index that suits one restaurant may not suit the next. */
  prepared?: boolean
}

/** The work may be done again from its start, so it does nothing but ask. */
export interface Database {
  /** One transaction under the caller's own role: the access rules decide what it sees and changes. */
  as<Result>(caller: Caller, work: Work<Result>): Promise<Result>
  /** One question under the caller's own role, for lists: orders go first. It is asked for when its turn has come. */
  list<Row = Record<string, unknown>>(
    caller: Caller,
    question: () => Question,
    how?: Pick<Turn, 'isSmall'>,
  ): Promise<Row[]>
  /** One transaction past all access rules, for what no caller may do itself. `as` and `list` are for everything else. */
  withAllRights<Result>(work: Work<Result>, turn?: Turn): Promise<Result>
  /**
   * The same for questions that change nothing and do not need each other's answers: they go out together, when their
   * turn has come. Answers the last one's rows.
   */
  ask<Row = Record<string, unknown>>(questions: () => Question[], turn?: Turn): Promise<Row[]>
  /** Hears `pg_notify` messages of every process on this database; `missed` is told when some may be lost. */
  listen(channel: string, hear: (payload: string) => void, missed?: () => void): Promise<void>
  /** Runs a script of several statements, all or none. */
  run(script: string): Promise<void>
  close(): Promise<void>
}

/** A driver's part: transactions with all rights. The role is taken on inside them. */
export type Driver = Omit<Database, 'as' | 'list'>

export const isAway = () =>
  new RequestError(503, '08006', 'La base de datos no responde. Inténtalo de nuevo en unos segundos.')

/** The database went away between the order to store and its word that it has. */
export const unknownOutcome = () =>
  new RequestError(
    500,
    'unknown_outcome',
    'No se sabe si se ha guardado: la base de datos ha dejado de responder. Compruébalo antes de repetirlo.',
  )
