/**
 * Keeps quick taps and pinches from zooming the page. The second of two quick taps on one control is taken back whole:
 * no dish is served twice by a nervous finger. So is one at the same spot where something else has come to lie meanwhile.
 * Keys and counters, which must hear every tap, carry `data-every-tap`. The theme holds the styles that go with it.
 * A second press that comes a little later, or from a mouse, is left to `one-press.ts`.
 */

const quick = 300
const fingertip = 24
let last = { at: 0, x: 0, y: 0, control: null as Element | null }

const cancel = (event: Event) => event.preventDefault()

function endTouch(event: TouchEvent) {
  const target = event.target as Element
  const [touch] = event.changedTouches
  const now = {
    at: event.timeStamp,
    x: touch.clientX,
    y: touch.clientY,
    control: target.closest('button, a, label, input, select, textarea') ?? target,
  }
  const again = now.control === last.control
  const sameSpot = Math.hypot(now.x - last.x, now.y - last.y) < fingertip
  if (now.at - last.at <= quick && (again || sameSpot) && event.cancelable) {
    cancel(event)
    if (again) tapAllTheSame(now.control, touch)
  }
  last = now
}

function tapAllTheSame(key: Element, { clientX, clientY }: Touch) {
  const isThere = key.contains(document.elementFromPoint(clientX, clientY))
  if (isThere && key.closest('[data-every-tap]')) (key as HTMLElement).click()
}

const loaded = globalThis as { __zvNoTapZoomLoaded?: true }
if (!loaded.__zvNoTapZoomLoaded) {
  loaded.__zvNoTapZoomLoaded = true
  document.addEventListener('touchend', endTouch, { passive: false })
  for (const event of ['gesturestart', 'gesturechange', 'gestureend', 'dblclick'])
    document.addEventListener(event, cancel, { passive: false })
}
