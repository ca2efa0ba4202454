/** Says that something could not be read, and offers to try again. What had been read before stays in its place below. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'

export const failed = (words: string, failure: string, retry: () => unknown) =>
  failure
    ? html`<div class="card mb-4 flex-row flex-wrap items-center gap-3 bg-base-100 px-4 py-2" role="alert">
        ${icon('cloud_off', 'opacity-60')}
        <p class="min-w-0 flex-1 basis-52"><b class="font-medium">${words}</b> ${failure}</p>
        <button class="btn" @click=${retry}>🔄 Reintentar</button>
      </div>`
    : nothing
