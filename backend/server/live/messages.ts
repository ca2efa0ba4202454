/**
 * The channels that carry messages between pages, and who may hear and send what there. All other channels
 * carry change feeds only.
 */
import type { Caller, Database } from '../database/index.ts'
import { asTold, RequestError } from '../errors.ts'
import { Groups, type Listener } from './listener.ts'

interface Kind {
  name: RegExp
  diners: {
    hear: boolean
    /** What they may send, and what then reaches the others. */
    send: Record<string, (payload: unknown, table: string | null) => unknown>
  }
}

const asItIs = (payload: unknown) => payload

const kinds: Kind[] = [
  // Tills print and reload on what is said here, so guests may only say that something is new at their table.
  {
    name: /^cashier-global-changes-(.+)$/,
    diners: { hear: false, send: { force_sync: (_, mesa_id) => ({ mesa_id }) } },
  },
  { name: /^kds-cancel-broadcast-(.+)$/, diners: { hear: false, send: {} } },
  {
    name: /^mesa_presencia:(.+)$/,
    diners: {
      hear: true,
      send: { payment_update: asItIs, order_sent: asItIs, collective_payment_started: asItIs },
    },
  },
  // Whoever has a table open: its guests tell of their orders, but a payment is only what staff say is one.
  { name: /^mesa_eventos:(.+)$/, diners: { hear: true, send: { sync_table_status: asNewOrder } } },
]

function asNewOrder(payload: unknown, mesa_id: string | null) {
  const { user } = (payload as { payment_data?: { user?: unknown } } | null)?.payment_data ?? {}
  return {
    mesa_id,
    payment_data: { amount: 0, user: String(user ?? '').slice(0, 60), type: 'new_order' },
  }
}

export interface Membership {
  /** Sends to everybody else in the channel. */
  send(event: string, payload: unknown): Promise<void>
  /** Whether people may show here that they are present. */
  withPeople: boolean
  leave(): void
}

export interface Messages {
  /** Null for a channel that carries no messages. */
  join(listener: Listener, channel: number, name: string): Promise<Membership | null>
}

interface Message {
  name: string
  from: string
  event: string
  payload: unknown
}

const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

export async function openMessages(db: Database): Promise<Messages> {
  const members = new Groups<{ listener: Listener; channel: number }>()

  // one after another: a long message is read first, and must not be overtaken
  let heard: Promise<unknown> = Promise.resolve()
  await db.listen('messages', body => {
    heard = heard
      .then(async () => passOn(JSON.parse(/^\d+$/.test(body) ? await readLong(db, body) : body)))
      .catch(error => console.error('[live] a message could not be passed on', asTold(error)))
  })

  function passOn({ name, from, event, payload }: Message) {
    const rest = JSON.stringify({ event, payload }).slice(1)
    for (const { listener, channel } of members.of(name))
      if (listener.id !== from) listener.tell(`{"type":"broadcast","channel":${channel},${rest}`)
  }

  return {
    async join(listener, channel, name) {
      const kind = kinds.find(kind => kind.name.test(name))
      if (!kind) return null
      const { standing, table } = await standingAt(db, listener.caller, kind.name.exec(name)?.[1] ?? '')
      const { hear, send } = kind.diners
      if (!standing || (standing === 'diner' && !hear && !Object.keys(send).length))
        throw new RequestError(403, '42501', 'No tienes acceso a este canal.')
      const hears = standing === 'staff' || hear
      return {
        withPeople: name.startsWith('mesa_presencia:'),
        async send(event, payload) {
          if (standing === 'diner' && !Object.hasOwn(send, event))
            throw new RequestError(403, '42501', `No puedes enviar «${event}» en este canal.`)
          const said = standing === 'diner' ? send[event](payload, table) : payload
          const message: Message = { name, from: listener.id, event, payload: said }
          await db.withAllRights(query => query('select private.send_message($1)', [JSON.stringify(message)]))
        },
        leave: hears ? members.add(name, { listener, channel }) : () => {},
      }
    },
  }
}

async function standingAt(db: Database, caller: Caller, place: string) {
  if (!uuid.test(place)) return { standing: null, table: null }
  const [found] = await db.as(caller, query =>
    query<{ standing: 'staff' | 'diner' | null; table: string | null }>(
      'select access.standing($1::text::uuid) as standing, access.table_id()::text as table',
      [place],
    ),
  )
  return found
}

async function readLong(db: Database, id: string) {
  const [message] = await db.withAllRights(query =>
    query<{ body: string }>('select body from private.long_messages where id = $1::text::bigint', [id]),
  )
  return message.body
}
