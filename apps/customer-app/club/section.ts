/** A part of the club's sheet. */
import { html } from 'lit-html'

export const section = (title: string, body: unknown) => html`
  <section class="grid gap-3">
    <h3 class="text-lg font-bold">${title}</h3>
    ${body}
  </section>`
