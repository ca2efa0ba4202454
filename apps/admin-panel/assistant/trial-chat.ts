/** A conversation with the assistant as its settings stand in the form, stored or not. It lasts as long as the page. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { longestQuestion } from '../../../domain/menu-assistant.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { isBusy, once } from '../../shared/kit/index.ts'
import { products } from '../catalogue.ts'
import { editProduct } from '../menu/products/form.ts'
import { page } from '../state.ts'
import { keyNote } from './key.ts'
import { form } from './settings.ts'

interface Said {
  role: 'user' | 'ai'
  text: string
  /** The question was not answered, and the assistant does not hear of it again. */
  isLost?: boolean
}

let talk: Said[] = []
let typed = ''

/**
 * Makes a new list but keeps the same objects in it, which lets `sendDemoChatMessage` mark a
 * question after it was added.
 */
const add = (...said: Said[]) => {
  talk = [...talk, ...said]
  redraw()
}

export const sendDemoChatMessage = () =>
  once('trial-chat', async () => {
    const message = typed.trim()
    if (!message) return
    const question: Said = { role: 'user', text: message }
    // Taken before the question joins the talk, because the question travels separately as
    // `message` and would otherwise be sent twice. Lost entries are dropped first, so the six are
    // the last that count: three questions with their answers.
    const history = talk.filter(({ isLost }) => !isLost).slice(-6)
    // The field is emptied before the answer comes; `message` already holds the text.
    typed = ''
    add(question)
    // Sends the form as it stands, with a newly typed key if there is one. The chosen dishes go
    // along by name as well as by id; while `products` has no rows, `priority_dishes` is
    // undefined.
    const { data, error } = await backendClient.functions.invoke('tarvo-bot-chat-final', {
      message,
      history,
      local_id: page.adminLocalId,
      config: {
        ...form.values,
        priority_dishes: products.rows
          ?.filter(({ id }) => form.values.priority_ids.includes(id))
          .map(({ nombre }) => nombre),
      },
    })
    // Changes the very object that stands in `talk`. After a failure both the question and the
    // error shown as its answer are marked, so the next history has neither.
    question.isLost = Boolean(error)
    add(
      error
        ? { role: 'ai', text: `❌ Error: ${error.message}`, isLost: true }
        : { role: 'ai', text: data.text || 'Ups, TarvoBot no sabe qué decir.' },
    )
  })

/** Dishes that the answer names open in their form. */
function formatBotReply(text: string) {
  const named = (name: string) => {
    // Capitals and outer spaces do not matter, but accents do. A name that matches no dish is only
    // shown in bold.
    const wanted = name.trim().toLowerCase()
    const product = products.rows?.find(({ nombre }) => nombre.trim().toLowerCase() === wanted)
    return product
      ? html`<button class="btn btn-soft btn-primary my-0.5 h-auto min-h-11 px-3 py-1" @click=${() => editProduct(product.id)}>
          ${name}
        </button>`
      : html`<b>${name}</b>`
  }
  // Splitting by a pattern with a group keeps what the group caught, at the odd places. "Prueba
  // [[Paella]] hoy" gives "Prueba ", "Paella" and " hoy", and place 1 goes to `named`. The
  // asterisks go first, so they cannot end up in a name.
  return text
    .replaceAll('*', '')
    .split(/\[\[(.+?)\]\]/)
    .map((part, place) => (place % 2 ? named(part) : part))
}

/**
 * The greeting is drawn here and is not part of `talk`, so it is never sent as history. The input
 * needs `live` because the user changes its value between drawings: lit-html would otherwise
 * compare with the last value it drew and might not empty the field after sending.
 */
export const trialChat = () => html`
  <section class="card min-w-0 gap-3 bg-base-100 p-5 xl:sticky xl:top-18" aria-label="TarvoBot Demo">
    <header>
      <h2 class="text-lg font-semibold">TarvoBot Demo</h2>
      <p class="text-sm opacity-75">Vista previa del chat movil</p>
    </header>
    ${
      form.values.openrouter_api_key
        ? nothing
        : keyNote('Sin API Key contesta un asistente de prueba.', 'Escríbela en «Inteligencia».')
    }
    <div class="grid h-96 content-start gap-3 overflow-y-auto rounded-box bg-base-200 p-3" role="log" tabindex="0">
      ${bubble({ role: 'ai', text: '¡Hola! Pruebame aqui despues de guardar tus cambios. ✨' })} ${talk.map(bubble)}
      ${isBusy('trial-chat') ? bubble({ role: 'ai', text: '...' }) : nothing}
    </div>
    <form
      class="flex gap-2"
      @submit=${(event: Event) => {
        event.preventDefault()
        sendDemoChatMessage()
      }}
    >
      <input
        class="input min-w-0 flex-1 text-base"
        placeholder="Escribe algo..."
        aria-label="Escribe algo..."
        autocomplete="off"
        maxlength=${longestQuestion}
        .value=${live(typed)}
        @input=${({ target }: Event) => {
          typed = (target as HTMLInputElement).value
        }}
      />
      <button class="btn btn-square btn-soft btn-primary" aria-label="Enviar">🚀</button>
    </form>
  </section>`

/**
 * The text sits tight against the tags because `whitespace-pre-line` would show line breaks of the
 * template. `intoView` is the same function at each drawing, so lit-html calls it for a new bubble
 * and not at every redraw.
 */
const bubble = ({ role, text }: Said) => html`
  <p
    class="w-fit max-w-[85%] rounded-box px-4 py-2 wrap-break-word whitespace-pre-line
      ${role === 'user' ? 'justify-self-end bg-primary text-primary-content' : 'bg-base-100'}"
    ${ref(intoView)}
  >${role === 'user' ? text : formatBotReply(text)}</p>`

/** Only within the conversation: the page stays where it is. */
const intoView = (said?: Element) =>
  requestAnimationFrame(() => said?.parentElement?.scrollTo({ top: said.parentElement.scrollHeight }))
