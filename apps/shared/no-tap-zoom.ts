/**
 * Keeps quick taps and pinches from zooming the page. The second of two quick taps on one control is taken back whole:
 * no dish is served twice by a nervous finger. Keys and counters, which must hear every tap, carry `data-every-tap`.
 * The theme holds the styles that go with it.
 */

const quick = 300
let last = { at: 0, control: null as Element | null }

const cancel = (event: Event) => event.preventDefault()

function endTouch(event: TouchEvent) {
  const target = event.target as Element
  const now = {
    at: Date.now(),
    control: target.closest('button, a, label, input, select, textarea') ?? target,
  }
  if (now.at - last.at <= quick && now.control === last.control && event.cancelable) {
    cancel(event)
    tapAllTheSame(target, event.changedTouches[0])
  }
  last = now
}

function tapAllTheSame(target: Element, { clientX, clientY }: Touch) {
  const key = target.closest<HTMLElement>('[data-every-tap]')
  if (key?.contains(document.elementFromPoint(clientX, clientY))) key.click()
}

const loaded = globalThis as { __zvNoTapZoomLoaded?: true }
if (!loaded.__zvNoTapZoomLoaded) {
  loaded.__zvNoTapZoomLoaded = true
  document.addEventListener('touchend', endTouch, { passive: false })
  for (const event of ['gesturestart', 'gesturechange', 'gestureend', 'dblclick'])
    document.addEventListener(event, cancel, { passive: false })
}
