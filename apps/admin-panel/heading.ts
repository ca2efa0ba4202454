/** The head of a view: what it is, and its one main button. */
import { html } from 'lit-html'

export const heading = (title: string, line: string, action: unknown = '') => html`
  <div class="mb-5 flex flex-wrap items-end gap-x-6 gap-y-3">
    <div class="min-w-0 flex-1 basis-72">
      <h1 class="text-3xl font-bold">${title}</h1>
      <p class="opacity-75">${line}</p>
    </div>
    ${action}
  </div>`
