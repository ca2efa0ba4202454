/** The level of a sales rep, in its colour: as a word, or around the first letter of the name. */
import { html } from 'lit-html'
import { levelColour } from '../shared/console/level-colour.ts'
import { filled, tinted } from '../shared/paint.ts'

export const levelBadge = (nivel: string, words = nivel) =>
  html`<span class="badge font-medium" style=${tinted(levelColour(nivel))}>${words}</span>`

export const repMark = ({ nombre, nivel }: { nombre: string; nivel: string }, look = '') => html`<span
  class="grid size-11 shrink-0 place-content-center rounded-full text-lg font-bold ${look}"
  style=${filled(levelColour(nivel))}
  aria-hidden="true"
>${(nombre.trim()[0] ?? '?').toUpperCase()}</span>`
