/** A support conversation as those who answer see it: what was said, and the field for the answer. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { notRead } from '../kit/notice.ts'
import { enterSends } from '../support-chat/enter-sends.ts'
import type { OpenChat } from './open-chat.ts'

/** An entry in the list of conversations. */
export const talkEntry = (isOpen: boolean, open: () => unknown, inside: unknown) => html`
  <button
    class="grid w-full grid-cols-1 gap-1 rounded-box px-4 py-3 text-left ${isOpen ? 'bg-primary/10 ring-1 ring-primary ring-inset' : 'bg-base-100'}"
    aria-current=${isOpen ? 'true' : nothing}
    @click=${open}
  >${inside}</button>`

/** On a phone it lies over the list of conversations. */
export const talkPanel = (isOpen: boolean, inside: unknown) => html`
  <section
    class="flex min-h-0 flex-col bg-base-100 max-md:fixed max-md:inset-0 max-md:z-20 md:card ${isOpen ? '' : 'max-md:hidden'}"
    aria-label="Conversación"
  >${inside}</section>`

/**
 * The messages; `bubbles` is nothing until they have been read. Turned over, the box stays at its end while messages and pictures come
 * in, unless somebody reads further up.
 */
export const talk = ({ failure, readMessages }: OpenChat, bubbles: unknown) => html`
  <div class="flex min-h-0 flex-1 flex-col-reverse overflow-y-auto overscroll-contain px-4 md:px-5" tabindex="0" role="log">
    <div class="mb-auto flex flex-col gap-3 py-4">
      ${notRead('No se han podido leer los mensajes.', failure, readMessages)}
      ${bubbles ?? (failure ? nothing : html`<div class="skeleton h-16 w-2/3" aria-busy="true"></div>`)}
    </div>
  </div>`

interface Bubble {
  /** Its side and colours. */
  look: string
  /** The customer's own words may stand without one. */
  author: string
  words: unknown
  photo?: { address: string | null; look: string }
  more?: unknown
  id?: string
}

/** Something that was said. */
export const bubble = ({ look, author, words, photo, more, id }: Bubble) => html`
  <div id=${id ?? nothing} class="max-w-[85%] rounded-box px-4 py-2.5 ${look}">
    ${author ? html`<p class="text-xs font-semibold">${author}</p>` : nothing}
    <p class="whitespace-pre-line wrap-anywhere">${words}</p>
    ${
      photo?.address
        ? html`<a class="mt-2 block" href=${photo.address} target="_blank" rel="noopener">
            <img class="rounded-field ${photo.look}" src=${photo.address} alt="Foto adjunta" />
          </a>`
        : nothing
    }
    ${more}
  </div>`

interface AnswerField {
  placeholder: string
  send: () => unknown
  /** For its keys. */
  pressed?: (event: KeyboardEvent) => unknown
  before?: unknown
  button: unknown
}

export const answerField = (
  chat: OpenChat,
  { placeholder, send, pressed = enterSends(send), before, button }: AnswerField,
) => html`
  <form
    class="flex items-end gap-2 border-t border-base-300 p-3 pb-[max(.75rem,env(safe-area-inset-bottom))]"
    @submit=${(event: Event) => {
      event.preventDefault()
      send()
    }}
  >
    ${before}
    <textarea
      class="textarea field-sizing-content max-h-40 min-h-11 min-w-0 flex-1 resize-none text-base"
      rows="1"
      placeholder=${placeholder}
      aria-label=${placeholder}
      maxlength="3500"
      ?readonly=${chat.isSending()}
      .value=${live(chat.draft())}
      @input=${({ target }: Event) => chat.write((target as HTMLTextAreaElement).value)}
      @keydown=${pressed}
    ></textarea>
    ${button}
  </form>`
