/**
 * Keeps quick taps and pinches from zooming the page. The second of two quick taps on one control is taken back whole:
 * no dish is served twice by a nervous finger. So is one at the same spot where something else has come to lie meanwhile.
 * Keys and counters, which must hear every tap, carry `data-every-tap`. The theme holds the styles that go with it.
 *
 * A slower second tap counts on the control that it was meant for, but not on a button that has come to lie under the finger:
 * whoever taps "CONFIRMAR" twice cancels no order.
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
    if (again) tapAllTheSame(target, touch)
  }
  last = now
}

function tapAllTheSame(target: Element, { clientX, clientY }: Touch) {
  const key = target.closest<HTMLElement>('[data-every-tap]')
  if (key?.contains(document.elementFromPoint(clientX, clientY))) key.click()
}

/** Milliseconds until a button that was not there before may be meant. */
const seen = 600
let tapped = { at: Number.NEGATIVE_INFINITY, x: 0, y: 0, control: null as Element | null }

function keepFromFallingThrough(event: PointerEvent) {
  // a mouse points at what one sees, and a click without a place comes from a keyboard
  if (!event.detail || event.pointerType === 'mouse') return
  const control = (event.target as Element).closest('button, a')
  const { clientX: x, clientY: y, timeStamp: at } = event
  const isSecond = at - tapped.at <= seen && Math.hypot(x - tapped.x, y - tapped.y) < fingertip
  const fallsThrough =
    isSecond && control && control !== tapped.control && !control.matches('[data-every-tap]')
  if (fallsThrough) {
    cancel(event)
    event.stopImmediatePropagation()
  }
  // the third tap was meant for the first control, too
  tapped = { at, x, y, control: fallsThrough ? tapped.control : control }
}

const loaded = globalThis as { __zvNoTapZoomLoaded?: true }
if (!loaded.__zvNoTapZoomLoaded) {
  loaded.__zvNoTapZoomLoaded = true
  document.addEventListener('touchend', endTouch, { passive: false })
  document.addEventListener('click', keepFromFallingThrough, { capture: true })
  for (const event of ['gesturestart', 'gesturechange', 'gestureend', 'dblclick'])
    document.addEventListener(event, cancel, { passive: false })
}
