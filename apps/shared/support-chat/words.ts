/** The text of a chat as it was written, with its web addresses as links. */
import { html } from 'lit-html'

export const withLinks = (text: string) =>
  text
    .split(/(https?:\/\/\S+)/)
    .map((part, place) =>
      place % 2 ? html`<a class="underline" href=${part} target="_blank" rel="noopener">${part}</a>` : part,
    )
