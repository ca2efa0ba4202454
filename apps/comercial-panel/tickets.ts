/** The support tickets of the rep's restaurants: what was said, and the rep's own answer. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { Functions } from '../../domain/rows.ts'
import { ticketName } from '../../domain/support-chat.ts'
import { backendClient } from '../shared/backend/index.ts'
import { type ConsoleView, reopenView } from '../shared/console/index.ts'
import { answerField, bubble, drafts, talk, talkEntry, talkPanel } from '../shared/console/talk.ts'
import { redraw } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { icon, iconButton } from '../shared/icon.ts'
import { busyLabel, isBusy, listView, newList, once } from '../shared/kit/index.ts'
import { oneAtATime } from '../shared/one-at-a-time.ts'
import { withLinks } from '../shared/support-chat/words.ts'
import { showToast } from '../shared/toast.ts'
import { rep } from './session.ts'

type Message = Functions['comercial_get_mensajes']['answer'][number]

const me = () => rep()?.id ?? null
const list = newList({ read: () => backendClient.rpc('comercial_get_tickets', { p_comercial_id: me() }) })

/** `messages` is null until they have been read. */
const open = {
  id: '',
  name: '',
  messages: null as Message[] | null,
  failure: '',
}

function openTicket(id: string, name: string) {
  if (id !== open.id) Object.assign(open, { id, name, messages: null, failure: '' })
  return readMessages()
}

/** A restaurant may have gone to another rep meanwhile, and its tickets with it. */
async function loadTickets() {
  await list.load()
  if (!open.id || !list.rows || list.rows.some(({ id }) => id === open.id)) return
  showToast(`${open.name} ya no es de tus clientes.`, 'info')
  closeTicket()
}

/** Answers whether there was one. */
function closeTicket() {
  const wasOpen = open.id !== ''
  Object.assign(open, { id: '', messages: null, failure: '' })
  redraw()
  return wasOpen
}

const readMessages = oneAtATime(async () => {
  const { id } = open
  if (!id) return
  redraw()
  const { data, error } = await backendClient.rpc('comercial_get_mensajes', {
    p_chat_id: id,
    p_comercial_id: me(),
  })
  if (open.id !== id) return
  if (data) open.messages = data
  open.failure = error?.message ?? ''
  redraw()
})

/** It stays in its field until it is stored. */
const sendTicketMessage = () =>
  once('answer', async () => {
    const { id } = open
    const draft = drafts.get(id)
    if (!id || !draft?.text.trim()) return
    const { error } = await backendClient.rpc('comercial_send_message', {
      p_chat_id: id,
      p_contenido: draft.text.trim(),
      p_comercial_id: me(),
      p_id: draft.id,
    })
    if (error) {
      showToast(`Error al enviar: ${error.message || 'desconocido'}`, 'error')
      return loadTickets()
    }
    drafts.delete(id)
    await readMessages()
  })

/** Messages of the own restaurants are all that this account hears of. */
export function followTickets() {
  const look = async () => {
    await loadTickets()
    await readMessages()
  }
  backendClient
    .channel('comercial-tickets')
    .onChange({ table: 'soporte_mensajes', event: 'INSERT' }, look)
    .join(status => {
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

const kinds: Record<string, string> = { averia: '🔧', duda: '❓' }
const dots: Record<string, [look: string, words: string]> = {
  pendiente_humano: ['status-warning', 'Pendiente'],
  activo: ['status-success', 'Activo'],
}

function entry(ticket: Functions['comercial_get_tickets']['answer'][number]) {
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
    open.id !== '',
    open.id
      ? [heading(), messages(), answerRow()]
      : html`<p class="m-auto p-6 text-center text-lg font-medium">Selecciona un ticket</p>`,
  )

const heading = () => html`
  <header class="flex min-h-14 items-center gap-2 border-b border-base-300 px-3 md:px-5">
    ${iconButton('arrow_back', 'Volver', closeTicket, 'md:hidden')}
    ${icon('forum', 'opacity-60')}
    <h2 class="min-w-0 flex-1 truncate text-lg font-bold">${open.name}</h2>
  </header>`

const messages = () =>
  talk({
    failure: open.failure,
    read: readMessages,
    bubbles: open.messages?.length
      ? repeat(open.messages, ({ id }) => id, message)
      : open.messages &&
        html`<p class="text-center opacity-75">Sin mensajes aún. Escribe algo para empezar la conversación.</p>`,
  })

/** A rep's name stands in brackets before the words; a customer may type the same. */
function whoSaid({ autor, contenido }: Pick<Message, 'autor' | 'contenido'>) {
  if (autor === 'cliente') return { author: '', words: contenido }
  const [, name, words] = /^\[COMERCIAL:([^\]]+)\]\s*([\s\S]*)$/.exec(contenido) ?? []
  if (name) return { author: `🤝 ${name}`, words }
  return { author: autor === 'ia' ? 'TarvoBot' : 'Soporte', words: contenido }
}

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
  answerField({
    chat: open.id,
    placeholder: 'Escribe un mensaje...',
    isBusy: isBusy('answer'),
    send: sendTicketMessage,
    button: html`<button class="btn btn-primary">${busyLabel('answer', icon('send'), '')} Enviar</button>`,
  })
