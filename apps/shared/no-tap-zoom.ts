/**
 * Keeps quick taps and pinches from zooming the page. The second of two quick taps is taken back whole, so keys and
 * counters that must hear every tap carry `data-every-tap`. The theme holds the styles that go with it.
 */

const quick = 300
let lastTouchEnd = 0

const cancel = (event: Event) => event.preventDefault()

function endTouch(event: TouchEvent) {
  const now = Date.now()
  if (now - lastTouchEnd <= quick && event.cancelable) {
    cancel(event)
    tapAllTheSame(event)
  }
  lastTouchEnd = now
}

function tapAllTheSame({ target, changedTouches: [{ clientX, clientY }] }: TouchEvent) {
  const key = (target as Element).closest<HTMLElement>('[data-every-tap]')
  if (key?.contains(document.elementFromPoint(clientX, clientY))) key.click()
}

const loaded = globalThis as { __zvNoTapZoomLoaded?: true }
if (!loaded.__zvNoTapZoomLoaded) {
  loaded.__zvNoTapZoomLoaded = true
  document.addEventListener('touchend', endTouch, { passive: false })
  for (const event of ['gesturestart', 'gesturechange', 'gestureend', 'dblclick'])
    document.addEventListener(event, cancel, { passive: false })
}
