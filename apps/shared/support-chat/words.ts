/** How the words of a support chat stand on every page that shows them. */
import { html } from 'lit-html'

/** 42 is "#0042". */
export const ticketName = (number: number | null) =>
  number === null ? '' : `#${String(number).padStart(4, '0')}`

/** The text as it was written, with its web addresses as links. */
export const withLinks = (text: string) =>
  text
    .split(/(https?:\/\/\S+)/)
    .map((part, place) =>
      place % 2 ? html`<a class="underline" href=${part} target="_blank" rel="noopener">${part}</a>` : part,
    )
