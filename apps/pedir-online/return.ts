/** The way back from the card payment. */
import { html } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { closeDialogs, openDialog } from '../shared/modal.ts'
import { showToast } from '../shared/toast.ts'
import { takeUpCart } from './cart.ts'
import { openCartSheet } from './cart-sheet.ts'
import { showOutcome, showStanding } from './outcome.ts'
import { askStanding, dropSent, hasLeftFor, isDecided, sentOrder } from './sent-order.ts'
import { form, page } from './state.ts'
import { cancelled } from './submit.ts'

/**
 * Looks whether the page's address tells of a payment. Without a word of it the guest may have come by the browser's own way
 * back, or have closed the card page after paying.
 */
export async function handlePaymentReturn(params: URLSearchParams) {
  const payment = params.get('payment')
  const session_id = params.get('session_id')
  const pedido = params.get('pedido')
  if (pedido) return showMailed(pedido)
  const sent = sentOrder()
  const isBack = payment !== null || (sent !== null && hasLeftFor(sent))
  // the address was confirmed on the way to the card
  if (isBack) page.delivery.isConfirmed = true
  if (payment === 'success') {
    // what costs nothing has no checkout
    const id = params.get('free') === '1' && params.get('id')
    const paid = session_id ? { session_id } : id && { id }
    return paid ? follow(paid) : cleanAddress()
  }
  cleanAddress()
  const { data } = sent ? await askStanding(sent) : { data: null }
  if (data && isDecided(data)) return showOutcome(data)
  if (sent && data?.estado === 'cancelado') dropSent(sent)
  if (payment !== 'cancelled' && !(isBack && data?.estado === 'pendiente')) return
  if (page.motivoCierre === null && page.cart.length) openCartSheet(true)
  // once the checkout stands, or it would lie over the words
  requestAnimationFrame(() => showToast(cancelled, 'info', 6000))
}

/** The guest may go on in another tab, or pay there and close it. */
export function followOtherTabs() {
  addEventListener('storage', takeUpCart)
  document.addEventListener('visibilitychange', async () => {
    if (document.hidden) return
    takeUpCart()
    const sent = sentOrder()
    const { data } = sent ? await askStanding(sent) : { data: null }
    if (data && isDecided(data) && sentOrder()?.id === sent?.id) showOutcome(data)
  })
}

/** The mail about an order leads here; what is in the cart by now has nothing to do with it. */
async function showMailed(id: string) {
  const { data, error } = await askStanding({ id })
  if (data) showStanding(data)
  else
    showToast(error?.code === 'not_found' ? 'Ese pedido ya no está.' : (error?.message ?? ''), 'error', 6000)
}

const cleanAddress = () => history.replaceState(null, '', `${location.pathname}?local=${page.localId}`)

/** The guest has paid. Until the backend knows it too, the page goes on asking; the order is made without it all the same. */
async function follow(order: Parameters<typeof askStanding>[0]) {
  let words = 'Estamos confirmando tu pago…'
  openDialog(() => ({
    title: 'Un momento',
    size: 'small',
    body: html`<div class="grid justify-items-center gap-4 py-6 text-center" role="status">
      <span class="loading loading-spinner loading-lg text-primary"></span>
      <p>${words}</p>
    </div>`,
  }))
  for (let tries = 0; ; tries++) {
    const { data, error } = await askStanding(order)
    if ((data && data.estado !== 'pendiente') || error?.code === 'not_found') {
      cleanAddress()
      return data ? showOutcome(data) : closeDialogs()
    }
    if (error)
      words = 'No hay conexión para confirmar tu pedido. Si has pagado, está guardado: seguimos intentándolo.'
    else if (tries > 5)
      words = `El pago tarda en confirmarse. Puedes cerrar esta página: te escribiremos a ${form.values.email || 'tu email'}.`
    redraw()
    await new Promise(resolve => setTimeout(resolve, 2000))
  }
}
