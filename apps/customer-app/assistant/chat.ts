/** The panel in which diners ask the assistant about the menu. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { longestQuestion } from '../../../domain/menu-assistant.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { isBusy } from '../../shared/kit/busy.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { menusOfferedNow } from '../data.ts'
import { priceOf } from '../menu/offer.ts'
import { dishPhoto } from '../menu/photo.ts'
import { showProductDetails } from '../menu/product.ts'
import { openDynamicMenu } from '../set-menus/index.ts'
import { type OfferedMenu, type Product, page, tableNumber } from '../state.ts'
import { named, type Piece, piecesOf } from './mentions.ts'
import { ask, orderedAlone, type Said, say, talk } from './talk.ts'
import { canHear, isListening, toggleVoice } from './voice.ts'

/**
 * The draft lives outside the panel, so it is still there after the keyboard row is hidden or the
 * chat is closed and opened again.
 */
let typed = ''
/**
 * Without speech recognition there is no microphone button, so the typing row is open from the
 * start.
 */
let isTyping = !canHear

/**
 * Greets only while nothing has been said, so opening the chat again continues the same talk. The
 * greeting is an ordinary entry of `talk` and therefore also goes along as history with the first
 * questions.
 */
export function openChat() {
  if (!talk.length)
    say('ai', `¡Hola! Soy ${page.assistantName}, tu chef personal. 👨‍🍳 ¿En qué puedo ayudarte hoy?`)
  // The talk, the busy state and `isTyping` are read inside this function, so each call of it
  // draws them as they are then.
  openLayer(close =>
    dialogBox(
      { title: 'TarvoBot AI', close, look: 'modal', id: 'ai-chat' },
      html`<div class="modal-box flex size-full max-h-none max-w-2xl flex-col rounded-none bg-base-200 p-0">
        <header class="flex items-center gap-2 bg-base-100 px-2 py-2">
          ${iconButton('arrow_back', 'Volver a la carta', close)}
          <div class="min-w-0 flex-1">
            <h2 class="leading-tight font-bold">TarvoBot AI</h2>
            <p class="text-sm leading-tight opacity-75">Asistente Virtual</p>
          </div>
          <p class="max-w-36 truncate rounded-full bg-base-200 px-3 py-1.5 text-sm font-medium">Mesa ${tableNumber()}</p>
        </header>
        <div id="chat-messages" class="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto overscroll-contain p-4" role="log" aria-live="polite" tabindex="0">
          ${talk.map(message)}
          ${isBusy('assistant') ? html`<p class="animate-pulse opacity-75" ${ref(intoView)}>${page.assistantName} está pensando...</p>` : nothing}
        </div>
        ${suggestions()} ${isTyping ? typingRow() : nothing} ${controls(close)}
      </div>`,
    ),
  )
}

// ---------------------------------------------------------------- what was said

const message = ({ role, text }: Said) =>
  role === 'user'
    ? html`<p
        class="max-w-[85%] self-end rounded-box rounded-ee-sm bg-primary px-4 py-2.5 whitespace-pre-line text-primary-content wrap-anywhere"
        ${ref(intoView)}
      >${text}</p>`
    : answer(piecesOf(text))

/**
 * The same pieces are used twice: `worded` writes them as text, and `named` looks up the cards
 * beneath. A dish that is not on offer, say "[[Sushi]]", is still written in bold but gets no
 * card. Dishes sold only within set menus get none either, because `orderedAlone` leaves them out.
 */
const answer = (pieces: Piece[]) => html`
  <div class="flex gap-2.5" ${ref(intoView)}>
    <span class="grid size-9 shrink-0 place-items-center rounded-full bg-primary text-primary-content">${icon('smart_toy', 'text-xl')}</span>
    <div class="grid min-w-0 flex-1 gap-3">
      <div>
        <p class="text-xs font-semibold tracking-wide uppercase opacity-75">${page.assistantName}</p>
        <p class="whitespace-pre-line wrap-anywhere" dir="auto">${pieces.map(worded)}</p>
      </div>
      ${dishCards(named(pieces, 'dish', orderedAlone()))} ${named(pieces, 'menu', menusOfferedNow()).map(menuCard)}
    </div>
  </div>`

/**
 * The kinds "text" and "price" fall through to the bare words, so "[[6,50 €]]" reads as a plain
 * 6,50 € without its brackets. The words are inserted as text by lit, so HTML in an answer shows
 * as characters and is not rendered.
 */
const worded = ({ kind, text }: Piece) =>
  kind === 'dish' || kind === 'menu'
    ? html`<b class="text-primary">${text}</b>`
    : kind === 'strong'
      ? html`<b>${text}</b>`
      : kind === 'em'
        ? html`<i class="opacity-75">${text}</i>`
        : text

/**
 * Gives nothing at all for an answer without known dishes, which avoids an empty scrolling list
 * under the text.
 */
const dishCards = (products: Product[]) =>
  products.length
    ? html`<ul class="flex gap-2.5 overflow-x-auto pb-1">
        ${products.map(
          product => html`<li class="w-36 shrink-0">
            <button class="w-full overflow-hidden rounded-box bg-base-100 text-start" @click=${() => showProductDetails(product.id)}>
              ${dishPhoto(product, 'h-24 w-full')}
              <span class="block truncate px-2.5 pt-2 font-semibold">${product.nombre}</span>
              <span class="block px-2.5 pb-2">${priceOf(product)}</span>
            </button>
          </li>`,
        )}
      </ul>`
    : nothing

/**
 * Cards come only from `menusOfferedNow`, so a menu that the answer names outside its offer stays
 * a bold word that cannot be tapped.
 */
const menuCard = (menu: OfferedMenu) => html`
  <button class="flex items-center gap-3 rounded-box bg-base-100 p-3 text-start" @click=${() => openDynamicMenu(menu)}>
    ${icon('restaurant_menu', 'text-2xl text-primary')}
    <span class="min-w-0 flex-1">
      <span class="block font-semibold wrap-anywhere">${menu.nombre}</span>
      <span class="block text-sm opacity-75">Toca para ver los platos y elegir</span>
    </span>
    <strong>${formatPrice(menu.precio_base)}</strong>
  </button>`

/** Each new message is scrolled to, within the conversation. */
const intoView = (said?: Element) =>
  said && requestAnimationFrame(() => said.parentElement?.scrollTo({ top: said.parentElement.scrollHeight }))

// ---------------------------------------------------------------- asking

const prompts = {
  '¿Qué me recomiendas?': '¿Qué me recomiendas?',
  'Comer ligero': 'Quiero comer ligero',
  'Sin gluten': '¿Platos sin gluten?',
  Vegano: '¿Qué platos son veganos?',
  'Los más pedidos': '¿Cuáles son los platos más populares?',
}

/**
 * The key is what the button shows and the value is what gets asked: "Comer ligero" sends "Quiero
 * comer ligero". The question skips the typing row, so a draft there is kept.
 */
const suggestions = () => html`
  <div class="flex shrink-0 gap-2 overflow-x-auto px-4 py-2 [scrollbar-width:none]">
    ${Object.entries(prompts).map(
      ([label, question]) =>
        html`<button class="btn h-11 rounded-full border-base-300 bg-base-100" @click=${() => ask(question)}>${label}</button>`,
    )}
  </div>`

/**
 * Submitting is handled here, since the browser would otherwise load the page anew. A blank
 * question, or one sent while an answer is pending, returns before `typed` is cleared, so the
 * draft survives. Typing does not redraw, so lit may last have written "" while the field holds
 * words; `live` compares with the field itself, and without it clearing the draft could leave the
 * old words standing.
 */
const typingRow = () => html`
  <form
    id="keyboard-input-area"
    class="flex gap-2 px-4 py-2"
    @submit=${(event: Event) => {
      event.preventDefault()
      const question = typed.trim()
      if (!question || isBusy('assistant')) return
      typed = ''
      ask(question)
    }}
  >
    <input
      id="chat-input"
      class="input input-lg min-w-0 flex-1 text-base"
      placeholder="Escribe tu duda..."
      aria-label="Escribe tu duda..."
      autocomplete="off"
      enterkeyhint="send"
      maxlength=${longestQuestion}
      .value=${live(typed)}
      @input=${({ target }: Event) => {
        typed = (target as HTMLInputElement).value
      }}
    >
    <button class="btn btn-primary btn-lg btn-square" aria-label="Enviar">${icon('send')}</button>
  </form>`

/**
 * The grid has three fixed columns. Where the browser cannot hear, an empty span takes the middle
 * one, so the menu button does not slide into the microphone's place.
 */
const controls = (close: () => void) => html`
  <div class="grid grid-cols-3 items-center justify-items-center bg-base-100 pt-2 pb-[max(.5rem,env(safe-area-inset-bottom))]">
    <button class="btn btn-circle btn-ghost btn-lg" aria-label="Escribir" aria-expanded=${isTyping} @click=${toggleKeyboard}>${icon('keyboard', 'text-2xl')}</button>
    ${canHear ? microphone() : html`<span></span>`}
    <button class="btn btn-circle btn-ghost btn-lg" aria-label="Volver a la carta" @click=${() => close()}>${icon('menu_book', 'text-2xl')}</button>
  </div>`

/**
 * Look, label and icon all follow `isListening`, which changes with a redraw in `turn`; the same
 * button starts and stops.
 */
const microphone = () => html`
  <button
    class="btn btn-circle btn-primary size-16 ${isListening() ? 'animate-pulse ring-8 ring-primary/30' : ''}"
    aria-label=${isListening() ? 'Dejar de escuchar' : 'Preguntar hablando'}
    @click=${toggleVoice}
  >${icon(isListening() ? 'graphic_eq' : 'mic', 'text-3xl')}</button>`

/**
 * The field exists only once the row is drawn, so the focus waits for the next frame after
 * `redraw`. Hiding the row leaves `typed` untouched.
 */
function toggleKeyboard() {
  isTyping = !isTyping
  redraw()
  if (isTyping) requestAnimationFrame(() => document.getElementById('chat-input')?.focus())
}
