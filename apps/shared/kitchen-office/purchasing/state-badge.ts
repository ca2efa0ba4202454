/** Where an order stands, in a word and a colour. */
import { html } from 'lit-html'

const colours: Record<string, string> = { enviado: 'badge-info', recibido: 'badge-success' }

export const stateBadge = (state: string, look = '') =>
  html`<span class="badge font-semibold capitalize ${colours[state] ?? 'badge-neutral'} ${look}">${state}</span>`
