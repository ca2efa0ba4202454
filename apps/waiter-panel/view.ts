/** The whole page, drawn from the state: one screen. What lies over it is opened by a call. */
import { html, noChange, nothing } from 'lit-html'
import { dinersScreen } from './floor/diners.ts'
import { floorScreen } from './floor/floor.ts'
import { orderScreen } from './order/order.ts'
import { page } from './state.ts'

export const view = () => html`
  ${screen('floor', floorScreen)} ${page.screen === 'diners' ? dinersScreen() : nothing}
  ${screen('order', orderScreen)}`

/** A screen that comes back where it was left: while another is shown it stays on the page, hidden and as it is. */
const screen = (name: typeof page.screen, draw: () => unknown) => html`
  <div ?hidden=${page.screen !== name}>${page.screen === name ? draw() : noChange}</div>`
