/** After an order is stored: kitchen, bag and customer get their papers, and the next one can be taken. */
import { html } from 'lit-html'
import { balanceOf } from '../../../domain/orders/balance.ts'
import type { Rows } from '../../../domain/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { handleAutoPrint } from '../../shared/dining-room/print-order.ts'
import { openDialog } from '../../shared/kit/index.ts'
import { backByItself } from '../../shared/sales/consequences.ts'
import { chargesOf } from '../boards/charges.ts'
import { codeOf, isOfPlatform, isSettled, linesOf } from '../boards/life.ts'
import { mostrarNotificacion } from '../notice.ts'
import { wantsTicket } from '../printing/receipts.ts'
import { _printTakeawayChecklist, _printTakeawayTicket } from '../printing/takeaway-tickets.ts'
import { dropEntry, type Entry, entryWith } from './entry.ts'

/**
 * Takes a stored order into the shared list of live orders, starts its automatic printing and sees
 * to the papers for bag and customer. finishOrder and finishPaidOrder both go through takeUp
 * before any notice or ticket. When the entry an order was typed in can no longer be found,
 * finishPaidOrder takes a shorter way without the checklist. The two refund dialogs stand apart
 * from this: they tell the cashier what to give back and change nothing in the order.
 */
type Stored = Rows['comandas']

/** The order was taken at this till. */
export async function finishOrder(order: Stored, entry: Entry, { isNew = true } = {}) {
  // With isNew false the checklist carries no short code, and a paid order that is no delivery
  // brings no question about a receipt.
  takeUp(order)
  // Dropped before the first await, so the entry does not linger while the question about the
  // receipt is still open.
  dropEntry(entry)
  const { tipo, total, datos_cliente: customer, pagado } = order
  mostrarNotificacion(`✅ ${tipo} · ${nameOf(order)} · ${formatPrice(total)}`, 'success')
  _printTakeawayChecklist({
    tipo,
    items: linesOf(order),
    total,
    nombre: customer.nombre,
    telefono: customer.telefono,
    datosCliente: customer,
    horaRecogida: customer.hora_recogida,
    isPaid: isSettled(order),
    owed: balanceOf(order).toCollect,
    metodo: customer.metodo_pago,
    shortCode: isNew ? codeOf(order) : '',
  })
  // A delivery gets its ticket unasked, paid or not. Any other order gets one only if it is paid
  // and new, and only if the answer to the question is yes.
  if (tipo === 'Domicilio') await printReceipt(order)
  else if (pagado && isNew) await offerReceipt(order)
}

/** `entry`: what was typed for it, when it was taken and paid in one go. */
export function finishPaidOrder(order: Stored, entry: string | null) {
  // If the entry is still there, the order goes the full way, checklist included. Otherwise only
  // the payment is confirmed, and the ticket is printed or offered.
  const typed = entryWith(entry)
  if (typed) return finishOrder(order, typed)
  takeUp(order)
  mostrarNotificacion('✅ Pago registrado correctamente', 'success')
  return order.tipo === 'Domicilio' ? printReceipt(order) : offerReceipt(order)
}

function takeUp(order: Stored) {
  orders.take(order)
  handleAutoPrint(order)
}

/**
 * An empty name falls through as a missing one does: '' with the code 'A12' gives 'A12', and with
 * neither it is 'Cliente'.
 */
const nameOf = ({ datos_cliente: { nombre, codigo_pedido } }: Pick<Stored, 'datos_cliente'>) =>
  nombre || codigo_pedido || 'Cliente'

/**
 * A refusal resolves to false, and nothing is printed.
 */
const offerReceipt = async (order: Stored) => (await wantsTicket(order.total)) && printReceipt(order)

function printReceipt(order: Stored) {
  const { id, tipo, total, datos_cliente } = order
  // The name is filled in on a copy of the customer's data, so the order in the live list keeps
  // what was stored.
  return _printTakeawayTicket({
    id,
    tipo,
    total,
    owed: balanceOf(order).toCollect,
    items: chargesOf(order),
    datos_cliente: { ...datos_cliente, nombre: nameOf(order) },
  })
}

/** A paid order costs less by now, or somebody else pays for it: whoever has paid gets back what is too much. */
export function tellRefund(order: Stored) {
  const { devuelto = [] } = order.datos_cliente
  // One refund that does not go back by itself is enough for the title to ask for money. Each
  // refund below still says for itself which kind it is. With no refunds listed, the title says
  // there is nothing to return.
  const isByHand = devuelto.some(({ metodo }) => !backByItself(metodo))
  return openDialog(close => ({
    title: isByHand ? 'Hay que devolver dinero' : 'No tienes que devolver nada',
    size: 'small',
    close,
    body: html`
      <p>El pedido ya estaba pagado y ${whyRefunded(order)}.</p>
      ${devuelto.map(
        ({ metodo, importe }) => html`<p class="py-4 text-center text-lg">
          ${backByItself(metodo) || 'Devuelve al cliente:'}
          <b class="money block text-6xl">${formatPrice(importe)}</b> ${metodo}
        </p>`,
      )}`,
    actions: html`<button class="btn btn-primary btn-xl btn-block" @click=${() => close()}>${isByHand ? 'Devuelto' : 'Entendido'}</button>`,
  }))
}

/** The money is with the rider, in no drawer. Who comes to the door once more gives it back there. */
export const tellPaidTooMuch = ({ tipo, estado }: Stored, amount: number) =>
  openDialog(close => ({
    title: 'Hay que devolver dinero',
    size: 'small',
    close,
    body: html`
      <p>El cliente ya ha pagado al repartidor, y el pedido ahora cuesta menos.</p>
      <p class="py-4 text-center text-lg">
        ${tipo === 'Domicilio' && estado !== 'entregado' ? 'El repartidor se lo devuelve en la puerta:' : 'Devuelve al cliente:'}
        <b class="money block text-6xl">${formatPrice(amount)}</b>
      </p>`,
    actions: html`<button class="btn btn-primary btn-xl btn-block" @click=${() => close()}>Entendido</button>`,
  }))

function whyRefunded(order: Stored) {
  // This comes first: an order that has refunds but no longer counts as paid is now the customer's
  // to pay, whatever the platform or the price.
  if (!order.pagado) return 'ahora lo paga el cliente'
  // A refund to another method than the one the order is paid with now means that the payer has
  // changed, not just the price.
  const hadOthersPaid = order.datos_cliente.devuelto?.some(({ metodo }) => metodo !== order.metodo_pago)
  return isOfPlatform(order) && hadOthersPaid ? 'ahora lo cobra la plataforma' : 'ahora cuesta menos'
}
