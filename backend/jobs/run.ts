/**
 * Runs all scheduled jobs. Each looks from time to time what is due, mostly in which restaurants, and does them one by one: what
 * fails is noted, set aside and retried with backoff, and the others go on.
 */
import { setMaxListeners } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import type { Database, Turn } from '../server/database/index.ts'
import { asTold } from '../server/errors.ts'

interface Look {
  /** As the log and `private.set_aside` name the job. */
  name: string
  /** The polling interval in milliseconds. */
  every: number
  /** The query for what is due, after `from`. With nothing to do it costs one look into an index, however many restaurants there are. */
  due: string
}

/** A function of the database, for one of them in a transaction of its own. It answers whether there may be more to do. */
export interface DatabaseJob extends Look {
  task: string
  /** Somebody waits for the job. */
  isUrgent?: boolean
}

/** Asks outside services too. They and `due` see to it that of several processes one does each. */
export interface Job extends Look {
  /** Fails within seconds (timeout). Answers whether there is more to do. */
  work: (id: string) => Promise<unknown>
  /** How many are done at a time. */
  together: number
}

interface Due {
  id: string
  /** How often it has failed in a row. */
  failures: number
}

const turns: Record<'urgent' | 'usual', Turn> = {
  urgent: { rank: 0, later: 1, seconds: 5, slice: 1 },
  usual: { rank: 3, seconds: 10, slice: 0.25 },
}
const hour = 3_600_000

export function runJobs(db: Database, jobs: (DatabaseJob | Job)[]) {
  const closing = new AbortController()
  const { signal } = closing
  // each job listens while it waits
  setMaxListeners(jobs.length, signal)

  async function repeat(job: Job) {
    let isAway = false
    while (!signal.aborted) {
      let isMore = false
      try {
        isMore = await look(job)
        isAway = false
      } catch (error) {
        if (!isAway && !signal.aborted) console.error(`[${job.name}]`, asTold(error))
        isAway = true
      }
      if (!isMore) await pause(job.every, undefined, { ref: false, signal }).catch(() => {})
    }
  }

  /** Does what is due, and answers whether there is more. */
  async function look(job: Job) {
    const due = await db.withAllRights(
      query =>
        query<Due>(
          `select id::text, coalesce(failures, 0) as failures from ${job.due} due (id)
           left join private.set_aside on job = $1 and subject = id::text
           where (again_at > now()) is not true order by 2`,
          [job.name],
        ),
      turns.urgent,
    )
    let isMore = false
    const next = due.values()
    const works = Array.from({ length: job.together }, async () => {
      for (const one of next) if (!signal.aborted && (await attempt(job, one))) isMore = true
    })
    await Promise.all(works)
    return isMore
  }

  async function attempt(job: Job, { id, failures }: Due) {
    try {
      const isMore = await job.work(id)
      if (failures) await ask('delete from private.set_aside where job = $1 and subject = $2', job.name, id)
      return isMore
    } catch (error) {
      if (!signal.aborted) await setAside(job, id, failures, error)
    }
  }

  async function setAside({ name, every }: Job, id: string, failures: number, error: unknown) {
    const wait = Math.min(every * 2 ** Math.min(failures, 9), hour)
    const [noted] = await ask<{ failures: number }>(
      `insert into private.set_aside as s (job, subject, reason, again_at)
       values ($1, $2, $3, now() + $4::text::float * interval '1 millisecond')
       on conflict (job, subject) do update
         set reason = excluded.reason, failures = s.failures + 1, again_at = excluded.again_at
       returning failures`,
      name,
      id,
      error instanceof Error ? error.message : String(error),
      String(wait),
    )
    // from now on the table tells
    if (noted.failures === 1) console.error(`[${name}] ${id}:`, asTold(error))
  }

  const ask = <Row>(sql: string, ...values: string[]) =>
    db.withAllRights(query => query<Row>(sql, values), turns.urgent)

  const running = jobs.map(job => repeat('task' in job ? inDatabase(db, job) : job))
  let closed: Promise<unknown> | undefined
  return {
    /** Graceful shutdown: work that has begun ends first, or nobody would know what became of a mail on its way. */
    async close() {
      closing.abort()
      closed ??= Promise.race([Promise.all(running), pause(8000, undefined, { ref: false })])
      await closed
    },
  }
}

const inDatabase = (db: Database, { task, isUrgent, ...look }: DatabaseJob): Job => ({
  ...look,
  together: 4,
  work: id =>
    db.withAllRights(
      async query => {
        const [{ free }] = await query<{ free: boolean }>(
          'select pg_try_advisory_xact_lock(hashtextextended($1, 0)) as free',
          [`${task} ${id}`],
        )
        // else another process holds the lock
        if (!free) return false
        const [{ more }] = await query<{ more: unknown }>(`select ${task}($1::text::uuid) as more`, [id])
        return more === true
      },
      turns[isUrgent ? 'urgent' : 'usual'],
    ),
})
