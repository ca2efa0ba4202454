/** Who is present in a channel, known to all processes on the database. */
import { type Database, type Query, turnOf } from '../database/index.ts'
import { asTold } from '../errors.ts'
import { Groups, type Listener } from './listener.ts'

/** What a page says of its person; people are told apart by `id`. */
export type Person = { id: string } & Record<string, unknown>

export interface People {
  /** Tells the page who is there, now and whenever that changes. The answer ends it. */
  watch(listener: Listener, channel: number, name: string): Promise<() => void>
  show(listener: Listener, name: string, person: Person): Promise<void>
  /** Takes the page's person out of one channel, or of all. */
  hide(listener: Listener, name?: string): Promise<void>
  /** Says that this process still holds its connections, and clears away what dead processes left. */
  refresh(connections: string[]): Promise<void>
}

export async function openPeople(db: Database): Promise<People> {
  const watchers = new Groups<{ listener: Listener; channel: number }>()

  await db.listen('people', name => {
    tell(name, [...watchers.of(name)]).catch(error => console.error('[live] who is present', asTold(error)))
  })

  async function tell(name: string, watching: { listener: Listener; channel: number }[]) {
    if (!watching.length) return
    const people = await db.withAllRights(query => present(query, name), turnOf(watching[0].listener.caller))
    for (const { listener, channel } of watching)
      listener.tell(JSON.stringify({ type: 'people', channel, people }))
  }

  return {
    async watch(listener, channel, name) {
      const watcher = { listener, channel }
      const end = watchers.add(name, watcher)
      await tell(name, [watcher])
      return end
    },

    show: (listener, name, person) =>
      db.withAllRights(async query => {
        await query(
          `insert into private.present (channel, connection, person) values ($1, $2::text::uuid, $3::text::jsonb)
          on conflict (connection, channel) do update set person = excluded.person, since = now(), seen_at = now()`,
          [name, listener.id, JSON.stringify(person)],
        )
        await query(`select pg_notify('people', $1)`, [name])
      }, turnOf(listener.caller)),

    async hide(listener, name) {
      await db.withAllRights(
        query =>
          query(
            `with gone as (
            delete from private.present where connection = $1::text::uuid and channel = coalesce($2, channel)
            returning channel)
          select pg_notify('people', channel) from gone`,
            [listener.id, name ?? null],
          ),
        turnOf(listener.caller),
      )
    },

    async refresh(connections) {
      await db.withAllRights(async query => {
        await query(`update private.present set seen_at = now() where connection = any ($1::text::uuid[])`, [
          `{${connections}}`,
        ])
        await query(`with gone as (
            delete from private.present where seen_at < now() - interval '1 minute' returning channel)
          select pg_notify('people', channel) from (select distinct channel from gone) g`)
      })
    },
  }
}

/** A person on two devices, or in two tabs, is there once: as the newest record says. */
async function present(query: Query, name: string) {
  const rows = await query<{ person: Person }>(
    `select distinct on (person ->> 'id') person from private.present
    where channel = $1 and seen_at > now() - interval '1 minute'
    order by person ->> 'id', since desc`,
    [name],
  )
  return rows.map(row => row.person)
}
