/** A campaign at a glance. */
import { html, nothing } from 'lit-html'
import { type Campaign, triggers } from '../../../../domain/campaigns.ts'
import type { Segment } from '../../../../domain/segments.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel } from '../../../shared/kit/index.ts'
import { segmentBadge } from '../looks.ts'
import { deleteCampaign, duplicateCampaign, figures, rate, toggleCampaignState } from './campaigns.ts'
import { openCampaignEditor } from './editor.ts'

/**
 * Draws one campaign as a card, with its state, audience or trigger, results and buttons. Its
 * kind, automatic or manual, decides the sign, the description and the chips. The campaign is
 * passed in, but the results are looked up by its id in the shared figures, so a redraw after a
 * load is enough to renew them. The buttons hand over to the editor or to the actions in
 * campaigns.ts. A state without a colour here, such as "borrador", gets a plain badge.
 */
const stateLooks: Record<string, string> = {
  activa: 'badge-success',
  pausada: 'badge-warning',
  enviada: 'badge-info',
}

/**
 * The busy label on the delete button uses the campaign's id, the same key under which pausing,
 * activating and duplicating run, so it shows those at work too.
 */
export const campaignCard = (campaign: Campaign) => html`
  <article class="card h-full gap-3 bg-base-100 p-4">
    <div class="flex items-center gap-3">
      <span class="grid size-12 shrink-0 place-items-center rounded-field bg-base-200 text-2xl" aria-hidden="true">
        ${isAutomatic(campaign) ? (triggerOf(campaign)?.sign ?? '🔄') : '📤'}
      </span>
      <div class="min-w-0 flex-1">
        <h2 class="line-clamp-2 text-lg leading-snug font-semibold wrap-anywhere" title=${campaign.nombre}>
          ${campaign.nombre || 'Sin nombre'}
        </h2>
        <p class="mt-1 flex gap-1.5">
          <span class="badge badge-soft ${stateLooks[campaign.estado] ?? ''}">${campaign.estado}</span>
          <span class="badge badge-outline">${isAutomatic(campaign) ? 'AUTO' : 'MANUAL'}</span>
        </p>
      </div>
    </div>
    <div class="flex-1 text-sm">
      <p>${about(campaign)}</p>
      <p class="mt-2 flex flex-wrap gap-1.5">${chips(campaign)}</p>
    </div>
    ${outcome(campaign)}
    <footer class="flex flex-wrap gap-2">
      <button class="btn flex-1" @click=${() => openCampaignEditor(campaign)}>${icon('edit')} Editar</button>
      ${stateButton(campaign)}
      <button
        class="btn btn-square"
        title="Duplicar"
        aria-label="Duplicar: ${campaign.nombre}"
        @click=${() => duplicateCampaign(campaign)}
      >${icon('content_copy')}</button>
      <button
        class="btn btn-square"
        title="Eliminar"
        aria-label="Eliminar: ${campaign.nombre}"
        @click=${() => deleteCampaign(campaign)}
      >${busyLabel(campaign.id, icon('delete'), '')}</button>
    </footer>
  </article>`

/**
 * Any other tipo is treated as manual throughout the card.
 */
const isAutomatic = ({ tipo }: Campaign) => tipo === 'automatica'

/**
 * Gives undefined for a type that triggers does not know. Callers therefore bring their own
 * fallback: "🔄" for the sign, "general" or "General" for the label.
 */
const triggerOf = ({ trigger_tipo }: Campaign) => triggers[trigger_tipo ?? '']

function about(campaign: Campaign) {
  const { trigger_dias, audiencia_segmentos } = campaign
  if (isAutomatic(campaign))
    return `Se envia cuando el cliente lleva ${trigger_dias} dias sin actividad (${triggerOf(campaign)?.label ?? 'general'})`
  // An empty audience joins to an empty text, which is why "Sin audiencia" takes over; two
  // segments are shown with a comma between them.
  return `Campaña manual — ${audiencia_segmentos.join(', ') || 'Sin audiencia'}`
}

/**
 * The cast only satisfies the compiler; the stored segment names are not checked here.
 */
const chips = (campaign: Campaign) =>
  isAutomatic(campaign)
    ? html`<span class="badge">${triggerOf(campaign)?.label ?? 'General'}</span>`
    : campaign.audiencia_segmentos.map(segment => segmentBadge(segment as Segment))

function outcome({ id }: Campaign) {
  // A campaign without an entry, for instance before the figures have arrived, is shown with
  // zeros.
  const { enviados = 0, abiertos = 0, pendientes = 0, fallidos = 0 } = figures.of.get(id) ?? {}
  // With 40 sent and 10 opened it reads "Aperturas: 10 (25%)". Before the first mail is sent the
  // openings are left out, while the sent count stands even at 0.
  return html`<p class="flex flex-wrap gap-x-4 gap-y-1 text-sm tabular-nums">
    <span>Enviados: <b>${enviados}</b></span>
    ${enviados ? html`<span>Aperturas: <b>${abiertos}</b> (${rate(abiertos, enviados)}%)</span>` : nothing}
    ${pendientes ? html`<span class="text-info">En camino: <b>${pendientes}</b></span>` : nothing}
    ${fallidos ? html`<span class="text-error">No entregados: <b>${fallidos}</b></span>` : nothing}
  </p>`
}

/**
 * Offers the one change that fits the state: an active campaign can be paused, and a paused one or
 * an automatic draft activated. A manual draft and a sent campaign get no button here. The click's
 * detail is 1 for a single click and 2 for the second of a double one, which is dropped; a press
 * by keyboard has 0 and passes.
 */
function stateButton(campaign: Campaign) {
  const { estado } = campaign
  // the second click of a double one would undo the first
  const to = (next: string, words: string, sign: string) =>
    html`<button
      class="btn flex-1"
      @click=${({ detail }: MouseEvent) => detail < 2 && toggleCampaignState(campaign, next)}
    >${icon(sign)} ${words}</button>`
  if (estado === 'activa') return to('pausada', 'Pausar', 'pause')
  if (estado === 'pausada' || (estado === 'borrador' && isAutomatic(campaign)))
    return to('activa', 'Activar', 'play_arrow')
  return nothing
}
