/**
 * What a page and the service say to each other. The page first says who it is, then joins channels under
 * numbers of its own choice:
 *
 *   identify {token, tableToken}   join {channel, name, changes}   leave {channel}
 *   send {channel, event, payload}   track {channel, person}   alive
 *
 * It hears lists of: identified {seconds, rejoin}, expired {reason}, joined {channel}, ended {channel, reason},
 * refused {channel, reason}, change {to, change}, broadcast {channel, event, payload}, people {channel, people},
 * alive. A page that is told to `rejoin` has no channel: its rights are new.
 */
import { RequestError } from '../errors.ts'
import type { Wish } from './feeds.ts'

export type Said = Record<string, unknown> & { type: string; channel: number }

export function readMessage(text: string): Said | null {
  try {
    const said = JSON.parse(text)
    const { type, channel = 0 } = said
    return typeof type === 'string' && Number.isInteger(channel) ? said : null
  } catch {
    return null
  }
}

export function readWishes(changes: unknown): Wish[] {
  if (!Array.isArray(changes) || changes.length > 20)
    throw new RequestError(400, 'PGRST100', 'La lista de cambios no vale.')
  return changes.map(wish => ({
    table: readText(wish?.table),
    event: wish.event === undefined ? undefined : readText(wish.event),
    filter: wish.filter === undefined ? undefined : readText(wish.filter),
  }))
}

export function readText(value: unknown): string {
  if (typeof value === 'string' && value.length < 5000) return value
  throw new RequestError(400, 'PGRST100', 'Falta un texto en el mensaje.')
}
