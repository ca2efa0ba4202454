/** Takes the payment of a whole table: cash, or one of the card terminals that the restaurant has switched on. */
import { html, nothing } from 'lit-html'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { backendClient } from '../shared/backend/index.ts'
import { formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { modal } from '../shared/modal.ts'
import { readBill } from './bill.ts'
import { mustWait } from './cart.ts'
import { fetchData } from './data.ts'
import { once } from './once.ts'
import { closeViewOf } from './order-view.ts'
import { printSaleTicket } from './printing.ts'
import { page, selectedTable, unpaidOrdersOf } from './state.ts'
import { lacksDessert, tableLabel } from './tiles.ts'

/**
 * These names reach the server as well: they become part of the payment method, and through it of
 * the idempotency key in charge. Changing one changes both.
 */
const terminals = {
  stripe: 'Stripe Terminal',
  mypos_white: 'myPOS Blanco',
  bank_terminal: 'Datáfono Banco',
  tap_on_phone: 'Tap to Pay (NFC)',
}

// ---------------------------------------------------------------- the dialog

export async function openPaymentTerminalModal() {
  // Shown before the bill is read, so the tap is answered at once and a placeholder stands in for
  // the amount.
  page.dialog = 'checkout'
  redraw()
  await showBill()
}

/** The amount on the dialog; it is read anew when the bill turns out to have changed. */
async function showBill() {
  const table = selectedTable()
  // Emptied first, so that an old amount is not on show while the new one is read.
  page.bill = null
  if (!table) return
  const { bill, error } = await readBill(table)
  // The waiter may have gone to another table during the read; its dialog must not get this bill.
  if (page.tableId === table.id) page.bill = bill
  redraw()
  // Handed back for charge, which tells the waiter; it is empty when the read went well or no
  // table is open.
  return error
}

export function closePaymentTerminalModal() {
  page.dialog = null
  // unanswered does not say which table it is from, so it has to go with the dialog, or a later
  // table without orders would repeat this charge.
  page.unanswered = null
  redraw()
}

export function checkoutDialog() {
  // While a payment is under way the ways to pay are disabled and the dialog gets no close
  // function, so it stays until the outcome is known.
  const paying = page.underWay.has('paying')
  // Cash and the bank's terminal are offered unless switched off, so a setting that is missing
  // shows them; the other three need an explicit true.
  const { cash_enabled, stripe_enabled, mypos_enabled, bank_enabled, nfc_enabled } = page.payments
  const way = (shown: boolean, sign: string, words: string, pay: () => void) =>
    shown
      ? html`<button class="btn btn-xl justify-start" ?disabled=${paying} @click=${pay}>${icon(sign)} ${words}</button>`
      : nothing
  return modal({
    title: 'Cobrar Mesa',
    close: paying ? undefined : closePaymentTerminalModal,
    body: html`
      <p class="opacity-70">Selecciona el método</p>
      <p class="money py-4 text-center text-5xl" aria-live="polite">
        ${page.bill ? formatPrice(page.bill.amount) : html`<span class="skeleton inline-block h-12 w-40"></span>`}
      </p>
      ${notInAmount().map(words => html`<p class="mb-4 rounded-field bg-warning/20 p-3 text-center text-sm">${words}</p>`)}
      <div class="grid gap-3" aria-busy=${paying}>
        ${way(cash_enabled !== false, 'payments', 'Efectivo', () => confirmPaymentMethod('Efectivo'))}
        ${way(stripe_enabled === true, 'credit_card', 'Stripe Terminal', () => processTerminalPayment('stripe'))}
        ${way(mypos_enabled === true, 'credit_card', 'myPOS Blanco', () => processTerminalPayment('mypos_white'))}
        ${way(bank_enabled !== false, 'credit_card', 'Datáfono Banco', () => processTerminalPayment('bank_terminal'))}
        ${way(nfc_enabled === true, 'contactless', 'Este Móvil (NFC)', () => processTerminalPayment('tap_on_phone'))}
      </div>
      <p class="flex h-12 items-center justify-center text-xs opacity-70">
        ${paying ? html`<span class="loading loading-spinner"></span>` : 'Zantivo Waiter Pay v1.0'}
      </p>`,
  })
}

/** What the guests may expect in the amount and is not in it. */
const notInAmount = () => [
  ...(page.cart.lines.length ? ['Hay productos sin enviar: no se cobran'] : []),
  ...(selectedTable()?.descuento_aplicado ? ['El descuento de la mesa solo se aplica en caja'] : []),
]

// ---------------------------------------------------------------- paying

/** The terminal is not driven from here: the waiter charges the card on it and the payment is registered. */
export const processTerminalPayment = (terminal: keyof typeof terminals) =>
  once('paying', async () => {
    const name = terminals[terminal]
    alert(`Conectando con terminal ${name}... \n(Simulación: El terminal está procesando el pago)`)
    // The pause comes before pay asks its questions, so the waiter can still refuse after it, and
    // nothing has been registered by then.
    await new Promise(resolve => setTimeout(resolve, 1500))
    await pay(`Tarjeta (${name})`)
  })

/**
 * Shares the key 'paying' with the terminals, the same one that checkoutDialog looks up in
 * page.underWay.
 */
export const confirmPaymentMethod = (method: string) => once('paying', () => pay(method))

async function pay(method: string) {
  const table = selectedTable()
  if (!table || mustWait(table.id)) return
  const number = tableLabel(table)
  // The question about desserts comes only when one is lacking, and a no there skips the second
  // question. Both must be settled before anything is charged.
  const agreed =
    (!lacksDessert(unpaidOrdersOf(table)) ||
      confirm(
        '¡Atención! Hay postres pendientes de elegir en esta mesa. ¿Deseas cobrar la cuenta de todas formas?',
      )) &&
    confirm(`¿Confirmar cobro de mesa ${number} en ${method}?`)
  if (agreed) await charge(table.id, number, method)
}

async function charge(tableId: string, number: string, chosen: string) {
  // A bill already on the dialog is charged as the waiter saw it, without another read; only a
  // missing one is fetched here.
  const error = page.bill ? null : await showBill()
  if (error) return alert(`Error al buscar comandas: ${error.message}`)
  // when nothing is left to pay after a lost answer, that checkout went through: repeated, it gives its ticket
  const { bill, method } = page.bill?.orderIds.length
    ? { bill: page.bill, method: chosen }
    : (page.unanswered ?? { bill: null, method: chosen })
  if (!bill) return alert('No hay comandas activas en esta mesa.')
  // The key is built from the first order and the method, so a repeat of the same charge carries
  // the same key: order "a7" paid in cash gives "waiter_full_a7_Efectivo" each time. That is why
  // unanswered keeps the method along with the bill.
  const { data: payment, error: refusal } = await backendClient.rpc('rpc_cobrar_mesa', {
    p_mesa_id: tableId,
    p_sesion_id: bill.seating,
    p_comandas: bill.orderIds,
    p_importe: bill.amount,
    p_metodo_pago: method,
    p_idempotency_key: `waiter_full_${bill.orderIds[0]}_${method}`,
  })
  // The ticket number is the proof of payment; an answer without one counts as failed even if no
  // error came with it.
  if (!payment?.numero_ticket) {
    console.error('[Waiter Pago] rpc_cobrar_mesa abortado:', refusal)
    const lost = refusal?.code === 'network'
    // Only a network failure leaves the outcome open. A refusal by the server is an answer, so
    // there is nothing to repeat.
    if (lost) page.unanswered = { bill, method }
    alert(
      `❌ No se pudo registrar el cobro. ${lost ? 'Comprueba la conexion y reintenta.' : refusal?.message}`,
    )
    // The bill may have changed or been settled meanwhile, so the next try starts from fresh
    // orders. If none are left, charge falls back on unanswered.
    return showBill()
  }
  // Printed from the lines that the server returned with the payment, not from those held on this
  // device.
  printSaleTicket(payment.items as OrderLine[], number, method)
  alert(`✅ Mesa ${number} cobrada con éxito (${method}).`)
  closePaymentTerminalModal()
  closeViewOf(tableId)
  fetchData()
}
