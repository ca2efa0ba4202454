/** The level of a sales rep, in its colour. */
import { html } from 'lit-html'
import { levelLook } from '../../domain/rep-levels.ts'
import { tinted } from '../shared/paint.ts'

export const levelBadge = (nivel: string, words = nivel) =>
  html`<span class="badge font-medium" style=${tinted(levelLook(nivel).colour)}>${words}</span>`
