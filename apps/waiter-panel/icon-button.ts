/** A button that shows only a sign; its words are read out, and shown where a mouse rests. */
import { html } from 'lit-html'
import { icon } from '../shared/icon.ts'

export const iconButton = (sign: string, words: string, use: () => void, look = '') => html`
  <button class="btn btn-ghost btn-square ${look}" aria-label=${words} title=${words} @click=${use}>${icon(sign)}</button>`
