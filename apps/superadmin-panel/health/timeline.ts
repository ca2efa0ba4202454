/** A restaurant's timeline, day by day: what has happened there, and between it and the service. */
import { html, nothing } from 'lit-html'
import { groupBy } from '../../../domain/group-by.ts'
import type { Functions } from '../../../domain/rows.ts'
import { hourAndMinutes } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { openDialog, stepOutOfDialog } from '../../shared/kit/index.ts'

/**
 * Shows in a dialog what has happened at one restaurant, under a heading for each day.
 * openTimelineModal opens it with a loading text, asks the backend for events with a limit of 200,
 * then swaps the body for an error, a note that there is nothing, or the list. `days` groups the
 * events and `entry` draws each one.
 */
type Event = Functions['crm_get_local_timeline']['answer']['eventos'][number]

/**
 * Looked up by an event's fuente. The border classes are written out whole because Tailwind finds
 * class names by reading the source.
 */
const sources: Record<string, [sign: string, colour: string]> = {
  crm_evento: ['✨', 'border-purple-500'],
  comanda: ['📋', 'border-sky-500'],
  pago: ['💳', 'border-green-500'],
  caja: ['🧾', 'border-amber-500'],
  deal: ['🤝', 'border-pink-500'],
  sequence: ['📨', 'border-indigo-500'],
  email_marketing: ['📧', 'border-violet-500'],
}

export async function openTimelineModal(id: string, name: string, about = '') {
  // Local to the call, so a second timeline has a body of its own. The dialog's function below
  // reads it again at each draw.
  let body: unknown = html`<p class="py-8 text-center" role="status">Cargando timeline...</p>`
  // Not awaited, so the request can start while the dialog is already open.
  const closed = openDialog(close => ({
    title: name || '—',
    size: 'large',
    close,
    body: html`<p class="mb-4 wrap-anywhere opacity-75">${about}</p> ${body}`,
  }))
  const { data, error } = await backendClient.rpc('crm_get_local_timeline', { p_local_id: id, p_limit: 200 })
  if (error) console.error('[health]', error)
  // The error comes first, since the events can be counted only when there is an answer.
  body = error
    ? html`<p class="py-8 text-center text-error" role="alert">Error: ${error.message}</p>`
    : data.eventos.length
      ? days(data.eventos)
      : html`<p class="py-8 text-center">Sin actividad registrada todavía</p>`
  // Brings the new body on screen; the assignment alone would leave the loading text standing.
  redraw()
  return closed
}
publish({ openTimelineModal, closeTimelineModal: stepOutOfDialog })

/**
 * Gives weekday, day and month in Spanish, without the year.
 */
const dayOf = (moment: Date) =>
  moment.toLocaleDateString('es-ES', { weekday: 'long', day: 'numeric', month: 'long' })

/** The newest first, as the events come. */
function days(events: Event[]) {
  // setDate carries over month ends: on 1 March it is given 0 and lands on the last day of
  // February.
  const yesterday = new Date()
  yesterday.setDate(yesterday.getDate() - 1)
  // Keyed by toDateString just like the groups below, or HOY and AYER would not be found. The days
  // are those of the browser's time zone.
  const names = { [new Date().toDateString()]: 'HOY', [yesterday.toDateString()]: 'AYER' }
  // toDateString drops the time, so 09:00 and 23:50 of one day share a group. Its text is parsed
  // back into a date for headings other than today and yesterday.
  return [...groupBy(events, ({ ts }) => new Date(ts).toDateString())].map(
    ([day, all]) => html`<section class="mb-5">
      <h3 class="sticky -top-1 mb-2 bg-base-100 py-1 text-sm font-semibold opacity-75">${names[day] ?? dayOf(new Date(day))}</h3>
      <ol class="grid gap-2">${all.map(entry)}</ol>
    </section>`,
  )
}

function entry({ ts, fuente, titulo, detalle }: Event) {
  // A source missing from the table still gets a line, with a dot and a grey border.
  const [sign, colour] = sources[fuente] ?? ['·', 'border-gray-400']
  return html`<li class="flex gap-3 rounded-r-field border-l-4 bg-base-200 px-3 py-2 ${colour}">
    <span aria-hidden="true">${sign}</span>
    <p class="min-w-0 flex-1 wrap-anywhere">
      ${titulo || '—'} ${detalle ? html`<span class="block text-sm opacity-75">${detalle}</span>` : nothing}
    </p>
    <time class="text-sm tabular-nums opacity-75" datetime=${ts}>${hourAndMinutes(new Date(ts))}</time>
  </li>`
}
