/** The whole page, drawn from the state: one screen, and over it whatever sheets and dialogs are open. */
import { html, noChange, nothing } from 'lit-html'
import { checkoutDialog } from './checkout/checkout.ts'
import { dinersScreen } from './floor/diners.ts'
import { floorScreen } from './floor/floor.ts'
import { moveTableDialog } from './floor/move-table.ts'
import { modifierSheet } from './order/modifiers.ts'
import { orderScreen } from './order/order.ts'
import { searchScreen } from './order/search.ts'
import { specialDishSheet } from './order/special-dish.ts'
import { orderSummary } from './order/summary.ts'
import { weightDialog } from './order/weight.ts'
import { menuBuilder } from './set-menus/builder.ts'
import { resumeMenuDialog, unfinishedMenusDialog } from './set-menus/unfinished.ts'
import { type Dialog, page } from './state.ts'

const dialogs: Record<Dialog, () => unknown> = {
  modifiers: modifierSheet,
  weight: weightDialog,
  'special-dish': specialDishSheet,
  'move-table': moveTableDialog,
  checkout: checkoutDialog,
  'unfinished-menus': unfinishedMenusDialog,
  'resume-menu': resumeMenuDialog,
}

export const view = () => html`
  ${screen('floor', floorScreen)}
  ${page.screen === 'diners' ? dinersScreen() : nothing}
  ${screen('order', orderScreen)}
  ${page.searchOpen ? searchScreen() : nothing}
  ${page.summaryOpen ? orderSummary() : nothing}
  ${page.menuRun ? menuBuilder() : nothing}
  ${page.dialog ? dialogs[page.dialog]() : nothing}
`

/** A screen that comes back where it was left: while another is shown it stays on the page, hidden and as it is. */
const screen = (name: typeof page.screen, draw: () => unknown) => html`
  <div ?hidden=${page.screen !== name}>${page.screen === name ? draw() : noChange}</div>`
