/**
 * Food that cannot wait: the mark that the next order of this page takes along. Its button shows wherever the page has an
 * empty `data-urgente-toggle` element. What the kitchen has already is marked in dining-room/urgent-line.ts.
 */
import { html, render } from 'lit-html'
import { eachMarked } from './draw.ts'
import { publish } from './handlers.ts'
import { icon } from './icon.ts'

let nextIsUrgent = false

function markNext(urgent: boolean) {
  nextIsUrgent = urgent
  showToggles()
}

/** Whether the order that is being made is urgent. The mark holds for one order. */
export function _consumeUrgenteFlag(): boolean {
  const urgent = nextIsUrgent
  if (urgent) markNext(false)
  return urgent
}

/** A cart that waits while others are served keeps its mark here. That of the cart at hand is the page's. */
interface MarkedCart {
  urgent?: boolean
}

/** Others are served from now on: the mark waits with the cart that is left, and that of the next one shows. */
export function passUrgentMark(left: MarkedCart, next: MarkedCart) {
  left.urgent = _consumeUrgenteFlag()
  if (next.urgent) markNext(true)
  delete next.urgent
}

/** Whether the order that is made of this cart is urgent. */
export function takeUrgentMark(cart: MarkedCart) {
  if (cart.urgent === undefined) return _consumeUrgenteFlag()
  const { urgent } = cart
  cart.urgent = false
  return urgent
}

/** The order that took the mark along was not stored: the next try takes it again. */
export function returnUrgentMark(cart: MarkedCart = {}) {
  if (cart.urgent === undefined) markNext(true)
  else cart.urgent = true
}

const _toggleUrgenteNextComanda = () => markNext(!nextIsUrgent)

const slots = '[data-urgente-toggle]'

function showToggles() {
  for (const slot of document.querySelectorAll<HTMLElement>(slots)) showToggle(slot)
}

const showToggle = (slot: HTMLElement) =>
  render(slot.dataset.urgenteToggle === 'compact' ? compactToggle() : fullToggle(), slot)

const hint =
  'Marcar la próxima comanda como urgente — sale antes en el KDS (ej. mesa que repite). Se resetea al enviar.'

const toggle = (look: string, label: unknown) => html`
  <button
    class="urgente-toggle-btn btn ${look} ${nextIsUrgent ? 'btn-error animate-pulse' : ''}"
    type="button"
    title=${hint}
    aria-pressed=${nextIsUrgent}
    @click=${_toggleUrgenteNextComanda}
  >
    ${icon(nextIsUrgent ? 'priority_high' : 'bolt', 'urgente-icon')}${label}
  </button>`

const compactToggle = () =>
  nextIsUrgent
    ? toggle('', html`<span class="urgente-label">URGENTE</span>`)
    : toggle('hover:border-error', html`<span class="urgente-label max-sm:sr-only">Urgente</span>`)

const fullToggle = () =>
  nextIsUrgent
    ? toggle('btn-block', html`<span class="urgente-label">URGENTE ACTIVO · click para quitar</span>`)
    : toggle('btn-block btn-dash', html`<span class="urgente-label">URGENTE / REPETICIÓN</span>`)

publish({
  _consumeUrgenteFlag,
  _toggleUrgenteNextComanda,
  _refreshUrgenteToggles: showToggles,
  _injectUrgenteToggles: showToggles,
})
eachMarked(slots, showToggle)
