/** The WhatsApp message to a customer whose order is ready. */
import { lineAmount, quantityOf } from '../../../domain/orders/prices.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { writeOnWhatsApp } from '../../shared/whatsapp.ts'
import { mostrarNotificacion } from '../notice.ts'
import { dueFor } from '../payment/outside-orders.ts'
import { restOf } from './charges.ts'
import { isDelivery, isSettled } from './life.ts'
import { orderOnBoard } from './still.ts'

/**
 * Spaces alone count as no number, and a missing one becomes the empty text that both callers test
 * for.
 */
const phoneOf = ({ datos_cliente }: Order) => datos_cliente.telefono?.trim() ?? ''

export const canBeTold = (order: Order) => order.estado === 'listo' && phoneOf(order) !== ''

/** "Enviar WhatsApp" */
export function _sendTakeawayWhatsApp(id: string) {
  const order = orderOnBoard(id)
  if (!order) return
  if (!phoneOf(order)) return mostrarNotificacion('⚠️ Sin teléfono', 'error')
  writeOnWhatsApp(phoneOf(order), wordsFor(order))
}

/**
 * The order of the checks matters. Delivery comes first, so those customers never get the bill,
 * whether paid or not; of the others, only those who still owe something get it.
 */
function wordsFor(order: Order) {
  const place = restaurant.name || 'nuestro restaurante'
  const hello = `Hola ${order.datos_cliente.nombre || 'cliente'}, tu pedido de *${place}* ya está listo`
  if (isDelivery(order)) return `${hello} y va de camino. ¡Llegará en breve! 🛵`
  if (isSettled(order)) return `${hello}. ¡Puedes pasar a recogerlo! 🎉`
  // Besides the products these lines hold discount, tip, delivery and what is already paid, the
  // last as a negative amount.
  const lines = restOf(order).map(
    line => `• ${quantityOf(line)}x ${line.nombre} — ${formatPrice(lineAmount(line, currency().decimals))}`,
  )
  // Blank lines part the paragraphs, while the lines of the bill stay together in one. The
  // asterisks make the total bold in WhatsApp.
  return [
    `${hello}. Te adjuntamos el detalle de tu cuenta para abonar al recoger:`,
    lines.join('\n'),
    `*TOTAL A PAGAR: ${formatPrice(dueFor(order))}*`,
    'Ya puedes pasar por él. ¡Te esperamos! 😊',
  ].join('\n\n')
}
