/** The card of a printer: whose it is, however long the name, and under it what is set there. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { tinted } from '../../shared/paint.ts'

/**
 * Lays out one printer as a header with icon, name and line, followed by a body that the caller
 * brings ready drawn.
 */
interface Card {
  title: string
  sign: string
  line: unknown
  badge?: string
  colour?: string
  body: unknown
}

/**
 * Without a colour the icon takes the theme's primary classes; with one, those give way to the
 * inline style from tinted. The title attribute keeps a name readable that is cut after two lines.
 */
export const printerCard = ({ title, sign, line, badge, colour, body }: Card) => html`
  <article class="card h-full gap-4 bg-base-100 p-4 lg:p-5">
    <header class="flex items-center gap-3">
      <span
        class="grid size-12 shrink-0 place-items-center rounded-box ${colour ? '' : 'bg-primary/10 text-primary'}"
        style=${colour ? tinted(colour) : ''}
      >${icon(sign, 'text-2xl')}</span>
      <div class="min-w-0 flex-1">
        <h2 class="line-clamp-2 text-lg leading-snug font-semibold wrap-break-word" title=${title}>${title}</h2>
        <p class="text-sm opacity-75">${line}</p>
      </div>
      ${badge ? html`<span class="badge badge-soft badge-primary self-start">${badge}</span>` : nothing}
    </header>
    ${body}
  </article>`
