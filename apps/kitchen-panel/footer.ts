/** Under the board: how much there is to do, and the steps back. */
import { html } from 'lit-html'
import { cardsOnBoard } from './board.ts'
import { undoLast } from './undo.ts'

export const footer = () => html`
  <footer class="flex items-center gap-6 bg-base-100 px-4 py-2">
    <span>Activos <b class="money">${cardsOnBoard().length}</b></span>
    <button class="btn ml-auto" @click=${undoLast}>Deshacer</button>
  </footer>`
