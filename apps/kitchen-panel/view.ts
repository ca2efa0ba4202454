/** The whole screen, drawn from the state. */
import { html } from 'lit-html'
import { board, cardsOnBoard } from './board.ts'
import { footer } from './footer.ts'
import { header } from './header.ts'
import { historyDrawer } from './history.ts'
import { summaryDrawer } from './summary.ts'
import { quickView, tableStrip } from './table-strip.ts'

export function view() {
  const cards = cardsOnBoard()
  return html`
    <div class="flex h-dvh flex-col overflow-hidden">
      ${header()} ${board(cards)} ${tableStrip()} ${footer(cards)}
    </div>
    ${summaryDrawer()} ${historyDrawer()} ${quickView()}`
}
