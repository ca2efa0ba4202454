/** Trouble on the way in, and the way to try again. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { page } from './state.ts'

/**
 * Draws the title and lines that tellTrouble has left in page.trouble, with a button that calls
 * the retry kept there, which reloads the page unless the caller gave another.
 */
export const troubleScreen = () => html`
  <div class="flex flex-col items-center gap-4 text-center" role="alert">
    ${icon('warning', 'text-5xl text-warning')}
    <h2 class="text-xl font-bold">${page.trouble.title}</h2>
    ${page.trouble.lines.map(line => html`<p class="max-w-full text-sm wrap-break-word">${line}</p>`)}
    <button class="btn btn-primary btn-lg btn-block" @click=${() => page.trouble.retry()}>Reintentar</button>
  </div>`
