/** The whole screen, drawn from the state. */
import { html } from 'lit-html'
import { board } from './board.ts'
import { footer } from './footer.ts'
import { header } from './header.ts'
import { historyDrawer } from './history.ts'
import { summaryDrawer } from './summary.ts'
import { quickView, tableStrip } from './table-strip.ts'

export const view = () => html`
  <div class="flex h-dvh flex-col overflow-hidden">${header()} ${board()} ${tableStrip()} ${footer()}</div>
  ${summaryDrawer()} ${historyDrawer()} ${quickView()}`
