/** How something stands, in a word and its colour. */
import { html } from 'lit-html'

export type StateLook = [words: string, look: string]

export const stateBadge = ([words, look]: StateLook) =>
  html`<span class="badge badge-soft whitespace-nowrap ${look}">${words}</span>`
