/** The frame of the pages on which strangers come in: what awaits them, and beside it the form. A phone shows the form first. */
import { html } from 'lit-html'
import { icon } from '../icon.ts'
import logo from '../logo.svg'

/**
 * `title` shows at every width, `line` and `points` from the `lg` width on. In each point `sign`
 * is the name handed to `icon`, and `text` the words beside it.
 */
interface Welcome {
  title: string
  line: string
  points: [sign: string, text: string][]
}

/**
 * `form` is placed in the card as it comes, so its state and events stay with the caller. Below
 * `lg` CSS hides the line and the points but leaves them in the page: just the logo and the title
 * stand above the form.
 */
export const visitorFrame = ({ title, line, points }: Welcome, form: unknown) => html`
  <main class="mx-auto grid min-h-dvh w-full max-w-md content-center gap-5 px-4 py-5 lg:max-w-5xl lg:grid-cols-2 lg:items-center lg:gap-16">
    <div class="grid gap-3 lg:gap-6">
      <a class="flex items-center gap-3 justify-self-center lg:justify-self-start" href="/">
        <img class="size-11" src=${logo} alt="" />
        <span class="text-2xl font-bold">Zantivo</span>
      </a>
      <div class="grid gap-2 text-center lg:text-left">
        <h1 class="text-xl font-bold text-balance lg:text-4xl">${title}</h1>
        <p class="hidden text-lg text-pretty opacity-75 lg:block">${line}</p>
      </div>
      <ul class="hidden gap-4 lg:grid">
        ${points.map(
          ([sign, text]) =>
            html`<li class="flex items-center gap-3">${icon(sign, 'text-primary')}<span>${text}</span></li>`,
        )}
      </ul>
    </div>
    <section class="card bg-base-100 p-6 shadow-sm short:p-4">${form}</section>
  </main>`
