/** Something to know, beside the sign of its kind. */
import { html } from 'lit-html'
import { icon } from '../shared/icon.ts'

export const note = (sign: string, colour: string, words: unknown) => html`
  <p class="flex items-center gap-3 rounded-field bg-base-200 px-4 py-3 text-sm" role="note">
    ${icon(sign, colour)}<span class="min-w-0">${words}</span>
  </p>`
