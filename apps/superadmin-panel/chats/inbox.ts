/** The support chats of all restaurants and visitors as they stand now, the open one with what was said in it. */
import type { Functions } from '../../../domain/rows.ts'
import { ticketName } from '../../../domain/support-chat.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { isShown } from '../../shared/console/index.ts'
import { newOpenChat } from '../../shared/console/open-chat.ts'
import { redraw } from '../../shared/draw.ts'
import { newList } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'

export type Chat = Functions['superadmin_get_chats']['answer'][number]
export type Message = Functions['superadmin_get_mensajes']['answer'][number]

export const chats = newList<Chat>({
  // the open one may be older than all that are listed
  read: () => backendClient.rpc('superadmin_get_chats', { p_chat_id: open.id }),
  words: ({ numero_ticket, local_nombre, tipo }) => [
    [ticketName(numero_ticket), local_nombre, tipo].join(' '),
  ],
})

export const open = newOpenChat<Message>({
  read: p_chat_id => backendClient.rpc('superadmin_get_mensajes', { p_chat_id }),
  store: (p_chat_id, p_contenido, p_id) =>
    backendClient.rpc('superadmin_send_message', { p_chat_id, p_contenido, p_id }),
})

export const openedChat = () => chats.rows?.find(({ id }) => id === open.id)

/** Chats in which something has happened that this page's operator has not looked at yet. */
export const news = new Set<string>()
let lastSeen: Map<string, string> | undefined

export function show(id: string | null) {
  if (id) news.delete(id)
  open.show(id)
}

/** Reads the list, and the open chat when something has happened there. */
export const refresh = oneAtATime(async () => {
  const { data } = await chats.read()
  // out of reach for a moment: what has been read stays, and the next time repairs it
  if (!data) return
  const isFirst = !lastSeen
  lastSeen ??= new Map()
  chats.rows = data
  for (const { id, actualizado_el } of data) {
    const isNew = lastSeen.get(id) !== actualizado_el
    lastSeen.set(id, actualizado_el)
    // one that was left open in another view is not looked at
    if (isNew && id === open.id && isShown('chats')) void open.readMessages()
    else if (isNew && !isFirst) news.add(id)
  }
  redraw()
})

let isFollowing = false

/** From the first look at the chats on the menu counts what comes, whichever view is open. */
export function follow() {
  if (isFollowing) return
  isFollowing = true
  backendClient
    .channel('soporte-chats-global')
    .onBroadcast('cambio', refresh)
    .join(status => status === 'SUBSCRIBED' && refresh())
  setInterval(refresh, 30_000)
}
