/** The phone's own way back: it closes what lies on top, and never takes the waiter away from what was picked. */
import { afterDrawing } from '../shared/draw.ts'
import { stepOutOfDialog } from '../shared/kit/index.ts'
import { showFloor } from './floor/rooms.ts'

export function keepStepsBack() {
  afterDrawing(keepOneStep)
  addEventListener('popstate', () => {
    if (!stepOutOfDialog()) showFloor()
    keepOneStep() // the next step may come before the page is drawn
  })
}

/** There is always one step back within the page, also on the map: the PIN pad lies behind it. */
function keepOneStep() {
  if (!history.state?.within) history.pushState({ within: true }, '')
}
