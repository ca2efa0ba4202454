/** The whole page: the bars around one view, and beside the floor the panel of the open table. */
import { html, nothing } from 'lit-html'
import { oldFiguresNotice } from '../shared/dining-room/old-figures.ts'
import { leftBar, rightBar, topBar } from './bars.ts'
import { callNotices } from './floor/calls.ts'
import { floorScreen } from './floor/floor.ts'
import { rest } from './later.ts'
import { smallScreenWarning } from './small-screen.ts'
import { page } from './state.ts'

export const view = () => html`<div class="flex h-dvh flex-col">
  ${topBar()} ${oldFiguresNotice()}
  <div class="flex min-h-0 flex-1">
    ${leftBar()}
    <div class="relative flex min-w-0 flex-1">${views[page.view]()} ${callNotices()}</div>
    ${page.view === 'salon' ? rest()?.tablePanel() : nothing}
    ${rightBar()}
  </div>
</div>
${smallScreenWarning()}`

const views = {
  salon: floorScreen,
  takeaway: () => rest()?.ordersScreen('takeaway'),
  delivery: () => rest()?.ordersScreen('delivery'),
}
