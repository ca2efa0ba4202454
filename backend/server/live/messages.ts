/**
 * The channels that carry messages between pages, and who may hear and send them. All other channels carry change
 * feeds only.
 */
import type { Caller, Database } from '../database/index.ts'
import { asTold, RequestError } from '../errors.ts'
import { isOperator } from '../operators.ts'
import { boundWriting } from '../strangers.ts'
import { Groups, type Listener } from './listener.ts'

interface Kind {
  name: RegExp
  /** The guests at a table send nothing here: what they do is told by the functions with which they do it. */
  dinersHear: boolean
  /** It belongs to no restaurant: operators of the service hear it, and send nothing either. */
  isForOperators?: boolean
}

const kinds: Kind[] = [
  { name: /^cashier-global-changes-(.+)$/, dinersHear: false },
  { name: /^kds-cancel-broadcast-(.+)$/, dinersHear: false },
  { name: /^mesa_presencia:(.+)$/, dinersHear: true },
  // whoever has a table open at work
  { name: /^mesa_eventos:(.+)$/, dinersHear: false },
  { name: /^soporte-chats-global$/, dinersHear: false, isForOperators: true },
]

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
      const place = kind.name.exec(name)?.[1] ?? ''
      const standing = kind.isForOperators
        ? (await isOperator(db, listener.caller)) && 'operator'
        : await standingAt(db, listener.caller, place)
      if (!standing || (standing === 'diner' && !kind.dinersHear))
        throw new RequestError(403, '42501', 'No tienes acceso a este canal.')
      return {
        withPeople: name.startsWith('mesa_presencia:'),
        async send(event, payload) {
          if (standing !== 'staff')
            throw new RequestError(403, '42501', `No puedes enviar «${event}» en este canal.`)
          const message = JSON.stringify({ name, from: listener.id, event, payload } satisfies Message)
          const count = boundWriting(listener.caller, message.length)
          await db.withAllRights(query =>
            query(
              'select private.count_message($1::text::uuid, octet_length($2)), private.send_message($2)',
              [place, message],
            ),
          )
          count()
        },
        leave: members.add(name, { listener, channel }),
      }
    },
  }
}

async function standingAt(db: Database, caller: Caller, place: string) {
  if (!uuid.test(place)) return null
  const [found] = await db.as(caller, query =>
    query<{ standing: 'staff' | 'diner' | null }>('select access.standing($1::text::uuid) as standing', [
      place,
    ]),
  )
  return found.standing
}

async function readLong(db: Database, id: string) {
  const [message] = await db.withAllRights(query =>
    query<{ body: string }>('select body from private.long_messages where id = $1::text::bigint', [id]),
  )
  return message.body
}
