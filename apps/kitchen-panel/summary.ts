/** How many portions of each dish are to be made, as it was when the drawer was opened. */
import { html, nothing } from 'lit-html'
import { openDrawer } from './drawer.ts'
import { liveOrders } from './live.ts'
import { type Portions, portionsToMake } from './portions.ts'
import { routesToSelection } from './selection.ts'
import { page } from './state.ts'

/**
 * Counts the portions still to be made and shows them in a drawer, split into dishes being
 * prepared and dishes of courses still waiting. The counting is done once, before the drawer
 * opens; the callback only lays out those two lists, so orders that change later leave an open
 * drawer as it is. When both lists are empty, one sentence stands in for the sections.
 */
export function showSummary() {
  // A selected id without a loaded station is shown as the id itself.
  const stations = [...page.selectedStations].map(id => page.stationsById.get(id)?.nombre ?? id)
  const { preparing, waiting } = portionsToMake(liveOrders(), routesToSelection, ({ grupo }) =>
    page.sizeGroups.has(grupo),
  )
  openDrawer(() => ({
    title: stations.length ? `Resumen — ${stations.join(' + ')}` : 'Resumen Global',
    body:
      preparing.length || waiting.length
        ? [section('EN PREPARACIÓN', preparing), section('PRÓXIMOS PASES (EN ESPERA)', waiting, 'opacity-60')]
        : html`<p class="py-12 text-center text-lg">No hay platos pendientes en este momento</p>`,
    foot: 'Resumen total platos pendientes',
  }))
}

/**
 * An empty list gives nothing at all, so no heading stands without dishes.
 */
const section = (title: string, dishes: Portions, look = '') =>
  dishes.length
    ? html`<section class="mb-6 ${look}">
        <h3 class="py-2 text-sm font-bold tracking-wide text-accent">${title}</h3>
        <ul class="divide-y divide-base-300">
          ${dishes.map(
            ([dish, portions]) => html`<li class="flex items-baseline gap-4 py-3 text-lg leading-snug">
              <span class="min-w-0 flex-1 wrap-break-word">${dish}</span><b class="money text-2xl">${portions}</b>
            </li>`,
          )}
        </ul>
      </section>`
    : nothing
