/** The open chat: what was said, and the operator's answer in writing or with a photo. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { incidents, ticketName } from '../../../domain/support-chat.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { answerField, bubble, talk, talkPanel } from '../../shared/console/talk.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/index.ts'
import { chosenFile } from '../../shared/kit/picture.ts'
import { enterSends } from '../../shared/support-chat/enter-sends.ts'
import { smallPhoto } from '../../shared/support-chat/photo.ts'
import { withLinks } from '../../shared/support-chat/words.ts'
import { showToast } from '../../shared/toast.ts'
import { chats, type Message, open, openedChat, refresh, show } from './inbox.ts'

/**
 * Drawn from `open` at each call, with no state of its own: whatever changes `open` shows here at
 * the next drawing. Without a chat the panel holds only the invitation to select one.
 */
export const conversation = () =>
  talkPanel(open.id !== null, open.id ? [heading(), messages(), answerRow()] : nobody())

const nobody = () => html`
  <div class="m-auto grid justify-items-center gap-3 p-6 text-center">
    ${icon('forum', 'text-5xl opacity-50')}
    <p class="text-lg font-medium">Selecciona una conversación</p>
  </div>`

/**
 * Typed wider than `incidents`, so that a `tipo` of any text can be looked up. An unknown one
 * gives undefined, which the heading and the list entries both have to bear.
 */
export const kinds: Record<string, string> = incidents
const states: Record<string, string> = {
  pendiente_humano: 'Pendiente',
  activo: 'Activo',
  resuelto: 'Resuelto',
}

function heading() {
  const chat = openedChat()
  return html`<header class="flex items-center gap-2 border-b border-base-300 py-2 pr-3 pl-2 md:pl-5">
    ${iconButton('arrow_back', 'Volver', closeMobileChat, 'md:hidden')}
    <div class="min-w-0 flex-1">
      <h2 class="line-clamp-2 leading-tight font-bold md:text-lg">
        ${chat?.local_nombre || 'Restaurante'}${chat?.numero_ticket ? ` · Ticket ${ticketName(chat.numero_ticket)}` : ''}
      </h2>
      <p class="text-sm opacity-75">${[kinds[chat?.tipo ?? ''], states[chat?.estado ?? '']].filter(Boolean).join(' · ')}</p>
    </div>
    <button class="btn" ?disabled=${chat?.estado === 'resuelto'} @click=${resolveChat}>
      ${busyLabel('resolve', '✓ Resolver', 'Resolviendo…')}
    </button>
  </header>`
}

// ---------------------------------------------------------------- what was said

const messages = () =>
  talk(
    open,
    open.messages && [
      open.messages.length ? nothing : html`<p class="text-center opacity-75">Sin mensajes aún</p>`,
      repeat(open.messages, ({ id }) => id, message),
      isBusy('photo') ? bubble({ ...looks.humano, words: 'Subiendo foto... ⏳' }) : nothing,
    ],
  )

/**
 * An `autor` without an entry in `looks` spreads nothing, so the bubble gets neither look nor
 * author from here.
 */
const message = ({ id, autor, contenido, adjunto_url, creado_el }: Message) =>
  bubble({
    ...looks[autor],
    words: withLinks(contenido),
    photo: { address: adjunto_url, look: 'max-h-72 max-w-full bg-base-100' },
    more: html`<time class="mt-1 block text-right text-xs opacity-80" datetime=${creado_el}>${timeOf(creado_el)}</time>`,
    id: `msg-${id}`,
  })

/**
 * By the `autor` of a message. Those of the client and the AI stand at the start of the line, the
 * operator's at its end; `humano` also dresses the bubble that shows while a photo is being sent.
 */
const looks: Record<string, { look: string; author: string }> = {
  cliente: { look: 'self-start rounded-es-sm bg-base-200', author: '👤 Cliente' },
  ia: { look: 'self-start rounded-es-sm bg-primary/10', author: '🤖 IA — Zantivo' },
  humano: { look: 'self-end rounded-ee-sm bg-primary text-primary-content', author: '👨‍💼 Soporte' },
}

/** "09:05"; of another day with its date. */
export function timeOf(moment: string) {
  const at = new Date(moment)
  // Calendar days in the browser's time zone are compared, not hours gone by: at 00:10 a message
  // of 23:50 already carries its date.
  const isToday = at.toDateString() === new Date().toDateString()
  return at.toLocaleString('es-ES', {
    ...(!isToday && { day: 'numeric', month: 'short' }),
    hour: '2-digit',
    minute: '2-digit',
  })
}

// ---------------------------------------------------------------- answering

const answerRow = () =>
  answerField(open, {
    placeholder: 'Escribe tu respuesta...',
    send: sendHumanMessage,
    pressed: handleChatKey,
    before: html`<label class="btn btn-ghost btn-square has-focus-visible:outline-2" title="Tomar foto o adjuntar">
      <input class="sr-only" type="file" accept="image/*" aria-label="Tomar foto o adjuntar" @change=${sendPhoto} />
      ${icon('photo_camera')}
    </label>`,
    button: html`<button class="btn btn-primary btn-square" aria-label="Enviar">${busyLabel(open, icon('send'), '')}</button>`,
  })

export const handleChatKey = enterSends(() => sendHumanMessage())

/**
 * A truthy answer from `open.send()` is taken as a failure. The text is not passed along: `open`
 * holds it.
 */
export async function sendHumanMessage() {
  if (await open.send()) showToast('Error al enviar mensaje', 'error')
}

const sendPhoto = (event: Event) => {
  const file = chosenFile(event)
  // The chat is noted before anything is awaited. Making the photo smaller takes a while, and it
  // has to go where it was chosen even if another chat is open by then.
  const chat = open.id
  if (!file || !chat) return
  // `messages` asks for this same key, 'photo', to show the bubble of the upload: change them
  // together.
  return once('photo', async () => {
    // `accept` only narrows what the file picker offers, so the type is looked at again. Another
    // type and a photo that could not be made smaller end alike, with null and the same message.
    const photo = file.type.startsWith('image/') ? await smallPhoto(file) : null
    if (!photo) return showToast('Solo permitidas imágenes', 'error')
    const { error } = await backendClient.rpc('superadmin_send_message_v2', {
      p_chat_id: chat,
      p_contenido: '📸 Fotografía enviada',
      p_foto: photo,
    })
    if (error) showToast('Error al subir imagen', 'error')
    // it may have arrived all the same
    await open.readMessages()
  })
}

export const resolveChat = () =>
  once('resolve', async () => {
    // Needs the row of the open chat in the list; until that has been read, nothing happens. The
    // row is held from here on, since another chat may be opened during the waits below.
    const chat = openedChat()
    if (!chat) return
    const { error } = await backendClient.rpc('superadmin_resolve_chat', { p_chat_id: chat.id })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // The row is replaced by a changed copy at once, so the chat counts as settled even when the
    // `refresh` below gets no data and leaves the rows as they are.
    chats.rows = (chats.rows ?? []).map(one => (one.id === chat.id ? { ...one, estado: 'resuelto' } : one))
    showToast('Chat marcado como resuelto ✓')
    // while it is still open, or what the operator has done himself would be news
    await refresh()
    // Closes the chat only if it is still the open one: an operator who went on to another during
    // the waits keeps that one.
    if (open.id === chat.id) show(null)
  })

/** On a phone the conversation lies over the list. Answers whether there was one. */
export function closeMobileChat() {
  // Read before `show(null)`, which changes what is open; afterwards the answer would be lost.
  const wasOpen = open.id !== null
  show(null)
  return wasOpen
}
