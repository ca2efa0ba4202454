/** What stands in the place of rows that are not there. */
import { html, nothing } from 'lit-html'
import { icon } from '../icon.ts'

export const panel = (sign: string, words: string, more: unknown = '', next: unknown = nothing) => html`
  <div class="card items-center gap-3 bg-base-100 px-6 py-12 text-center">
    ${icon(sign, 'text-5xl opacity-50')}
    <p class="text-lg font-medium">${words}</p>
    ${more ? html`<p class="opacity-75">${more}</p>` : nothing} ${next}
  </div>`

/** Something could not be read. What had been read before stays in its place below. */
export function notRead(
  words: string,
  failure: string,
  load: () => unknown,
  { isThere = true, look = 'mb-4' } = {},
) {
  if (!failure) return nothing
  const again = html`<button class="btn" @click=${load}>🔄 Reintentar</button>`
  if (!isThere) return panel('cloud_off', words, failure, again)
  return html`<div class="card flex-row flex-wrap items-center gap-3 bg-base-100 px-4 py-2 ${look}" role="alert">
    ${icon('cloud_off', 'opacity-60')}
    <p class="min-w-0 flex-1 basis-52"><b class="font-medium">${words}</b> ${failure}</p>
    ${again}
  </div>`
}
