/** The whole page: the bars around one view, and beside the floor the panel of the open table. */
import { html, nothing } from 'lit-html'
import { leftBar, rightBar, topBar } from './bars.ts'
import { ordersScreen } from './boards/index.ts'
import { callNotices } from './floor/calls.ts'
import { floorScreen } from './floor/floor.ts'
import { smallScreenWarning } from './small-screen.ts'
import { page } from './state.ts'
import { tablePanel } from './table/panel.ts'

export const view = () => html`<div class="flex h-dvh flex-col">
  ${topBar()}
  <div class="flex min-h-0 flex-1">
    ${leftBar()}
    <div class="relative flex min-w-0 flex-1">${views[page.view]()} ${callNotices()}</div>
    ${page.view === 'salon' ? tablePanel() : nothing}
    ${rightBar()}
  </div>
</div>
${smallScreenWarning()}`

const views = {
  salon: floorScreen,
  takeaway: () => ordersScreen('takeaway'),
  delivery: () => ordersScreen('delivery'),
}
