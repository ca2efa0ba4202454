/** The frame of the kitchen's office: the way back to its app, and the tabs. */
import { html, nothing } from 'lit-html'
import { redraw } from '../draw.ts'
import { icon } from '../icon.ts'
import { type Host, office } from './state.ts'

/** Opens the office of a restaurant in an app. */
export function openOffice(host: Host, restaurantId: string, tab: string) {
  Object.assign(office, { host, restaurantId })
  switchTab(tab)
}

export function switchTab(tab: string) {
  office.tab = tab
  office.host?.tabs[tab]?.open?.()
  redraw()
}

export function kitchenOffice() {
  const { host, tab: shown } = office
  if (!host) return nothing
  return html`<div class="flex h-full flex-col">
    <header class="flex flex-wrap items-center gap-x-3 gap-y-2 px-3 py-2 lg:px-4">
      <button class="btn h-12 bg-base-100" @click=${host.close}>${icon('arrow_back')} ${host.wayBack}</button>
      <h1 class="min-w-0 flex-1 truncate text-xl font-bold">Módulo Cocina</h1>
      <nav class="flex gap-1 max-lg:-mx-3 max-lg:basis-[calc(100%+1.5rem)] max-lg:overflow-x-auto max-lg:px-3" aria-label="Cocina">
        ${Object.entries(host.tabs).map(
          ([key, { label, waiting }]) => html`<button
            class="btn h-12 shrink-0 px-3 sm:px-4 ${key === shown ? 'btn-primary' : 'btn-ghost'}"
            aria-current=${key === shown ? 'page' : nothing}
            @click=${() => host.turnTo(key)}
          >${label} ${waiting?.()}</button>`,
        )}
      </nav>
    </header>
    <main class="min-h-0 flex-1">${host.tabs[shown]?.draw()}</main>
  </div>`
}
