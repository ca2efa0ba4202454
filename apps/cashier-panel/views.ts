/** Which of the till's views stands between the bars. The panel of the open table belongs to the floor. */
import { redraw } from '../shared/draw.ts'
import { page } from './state.ts'

export function showCashierView(view: typeof page.view) {
  page.view = view
  redraw()
}
