/**
 * What the pages of a restaurant tell each other at once, over its sync channel. Tables and orders reach everybody through
 * their change feeds; this is for what must not wait for them, and for what is not stored.
 */
import { backendClient } from '../backend/index.ts'
import { restaurant } from './restaurant.ts'

export interface SyncMessages {
  /** Something is new at this table; `comanda` is the order just sent. */
  force_sync: { mesa_id: string; comanda?: unknown; source?: string }
  /** Lines were taken out of an order: the kitchen gets a ticket. */
  print_cancel_item: { mesa_num: string; items: unknown[] }
  /** Whoever has the table open hears that somebody else is there as well. */
  mesa_compartida: { mesa_id: string; nombre?: string }
  /** Guests have paid at a till, all of their bill or some of it. */
  order_status_change: { mesa_id: string; status: 'paid' | 'partial'; amount: number; method: string }
}

let channel: ReturnType<typeof backendClient.channel> | undefined

/** Joins the channel, to send and to hear those messages that are named here. */
export function joinSync(
  listeners: { [Event in keyof SyncMessages]?: (message: SyncMessages[Event]) => void } = {},
  tellStatus?: Parameters<NonNullable<typeof channel>['join']>[0],
) {
  channel = backendClient.channel(`cashier-global-changes-${restaurant.id}`)
  for (const [event, listen] of Object.entries(listeners))
    channel.onBroadcast(event, listen as (message: object) => void)
  channel.join(tellStatus)
}

export function tellOthers<Event extends keyof SyncMessages>(event: Event, message: SyncMessages[Event]) {
  channel?.send(event, message)
}
