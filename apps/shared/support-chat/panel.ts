/** The panel of the support chat. It stands over any page by itself, with styles of its own. */
import { html, nothing, render } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  type Incident,
  incidents,
  longestQuestion,
  type SupportMessage,
  ticketName,
} from '../../../domain/support-chat.ts'
import { keep, kept } from './device.ts'
import { enterSends } from './enter-sends.ts'
import styles from './panel.css?inline'
import {
  beginTalk,
  callPerson,
  onRefused,
  readChat,
  say,
  sendPhoto,
  sendUnsent,
  showPhoto,
  talk,
} from './talk.ts'
import { withLinks } from './words.ts'

/**
 * Made once, when the module is first loaded, so `document.body` must exist by then. Every drawing
 * goes into this one element.
 */
const place = document.body.appendChild(document.createElement('div'))
document.head.append(Object.assign(document.createElement('style'), { textContent: styles }))

/**
 * This and the variables below are plain state: a change shows only after `draw`.
 */
let isOpen = false
/**
 * The draft lives here and not in the field, because closing the panel removes the field.
 */
let typed = ''
/** Whether the person has been asked what kind of help is wanted. */
let asksKind = false

/**
 * `talk.ts` calls this too, after its own changes, so it must work with the panel closed: then it
 * empties `place` and just the badge is brought up to date.
 */
const draw = () => {
  render(isOpen ? panel() : nothing, place)
  showBadge()
}

// `||=` fills only an empty field, so a draft begun meanwhile is not overwritten.
onRefused(text => {
  typed ||= text
  draw()
})
/**
 * Settles when the chat id and the unsent messages have been read from the device and a first
 * exchange was tried. Whatever sends text or a photo waits for it: a message queued earlier would
 * overwrite the stored queue.
 */
export const begun = beginTalk(draw)

/** "!" on the button: somebody has answered, and it has not been read. */
function showBadge() {
  const last = talk.chat?.mensajes.at(-1)
  // Runs at each drawing, so what arrives while the panel is open counts as read at once.
  if (isOpen && last) keep('seen', talk.restaurant, last.id)
  // With the panel closed, a last message "b" from `ia` or `humano` shows the badge while "a" is
  // the one seen; a last message from `cliente` never does.
  const isNews = !isOpen && last && last.autor !== 'cliente' && last.id !== kept('seen', talk.restaurant)
  // `isNews` may be undefined when there is no message; `!` makes a real boolean of it, without
  // which `toggleAttribute` would flip the badge at each drawing.
  document.getElementById('zv-chat-badge')?.toggleAttribute('hidden', !isNews)
}

// ---------------------------------------------------------------- opening

const bubble = () => document.getElementById('zv-chat-bubble')

/**
 * Never reset: once the panel was opened, even if closed again, `openByItself` leaves it alone.
 */
let wasUsed = false

/** For a visitor who has not found it. Nobody has asked for it, and a phone would show its keyboard. */
export const openByItself = () => wasUsed || toggle({ focuses: false })

export function toggle({ focuses = true } = {}) {
  wasUsed = true
  isOpen = !isOpen
  bubble()?.setAttribute('aria-expanded', String(isOpen))
  // Must come before the focus below, as the text field exists only once the panel is drawn.
  draw()
  // The focused element has just gone with the panel, so the keyboard goes back to the button.
  if (!isOpen) return bubble()?.focus()
  if (focuses) document.getElementById('zv-chat-text')?.focus()
  begun.then(readChat)
}

export async function openWithMessage(text: string) {
  if (!isOpen) toggle()
  await begun
  // The field's `maxlength` does not bind text that comes from code, so it is cut here. Blank text
  // just opens the panel.
  if (text.trim()) await say(text.trim().slice(0, longestQuestion))
}

export function requestHuman() {
  if (!isOpen) toggle()
  // With a ticket people already answer, so the kind is not asked again.
  asksKind = !talk.chat?.numero_ticket
  draw()
}

export async function _doHandoff(kind: Incident) {
  // After a failure the question stays, to be tried again. `callPerson` draws while `asksKind` is
  // still true, hence the drawing after it.
  asksKind = !(await callPerson(kind))
  draw()
}

// ---------------------------------------------------------------- what is seen

const panel = () => html`
  <section
    id="zv-chat-panel"
    role="dialog"
    aria-label="Chat de soporte"
    @keydown=${(event: KeyboardEvent) => event.key === 'Escape' && toggle()}
  >
    <header class="zv-head">
      <span class="zv-avatar" aria-hidden="true">🤖</span>
      <div><b>TarvoBot</b><small role="status">${status()}</small></div>
      <button type="button" class="zv-close" aria-label="Cerrar" @click=${() => toggle()}>✕</button>
    </header>
    <div class="zv-talk" role="log" tabindex="0">
      <div class="zv-messages">${messages()}</div>
    </div>
    <footer class="zv-foot">
      ${
        talk.chat?.numero_ticket || asksKind
          ? nothing
          : html`<button type="button" class="zv-button" @click=${requestHuman}>👤 Hablar con soporte humano</button>`
      }
      ${writing()}
    </footer>
  </section>`

function status() {
  const { chat, isCalling } = talk
  if (isCalling) return '⏳ Conectando con soporte humano...'
  if (!chat?.numero_ticket) return 'Asistente IA · En línea'
  return `👨‍💼 Soporte humano · ${chat.estado === 'pendiente_humano' ? 'En espera' : 'En línea'}`
}

function messages() {
  const { chat, unsent, photo, isAsking, isCalling, trouble } = talk
  const stored = chat?.mensajes ?? []
  // `talk.ts` reads the chat again before it drops a sent message or photo, so for a moment both
  // lists hold it. The shared id keeps it from showing twice.
  const isStored = new Set(stored.map(({ id }) => id))
  // the ticket stays where people took over: its number is asked for later
  const answered = stored.findIndex(({ autor }) => autor === 'humano')
  // For authors cliente, ia, cliente, humano `answered` is 3, and the ticket stands after the
  // third message. With no `humano` it is -1, and the ticket comes last.
  const ticketAt = answered < 0 ? stored.length : answered
  return [
    stored.length ? nothing : said('ia', welcome()),
    repeat(stored.slice(0, ticketAt), ({ id }) => id, message),
    chat?.numero_ticket ? said('ia', handedOver(chat)) : nothing,
    repeat(stored.slice(ticketAt), ({ id }) => id, message),
    unsent.filter(({ id }) => !isStored.has(id)).map(({ text }) => said('cliente', withLinks(text))),
    photo && !isStored.has(photo.id) ? photoOnItsWay(photo) : nothing,
    isAsking && !isCalling && !chat?.numero_ticket
      ? html`<p class="zv-said zv-dots" aria-label="Escribiendo"></p>`
      : nothing,
    trouble
      ? said(
          'ia',
          html`${trouble}
          ${unsent.length ? html`<span class="zv-choice"><button class="zv-button" @click=${sendUnsent}>Reintentar</button></span>` : nothing}`,
        )
      : nothing,
    asksKind ? kindQuestion() : nothing,
  ]
}

const authors = { cliente: '', ia: 'TarvoBot', humano: '👨‍💼 Soporte' }

const said = (author: SupportMessage['autor'], words: unknown, more: unknown = nothing) => html`
  <div class="zv-said zv-${author}">
    ${authors[author] ? html`<small>${authors[author]}</small>` : nothing}<span class="zv-words">${words}</span>${more}
  </div>`

const message = ({ autor, contenido, adjunto_url }: SupportMessage) =>
  said(
    autor,
    withLinks(contenido),
    adjunto_url
      ? html`<a href=${adjunto_url} target="_blank" rel="noopener"><img src=${adjunto_url} alt="Foto adjunta" /></a>`
      : nothing,
  )

/**
 * An empty `failure` means the photo is still on its way. Trying again sends the same id and
 * content.
 */
const photoOnItsWay = ({ failure }: NonNullable<typeof talk.photo>) =>
  said(
    'cliente',
    failure ? `❌ Error al subir la imagen. ${failure}` : 'Subiendo foto... ⏳',
    failure
      ? html`<span class="zv-choice"><button class="zv-button" @click=${sendPhoto}>Reintentar</button></span>`
      : nothing,
  )

const welcome = () =>
  talk.restaurant
    ? '¡Hola! 👋 Soy TarvoBot, tu asistente de soporte. ¿En qué puedo ayudarte hoy?'
    : `¡Hola! 👋 Soy TarvoBot, el asistente de Zantivo. Puedes empezar gratis, y aquí te ayudo con lo que quieras saber:

✅ Cómo funciona el sistema
✅ Qué le conviene a tu restaurante
✅ Dudas técnicas

Escríbeme, o crea tu cuenta cuando quieras.`

const handedOver = ({ numero_ticket, tipo }: NonNullable<typeof talk.chat>) => {
  // A `tipo` that `incidents` does not list gives undefined, and the brackets are left out.
  const kind = incidents[tipo as Incident]
  return `✅ Ticket ${ticketName(numero_ticket)} creado${kind ? ` (${kind})` : ''}. Te hemos conectado con el equipo de soporte. Recibirás una respuesta en breve.`
}

/**
 * The buttons are disabled during a call, so a second press cannot ask twice.
 */
const kindQuestion = () =>
  said(
    'ia',
    '¿Qué tipo de incidencia es?',
    html`<span class="zv-choice">
      ${Object.entries(incidents).map(
        ([kind, label]) => html`<button
          class="zv-button"
          ?disabled=${talk.isCalling}
          @click=${() => _doHandoff(kind as Incident)}
        >${label}</button>`,
      )}
    </span>`,
  )

// ---------------------------------------------------------------- writing

const writing = () => html`
  <form
    @submit=${(event: Event) => {
      event.preventDefault()
      sendMessage()
    }}
  >
    <textarea
      id="zv-chat-text"
      rows="1"
      placeholder="Escribe tu pregunta..."
      aria-label="Escribe tu pregunta..."
      maxlength=${longestQuestion}
      enterkeyhint="send"
      .value=${live(typed)}
      @input=${({ target }: Event) => {
        typed = (target as HTMLTextAreaElement).value
      }}
      @keydown=${enterSends(sendMessage)}
    ></textarea>
    <label class="zv-sign" title="Tomar o adjuntar foto">
      <input type="file" accept="image/*" aria-label="Tomar o adjuntar foto" @change=${choosePhoto} />📷
    </label>
    <button class="zv-sign" aria-label="Enviar">➤</button>
  </form>`

async function sendMessage() {
  const text = typed.trim()
  if (!text) return
  // Emptied before the first wait, so a second Enter finds nothing to send. Typing does not
  // redraw, so lit may still hold '' as its last value; `live` compares with the field itself and
  // clears it.
  typed = ''
  draw()
  await begun
  await say(text)
}

async function choosePhoto({ target }: Event) {
  const input = target as HTMLInputElement
  const [file] = input.files ?? []
  // the same one can be chosen again
  input.value = ''
  if (!file) return
  await begun
  // False only for what is no picture. A failed upload also gives true but leaves `talk.photo`
  // set, so a person is called only once the photo is stored.
  if (!(await showPhoto(file))) return alert('Solo se permiten imágenes.')
  // what the picture shows only a person can tell
  if (!talk.photo) requestHuman()
}
