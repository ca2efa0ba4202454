/** Money of the orders on the boards: collecting it, taking what a rider brings, giving it back. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import { balanceOf } from '../../../domain/orders/balance.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Answer } from '../../shared/backend/rows.ts'
import { formatPrice } from '../../shared/currency.ts'
import { orders } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { confirmDelete, once, openDialog } from '../../shared/kit/index.ts'
import { backByItself } from '../../shared/sales/consequences.ts'
import { patiently } from '../../shared/toast.ts'
import { device } from '../device.ts'
import { mostrarNotificacion } from '../notice.ts'
import { dueFor } from '../payment/outside-orders.ts'
import { openDrawerForCash } from '../register/index.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { openTakeawayPayModal } from '../takeaway/index.ts'
import { codeOf, isOfPlatform, isWithRider, methodOfRider } from './life.ts'
import { orderOnBoard } from './still.ts'

/** "COBRAR" */
export function _collectTakeawayPayment(id: string) {
  // Works on the order as it stood when pressed, and does nothing if it is gone.
  const order = orderOnBoard(id)
  if (order) openTakeawayPayModal(order)
}

/** "CONFIRMAR COBRO": booked in the way in which the customers have paid the rider, who brings it all in one hand. */
export async function _confirmRiderCash(id: string) {
  const order = orderOnBoard(id)
  if (!order || !isRegisterOpen()) return
  // Read once for the whole round: the dialog only offers further orders with this same method, so
  // it holds for each of them.
  const method = methodOfRider(order)
  const brought = await askForMoney(order, method)
  if (!brought) return
  // One call after the other, each with a key made from its order's id. A repeated call for the
  // same order therefore carries the same key.
  for (const { id, ...one } of brought) {
    const done = await change(id, 'Error al confirmar cobro', () =>
      backendClient.rpc('rpc_cobrar_pedido', {
        p_comanda_id: id,
        p_importe: dueFor(one),
        p_metodo_pago: method,
        p_clave: `rider_cash_${id}`,
        p_terminal: device.terminal,
        p_device: device.id,
      }),
    )
    // The first failure ends the round, and change has already told the cashier why. Orders booked
    // before it stay booked.
    if (!done) return
  }
  mostrarNotificacion('✅ Cobro confirmado', 'success')
  // Once for the whole round, and only for cash, which is also what methodOfRider falls back to
  // when it recognises no other way of paying.
  if (method === 'Efectivo') openDrawerForCash()
}

/** Asks which orders the rider has paid in. */
const askForMoney = (order: Order, method: string) =>
  openDialog<Order[]>(close => {
    // May be missing. Orders without a rider's name would then match each other in the filter
    // below, so the button for several asks for a name too.
    const rider = order.datos_cliente.repartidor_nombre
    // Set when the order became cheaper after the customer had paid. With 12 due and 3 to return,
    // the notice says that the customer paid 15.
    const { toReturn } = balanceOf(order)
    const { cobrado_por: other, cobrado_en_puerta: before } = order.datos_cliente
    const all = orders
      .all()
      .filter(
        one =>
          isWithRider(one) && one.datos_cliente.repartidor_nombre === rider && methodOfRider(one) === method,
      )
    // Closing without a value means cancelled, and the caller stops there. Both confirming buttons
    // hand over a list, of this order alone or of all that match, so the caller has one loop for
    // either.
    return {
      title: rider || 'Repartidor',
      size: 'small',
      close,
      body: html`
        <p class="money py-4 text-center text-6xl">${formatPrice(dueFor(order))}</p>
        <p class="pb-4 text-center text-lg">
          ${
            method === 'Efectivo'
              ? '¿Confirmar que el repartidor ha entregado el efectivo?'
              : `¿Confirmar que el repartidor ha cobrado con ${method}?`
          }
        </p>
        ${
          toReturn
            ? html`<p class="mb-4 rounded-field bg-warning/20 p-4">
                El cliente le pagó <b class="money">${formatPrice(dueFor(order) + toReturn)}</b>, y el pedido cuesta ahora menos:
                <b class="money">${formatPrice(toReturn)}</b> son para devolvérselos.
              </p>`
            : other && other !== rider && before
              ? html`<p class="mb-4 rounded-field bg-warning/20 p-4">
                  <b class="money">${formatPrice(before)}</b> de este pedido los tiene ${other}.
                </p>`
              : nothing
        }
        ${
          rider && all.length > 1
            ? html`<button class="btn btn-xl btn-block text-lg" @click=${() => close(all)}>
                Confirmar los ${all.length} pedidos: <span class="money">${formatPrice(sumMoney(all.map(one => dueFor(one))))}</span>
              </button>`
            : nothing
        }`,
      actions: html`
        <button class="btn btn-xl flex-1 text-lg" @click=${() => close()}>Cancelar</button>
        <button class="btn btn-primary btn-xl flex-1 text-lg" @click=${() => close([order])}>Confirmar</button>`,
    }
  })

/** Cancels an order; what was paid for it goes back. */
export async function _deleteTakeawayOrder(id: string) {
  // The register has to be open only when money taken at the till goes back; an unpaid order can
  // be cancelled without it.
  const order = orderOnBoard(id)
  // what a platform has paid is in no drawer
  if (!order || (order.pagado && !isOfPlatform(order) && !isRegisterOpen())) return
  const whose = `${order.datos_cliente.nombre || 'Sin nombre'} ${codeOf(order)}`
  const { paid, toReturn } = balanceOf(order)
  // The payment as seen on the board picks the question: a refund for a paid order, a plain
  // deletion otherwise. The second one warns when the rider already holds the customer's money.
  const agreed = order.pagado
    ? await confirmDelete(
        `${whose}

⚠️ Este pedido YA está cobrado (${formatPrice(paid)}).

Cancelarlo registrará una DEVOLUCIÓN: se anulará el cobro y dejará de contar en la caja. ¿Continuar?`,
        '💶',
        'Sí, devolver',
      )
    : await confirmDelete(
        `${whose}
${isWithRider(order) ? `\n⚠️ El cliente ya ha pagado ${formatPrice(dueFor(order) + toReturn)} al repartidor.\n` : ''}
¿Estás seguro de eliminar este pedido? Esta acción no se puede deshacer.`,
      )
  if (!agreed) return
  // Sends along whether the order was paid when the cashier agreed, not what may have changed
  // while the dialog was open.
  const done = await change(id, 'Error al eliminar pedido', () =>
    backendClient.rpc('rpc_cancelar_pedido', { p_comanda_id: id, p_pagado: order.pagado }),
  )
  if (!done) return
  // Without a payment there is no refund to report, so it ends without a notice.
  if (!order.pagado) return
  // One piece for each refunded way of paying. If the row lists none, the notice consists of its
  // first sentence alone.
  const back = done.datos_cliente.devuelto?.map(({ metodo, importe }) =>
    `${backByItself(metodo)} ${formatPrice(importe)} ${metodo}`.trim(),
  )
  const words = ['✅ Pedido cancelado y cobro anulado (devolución)', ...(back ?? [])]
  mostrarNotificacion(words.join(' · '), 'success', 8000)
}

/** Retried until there is an answer: each change is done once. Returns the order when it was. */
async function change(id: string, failure: string, ask: () => PromiseLike<Answer<Rows['comandas']>>) {
  // The key is the bare order id, the same that store in steps.ts uses, so moving an order and
  // changing its money share one key.
  const answer = await once(id, () => patiently(untilAnswered(ask, () => {})))
  // The returned row goes into the shared orders at once, without waiting for a refresh.
  if (answer?.data) orders.take(answer.data)
  // If there is no answer at all, this gives undefined without a notice, and callers treat that
  // like a failure.
  if (!answer?.error) return answer?.data
  console.error(`${failure}:`, answer.error)
  mostrarNotificacion(`❌ ${failure}. ${answer.error.message}`, 'error', 8000)
  // After a refusal the local copy may be out of date, so the orders are read again. Nothing is
  // returned, which stops the caller.
  orders.refresh()
}
