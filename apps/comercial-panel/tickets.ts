/** The support tickets of the rep's restaurants: what was said, and the rep's own answer. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Functions } from '../../domain/rows.ts'
import { ticketName } from '../../domain/support-chat.ts'
import { backendClient } from '../shared/backend/index.ts'
import { type ConsoleView, reopenView } from '../shared/console/index.ts'
import { newOpenChat } from '../shared/console/open-chat.ts'
import { answerField, bubble, talk, talkEntry, talkPanel } from '../shared/console/talk.ts'
import { publish } from '../shared/handlers.ts'
import { icon, iconButton } from '../shared/icon.ts'
import { busyLabel, listView, newList } from '../shared/kit/index.ts'
import { withLinks } from '../shared/support-chat/words.ts'
import { showToast } from '../shared/toast.ts'
import { rep } from './session.ts'

type Message = Functions['comercial_get_mensajes']['answer'][number]

/**
 * Asked anew for each call, so the list, the messages and a sent answer all go out under whoever
 * is signed in at that moment.
 */
const me = () => rep()?.id ?? null
const list = newList({ read: () => backendClient.rpc('comercial_get_tickets', { p_comercial_id: me() }) })

/**
 * Holds the one conversation on screen: its `id` is null while no ticket is chosen, and its
 * `messages` are missing until they are read. Both calls send the rep's id along with the chat's.
 */
const open = newOpenChat<Message>({
  read: p_chat_id => backendClient.rpc('comercial_get_mensajes', { p_chat_id, p_comercial_id: me() }),
  store: (p_chat_id, p_contenido, p_id) =>
    backendClient.rpc('comercial_send_message', { p_chat_id, p_contenido, p_comercial_id: me(), p_id }),
})
/** Whose chat it is. */
let openName = ''

/**
 * The name is kept apart because the open chat is known by its id only, while the heading and the
 * toast in `loadTickets` need words. It is set before `show`, so that the new conversation is not
 * headed by the previous name.
 */
function openTicket(id: string, name: string) {
  openName = name
  // A second tap on the ticket that is already open does not show it anew; it only reads its
  // messages again.
  if (id !== open.id) open.show(id)
  return open.readMessages()
}

/** A restaurant may have gone to another rep meanwhile, and its tickets with it. */
async function loadTickets() {
  await list.load()
  // Three cases need nothing: no ticket is open, there are no rows to judge by, or the open ticket
  // is still listed. With ticket A open and only B and C in the rows, the rep is told and the
  // conversation closes.
  if (!open.id || !list.rows || list.rows.some(({ id }) => id === open.id)) return
  showToast(`${openName} ya no es de tus clientes.`, 'info')
  closeTicket()
}

/** True when a ticket was open. */
function closeTicket() {
  // Has to be read before `show(null)` clears the id; afterwards the answer would be false even
  // when a ticket was closed.
  const wasOpen = open.id !== null
  open.show(null)
  return wasOpen
}

/**
 * `open.send` hands back the error instead of throwing it, and nothing more is done here when
 * there is none. After a failure the list is read again, which also closes the conversation if the
 * ticket has left the rep's list.
 */
async function sendTicketMessage() {
  const error = await open.send()
  if (!error) return
  showToast(`Error al enviar: ${error.message || 'desconocido'}`, 'error')
  await loadTickets()
}

/** Messages of the own restaurants are all that this account hears of. */
export function followTickets() {
  // The list comes first because loading it may close the open ticket; the messages are then read
  // for what is still open.
  const look = async () => {
    await loadTickets()
    await open.readMessages()
  }
  backendClient
    .channel('comercial-tickets')
    .onChange({ table: 'soporte_mensajes', event: 'INSERT' }, look)
    .join(status => {
      // Other states of the channel are passed over. Once it is joined, one `look` fetches what
      // was written before the channel began to report.
      if (status !== 'SUBSCRIBED') return
      look()
      // also joined anew when a restaurant has come or gone
      reopenView()
    })
}

publish({ openTicket, sendTicketMessage })

export const tickets: ConsoleView = {
  key: 'tickets',
  label: 'Tickets',
  short: 'Tickets',
  title: 'Tickets',
  sign: 'support_agent',
  fillsWindow: true,
  stepBack: closeTicket,
  // Counts the tickets that wait for a person, and gives 0 while no rows are loaded. "activo" and
  // finished tickets do not add to it.
  waiting: () => list.rows?.filter(({ estado }) => estado === 'pendiente_humano').length ?? 0,
  open: loadTickets,
  draw: () => html`
    <div class="grid gap-4 md:h-full md:min-h-96 md:grid-cols-[18rem_minmax(0,1fr)] lg:grid-cols-[20rem_minmax(0,1fr)] md:grid-rows-1">
      <section class="flex min-h-0 flex-col gap-3">
        <h2 class="text-xl font-bold">Tickets de mis clientes</h2>
        <div class="min-h-0 flex-1 md:overflow-y-auto">
          ${listView(list, { draw: entry, look: 'grid gap-2', empty: 'Sin tickets', sign: 'support_agent' })}
        </div>
      </section>
      ${conversation()}
    </div>`,
}

/**
 * A ticket with no type, or with one that is not listed here, gets 📌 in `entry`.
 */
const kinds: Record<string, string> = { averia: '🔧', duda: '❓' }
const dots: Record<string, [look: string, words: string]> = {
  pendiente_humano: ['status-warning', 'Pendiente'],
  activo: ['status-success', 'Activo'],
}

function entry(ticket: Functions['comercial_get_tickets']['answer'][number]) {
  // Any state outside `dots` is shown as "Resuelto" with an uncoloured dot, so a new unfinished
  // state needs its own entry there. The words reach screen readers through the dot's
  // `aria-label`.
  const [look, words] = dots[ticket.estado] ?? ['', 'Resuelto']
  const inside = html`
    <span class="flex items-center gap-2">
      <span aria-hidden="true">${kinds[ticket.tipo ?? ''] ?? '📌'}</span>
      <b class="min-w-0 flex-1 truncate">${ticket.local_nombre || '—'}</b>
      <span class="text-sm">${ticketName(ticket.numero_ticket ?? 0)}</span>
      <span class="status ${look}" role="img" aria-label=${words}></span>
    </span>
    <span class="truncate text-sm opacity-75">${ticket.ultimo_mensaje || 'Sin mensajes'}</span>`
  return talkEntry(ticket.id === open.id, () => openTicket(ticket.id, ticket.local_nombre), inside)
}

// ---------------------------------------------------------------- the conversation

const conversation = () =>
  talkPanel(
    open.id !== null,
    open.id
      ? [heading(), messages(), answerRow()]
      : html`<p class="m-auto p-6 text-center text-lg font-medium">Selecciona un ticket</p>`,
  )

const heading = () => html`
  <header class="flex min-h-14 items-center gap-2 border-b border-base-300 px-3 md:px-5">
    ${iconButton('arrow_back', 'Volver', closeTicket, 'md:hidden')}
    ${icon('forum', 'opacity-60')}
    <h2 class="min-w-0 flex-1 truncate text-lg font-bold">${openName}</h2>
  </header>`

/**
 * Tells "not read yet" from "read and empty": missing messages pass on as they are, and only an
 * empty array brings the invitation to write. Rows are keyed by message id, so new ones do not
 * disturb the elements already drawn.
 */
const messages = () =>
  talk(
    open,
    open.messages?.length
      ? repeat(open.messages, ({ id }) => id, message)
      : open.messages &&
          html`<p class="text-center opacity-75">Sin mensajes aún. Escribe algo para empezar la conversación.</p>`,
  )

/** A rep's name stands in brackets before the words; a customer may type the same. */
function whoSaid({ autor, contenido }: Pick<Message, 'autor' | 'contenido'>) {
  // This must stay ahead of the bracket test: a customer who types "[COMERCIAL:Ana] hola" keeps
  // those words as they are and gets no author.
  if (autor === 'cliente') return { author: '', words: contenido }
  // "[COMERCIAL:Ana] Hola" gives the name "Ana" and the words "Hola", line breaks included.
  // Without a match both are undefined, and the message falls through to the assistant or support.
  const [, name, words] = /^\[COMERCIAL:([^\]]+)\]\s*([\s\S]*)$/.exec(contenido) ?? []
  if (name) return { author: `🤝 ${name}`, words }
  return { author: autor === 'ia' ? 'TarvoBot' : 'Soporte', words: contenido }
}

/**
 * An empty author stands for the customer and puts the bubble at the start side; anyone who
 * answers has an author and stands at the end side.
 */
function message(one: Message) {
  const { author, words } = whoSaid(one)
  return bubble({
    look: author ? 'self-end rounded-ee-sm bg-primary/10' : 'self-start rounded-es-sm bg-base-200',
    author,
    words: withLinks(words),
    photo: { address: one.adjunto_url, look: 'max-w-50' },
  })
}

const answerRow = () =>
  answerField(open, {
    placeholder: 'Escribe un mensaje...',
    send: sendTicketMessage,
    button: html`<button class="btn btn-primary">${busyLabel(open, icon('send'), '')} Enviar</button>`,
  })
