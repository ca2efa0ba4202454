/** The support chat of the back office. */
import { afterDrawing } from '../shared/draw.ts'
import { showSupportBubble, supportPanel } from '../shared/support-chat/bubble.ts'
import { kept, restaurantHere } from '../shared/support-chat/device.ts'

export function offerSupport() {
  showSupportBubble()
  afterDrawing(leaveRoom)
  // an answer may come to what was asked before
  if (kept('id', restaurantHere())) setTimeout(() => supportPanel().catch(() => {}), 3000)
}

let isRaised = false

/** Its button would lie on those that a view keeps at the foot of the window. */
function leaveRoom() {
  const raises = document.querySelector('[data-at-foot]') !== null
  if (raises === isRaised) return
  isRaised = raises
  document.body.style.setProperty('--zv-foot', raises ? '4.75rem' : '')
}
