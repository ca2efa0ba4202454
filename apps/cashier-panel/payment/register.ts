/** Registers a payment. Each kind of bill has a function of the database that charges it and marks what is paid. */
import { roundMoney } from '../../../domain/money.ts'
import type { Functions, Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { device } from '../device.ts'
import type { Checkout } from './checkout.ts'

export interface Registered {
  payment: Rows['pagos']
  /** Nothing is left to pay, and the guests have gone. */
  freed: boolean
}

interface Wanted {
  checkout: Checkout
  method: string
  key: string
}

/** The function that charges a checkout, and what it is told. */
export function chargeOf({ checkout: { table, seating, amount, pays }, method, key }: Wanted) {
  const bill = {
    p_mesa_id: table.id,
    p_sesion_id: seating,
    p_importe: amount,
    p_metodo_pago: method,
    p_idempotency_key: key,
    p_terminal: device.terminal,
    p_device: device.id,
  }
  if (pays.kind === 'lines') return { rpc_cobrar_lineas: { ...bill, p_lineas: pays.lines } }
  if (pays.kind === 'part')
    return { rpc_cobrar_parte: { ...bill, p_division: pays.division, p_parte: pays.part } }
  return {
    rpc_cobrar_mesa: {
      ...bill,
      // a tip is no sale
      p_importe: roundMoney(amount - pays.tip, 4),
      p_comandas: pays.orders,
      p_descuento_pct: pays.discount,
      p_propina: pays.tip,
    },
  }
}

export async function register(wanted: Wanted) {
  const [[name, args]] = Object.entries(chargeOf(wanted)) as [
    ['rpc_cobrar_mesa', Functions['rpc_cobrar_mesa']['args']],
  ]
  const { data, error } = await backendClient.rpc(name, args)
  return { data: data && asRegistered(data), error }
}

/** Whole bills answer with the payment alone: their table is always free afterwards. */
export const asRegistered = (
  answer: Rows['pagos'] | { pago: Rows['pagos']; liberada: boolean },
): Registered =>
  'pago' in answer ? { payment: answer.pago, freed: answer.liberada } : { payment: answer, freed: true }
