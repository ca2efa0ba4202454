/** The phone's own way back: it closes what lies on top, and never takes the waiter away from what was picked. */
import { afterDrawing } from '../shared/draw.ts'
import { stepOutOfDialog } from '../shared/kit/index.ts'
import { showFloor } from './floor/rooms.ts'
import { page } from './state.ts'

export function keepStepsBack() {
  afterDrawing(keepOneStep)
  addEventListener('popstate', () => {
    if (!stepOutOfDialog()) showFloor()
    keepOneStep() // the next step may come before the page is drawn
  })
}

/** Away from the map there is always one step back within the page. */
function keepOneStep() {
  if (page.screen !== 'floor' && !history.state?.away) history.pushState({ away: true }, '')
}
