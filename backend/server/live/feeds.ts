/**
 * The change feeds. The database notifies the transaction that changed something; its rows are read, matched
 * with what pages follow, and put to the table's own access rules before anybody hears of them.
 */
import type { Database, Query } from '../database/index.ts'
import { RequestError } from '../errors.ts'
import { concerns, type Filter, type Row, readFilter } from './filter.ts'
import { Groups, type Listener } from './listener.ts'

/** What a page asks to hear of. */
export interface Wish {
  table: string
  event?: string
  filter?: string
}

interface Feed {
  listener: Listener
  /** The page's number for the channel, and the wish's place in it. */
  to: [channel: number, wish: number]
  event: string
  filter: Filter | null
  rules: ReadingRules
}

interface ReadingRules {
  columns: string[]
  condition: string
  shared: boolean
}

interface Change {
  id: string
  table: string
  event: 'INSERT' | 'UPDATE' | 'DELETE'
  old: Row | null
  new: Row | null
}

/** One question to the access rules, for all listeners who get the same answer. */
interface Question {
  table: string
  listener: Listener
  rules: ReadingRules
  changes: Set<string>
  readableOld: Set<string>
  readableNew: Set<string>
}

interface Answer {
  listener: number
  readable_old: string[] | null
  readable_new: string[] | null
  problem: string | null
}

export interface Feeds {
  /** Follows the wishes of one channel; the answer ends it. */
  follow(listener: Listener, channel: number, wishes: Wish[]): Promise<() => void>
}

/** `onLoss` is called when changes may have been missed. */
export async function openFeeds(db: Database, onLoss: () => void): Promise<Feeds> {
  const followed = new Groups<Feed>()
  const knownRules = new Map<string, ReadingRules>()
  const changed: string[] = []
  let passingOn = false

  const hear = (transaction: string) => {
    if (!followed.names().length) return
    changed.push(transaction)
    if (!passingOn) void passOn()
  }
  await db.listen('changes', hear, onLoss)

  /** One round after another, so that changes arrive in their order; what comes meanwhile goes together. */
  async function passOn() {
    passingOn = true
    while (changed.length) {
      const transactions = changed.splice(0)
      try {
        const { changes, hearers } = await db.own(async query => {
          const changes = await readChanges(query, transactions, followed.names())
          const hearers = matchListeners(changes, followed)
          await askRules(query, [...new Set([...hearers.values()].flatMap(found => [...found.values()]))])
          return { changes, hearers }
        })
        for (const change of changes) tellChange(change, hearers.get(change))
      } catch (error) {
        console.error('[live] changes could not be passed on', error)
        onLoss()
      }
    }
    passingOn = false
  }

  async function rulesFor(table: string, caller: string): Promise<ReadingRules> {
    const known = knownRules.get(`${table} ${caller}`)
    if (known) return known
    const [rules] = await db.own(query =>
      query<ReadingRules>('select * from private.reading_rules($1, $2)', [table, `zantivo_${caller}`]),
    )
    if (!rules) throw new RequestError(404, 'PGRST205', `La tabla «${table}» no avisa de sus cambios.`)
    if (!rules.columns.length) throw new RequestError(403, '42501', `No puedes leer la tabla «${table}».`)
    knownRules.set(`${table} ${caller}`, rules)
    return rules
  }

  return {
    async follow(listener, channel, wishes) {
      const feeds = await Promise.all(
        wishes.map(async (wish, place): Promise<[string, Feed]> => {
          const rules = await rulesFor(wish.table, listener.caller.role)
          const filter = wish.filter ? readFilter(wish.filter) : null
          // a filter on a hidden column would tell what stands in it
          if (wish.filter && !(filter && rules.columns.includes(filter.column)))
            throw new RequestError(400, 'PGRST100', `El filtro «${wish.filter}» no vale.`)
          const event = wish.event ?? '*'
          return [wish.table, { listener, to: [channel, place], event, filter, rules }]
        }),
      )
      const ends = feeds.map(([table, feed]) => followed.add(table, feed))
      return () => {
        for (const end of ends) end()
      }
    },
  }
}

function readChanges(query: Query, transactions: string[], tables: string[]) {
  return query<Change>(
    `select c.id::text, c.table_name as table, c.kind as event, c.old_row as old, c.new_row as new
    from unnest($1::text::xid8[]) with ordinality as t (id, place)
    join private.changes c on c.transaction_id = t.id
    where c.table_name = any ($2::text::text[])
    order by t.place, c.id`,
    [`{${transactions}}`, `{${tables}}`],
  )
}

/** For each change the feeds it concerns, each with the question that decides for it. */
function matchListeners(changes: Change[], followed: Groups<Feed>) {
  const questions = new Map<string, Question>()
  const hearers = new Map<Change, Map<Feed, Question>>()
  for (const change of changes) {
    const found = new Map<Feed, Question>()
    for (const feed of followed.of(change.table)) {
      if (feed.event !== '*' && feed.event !== change.event) continue
      if (!concerns(feed.filter, change.old, change.new)) continue
      const question = questionFor(feed, change.table, questions)
      question.changes.add(change.id)
      found.set(feed, question)
    }
    if (found.size) hearers.set(change, found)
  }
  return hearers
}

function questionFor({ listener, rules }: Feed, table: string, questions: Map<string, Question>) {
  const { role, claims, tableToken } = listener.caller
  const key = JSON.stringify([table, role, tableToken, rules.shared ? listener.posts : claims.session])
  let question = questions.get(key)
  if (!question) {
    question = { table, listener, rules, changes: new Set(), readableOld: new Set(), readableNew: new Set() }
    questions.set(key, question)
  }
  return question
}

async function askRules(query: Query, questions: Question[]) {
  if (!questions.length) return
  const asked = questions.map(({ table, listener: { caller }, rules, changes }) => ({
    table,
    condition: rules.condition,
    role: `zantivo_${caller.role}`,
    claims: JSON.stringify(caller.claims),
    tableToken: caller.tableToken ?? '',
    changes: [...changes],
  }))
  const answers = await query<Answer>('select * from private.who_hears($1::text::jsonb)', [
    JSON.stringify(asked),
  ])
  for (const answer of answers) {
    if (answer.problem) console.error(`[live] rules of ${asked[answer.listener].table}: ${answer.problem}`)
    questions[answer.listener].readableOld = new Set(answer.readable_old)
    questions[answer.listener].readableNew = new Set(answer.readable_new)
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
function writeChange({ id, table, event, ...rows }: Change, { rules, ...readable }: Question) {
  const before = rows.old && readable.readableOld.has(id) ? onlyColumns(rows.old, rules.columns) : null
  const after = rows.new && readable.readableNew.has(id) ? onlyColumns(rows.new, rules.columns) : null
  if (!before && !after) return null
  return JSON.stringify({ table, event: after ? event : 'DELETE', new: after ?? {}, old: before ?? {} })
}

const onlyColumns = (row: Row, columns: string[]) =>
  Object.fromEntries(columns.map(column => [column, row[column]]))
