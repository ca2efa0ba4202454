/** The whole screen, drawn from the state. */
import { html } from 'lit-html'
import { cutOffNotice, isCutOff } from '../shared/cut-off.ts'
import { board } from './board.ts'
import { standOnBoard } from './cards-on-board.ts'
import { footer } from './footer.ts'
import { header } from './header.ts'
import { page } from './state.ts'
import { tableStrip } from './table-strip.ts'

export function view() {
  const standing = standOnBoard()
  const { cards } = standing
  // board, strip and footer are laid out each for itself, so a dish that moves on costs the others nothing
  return html`
    <div class="flex h-dvh flex-col overflow-hidden">
      ${header()} ${board(standing)}
      <div class="shrink-0">${showsOldOrders() ? oldOrdersNotice() : tableStrip(cards)}</div>
      <div class="shrink-0">${footer(cards)}</div>
    </div>`
}

const showsOldOrders = () => page.start === 'running' && isCutOff(page.readAt)

const oldOrdersNotice = () =>
  cutOffNotice(page.readAt, 'no llegan pedidos. Lo que marques se guardará al volver.')
