/** A deal: what is known of it, what has been done, and what is noted next. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { wholeEuros } from '../../shared/console/written.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { sendOnce } from '../../shared/idempotency-key.ts'
import { agreesToLose, longText, newForm, once, openDialog, stepOutOfDialog } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { dealOf } from './board.ts'

/**
 * One row of the deal's history, typed straight from the table's own row type, so a changed column
 * shows up here at compile time.
 */
type DealEvent = Rows['crm_deal_eventos']

/**
 * Keyed by the `tipo` of an event. `history` draws a middle dot for a type that has no entry here,
 * so a new type still shows.
 */
const signs: Record<string, string> = {
  creado: '✨',
  cambio_stage: '➡',
  nota: '📝',
  llamada: '📞',
  email_saliente: '📧',
  email_entrante: '📬',
  reunion: '📅',
  propuesta_enviada: '📄',
  ganado: '🎉',
  perdido: '❌',
}

/** Activities that people note themselves: the button, and the title of what it stores. */
const activities: Record<string, [button: string, title: string]> = {
  nota: ['📝 Nota', 'Nota interna'],
  llamada: ['📞 Llamada', 'Llamada registrada'],
  email_saliente: ['📧 Email', 'Email enviado'],
  reunion: ['📅 Reunión', 'Reunión registrada'],
}

/** The open deal; empty without one. */
let open = ''
/**
 * Null means the history has not been read yet, while an empty list means the read is over and
 * there is nothing to show. `history` words the two differently.
 */
let events: DealEvent[] | null = null
/**
 * Replaced at each opening, so text typed for one deal cannot end up on the next. The functions
 * below therefore read the variable at the time they run.
 */
let note = newForm('deal-note', { text: '' })

/**
 * Works only for a deal that the board knows; with another id nothing happens. The awaited dialog
 * holds this function until it is closed, so the last line is the clean-up.
 */
export async function openDealModal(id: string) {
  const deal = dealOf(id)
  if (!deal) return
  open = id
  events = null
  note = newForm('deal-note', { text: '' })
  // Has to come after `open` is set, because `readHistory` takes the id from there as soon as it
  // is called. It is not awaited, so the dialog appears at once with the loading text.
  readHistory()
  await openDialog(close => ({
    title: deal.nombre_cuenta,
    size: 'large',
    // Closing asks for consent only when the note holds more than white space. A stored note has
    // been emptied by then and raises no question.
    close: async () => {
      if (!note.values.text.trim() || (await agreesToLose())) close()
    },
    body: html`
        <p class="mb-4 opacity-75">
          ${deal.plan_objetivo ?? ''} · ${deal.valor_mrr}€/mes · ${deal.probabilidad}% prob.
        </p>
        <dl class="mb-6 grid grid-cols-2 gap-x-4 gap-y-3 sm:grid-cols-3">
          ${fact('Valor MRR', wholeEuros(deal.valor_mrr))} ${fact('Probabilidad', `${deal.probabilidad}%`)}
          ${fact('Plan objetivo', deal.plan_objetivo)} ${fact('Cierre estimado', deal.fecha_cierre_estimada)}
          ${fact('Contacto', [deal.contacto_nombre, deal.contacto_email, deal.contacto_telefono].filter(Boolean).join('\n'))}
          ${fact('Origen', deal.origen)} ${fact('Notas', deal.notas, 'col-span-full')}
        </dl>
        <section class="mb-6 grid gap-3">
          ${longText(note, 'text', {
            label: 'Añadir nota o actividad',
            placeholder: "Ej: 'Llamada — quiere 2 semanas para decidir'",
            most: 10_000,
          })}
          <div class="grid grid-cols-2 gap-2 sm:grid-cols-4">
            ${Object.entries(activities).map(
              ([type, [label]]) =>
                html`<button class="btn" @click=${() => addDealNote(type)}>${label}</button>`,
            )}
          </div>
        </section>
        <h3 class="mb-2 font-semibold">Historial</h3>
        ${history()}`,
  }))
  // From here on an answer that is still under way no longer matches in `readHistory`, and
  // `addDealNote` has no deal to write to.
  open = ''
}

/**
 * Null and an empty string both become a dash. `whitespace-pre-line` keeps the line breaks, which
 * the contact needs: its name, email and phone are joined with them.
 */
const fact = (name: string, value: string | null, look = '') => html`<div class="min-w-0 ${look}">
  <dt class="text-sm opacity-75">${name}</dt>
  <dd class="whitespace-pre-line wrap-anywhere">${value || '—'}</dd>
</div>`

async function readHistory() {
  // Kept before the wait, since `open` may name another deal or none when the answer comes.
  const wanted = open
  const { data } = await backendClient
    .from('crm_deal_eventos')
    .select()
    .eq('deal_id', wanted)
    .order('ocurrido_el', { ascending: false })
    .limit(50)
  // Drops the answer for a deal that is no longer the open one; otherwise its events would stand
  // under the wrong name.
  if (wanted !== open) return
  // Without data the list that was already there stays. If there was none, the empty list ends the
  // loading text.
  events = data ?? events ?? []
  redraw()
}

function history() {
  if (!events) return html`<p class="pb-4" role="status">Cargando...</p>`
  if (!events.length) return html`<p class="pb-4">Sin eventos todavía</p>`
  return html`<ol class="grid gap-2 pb-4">
    ${events.map(
      ({
        tipo,
        titulo,
        detalle,
        ocurrido_el,
      }) => html`<li class="flex gap-3 rounded-field bg-base-200 px-3 py-2">
        <span aria-hidden="true">${signs[tipo] ?? '·'}</span>
        <div class="min-w-0 flex-1">
          <p class="flex flex-wrap justify-between gap-x-3">
            ${titulo || tipo} <time class="text-sm opacity-75" datetime=${ocurrido_el}>${stamp(ocurrido_el)}</time>
          </p>
          ${detalle ? html`<p class="text-sm whitespace-pre-line wrap-anywhere opacity-75">${detalle}</p>` : nothing}
        </div>
      </li>`,
    )}
  </ol>`
}

/**
 * Stores the typed text as an activity of the given type, then reads the history again. `type` is
 * a key of `activities`, and the same text field serves all the buttons.
 */
const addDealNote = (type: string) =>
  once(note, async () => {
    if (!open) return
    const detail = note.values.text.trim()
    if (!detail) return showToast('Escribe algo primero', 'error')
    // Serves twice, as part of the key for `sendOnce` and as the arguments of the call, so the two
    // cannot differ. For `llamada` the title is "Llamada registrada"; a type without an entry is
    // its own title.
    const noted = {
      p_deal_id: open,
      p_tipo: type,
      p_titulo: activities[type]?.[1] ?? type,
      p_detalle: detail,
      p_payload: {},
    }
    const { error } = await sendOnce(['note', noted], p_id =>
      backendClient.rpc('crm_add_deal_event', { ...noted, p_id }),
    )
    // Returns before the text is emptied, so after a failure it is still there to be sent again.
    if (error) {
      console.error('[pipeline]', error)
      return showToast(`Error: ${error.message}`, 'error')
    }
    note.values.text = ''
    showToast('Registrado ✓')
    // The new event comes from the server and not from a local copy. The newest are read first, so
    // it appears at the top.
    await readHistory()
  })
publish({ openDealModal, closeDealModal: stepOutOfDialog, addDealNote })
