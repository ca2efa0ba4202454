/** Stands in for a part of a staff app that this version does not have. */
import { html } from 'lit-html'
import { icon } from './icon.ts'

export const notThereYet = (what: string, ways: unknown = '') => html`
  <div class="mx-auto flex max-w-md flex-col items-center gap-4 px-4 py-16 text-center">
    ${icon('construction', 'text-5xl opacity-50')}
    <h1 class="text-2xl font-bold">${what} todavía no está disponible</h1>
    <p>Llegará con una próxima versión de Zantivo.</p>
    ${ways}
  </div>`
