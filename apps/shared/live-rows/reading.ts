/** Brings a page's rows up to date: all of them at first, then what has changed and the feed has not told. */
import type { Versioned } from '../backend/change-row.ts'
import { backendClient } from '../backend/index.ts'
import type { Answer } from '../backend/rows.ts'
import { newsOf } from '../news.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { type KnownRows, type LiveRow, lastMoment } from './known-rows.ts'

export interface Read<Row> {
  /** Whose rows they are. */
  restaurant: () => string
  /** Reads all rows that the page follows, with as many columns as it needs. */
  read: () => PromiseLike<Answer<Row[]>>
}

/** More changed rows than these come sooner with the whole list. */
const mostSingle = 50

/** Answers the reading: whatever was missed is there after it. It answers why it could not. */
export function reading<Row extends LiveRow>(
  table: Versioned,
  { restaurant, read }: Read<Row>,
  { stored, isFollowed, keep, drop, tidy }: KnownRows<Row>,
) {
  /** The restaurant whose rows have all been read, and what stands for them when news are asked for. */
  let known: { restaurant: string; mark?: string } | undefined
  /** Changed rows that the page has still to read, with their versions; null for those that are gone. */
  const unread = new Map<string, number | null>()

  /** Reads what has changed since, but for what the feed has told already. */
  async function readNews({ restaurant, mark }: NonNullable<typeof known>) {
    const news = await newsOf(restaurant, mark)
    if (news.error) return news.error
    if (!mark || !news.rows) return readAll({ restaurant, mark: news.mark })
    known = { restaurant, mark: news.mark }
    for (const [id, version] of Object.entries(news.rows[table] ?? {})) unread.set(id, version)
    for (const [id, version] of unread) if (isThere(id, version)) unread.delete(id)
    if (unread.size > mostSingle) return readAll(known)
    if (!unread.size) return null
    const ids = [...unread.keys()]
    const error = await lookFor(ids)
    if (!error) for (const id of ids) unread.delete(id)
    return error
  }

  function isThere(id: string, version: number | null) {
    const last = stored.get(id)
    return version === null ? !last || last.deleted : last !== undefined && last.row.version >= version
  }

  /** Reads all rows again, and asks what has become of those that are not among them. */
  async function readAll(reading: NonNullable<typeof known>) {
    const asked = lastMoment()
    const { data, error } = await read()
    if (!data) return error
    const missing = missingFrom(data, asked)
    for (const row of data) keep(row)
    // without an answer they stay, and the next read looks again: no change may get lost
    const failure = missing.length ? await lookFor(missing) : null
    known = failure ? undefined : reading
    if (!failure) unread.clear()
    return null
  }

  /** Followed rows that an answer does not hold, and of which nothing was heard since it was asked for. */
  function missingFrom(answer: Row[], asked: number) {
    const ids = new Set(answer.map(({ id }) => id))
    return [...stored.values()].flatMap(({ row, heard, deleted }) =>
      deleted || ids.has(row.id) || heard > asked || !isFollowed(row) ? [] : row.id,
    )
  }

  async function lookFor(ids: string[]) {
    const { data, error } = await backendClient
      .from(table as 'comandas')
      .select()
      .in('id', ids)
    if (!data) return error
    for (const row of data as unknown as Row[]) keep(row)
    for (const id of ids) {
      const last = stored.get(id)
      if (last && !last.deleted && !data.some(row => row.id === id)) drop(last.row)
    }
    return null
  }

  return oneAtATime(async () => {
    const here = restaurant()
    const error = known?.restaurant === here ? await readNews(known) : await readAll({ restaurant: here })
    if (!error) tidy()
    return error
  })
}
