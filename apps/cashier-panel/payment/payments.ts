/**
 * The payments on their way at this till, one at a table at most. Each is registered once: until its answer is there nothing
 * else is charged at that table here, also after the page was loaded anew.
 */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import { fetchData } from '../../shared/dining-room/data.ts'
import { readBill } from '../../shared/dining-room/free-table.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { tellPayment } from '../../shared/dining-room/sync.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import { giveCard } from '../gift-cards/sold.ts'
import { mostrarNotificacion } from '../notice.ts'
import { askPrintTicket } from '../printing/receipts.ts'
import { page } from '../state.ts'
import { closeTableOverlay } from '../table/open.ts'
import { clearPicks } from '../table/picks.ts'
import { finishPaidOrder } from '../takeaway/sent.ts'
import { asOwedNow } from './bill-now.ts'
import { chargeCard } from './card-terminal.ts'
import { type AnyCheckout, type Checkout, isOutside, spotOf } from './checkout.ts'
import { chargeOrder, orderNow } from './outside-orders.ts'
import type { Payment, Registered } from './payment.ts'
import { register } from './register.ts'

/** By table, or by the order that is taken along. Gift cards are sold one at a time. */
const payments = new Map<string, Payment>()

export const paymentAt = (spot: string) => payments.get(spot)

const placeIn = ({ checkout }: Payment) => spotOf(checkout)

export function newPayment(
  method: string,
  checkout: AnyCheckout,
  onTerminal = false,
  key = idempotencyKey(),
) {
  const payment: Payment = {
    checkout,
    method,
    key,
    step: 'agreeing',
    onTerminal,
    isLate: false,
    card: null,
    notice: '',
    changedAt: 0,
    refusal: null,
    isVoid: false,
    typed: '',
    registered: null,
  }
  payments.set(placeIn(payment), payment)
  return payment
}

const memory = 'zv_till_payments'

/** The payments that were on their way, or whose change was not handed out, when the page was left. */
export function leftPayments() {
  const left = remembered<Payment>(memory)
  for (const payment of left) payments.set(placeIn(payment), payment)
  return left
}

function keep() {
  remember(
    memory,
    [...payments.values()].filter(({ step }) => step !== 'agreeing'),
  )
  redraw()
}

function goTo(payment: Payment, step: Payment['step']) {
  payment.step = step
  keep()
}

/** The payment is over, or the cashier has left it before anything was charged. */
export function forget(payment: Payment) {
  if (paymentAt(placeIn(payment)) === payment) payments.delete(placeIn(payment))
  keep()
}

/** A payment that was given up is on its way again. */
export function takeUp(payment: Payment) {
  payments.set(placeIn(payment), payment)
}

/** After a refusal: a new charge, under an idempotency key of its own. */
export function startAgain(payment: Payment, onTerminal: boolean) {
  Object.assign(payment, { key: idempotencyKey(), onTerminal })
}

/** Until a guest has found the card and typed its PIN. */
const cardTakes = 30_000

async function charge(
  payment: Payment,
): Promise<{ data: Payment['registered']; error: BackendError | null }> {
  const { checkout } = payment
  if (isOutside(checkout)) return chargeOrder({ ...payment, checkout })
  return payment.onTerminal ? chargeCard(payment, checkout) : register({ ...payment, checkout })
}

/** Charges and registers the payment, with retries under one key. False when it was refused: its notice says why. */
export async function pay(payment: Payment) {
  const began = Date.now()
  payment.notice = ''
  goTo(payment, 'paying')
  const { data, error } = await untilAnswered(
    () => charge(payment),
    () => (!payment.onTerminal || Date.now() - began > cardTakes) && goTo(payment, 'unanswered'),
  )
  if (!data) {
    console.error('[Pago] no registrado:', error)
    payment.refusal = error?.code ?? null
    payment.notice = `${payment.onTerminal ? '' : 'No se pudo registrar el cobro. '}${error?.message ?? ''}`
    await bringUpToDate(payment)
    goTo(payment, 'agreeing')
    return false
  }
  payment.registered = data
  goTo(payment, 'paid')
  if (payment.checkout.table && 'payment' in data) leaveTable(payment.checkout, data)
  return true
}

/** Only what stands on the screen is charged. When the table owes something else by now, that is shown instead. */
export async function bringUpToDate(payment: Payment, read?: TableBill) {
  const before = payment.checkout
  const now = await asItStands(before, read)
  if (now === undefined) return
  payment.isVoid = !now
  if (now) payment.checkout = now
  else payment.notice ||= 'Esta cuenta ya está cobrada o ha cambiado. Revísala.'
  if (now && now.amount !== before.amount) {
    payment.notice = `${isOutside(now) ? 'El pedido' : 'La cuenta de la mesa'} ha cambiado: este es el importe nuevo.`
    payment.changedAt = Date.now()
  }
  redraw()
}

/** Null when there is nothing left to pay, undefined when nobody can say. */
async function asItStands(checkout: AnyCheckout, read?: TableBill) {
  if (isOutside(checkout)) return orderNow(checkout)
  const bill = checkout.table && (read ?? (await readBill(checkout.table)).data)
  return checkout.table && bill ? asOwedNow(checkout, bill) : undefined
}

function leaveTable({ table, seating, amount, pays }: Checkout, { payment, freed }: Registered) {
  const status = freed ? 'paid' : 'partial'
  tellPayment({ mesa_id: table.id, status, amount, method: payment.metodo_pago })
  // after a long wait the next guests may sit there
  const now = tables.get(table.id)?.sesion_actual_id
  if (freed && page.tableId === table.id && (!now || now === seating)) closeTableOverlay()
  // equal units that nobody has paid are not picked for the next guest
  else if (pays.kind === 'lines' && page.tableId === table.id) clearPicks()
  fetchData()
}

/** The guest has paid and got the change; the ticket is offered. */
export async function finish(payment: Payment) {
  const { checkout, registered } = payment
  // kept until the buyer has the card: when the page is left before, it comes back
  if (registered && 'card' in registered && !checkout.table && !isOutside(checkout))
    await giveCard(checkout, registered)
  forget(payment)
  if (!registered) return
  if ('order' in registered)
    return isOutside(checkout) && finishPaidOrder(registered.order, checkout.pays.entry)
  if (!checkout.table) return
  const { payment: stored } = registered
  const { pays } = checkout
  if (pays.kind === 'whole' && !pays.onAccount && stored.tipo_pago === 'parcial_por_partes')
    mostrarNotificacion('⚠️ Entró algo nuevo durante el cobro: la mesa todavía lo debe.', 'warning', 8000)
  else mostrarNotificacion('✅ Pago registrado correctamente', 'success')
  askPrintTicket({
    title: 'TICKET',
    lines: stored.items,
    table: checkout.table.numero_mesa ?? '',
    payment: stored,
  })
}
