/** The paper of the trial printers, as it comes out of them, and the switches that stop one. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { redraw, startDrawing } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { showToast } from '../shared/toast.ts'

/**
 * The name is also the last part of the address that stop() writes to.
 */
interface Printer {
  name: string
  paperOut: boolean
  coverOpen: boolean
}

/**
 * The id is both the key in the list and the address of the picture; the text stands in for the
 * picture where it cannot be seen.
 */
interface Ticket {
  id: number
  printer: string
  printedAt: string
  text: string
}

/**
 * load() copies the service's answer over this object, so the names of the lists here must be
 * those in the answer.
 */
const page = {
  printers: [] as Printer[],
  /** Newest first. */
  tickets: [] as Ticket[],
  /** The site runs without trial printers. */
  isOff: false,
}

async function load() {
  const answer = await fetch('/impresora/estado').catch(() => null)
  // Only a 404 means that there are no trial printers. A lost connection or another error leaves
  // isOff false and the lists untouched, so the paper that came out before stays on the screen.
  page.isOff = answer?.status === 404
  if (answer?.ok) Object.assign(page, await answer.json())
  redraw()
}

/**
 * Sends the whole state of the printer with the change laid over it: with the cover closed and {
 * paperOut: true }, the body says paper out and cover closed. The state is read again afterwards,
 * also when the change has failed, so that the lists follow the service and not what was asked
 * for.
 */
async function stop(printer: Printer, change: Partial<Printer>) {
  const answer = await fetch(`/impresora/${printer.name}`, {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ ...printer, ...change }),
  }).catch(() => null)
  if (!answer?.ok) showToast('No se ha podido cambiar la impresora', 'error')
  await load()
}

/**
 * The hour in Spanish notation and in the browser's own time zone; the day is left out.
 */
const time = (at: string) => new Date(at).toLocaleTimeString('es-ES')

const view = () => html`
  <header class="sticky top-0 z-10 bg-base-100 border-b border-base-300 px-4 py-3">
    <h1 class="text-xl font-semibold">Impresoras de prueba</h1>
    <p class="text-sm text-base-content/70">
      ${page.isOff ? 'Este servicio no tiene impresoras de prueba.' : 'Los tickets salen aquí, el último primero.'}
    </p>
    <div class="flex flex-wrap gap-3 mt-3">${page.printers.map(printerCard)}</div>
  </header>
  <main class="flex flex-wrap items-start gap-6 p-4">
    ${repeat(page.tickets, ({ id }) => id, ticketPaper)}
    ${
      page.tickets.length || page.isOff
        ? ''
        : html`<p class="w-full py-16 text-center text-base-content/70">
            Todavía no ha salido ningún ticket. Pon «/impresora/cocina» como dirección de una impresora e imprime.
          </p>`
    }
  </main>
`

/**
 * Each switch changes one field and leaves the other as it was last read. The visible name is
 * hidden from screen readers, because the legend already says it.
 */
const printerCard = (printer: Printer) => html`
  <fieldset class="rounded-box border border-base-300 px-4 py-1 flex flex-wrap items-center gap-x-4">
    <legend class="sr-only">${printer.name}</legend>
    <span class="font-medium flex items-center gap-2" aria-hidden="true">${icon('print')}${printer.name}</span>
    ${printerSwitch('Sin papel', printer.paperOut, paperOut => stop(printer, { paperOut }))}
    ${printerSwitch('Tapa abierta', printer.coverOpen, coverOpen => stop(printer, { coverOpen }))}
  </fieldset>
`

/**
 * The dot binds the property and not the attribute: once somebody has used a checkbox, its
 * attribute no longer decides whether it is on.
 */
const printerSwitch = (name: string, on: boolean, change: (on: boolean) => void) => html`
  <label class="flex items-center gap-2 min-h-11 cursor-pointer text-sm">
    <input type="checkbox" class="toggle toggle-error" .checked=${on}
      @change=${(event: Event) => change((event.target as HTMLInputElement).checked)}>
    ${name}
  </label>
`

/**
 * Tickets are keyed by id in the view, so a new one at the front leaves the elements and pictures
 * of the others in place.
 */
const ticketPaper = ({ id, printer, printedAt, text }: Ticket) => html`
  <figure class="w-80 max-w-full">
    <figcaption class="flex justify-between text-sm text-base-content/70 mb-1">
      <span>${printer}</span><time datetime=${printedAt}>${time(printedAt)}</time>
    </figcaption>
    <img class="w-full shadow-md" src="/impresora/papel/${id}" alt=${text}>
  </figure>
`

startDrawing(view)
// Awaited, because isOff is known only after the first answer, and without trial printers no
// connection is to be opened.
await load()
if (!page.isOff) {
  // A message is just a signal: its content is not read, and load() fetches the whole state.
  // EventSource connects again by itself and each time fires onopen, so that a gap is made up for.
  // The first onopen also covers what was printed between the first load and the connection.
  const news = new EventSource('/impresora/avisos')
  // a connection that was lost may have missed some
  news.onopen = load
  news.onmessage = load
}
