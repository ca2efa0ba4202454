/** Campaigns that the restaurant's AI suggests for its customers. Each can be gone on with in the editor. */
import { html, nothing } from 'lit-html'
import { triggers } from '../../../../domain/campaigns.ts'
import type { AnswerOf } from '../../../../domain/http-functions/index.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { BackendError } from '../../../shared/backend/request.ts'
import { redraw } from '../../../shared/draw.ts'
import { openDialog } from '../../../shared/kit/index.ts'
import { page } from '../../state.ts'
import { refusalOf } from './ai-writer.ts'
import { openCampaignEditor } from './editor.ts'

/**
 * Tied to the declared answer of the backend function, so when that declaration changes, the code
 * below is checked against it.
 */
type Suggested = AnswerOf<'suggest-campaigns'>
/** Whatever the model has put there. */
type Suggestion = Suggested['sugerencias'][number]

/**
 * The dialog opens at once in its waiting state and is filled in later. Its contents come from a
 * function that reads `suggested` and `failure` anew at each draw, so `ask` only sets these two
 * and calls `redraw`. The promise of the dialog gives the suggestion whose button was pressed.
 */
export async function openAISuggestions() {
  let suggested: Suggested | null = null
  let failure: BackendError | null = null
  const ask = async () => {
    failure = null
    const { data, error } = await backendClient.functions.invoke('suggest-campaigns', {
      local_id: page.adminLocalId,
    })
    suggested = data
    // Without an error this stays null. Title and body both look at `failure` before `suggested`,
    // so a refusal is shown in place of the list.
    failure = error && refusalOf(error)
    redraw()
  }
  // Not awaited, or the dialog would only appear once the model had answered. The request gives
  // way at its first `await`, so the dialog is asked for before any answer is handled.
  ask()
  const chosen = await openDialog<Suggestion>(close => ({
    title: failure
      ? 'Error al generar sugerencias'
      : suggested
        ? '✨ Sugerencias de la IA'
        : 'Analizando tus clientes...',
    close,
    size: 'large',
    body: failure
      ? html`<p class="wrap-anywhere" role="alert">${failure.message}</p>`
      : suggested
        ? list(suggested, close)
        : html`<p class="flex items-center gap-3 py-8" role="status">
            <span class="loading loading-spinner"></span>La IA esta preparando sugerencias personalizadas
          </p>`,
    actions: failure ? html`<button class="btn btn-lg" @click=${() => close()}>Cerrar</button>` : nothing,
  }))
  // Closing without a choice gives nothing to go on with, and the editor then stays shut.
  if (chosen) openCampaignEditor(begun(chosen))
}

/**
 * Model output may hold any type in any field. Strings and numbers pass, so 12 becomes "12" and 0
 * becomes "0"; null, booleans, lists and objects turn into an empty text.
 */
const text = (given: unknown) => (['string', 'number'].includes(typeof given) ? String(given) : '')

/**
 * `choose` is the `close` of the dialog: pressing "Crear" closes it with that suggestion as its
 * result.
 */
const list = ({ clientes, sugerencias }: Suggested, choose: (one: Suggestion) => void) => html`
  <p class="mb-4 opacity-75">Basadas en ${clientes} clientes y su actividad</p>
  <ul class="grid gap-3 pb-4">
    ${sugerencias.map(
      one => html`<li class="card flex-row flex-wrap items-center gap-4 border border-base-300 p-4">
        <span class="text-4xl" aria-hidden="true">${text(one.emoji) || '💡'}</span>
        <div class="min-w-0 flex-1 basis-64">
          <h3 class="text-lg font-semibold wrap-anywhere">${text(one.titulo)}</h3>
          <p class="wrap-anywhere">${text(one.descripcion)}</p>
          <p class="mt-2 flex flex-wrap gap-1.5">
            <span class="badge badge-soft ${urgency[text(one.prioridad)] ?? urgency.media}">${text(one.prioridad)} prioridad</span>
            <span class="badge">${text(one.clientes_afectados)} clientes</span>
          </p>
        </div>
        <button class="btn btn-primary max-sm:w-full" @click=${() => choose(one)}>Crear</button>
      </li>`,
    )}
  </ul>`

/**
 * A priority that is not listed here takes the colour of `media`, though its own word is still
 * shown on the badge.
 */
const urgency: Record<string, string> = {
  alta: 'badge-error',
  media: 'badge-warning',
  baja: 'badge-success',
}

/** Its audience is for the owner to choose. */
function begun({ titulo, asunto_sugerido, tipo, trigger_tipo, trigger_dias }: Suggestion) {
  // Whatever is not exactly "manual" is taken as automatic. A manual campaign gets neither trigger
  // nor days, even when the model sent them.
  const isManual = tipo === 'manual'
  // "7.9" becomes 7. A missing value or words become NaN and null becomes 0; both fail `days > 0`
  // below, so the field is left out.
  const days = Math.trunc(Number(trigger_dias))
  const trigger = text(trigger_tipo)
  return {
    nombre: text(titulo),
    email_asunto: text(asunto_sugerido),
    tipo: isManual ? 'manual' : 'automatica',
    ...(!isManual && trigger in triggers && { trigger_tipo: trigger }),
    ...(!isManual && days > 0 && { trigger_dias: days }),
  }
}
