/** The trial card page: what a guest sees in place of the card provider's page where a restaurant has no account there. */
import { html } from 'lit-html'
import { inCurrency } from '../../domain/money.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'

/**
 * What the server answers to both GET and PUT. Buttons to pay or decline are drawn for 'open'
 * alone; 'paid' and 'over' leave only the way back.
 */
interface Checkout {
  amount: number
  currency: string
  title: string
  paidUrl: string
  cancelledUrl: string
  state: 'open' | 'paid' | 'over'
}

/**
 * Encoded, so that a slash in the parameter stays within its path segment: "a/b" becomes "a%2Fb".
 * Without the parameter the path ends in an empty segment.
 */
const address = `/tarjeta/pagos/${encodeURIComponent(new URLSearchParams(location.search).get('pago') ?? '')}`

const page = {
  checkout: null as Checkout | null,
  notice: '',
}

/**
 * GET reads the payment and PUT pays it. A fetch that fails becomes null, which tells a lost
 * connection from an answer that refuses; in both cases the checkout read before stays on the
 * page. True only for an answer that is ok.
 */
async function ask(method: 'GET' | 'PUT') {
  const answer = await fetch(address, { method }).catch(() => null)
  if (answer?.ok) page.checkout = await answer.json()
  else page.notice = answer ? 'Este pago ya no existe.' : 'No hay conexión. Inténtalo de nuevo.'
  redraw()
  return answer?.ok === true
}

/**
 * Replaces the entry in the history, so the browser's back button does not lead to this page
 * again. Every state but 'paid' goes to the cancelled address.
 */
const goBack = ({ state, paidUrl, cancelledUrl }: Checkout) =>
  location.replace(state === 'paid' ? paidUrl : cancelledUrl)

async function pay() {
  page.notice = ''
  // An ok answer is not enough: it may carry another state, such as 'over', and then the guest
  // stays here and reads that the payment has expired.
  if ((await ask('PUT')) && page.checkout?.state === 'paid') goBack(page.checkout)
}

/**
 * Nothing is sent: the checkout stays open, and the guest can still pay.
 */
function decline() {
  page.notice = 'Tarjeta denegada. Prueba con otra.'
  redraw()
}

const amountOf = ({ amount, currency }: Checkout) => inCurrency(amount, currency)

const view = () => html`<main class="mx-auto grid max-w-md gap-4 p-4">
  <header>
    <h1 class="text-xl font-semibold">Pago de prueba</h1>
    <p class="text-sm opacity-75">Aquí no se cobra nada. Para ver qué pasa si tardas, deja esta página abierta o ciérrala.</p>
  </header>
  ${page.notice ? html`<p class="rounded-field bg-warning/20 px-4 py-3" role="alert">${page.notice}</p>` : ''}
  ${page.checkout ? card(page.checkout) : ''}
</main>`

const card = (checkout: Checkout) => html`
  <section class="rounded-box bg-base-100 p-5 text-center shadow-sm">
    <p class="text-sm opacity-75">${icon('credit_card')} ${checkout.title}</p>
    <p class="money py-6 text-5xl">${amountOf(checkout)}</p>
    ${
      checkout.state === 'open'
        ? html`<div class="grid gap-2">
            <button class="btn btn-primary btn-xl text-base" @click=${pay}>Pagar</button>
            <button class="btn btn-xl text-base" @click=${decline}>Denegar la tarjeta</button>
          </div>`
        : html`<p class="py-3">${checkout.state === 'paid' ? 'Ya está pagado.' : 'Este pago ha caducado.'}</p>`
    }
    <button
      class="btn btn-ghost btn-xl mt-2 w-full text-base"
      @click=${() => goBack(checkout)}
    >
      Volver al restaurante
    </button>
  </section>`

// Stands below the constants on purpose, as view uses card, which is not set before its own line
// has run. Drawing starts before the payment is asked for, so the heading does not wait for the
// network.
startDrawing(view)
await ask('GET')
