/** The whole screen, drawn from the state. */
import { html } from 'lit-html'
import { board } from './board.ts'
import { standOnBoard } from './cards-on-board.ts'
import { cutOffNotice, isCutOff } from './cut-off.ts'
import { footer } from './footer.ts'
import { header } from './header.ts'
import { historyDrawer } from './history.ts'
import { kitchenModule } from './kitchen-module.ts'
import { quickView } from './quick-view.ts'
import { summaryDrawer } from './summary.ts'
import { tableStrip } from './table-strip.ts'

export function view() {
  const standing = standOnBoard()
  const { cards } = standing
  return html`
    <div class="flex h-dvh flex-col overflow-hidden">
      ${header()} ${board(standing)} ${isCutOff() ? cutOffNotice() : tableStrip(cards)} ${footer(cards)}
    </div>
    ${summaryDrawer()} ${historyDrawer()} ${quickView()} ${kitchenModule()}`
}
