/** The amount of an order, line by line: its products, and what was added or taken off. */
import { roundMoney } from '../../../domain/money.ts'
import { balanceOf } from '../../../domain/orders/balance.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { totalOf } from '../../../domain/orders/prices.ts'
import { currency } from '../../shared/currency.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { linesOf } from './life.ts'

type Placed = Pick<Order, 'items' | 'total' | 'datos_cliente'>

export function chargesOf(order: Placed): OrderLine[] {
  const { decimals } = currency()
  const { coste_envio: delivery = 0, propina: tip = 0 } = order.datos_cliente
  const lines = linesOf(order)
  const off = roundMoney(order.total - totalOf(lines, decimals) - delivery - tip, decimals)
  return [...lines, ...extras({ Descuento: off, Propina: tip, Envío: delivery })]
}

/** The same down to what is still to be paid, when a part of it is paid already. */
export function restOf(order: Placed & Pick<Order, 'pagado'>): OrderLine[] {
  const { paid, toCollect } = balanceOf(order)
  return [...chargesOf(order), ...lessPaid(toCollect ? paid : 0)]
}

export const lessPaid = (paid: number) => extras({ 'Ya pagado': -paid })

const extras = (amounts: Record<string, number>): OrderLine[] =>
  Object.entries(amounts).flatMap(([nombre, precio_unitario]) => {
    const is = { es_descuento: precio_unitario < 0, es_propina: nombre === 'Propina' }
    return precio_unitario ? { nombre, precio_unitario, cantidad: 1, ...is } : []
  })
