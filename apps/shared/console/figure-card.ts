/** A card with one number that matters, and what it counts. */
import { html, nothing } from 'lit-html'

export const figureCard = (name: string, figure: unknown, more = '') => html`
  <div class="card min-w-0 bg-base-100 px-4 py-4 sm:px-5">
    <p class="text-sm font-medium wrap-anywhere">${name}</p>
    <p class="money truncate text-2xl sm:text-3xl font-bold">${figure}</p>
    ${more ? html`<p class="text-sm opacity-75">${more}</p>` : nothing}
  </div>`
