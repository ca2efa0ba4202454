/** Moves the page from one screen to the next. */
import { redraw } from '../shared/draw.ts'
import { hasName } from './join.ts'
import { showDessertPopup } from './set-menus/index.ts'
import { page } from './state.ts'

export function show(screen: typeof page.screen, words = '') {
  Object.assign(page, { screen, words })
  redraw()
}

/** From the welcome to the menu. */
export async function enter() {
  show('open')
  if (!page.now.cerrado) await hasName()
  showDessertPopup()
}
