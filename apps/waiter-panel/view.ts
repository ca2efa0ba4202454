/** The whole page, drawn from the state: one screen, and over it whatever sheets and dialogs are open. */
import { html, noChange, nothing } from 'lit-html'
import { checkoutDialog } from './checkout.ts'
import { dinersScreen } from './diners.ts'
import { floorScreen } from './floor.ts'
import { modifierSheet } from './modifiers.ts'
import { moveTableDialog } from './move-table.ts'
import { orderScreen } from './order-view.ts'
import { searchScreen } from './search.ts'
import { menuBuilder } from './set-menus/builder.ts'
import { resumeMenuDialog, unfinishedMenusDialog } from './set-menus/unfinished.ts'
import { specialDishSheet } from './special-dish.ts'
import { type Dialog, page } from './state.ts'
import { orderSummary } from './summary.ts'
import { weightDialog } from './weight.ts'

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
