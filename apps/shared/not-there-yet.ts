/** Stands in for a staff app, or a part of one, that this version does not have. */
import { html } from 'lit-html'
import { startDrawing } from './draw.ts'
import { icon } from './icon.ts'
import logo from './logo.svg'
import { addressOf, panelsFor } from './panels.ts'
import type { StaffSession } from './session.ts'

const there = ['admin-panel', 'waiter-panel', 'kitchen-panel', 'cashier-panel']

export const notThereYet = (what: string, ways: unknown = '') => html`
  <div class="mx-auto flex max-w-md flex-col items-center gap-4 px-4 py-16 text-center">
    ${icon('construction', 'text-5xl opacity-50')}
    <h1 class="text-2xl font-bold">${what} todavía no está disponible</h1>
    <p>Llegará con una próxima versión de Zantivo.</p>
    ${ways}
  </div>`

/** The whole app is missing: the page shows the way to the others. */
export function showNotThereYet(app: string, { roles }: StaffSession) {
  const ways = panelsFor(roles)
    .filter(panel => there.includes(panel.key))
    .map(
      ({ key, sign, label }) =>
        html`<a class="btn btn-lg btn-block bg-base-100" href=${addressOf(key)}>
          <span aria-hidden="true">${sign}</span>${label}
        </a>`,
    )
  startDrawing(
    () => html`
      <header class="flex items-center gap-3 bg-base-100 px-4 py-3 shadow-xs">
        <img class="size-9 rounded-xl object-contain" src=${logo} alt="" data-brand-logo />
        <p class="min-w-0 flex-1 truncate font-display font-bold" data-brand-name>Zantivo</p>
        <div id="zv-topbar-slot"></div>
      </header>
      <main>${notThereYet(app, ways)}</main>`,
  )
}
