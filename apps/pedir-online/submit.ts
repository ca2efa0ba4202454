/** Sends the order, and leads the guest to the card payment. */
import { houseIn } from '../../domain/delivery.ts'
import { backendClient } from '../shared/backend/index.ts'
import { formatPrice } from '../shared/currency.ts'
import { idempotencyKey } from '../shared/idempotency-key.ts'
import { loadCart, takeUpCart } from './cart.ts'
import { loadMenu } from './data.ts'
import { loadMember } from './member.ts'
import { showOutcome } from './outcome.ts'
import { askStanding, dropSent, mayPay, sentNow, sentOrder } from './sent-order.ts'
import { cashbackSpent, form, isDelivery, optionsOf, page, pageAddress, total } from './state.ts'

export const cancelled = 'Pago cancelado. Puedes volver a intentarlo.'

/** The backend works out what it costs, and compares. */
function orderNow() {
  const { nombre, telefono, email, direccion, cp, piso, notas_repartidor, clubOptIn } = form.values
  const { franjaHoraria, fechaProgramada, horaProgramada } = form.values
  const { picked } = page.delivery
  const isForLater = franjaHoraria === 'programada'
  return {
    local_id: page.localId,
    tipo: page.orderType,
    items: page.cart.map(({ id, qty, _canje = false, _canje_pts }) => ({
      producto_id: id,
      opciones: optionsOf(id),
      cantidad: qty,
      es_canje: _canje,
      puntos: _canje_pts,
    })),
    total: total(),
    cashback: cashbackSpent(),
    sumar_puntos: clubOptIn,
    nombre,
    telefono,
    email,
    fecha: isForLater ? fechaProgramada : null,
    hora: isForLater ? horaProgramada : null,
    abre: isForLater ? null : page.openingShown,
    ...(isDelivery() && {
      direccion: picked?.formatted ?? direccion,
      lugar: picked?.place_id ?? null,
      numero: picked ? houseIn(picked.formatted) : undefined,
      cp,
      piso,
      notas_reparto: notas_repartidor,
    }),
  }
}

/**
 * Everything that the checkout asks for is there when it calls. Answers why the order was not taken; when the browser leaves
 * for the payment there is no answer, and the button goes on saying that it works.
 */
export async function submitOrder(): Promise<string> {
  if (takeUpCart()) return 'Tu pedido ha cambiado en otra pestaña. Revísalo antes de pagar.'
  const order = orderNow()
  const sent = sentNow(JSON.stringify(order), idempotencyKey)
  const { data, error } = await backendClient.functions.invoke('create-order-payment', {
    ...order,
    id: sent.id,
    anteriores: sent.anteriores,
    return_url: pageAddress(),
  })
  if (error?.code === 'over') {
    dropSent(sent)
    return submitOrder()
  }
  // or the member's sign-in has ended: guests can order without it
  if (error?.code === 'changed' || error?.code === '28000') {
    dropSent(sent)
    // the cart takes on what the restaurant sells now, and for how much
    if (await loadMenu()) loadCart()
    await loadMember()
    return `${error.message} ${whatIsLeft(order.total)}`.trim()
  }
  if (error) return error.code === 'network' ? `Error de conexión: ${error.message}` : error.message
  const address = data.redirect_url ?? data.url
  if (!address) return 'Error al crear el pago'
  return mayPay(sent) ? leaveFor(address) : 'Ya estás pagando este pedido en otra pestaña.'
}

/** A guest who pays again reads how much: on a small phone the sum lies further down. */
function whatIsLeft(before: number) {
  if (!page.cart.length) return 'Elige otra cosa de la carta.'
  return total() === before ? '' : `Ahora son ${formatPrice(total())}.`
}

/** Some browsers keep the page as it was, and show it again when the guest goes back. */
function leaveFor(address: string) {
  location.assign(address)
  return new Promise<string>(resolve => {
    const comeBack = async ({ persisted }: PageTransitionEvent) => {
      if (!persisted) return
      removeEventListener('pageshow', comeBack)
      const sent = sentOrder()
      // it has been paid, and the guest has read so: this cart is of yesterday
      if (!sent) return location.reload()
      const { data } = await askStanding(sent)
      resolve(cancelled)
      if (data?.estado === 'recibido' || data?.estado === 'devuelto') showOutcome(data)
    }
    addEventListener('pageshow', comeBack)
  })
}
