/** The device's own way back, which a hand at the edge of a tablet also finds by mistake. */
import { afterDrawing, redraw } from './draw.ts'
import { stepOutOfDialog, topDialog } from './modal.ts'

/** The way back closes what lies over a guest's menu. From the menu itself it leaves the page. */
export function keepStepsBack() {
  // a dialog opens just after it was drawn
  afterDrawing(() => setTimeout(() => topDialog() && keepOneStep()))
  addEventListener('popstate', () => {
    stepOutOfDialog()
    redraw()
  })
}

/**
 * Staff stay in their app, as the PIN pad lies behind it: the way back closes the dialog on top as its cross does, and where
 * there is none, it does `step`.
 */
export function stayInApp(step: () => unknown = () => {}) {
  afterDrawing(keepOneStep)
  addEventListener('popstate', () => {
    if (!stepOutOfDialog()) step()
    keepOneStep() // the next step may come before the page is drawn
  })
}

/** There is one step back within the page. */
function keepOneStep() {
  if (!history.state?.within) history.pushState({ within: true }, '')
}
