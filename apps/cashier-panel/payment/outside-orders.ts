/** Charges an order that is picked up or delivered. A new one is stored first, and goes to the kitchen once it is paid. */
import { roundMoney } from '../../../domain/money.ts'
import { balanceOf } from '../../../domain/orders/balance.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency } from '../../shared/currency.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { device } from '../device.ts'
import { entryWith, tieToOrder } from '../takeaway/entry.ts'
import type { OutsideOrder } from './checkout.ts'
import type { PaymentOf } from './payment.ts'

export async function chargeOrder({ checkout, method, key, code }: PaymentOf<OutsideOrder>) {
  const { pays, amount } = checkout
  if (pays.save) {
    pays.save.p_pedido.urgente ||= _consumeUrgenteFlag()
    const { data, error } = await backendClient.rpc('rpc_guardar_pedido', pays.save)
    if (!data) return { data: null, error }
    orders.take(data.comanda)
    const entry = entryWith(pays.entry)
    if (entry) tieToOrder(entry, data.comanda)
    // a payment that is refused is tried again with this very order
    Object.assign(pays, { order: data.comanda.id, save: null })
  }
  const { data, error } = await backendClient.rpc('rpc_cobrar_pedido', {
    p_comanda_id: pays.order,
    p_importe: amount,
    p_metodo_pago: method,
    p_clave: key,
    p_terminal: device.terminal,
    p_device: device.id,
    p_descuento_pct: pays.discount || null,
    p_propina: pays.tip || null,
    p_tarjeta: code ?? null,
  })
  return { data: data && { order: data }, error }
}

/** The amount due for an order, with the discount and tip agreed at the checkout. */
export const dueFor = (order: Owing, discount = 0, tip = 0) =>
  roundMoney(balanceOf(order).owed * (1 - discount / 100) + tip, currency().decimals)

type Owing = Pick<Rows['comandas'], 'total' | 'pagado' | 'datos_cliente'>

/** The checkout as the order stands by now; null when there is nothing left to pay. */
export async function orderNow(checkout: OutsideOrder): Promise<OutsideOrder | null | undefined> {
  const { order, discount, tip } = checkout.pays
  if (!order) return checkout
  const { data } = await backendClient
    .from('comandas')
    .select('total, pagado, estado, datos_cliente')
    .eq('id', order)
    .maybeSingle()
  if (!data) return undefined
  if (data.estado === 'cancelada' || (data.pagado && !balanceOf(data).owed)) return null
  return { ...checkout, amount: dueFor(data, discount, tip) }
}
