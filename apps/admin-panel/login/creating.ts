/** Shown while a restaurant is being made. */
import { html } from 'lit-html'

/**
 * A fixed template instead of a function, since nothing in it depends on page; role="status" lets
 * screen readers announce the wait.
 */
export const creatingScreen = html`
  <div class="flex flex-col items-center gap-3 py-10 text-center" role="status">
    <span class="loading loading-spinner loading-lg text-primary"></span>
    <h2 class="text-xl font-bold">Configurando tu restaurante...</h2>
    <p class="text-sm opacity-75">Esto solo tarda un segundo.</p>
  </div>`
