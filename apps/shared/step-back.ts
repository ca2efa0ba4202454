/** The phone's own way back closes what lies over a guest's menu. From the menu itself it leaves the page. */
import { afterDrawing, redraw } from './draw.ts'
import { stepOutOfDialog, topDialog } from './modal.ts'

export function keepStepsBack() {
  // a dialog opens just after it was drawn
  afterDrawing(() => setTimeout(keepOneStep))
  addEventListener('popstate', () => {
    stepOutOfDialog()
    redraw()
  })
}

/** As long as something lies over the menu, there is one step back within the page. */
function keepOneStep() {
  if (topDialog() && !history.state?.within) history.pushState({ within: true }, '')
}
