/** What makes up the amount of an order: its products, what was added or taken off, and what is paid already. */
import { roundMoney } from '../../../domain/money.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { totalOf } from '../../../domain/orders/prices.ts'
import { currency } from '../../shared/currency.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { linesOf } from './life.ts'

export function chargesOf(order: Pick<Order, 'items' | 'total' | 'datos_cliente'>): OrderLine[] {
  const { decimals } = currency()
  const { coste_envio: delivery = 0, propina: tip = 0, por_cobrar: rest = 0 } = order.datos_cliente
  const lines = linesOf(order)
  const off = roundMoney(order.total - totalOf(lines, decimals) - delivery - tip, decimals)
  const paid = rest ? roundMoney(order.total - rest, decimals) : 0
  const extras = { Descuento: off, Propina: tip, Envío: delivery, 'Ya pagado': -paid }
  return [
    ...lines,
    ...Object.entries(extras).flatMap(([nombre, precio_unitario]) =>
      precio_unitario ? { nombre, precio_unitario, cantidad: 1, es_descuento: precio_unitario < 0 } : [],
    ),
  ]
}
