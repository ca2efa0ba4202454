/**
 * The whole page: the bars around one view, and beside the floor the panel of the open table. Where they have no room side by
 * side, floor and panel take turns. On a phone the bars lie at the foot, and leave the whole screen to the panel.
 */
import { html, nothing } from 'lit-html'
import { oldFiguresNotice } from '../shared/dining-room/old-figures.ts'
import { leftBar, rightBar, topBar } from './bars.ts'
import { callNotices } from './floor/calls.ts'
import { floorScreen } from './floor/floor.ts'
import { rest } from './later.ts'
import { smallScreenWarning } from './small-screen.ts'
import { page } from './state.ts'

export function view() {
  const panel = (page.view === 'salon' && rest()?.tablePanel()) || nothing
  return html`<div class="group flex h-dvh flex-col" ?data-panel=${panel !== nothing}>
      ${topBar()} ${oldFiguresNotice()}
      <div class="flex min-h-0 flex-1 max-md:flex-col">
        ${leftBar()}
        <div class="relative flex min-h-0 min-w-0 flex-1 max-lg:group-data-panel:hidden">${views[page.view]()} ${callNotices()}</div>
        ${panel} ${rightBar()}
      </div>
    </div>
    ${smallScreenWarning()}`
}

const views = {
  salon: floorScreen,
  takeaway: () => rest()?.ordersScreen('takeaway'),
  delivery: () => rest()?.ordersScreen('delivery'),
}
