/** The phone's own way back: from an order to the list, and never to the PIN pad that lies behind it. */
import { afterDrawing } from '../shared/draw.ts'
import { stepOutOfDialog } from '../shared/modal.ts'
import { leaveOrder } from './delivery.ts'
import { page } from './state.ts'

export function keepStepsBack() {
  afterDrawing(keepOneStep)
  addEventListener('popstate', () => {
    if (!stepOutOfDialog() && page.openId && !page.askedFor) leaveOrder()
    keepOneStep() // the next step may come before the page is drawn
  })
}

function keepOneStep() {
  if (!history.state?.within) history.pushState({ within: true }, '')
}
