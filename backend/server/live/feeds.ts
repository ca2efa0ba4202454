/**
 * The change feeds. The database notifies the transaction that changed something; its rows are read, matched
 * with what pages follow, and put to the table's own access rules before anybody hears of them.
 */
import type { Database, Query } from '../database/index.ts'
import { asTold, RequestError } from '../errors.ts'
import { type Change, readChanges, UntoldChanges } from './changes.ts'
import { concerns, type Filter, type Row, readFilter } from './filter.ts'
import { Groups, type Listener } from './listener.ts'

/** What a page asks to hear of. */
export interface Wish {
  table: string
  event?: string
  filter?: string
}

interface Feed {
  table: string
  listener: Listener
  /** The page's number for the channel, and the wish's place in it. */
  to: [channel: number, wish: number]
  event: string
  filter: Filter | null
  rules: ReadingRules
}

interface ReadingRules {
  columns: string[]
  shared: boolean
  own: boolean
}

/** One question to the access rules, for all listeners who get the same answer. */
interface Question {
  table: string
  listener: Listener
  rules: ReadingRules
  changes: Set<string>
  readableOld: Readable
  readableNew: Readable
}

/** By the ids of changes; each with the columns of which the listeners see a part. */
type Readable = Record<string, Row>

interface Answer {
  listener: number
  readable_old: Readable | null
  readable_new: Readable | null
  problem: string | null
}

export interface Feeds {
  /** Follows the wishes of one channel; the answer ends it. */
  follow(listener: Listener, channel: number, wishes: Wish[]): () => void
}

/** `onLoss` is called when changes may have been missed. */
export async function openFeeds(db: Database, onLoss: () => void): Promise<Feeds> {
  const followed: Followed = new Map()
  const rules = await db.withAllRights(readRules)
  const untold = new UntoldChanges()
  let passingOn = false

  /** A notice names a transaction and a restaurant in which it has changed something. */
  const hear = (notice: string) => {
    const [transaction, place] = notice.split(' ')
    if (![...followed.values()].some(feeds => feeds.has(place) || feeds.has(anywhere))) return
    untold.add(place, transaction)
    if (!passingOn) void passOn()
  }
  await db.listen('changes', hear, onLoss)

  /** One round after another, so that changes arrive in their order; what comes meanwhile goes together. */
  async function passOn() {
    passingOn = true
    while (untold.areThere) {
      const heaps = untold.next()
      try {
        const changes = await readChanges(db, heaps, [...followed.keys()])
        const hearers = matchListeners(changes, followed)
        await askRules(db, [...new Set([...hearers.values()].flatMap(found => [...found.values()]))])
        untold.take(heaps, changes)
        for (const change of changes) tellChange(change, hearers.get(change))
      } catch (error) {
        untold.forget()
        console.error('[live] changes could not be passed on', asTold(error))
        onLoss()
      }
    }
    passingOn = false
  }

  function rulesFor(table: string, caller: string): ReadingRules {
    const known = rules.get(`${table} ${caller}`)
    if (!known) throw new RequestError(404, 'PGRST205', `La tabla «${table}» no avisa de sus cambios.`)
    if (!known.columns.length) throw new RequestError(403, '42501', `No puedes leer la tabla «${table}».`)
    return known
  }

  return {
    follow(listener, channel, wishes) {
      const feeds = wishes.map((wish, place): Feed => {
        const rules = rulesFor(wish.table, listener.caller.role)
        const filter = wish.filter ? readFilter(wish.filter) : null
        // a filter on a hidden column would tell what stands in it
        if (wish.filter && !(filter && rules.columns.includes(filter.column)))
          throw new RequestError(400, 'PGRST100', `El filtro «${wish.filter}» no vale.`)
        const event = wish.event ?? '*'
        return { table: wish.table, listener, to: [channel, place], event, filter, rules }
      })
      const ends = feeds.flatMap(feed => {
        const ofTable = followed.get(feed.table) ?? new Groups<Feed>()
        followed.set(feed.table, ofTable)
        return placesOf(feed).map(place => ofTable.add(place, feed))
      })
      return () => {
        for (const end of ends) end()
      }
    },
  }
}

/** Every table that tells its changes, as each role reads it. */
async function readRules(query: Query) {
  const found = await query<ReadingRules & { reader: string }>(
    `select c.relname || ' ' || caller as reader, columns, shared, own
    from pg_trigger t join pg_class c on c.oid = t.tgrelid, unnest(array['anon', 'account', 'staff']) caller,
      private.reading_rules(c.relname, 'zantivo_' || caller)
    where t.tgname = 'tell_change'`,
  )
  return new Map(found.map(rules => [rules.reader, rules]))
}

/** For each table its feeds, under the restaurants whose rows they may tell of. */
type Followed = Map<string, Groups<Feed>>

const anywhere = ''

/**
 * Where a feed is asked about changes: in the restaurant that its page wants to hear of, else wherever the caller works. Operators
 * work for all restaurants.
 */
function placesOf({ table, filter, rules, listener: { restaurants } }: Feed) {
  if (filter?.column === placeColumn(table)) return [...filter.values]
  return rules.own && restaurants.length <= 50 ? restaurants : [anywhere]
}

const placeColumn = (table: string) => (table === 'locales' ? 'id' : 'local_id')

const restaurantOf = (table: string, row: Row | null) => String(row?.[placeColumn(table)] ?? anywhere)

/** For each change the feeds it concerns, each with the question that decides for it. */
function matchListeners(changes: Change[], followed: Followed) {
  const questions = new Map<string, Question>()
  const hearers = new Map<Change, Map<Feed, Question>>()
  for (const change of changes) {
    const found = new Map<Feed, Question>()
    const { table } = change
    const places = new Set([anywhere, restaurantOf(table, change.old), restaurantOf(table, change.new)])
    for (const feed of [...places].flatMap(place => [...(followed.get(table)?.of(place) ?? [])])) {
      if (feed.event !== '*' && feed.event !== change.event) continue
      if (!concerns(feed.filter, change.old, change.new)) continue
      const question = questionFor(feed, questions)
      question.changes.add(change.id)
      found.set(feed, question)
    }
    if (found.size) hearers.set(change, found)
  }
  return hearers
}

function questionFor({ table, listener, rules }: Feed, questions: Map<string, Question>) {
  const { role, claims, tableToken } = listener.caller
  const key = JSON.stringify([table, role, tableToken, rules.shared ? listener.posts : claims.session])
  let question = questions.get(key)
  if (!question) {
    question = { table, listener, rules, changes: new Set(), readableOld: {}, readableNew: {} }
    questions.set(key, question)
  }
  return question
}

async function askRules(db: Database, questions: Question[]) {
  if (!questions.length) return
  const asked = questions.map(({ table, listener: { caller }, changes }) => ({
    table,
    role: caller.role,
    claims: JSON.stringify(caller.claims),
    tableToken: caller.tableToken ?? '',
    changes: [...changes],
  }))
  const answers = await db.ask<Answer>(() => [
    {
      sql: 'select * from private.who_hears($1::text::jsonb)',
      values: [JSON.stringify(asked)],
      prepared: true,
    },
  ])
  for (const answer of answers) {
    if (answer.problem) console.error(`[live] rules of ${asked[answer.listener].table}: ${answer.problem}`)
    questions[answer.listener].readableOld = answer.readable_old ?? {}
    questions[answer.listener].readableNew = answer.readable_new ?? {}
  }
}

function tellChange(change: Change, hearers = new Map<Feed, Question>()) {
  const written = new Map<Question, string | null>()
  const places = new Map<Listener, { text: string; to: Feed['to'][] }>()
  for (const [feed, question] of hearers) {
    if (!written.has(question)) written.set(question, writeChange(change, question))
    const text = written.get(question)
    if (!text) continue
    const told = places.get(feed.listener)
    if (told) told.to.push(feed.to)
    else places.set(feed.listener, { text, to: [feed.to] })
  }
  for (const [listener, { text, to }] of places)
    listener.tell(`{"type":"change","to":${JSON.stringify(to)},"change":${text}}`)
}

/**
 * The change as these listeners may see it, or null. A row that they may no longer read (a set menu that was
 * switched off) is gone for them, and told as deleted.
 */
function writeChange(
  { id, table, event, leftOut, ...rows }: Change,
  { rules, readableOld, readableNew }: Question,
) {
  const seen = (row: Row | null, partly?: Row) =>
    row && partly ? ({ ...onlyColumns(row, rules.columns), ...partly } as Row) : null
  const before = seen(rows.old, readableOld[id])
  const after = seen(rows.new, readableNew[id])
  if (!before && !after) return null
  const missing = leftOut.filter(column => column in { ...before, ...after })
  // of what is seen in part, the rules have made a null
  for (const column of missing) for (const row of [before, after]) delete row?.[column]
  return JSON.stringify({
    table,
    event: after ? event : 'DELETE',
    new: after ?? {},
    old: before ?? {},
    isShort: missing.length > 0 || undefined,
  })
}

const onlyColumns = (row: Row, columns: string[]) =>
  Object.fromEntries(columns.map(column => [column, row[column]]))
