/** A photo or a PDF of a document becomes an expense. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { icon } from '../../../shared/icon.ts'
import { choices } from '../../../shared/kit/index.ts'
import { chosenFile } from '../../../shared/kit/picture.ts'
import { keyNote, loadAiKey } from '../../assistant/key.ts'
import type { Tab } from '../tab.ts'
import { pending, review, scanGestorInvoice } from './reading.ts'
import { result } from './result.ts'

/**
 * Draws from two shared states: `review`, the owner's answers, and `pending`, the document under
 * way. `scanGestorInvoice` replaces or fills `pending` and redraws, which moves the card on the
 * right from waiting to reading to the result.
 */
export const uploadTab: Tab = {
  open: loadAiKey,
  draw: () => html`
    <div class="mb-4 flex flex-wrap items-end gap-x-6 gap-y-3">
      ${choices(review, 'tipo', {
        label: 'Tipo de documento',
        options: { factura: '📄 Factura completa', ticket: '🧾 Ticket simplificado' },
      })}
      <a class="btn btn-ghost" href="#gestor-digital/recurrentes">🔁 Gasto recurrente →</a>
    </div>
    <div class="grid items-start gap-4 lg:grid-cols-2">
      ${upload()}
      <section class="card min-w-0 scroll-mt-20 bg-base-100 p-5" aria-label="Documento" aria-busy=${isReading()}>
        ${pending.read ? html`<div ${ref(comeIntoView)}>${result(pending.read)}</div>` : isReading() ? reading() : idle()}
      </section>
    </div>`,
}

/**
 * True from the choice of a file until there is a reading or a failure. A failure may keep its
 * file, so the file alone does not mean that reading goes on.
 */
const isReading = () => Boolean(pending.file && !pending.read && !pending.failure)

/**
 * The input is only visually hidden inside its label, so the label acts as the button and shows
 * the focus. Once a document has been read the button loses its main colour, but another file can
 * still be chosen.
 */
const upload = () => html`
  <section class="card justify-items-center gap-4 bg-base-100 p-5 text-center sm:p-8">
    <h2 class="text-xl font-bold">Subida Inteligente</h2>
    <p class="opacity-75">
      Sube una <b>foto</b> o un <b>PDF</b> del documento. La IA extrae proveedor, impuestos y productos automáticamente.
    </p>
    <label
      class="btn btn-lg relative has-focus-visible:outline-2 has-focus-visible:outline-offset-2 ${pending.read ? '' : 'btn-primary'}"
    >
      <input
        class="sr-only"
        type="file"
        accept="image/*,application/pdf,.pdf,.heic,.heif,.webp"
        @change=${(event: Event) => scanGestorInvoice(chosenFile(event))}
      />
      ${icon('upload_file')} SUBIR FOTO O PDF
    </label>
    <p class="text-sm opacity-75">Acepta JPG · PNG · HEIC · WEBP · PDF</p>
    <div class="text-left">
      ${keyNote('Sin API Key lee un lector de prueba, que solo conoce un documento de muestra.')}
    </div>
  </section>`

/** On a phone the card stands below what is seen, or its head, with the supplier and the warnings, above. */
const comeIntoView = (shown?: Element) =>
  requestAnimationFrame(() => {
    // lit calls a ref with undefined when the element goes away; then there is no card, `top` is 0
    // and nothing scrolls. As the function stays the same between draws, it runs when the element
    // appears and not at each redraw.
    const card = shown?.closest('section')
    const top = card?.getBoundingClientRect().top ?? 0
    // In a window 900 high the limit is 300: a card starting at 400 or at -10 is scrolled to, one
    // at 200 stays where it is.
    if (top < 0 || top > innerHeight / 3) card?.scrollIntoView()
  })

/**
 * The ref brings the card into view as soon as reading begins; the result has a ref of its own and
 * does so again.
 */
const reading =
  () => html`<p class="grid justify-items-center gap-4 py-12 text-center" role="status" ${ref(comeIntoView)}>
  <span class="loading loading-ring loading-xl"></span>
  La IA está analizando los impuestos...
</p>`

/**
 * Shown before a document, after a failure and after storing. Reading again is offered only if the
 * failure left the file in `pending`. The first line of the outcome stands out; more than one line
 * means that the catalogue reported on products, and only then is the link to it shown.
 */
const idle = () => html`<div class="grid justify-items-center gap-3 py-10 text-center" role="status">
  ${pending.failure ? html`<p class="font-medium text-error wrap-anywhere">${pending.failure}</p>` : nothing}
  ${
    pending.failure && pending.file
      ? html`<button class="btn btn-primary" @click=${() => scanGestorInvoice(pending.file)}>Volver a leer</button>`
      : nothing
  }
  ${pending.outcome.map((line, nth) => html`<p class=${nth ? '' : 'font-medium'}>${line}</p>`)}
  ${
    pending.outcome.length > 1
      ? html`<a class="btn btn-sm" href="#gestor-digital/catalogo">Ver catálogo →</a>`
      : nothing
  }
  <p class="opacity-75">Esperando documento...</p>
</div>`
