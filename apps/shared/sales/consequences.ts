/** The consequences of taking back a sale, said before anything is done. */
import type { CustomerBag } from '../../../domain/orders/order-line.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { Sale } from '../../../domain/sales/history.ts'
import { type WayOfPaying, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { backendClient } from '../backend/index.ts'
import { amountIn } from './money.ts'

export interface Consequences {
  /** Payment by payment. `byItself` says how it gets there when nobody has to hand it out. */
  money: { amount: string; method: string; byItself: string }[]
  sum: string
  also: string[]
  /** Only somebody at the restaurant can say whether the guests are still there; then they owe it again, as this says. */
  ifTheyStay: string | null
}

/** An order that was taken along goes back whole, and may have been paid in several steps. */
const isTakenAlong = ({ comanda_id, tipo, numero_mesa }: Sale) =>
  !!comanda_id && !numero_mesa && ['Para Llevar', 'Domicilio'].includes(tipo)

type Payment = Pick<Rows['pagos'], 'importe' | 'metodo_pago' | 'socio_id'> & { customer: CustomerBag }

export const staysClosed = 'La cuenta de la mesa no se abre otra vez.'
const isOwedAgain = 'La mesa sigue abierta: vuelve a deber este importe'

export async function consequencesOf(sale: Sale, ticket: Rows['tickets_fiscales']) {
  const isWhole = isTakenAlong(sale)
  const [payments, orders, bill] = await Promise.all([
    backendClient
      .from('pagos')
      .select('importe, metodo_pago, socio_id, datos_cliente')
      .eq(isWhole ? 'comanda_id' : 'id', (isWhole ? sale.comanda_id : sale.pago_id) ?? '')
      .eq('estado', 'confirmado'),
    backendClient.from('comandas').select('estado, cliente_id').in('id', ticket.comandas_ids),
    backendClient.rpc('rpc_cuenta_tras_rectificar', { p_ticket_original_id: ticket.id }),
  ])
  if (payments.error) return payments
  if (orders.error) return orders
  if (bill.error) return bill
  const paid = payments.data.map(payment => ({
    ...payment,
    customer: payment.datos_cliente as Payment['customer'],
  }))
  const also = whatBecomesOf(sale, bill.data, orders.data)
  if (paid.some(({ socio_id }) => socio_id) || (isWhole && orders.data.some(order => order.cliente_id)))
    also.push('El cliente del Club pierde lo que ganó con este cobro.')
  const sum = paid.reduce((sum, payment) => sum + payment.importe + tipOf(sale, payment), 0)
  const back: Consequences = {
    money: paid.map(payment => moneyBack(sale, payment)),
    sum: amountIn(sale, sum),
    also,
    ifTheyStay: bill.data === 'preguntar' ? owedAgain(paid[0]) : null,
  }
  return { data: back, error: null }
}

/** An order that is taken along is charged with its tip. */
const tipOf = (sale: Sale, { customer }: Payment) => (isTakenAlong(sale) ? 0 : (customer.propina ?? 0))

function moneyBack(sale: Sale, payment: Payment) {
  const { importe, metodo_pago: method } = payment
  const tip = tipOf(sale, payment)
  const amount = amountIn(sale, importe + tip) + (tip ? ` (con ${amountIn(sale, tip)} de propina)` : '')
  return { amount, method, byItself: backByItself(method) }
}

/** Money that nobody has to hand out, by the way in which it was paid. */
export const backByItself = (method: string) => returns[wayOfPaying(method)] ?? ''

const returns: Partial<Record<WayOfPaying, string>> = {
  'gift card': 'Vuelve al saldo de la tarjeta regalo:',
  platform: 'Lo devuelve la plataforma:',
  web: 'Vuelve solo a la tarjeta del cliente:',
}

/** `bill` is what the database says of a table's. */
function whatBecomesOf(sale: Sale, bill: string, orders: Pick<Rows['comandas'], 'estado'>[]) {
  if (sale.tipo === 'Tarjeta Regalo') return ['La tarjeta regalo deja de valer.']
  if (isTakenAlong(sale))
    return orders.some(({ estado }) => estado === 'en_cocina')
      ? ['El pedido se cancela. Está en cocina: avisa de que no lo preparen.']
      : ['El pedido se cancela.']
  if (bill === 'preguntar') return []
  return [bill === 'abierta' ? `${isOwedAgain}.` : staysClosed]
}

/** A discount that was typed at the checkout may have been for the others. */
const owedAgain = (payment: Payment | undefined) =>
  payment?.customer.descuento_pct
    ? `${isOwedAgain}, más el ${payment.customer.descuento_pct}% que se descontó al cobrar.`
    : `${isOwedAgain}.`
