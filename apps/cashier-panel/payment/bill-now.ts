/** What a checkout comes to by now: other devices may have changed the table since it was put on the screen. */
import { roundMoney } from '../../../domain/money.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { currency } from '../../shared/currency.ts'
import type { Checkout } from './checkout.ts'

export const readBill = async (tableId: string) =>
  (await backendClient.rpc('rpc_cuenta_mesa', { p_mesa_id: tableId })).data

/** Null when there is nothing left that it could pay. */
export function asOwedNow(checkout: Checkout, bill: TableBill): Checkout | null {
  const { seating, pays } = checkout
  if (bill.sesion_id !== seating || !bill.comandas.length) return null
  if (pays.kind === 'lines') return checkout
  if (pays.kind === 'part') {
    const part = bill.division?.id === pays.division && bill.division.partes[pays.part - 1]
    return part && part.estado === 'pendiente' ? { ...checkout, amount: part.importe } : null
  }
  if (pays.onAccount) return bill.pendiente >= checkout.amount ? checkout : null
  const { decimals = 2 } = currency()
  const off = roundMoney((bill.pendiente * pays.discount) / 100, decimals)
  return {
    ...checkout,
    amount: roundMoney(bill.pendiente - off + pays.tip, decimals),
    pays: { ...pays, orders: bill.comandas.map(({ id }) => id) },
  }
}
