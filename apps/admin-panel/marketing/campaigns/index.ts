/** E-mails to the members of the club: automatic ones, and those that the owner launches. */
import { html } from 'lit-html'
import type { Campaign } from '../../../../domain/campaigns.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { listView } from '../../../shared/kit/index.ts'
import { loadRestaurant } from '../../restaurant.ts'
import type { View } from '../../view.ts'
import { loadClub } from '../club.ts'
import { figures, campaigns as list, openCampaigns, rate } from './campaigns.ts'
import { campaignCard } from './card.ts'
import { openCampaignEditor } from './editor.ts'
import { mailing } from './mailing.ts'
import { openAISuggestions } from './suggestions.ts'

/**
 * The key is also the value of `chosen`. The groups overlap, as the last one looks at `estado` and
 * the two before it at `tipo`: a manual draft is found under both Manuales and Borradores.
 */
const filters: Record<string, { label: string; holds: (campaign: Campaign) => boolean }> = {
  todas: { label: 'Todas', holds: () => true },
  automatica: { label: 'Automaticas', holds: ({ tipo }) => tipo === 'automatica' },
  manual: { label: 'Manuales', holds: ({ tipo }) => tipo === 'manual' },
  borrador: { label: 'Borradores', holds: ({ estado }) => estado === 'borrador' },
}
/**
 * Outside the view, so the choice lasts when the owner goes elsewhere and comes back. It has to be
 * a key of `filters`, because `draw` reads `filters[chosen]` without a check.
 */
let chosen = 'todas'

/**
 * `open` starts the readings without waiting for them, and `draw` shows what there is so far. The
 * restaurant is needed for the letterhead that `sender` puts together, and the club for the
 * audience shown in `mailing`.
 */
export const campaigns: View = {
  open() {
    openCampaigns()
    loadRestaurant()
    loadClub()
  },
  // The button for a new campaign calls `openCampaignEditor` through a function of its own. Passed
  // directly, it would receive the click event as its campaign instead of the empty default.
  draw: () => html`
    <div class="mb-4 flex flex-wrap items-end gap-3">
      <div class="min-w-0 flex-1 basis-60">
        <h2 class="text-2xl font-bold">Campañas de Email</h2>
        <p class="opacity-75">Automaticas y manuales</p>
      </div>
      <button class="btn max-sm:flex-1" @click=${openAISuggestions}>${icon('auto_awesome')} IA Sugiereme</button>
      <button class="btn btn-primary max-sm:flex-1" @click=${() => openCampaignEditor()}>${icon('add')} Nueva Campaña</button>
    </div>
    ${totals()}
    <div class="my-4 flex flex-wrap gap-2" role="group" aria-label="Mostrar">
      ${Object.entries(filters).map(
        ([key, { label }]) => html`<button
          class="btn ${key === chosen ? 'btn-primary' : 'bg-base-100'}"
          aria-pressed=${key === chosen}
          @click=${() => {
            chosen = key
            redraw()
          }}
        >${label}</button>`,
      )}
    </div>
    ${listView(list, {
      draw: campaignCard,
      filter: filters[chosen].holds,
      look: 'grid gap-4 md:grid-cols-2 2xl:grid-cols-3',
      loading: 'Cargando campañas...',
      skeleton: 'h-60',
      empty: 'Aun no tienes campañas',
      sign: 'campaign',
      next: html`<p class="opacity-75">Crea tu primera campaña o deja que la IA te sugiera una.</p>`,
    })}
    ${mailing()}`,
}

/**
 * Adds up the figures of all campaigns, whichever filter is chosen.
 */
function totals() {
  const all = [...figures.of.values()]
  // The opening rate is taken from the sums, so large campaigns weigh more: 1 opened of 10 and 90
  // of 190 give 91 of 200, not the average of two rates.
  const sum = (what: 'enviados' | 'abiertos') => all.reduce((total, one) => total + one[what], 0)
  const sent = sum('enviados')
  // The keys are the words on the cards, in this order. With nothing sent there is a dash in place
  // of a rate, which avoids dividing by zero.
  const shown = {
    'Total enviados': sent.toLocaleString('es-ES'),
    'Tasa apertura': sent ? `${rate(sum('abiertos'), sent)}%` : '—',
    Bajas: figures.unsubscribed.toLocaleString('es-ES'),
  }
  return html`<dl class="grid grid-cols-3 gap-3 lg:gap-4">
    ${Object.entries(shown).map(
      ([words, value]) => html`<div class="card bg-base-100 p-3 sm:p-5">
        <dt class="text-sm opacity-75">${words}</dt>
        <dd class="money text-2xl sm:text-3xl">${value}</dd>
      </div>`,
    )}
  </dl>`
}
