/** The trial card terminal: whoever opens this page is the guest with the card. */
import { html } from 'lit-html'
import { inCurrency } from '../../domain/money.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { showToast } from '../shared/toast.ts'

/**
 * An order is "waiting" until somebody decides. Its fields come from the server as they are, and
 * the reference also forms the address to which the decision is sent.
 */
interface Order {
  reference: string
  amount: number
  currency: string
  state: 'waiting' | 'approved' | 'declined'
}

const page = {
  /** Newest first. */
  orders: [] as Order[],
  /** The site runs without a trial terminal. */
  isOff: false,
}

/**
 * Asks again one second after an answer has been dealt with, so two readings never overlap.
 * Without a network the answer is null: the orders on the screen stay and the next round tries
 * again. A 404 means that there is no trial terminal, and then no further round is set.
 */
async function load() {
  const answer = await fetch('/datafono/cobros').catch(() => null)
  page.isOff = answer?.status === 404
  if (answer?.ok) page.orders = await answer.json()
  redraw()
  if (!page.isOff) setTimeout(load, 1000)
}

/**
 * The order changes only by what the server answers, not by the button pressed.
 */
async function decide(order: Order, approved: boolean) {
  const answer = await fetch(`/datafono/cobros/${order.reference}`, {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ approved }),
  }).catch(() => null)
  // Nothing has been changed at this point, so the order keeps its buttons and can be decided
  // again.
  if (!answer?.ok) return showToast('El datáfono no ha contestado', 'error')
  // Written into the same object that stands in page.orders, so the redraw moves it from the
  // waiting ones to the decided ones without a new reading.
  Object.assign(order, await answer.json())
  redraw()
}

const amountOf = ({ amount, currency }: Order) => inCurrency(amount, currency)

/**
 * Both lists keep the order of page.orders. The hint on how to get a charge here appears only when
 * none is waiting and the terminal is on.
 */
const view = () => {
  const waiting = page.orders.filter(({ state }) => state === 'waiting')
  const decided = page.orders.filter(({ state }) => state !== 'waiting')
  return html`<main class="mx-auto grid max-w-md gap-4 p-4">
    <header>
      <h1 class="text-xl font-semibold">Datáfono de prueba</h1>
      <p class="text-sm opacity-75">
        ${
          page.isOff
            ? 'Este servicio no tiene datáfono de prueba.'
            : 'Aquí paga el cliente. Para ver qué pasa si tarda, deja el cobro sin contestar y vuelve luego.'
        }
      </p>
    </header>
    ${waiting.map(waitingOrder)}
    ${
      waiting.length || page.isOff
        ? ''
        : html`<p class="rounded-box bg-base-100 px-4 py-16 text-center">
            ${icon('contactless', 'text-5xl opacity-50')}<br>Cobra una mesa con «myPOS Terminal»: el importe saldrá aquí.
          </p>`
    }
    <ul class="grid gap-2">
      ${decided.map(
        order => html`<li class="flex justify-between rounded-field bg-base-100 px-4 py-3">
          <span class="money">${amountOf(order)}</span>
          <span>${order.state === 'approved' ? 'Aprobado' : 'Denegado'}</span>
        </li>`,
      )}
    </ul>
  </main>`
}

const waitingOrder = (order: Order) => html`
  <section class="rounded-box bg-base-100 p-5 text-center shadow-sm" aria-label=${order.reference}>
    <p class="text-sm opacity-75">${order.reference}</p>
    <p class="money py-6 text-5xl">${amountOf(order)}</p>
    <div class="grid grid-cols-2 gap-2">
      <button class="btn btn-xl text-base" @click=${() => decide(order, false)}>Denegar</button>
      <button class="btn btn-primary btn-xl text-base" @click=${() => decide(order, true)}>Aprobar</button>
    </div>
  </section>`

// Drawn before the first reading, so the page isn't blank while the server is being asked.
startDrawing(view)
await load()
