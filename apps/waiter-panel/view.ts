/** The whole page, drawn from the state: one screen. What lies over it is opened by a call. */
import { html, noChange, nothing } from 'lit-html'
import { oldFiguresNotice } from '../shared/dining-room/old-figures.ts'
import { floorScreen } from './floor/floor.ts'
import { rest } from './later.ts'
import { page } from './state.ts'

export const view = () => html`<div class="@container flex h-dvh flex-col">
  ${oldFiguresNotice()} ${screen('floor', floorScreen)}
  ${page.screen === 'diners' ? html`<div class="min-h-0 flex-1">${rest()?.dinersScreen()}</div>` : nothing}
  ${screen('order', () => rest()?.orderScreen())}
</div>`

/** A screen that comes back where it was left: while another is shown it stays on the page, hidden and as it is. */
const screen = (name: typeof page.screen, draw: () => unknown) => html`
  <div class="min-h-0 flex-1" ?hidden=${page.screen !== name}>${page.screen === name ? draw() : noChange}</div>`
