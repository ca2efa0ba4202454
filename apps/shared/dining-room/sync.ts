/**
 * Messages that the pages of a restaurant send each other at once, over its sync channel and over that of each table. Tables and
 * orders reach everybody through their change feeds; this is for what must not wait for them, and for what is not stored.
 */
import { backendClient } from '../backend/index.ts'
import { restaurant } from './restaurant.ts'

export interface SyncMessages {
  /** Something is new at this table; `comanda` is the order just sent. */
  force_sync: { mesa_id: string; comanda?: unknown; source?: string }
  /** Tells those who have the table open that somebody else is there as well. */
  mesa_compartida: { mesa_id: string; nombre?: string }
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

// ---------------------------------------------------------------- about one table

/** Among those who have the table open: tills, and the phones of its guests. */
export interface TableMessages {
  /** Somebody picks a line of the bill, by its place there, or lets it go. */
  item_locked: { item_index: number; lock_status: boolean; user_name: string }
  /** Guests have ordered ("new_order"), or a part of the bill was paid. */
  sync_table_status: { mesa_id: string; payment_data: { amount: number; user?: string; type?: string } }
  /** Nothing is owed any more. */
  table_settled: { mesa_id: string }
  /** Guests have paid at a till, all of their bill or some of it. */
  order_status_change: { mesa_id: string; status: 'paid' | 'partial'; amount: number; method: string }
}

type TableListeners = { [Event in keyof TableMessages]?: (message: TableMessages[Event]) => void }

const channelOf = (mesa_id: string) => backendClient.channel(`mesa_eventos:${mesa_id}`)

let joined: { mesa_id: string; channel: ReturnType<typeof channelOf> } | undefined

/** Hears what is said about this table, and no longer about the one before. */
export function joinTable(mesa_id: string | null, listeners: TableListeners = {}) {
  joined?.channel.leave()
  joined = undefined
  if (!mesa_id) return
  const channel = channelOf(mesa_id)
  for (const [event, listen] of Object.entries(listeners))
    channel.onBroadcast(event, listen as (message: object) => void)
  joined = { mesa_id, channel: channel.join() }
}

export function tellTable<Event extends keyof TableMessages>(
  mesa_id: string,
  event: Event,
  message: TableMessages[Event],
) {
  if (joined?.mesa_id === mesa_id) return joined.channel.send(event, message)
  // the panel may have been closed before the answer came
  const channel = channelOf(mesa_id).join()
  channel.send(event, message)
  setTimeout(() => channel.leave(), 10_000)
}

/** A payment was taken here: whoever else has the table open hears of it. */
export function tellPayment(payment: TableMessages['order_status_change']) {
  const { mesa_id, status, amount } = payment
  tellTable(mesa_id, 'order_status_change', payment)
  if (status === 'paid') tellTable(mesa_id, 'table_settled', { mesa_id })
  else tellTable(mesa_id, 'sync_table_status', { mesa_id, payment_data: { amount } })
}
