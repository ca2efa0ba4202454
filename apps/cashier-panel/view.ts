/** The whole page: the bars around one view, and beside the floor the panel of the open table. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import { notThereYet } from '../shared/not-there-yet.ts'
import { leftBar, rightBar, topBar } from './bars.ts'
import { callNotices } from './floor/calls.ts'
import { floorScreen } from './floor/floor.ts'
import { smallScreenWarning } from './small-screen.ts'
import { page } from './state.ts'
import { tablePanel } from './table/panel.ts'
import { openTakeawayModal } from './takeaway/index.ts'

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
  takeaway: () => missing('El panel de pedidos para llevar', 'Llevar'),
  delivery: () => missing('El panel de reparto', 'Domicilio'),
}

const missing = (what: string, kind: string) => html`<main class="flex-1 overflow-y-auto">
  ${notThereYet(
    what,
    html`<button class="btn btn-primary btn-xl" @click=${() => openTakeawayModal(kind)}>${icon('add')} Nuevo pedido</button>`,
  )}
</main>`
