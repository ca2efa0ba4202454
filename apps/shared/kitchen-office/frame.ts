/** The frame of the kitchen's office: the way back to its app, and the tabs. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'
import { showWhole } from '../kit/address.ts'
import { type Host, office } from './state.ts'

/** Opens the office of a restaurant in an app. */
export function openOffice(host: Host, restaurantId: string, tab: string) {
  // Has to come before the tab is switched, because the tabs are looked up in this host.
  Object.assign(office, { host, restaurantId })
  switchTab(tab)
}

export function switchTab(tab: string) {
  // A newly chosen tab starts with its list in front, not with a detail that was open in the last
  // one. The id of the open dish is not touched.
  Object.assign(office, { tab, isDetailShown: false })
  // Not waited for: the tab is drawn at once with what is there, and its loading draws again when
  // it is done. A tab without this step, or a key the host doesn't have, is passed over.
  office.host?.tabs[tab]?.open?.()
  redraw()
}

export function kitchenOffice() {
  const { host, tab: shown } = office
  // Until an app has opened the office there are no tabs to draw.
  if (!host) return nothing
  return html`<div class="flex h-full flex-col 2xl:[&_.btn]:text-lg 2xl:[&_.input]:text-xl 2xl:[&_.select]:text-xl 2xl:[&_label]:text-lg">
    <header class="flex items-center gap-2 px-3 py-2 lg:px-4">
      <button class="btn h-12 bg-base-100" @click=${host.close}>${icon('arrow_back')} ${host.wayBack}</button>
      <h1 class="flex-1 text-xl font-bold max-lg:sr-only">Módulo Cocina</h1>
      <nav class="-mr-3 flex min-w-0 gap-1 overflow-x-auto pr-3" aria-label="Cocina">
        ${Object.entries(host.tabs).map(
          ([key, { label, waiting }]) => html`<button
            class="btn h-12 shrink-0 px-3 sm:px-4 ${key === shown ? 'btn-primary' : 'btn-ghost'}"
            aria-current=${key === shown ? 'page' : nothing}
            @click=${() => host.turnTo(key)}
            ${key === shown ? ref(showWhole) : nothing}
          >${label} ${waiting?.()}</button>`,
        )}
      </nav>
    </header>
    <main class="min-h-0 flex-1">${host.tabs[shown]?.draw()}</main>
  </div>`
}
