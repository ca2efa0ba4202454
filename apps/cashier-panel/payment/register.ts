/** Registers a payment. Each kind of bill has a function of the database that charges it and marks what is paid. */
import { roundMoney } from '../../../domain/money.ts'
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { device } from '../device.ts'
import type { CardSale, Checkout } from './checkout.ts'
import type { PaymentOf, Registered } from './payment.ts'

/** The function that charges a checkout, and what it is told. */
export function chargeOf({ checkout, method, key }: PaymentOf<Checkout | CardSale>) {
  // A sale has no `pays`, so it leaves here before the bill is put together. Every branch returns
  // an object with one key, the function's name, and `register` relies on that.
  if (!checkout.table) return { rpc_vender_tarjeta_regalo: saleOf(checkout, method, key) }
  const { table, seating, member, amount, pays } = checkout
  const bill = {
    p_mesa_id: table.id,
    p_sesion_id: seating,
    p_importe: amount,
    p_metodo_pago: method,
    p_idempotency_key: key,
    p_terminal: device.terminal,
    p_device: device.id,
    p_socio_id: member,
  }
  if (pays.kind === 'lines')
    return { rpc_cobrar_lineas: { ...bill, p_lineas: pays.lines, p_descuento: pays.discount } }
  if (pays.kind === 'part')
    return { rpc_cobrar_parte: { ...bill, p_division: pays.division, p_parte: pays.part } }
  // With an amount of 55 that includes a tip of 5, `p_importe` is 50 and `p_propina` 5.
  // `p_a_cuenta` is sent only when `onAccount` is set, since spreading undefined adds no field.
  return {
    rpc_cobrar_mesa: {
      ...bill,
      // a tip is no sale
      p_importe: roundMoney(amount - pays.tip, 4),
      p_comandas: pays.orders,
      p_descuento_pct: pays.discount,
      p_propina: pays.tip,
      ...(pays.onAccount && { p_a_cuenta: true }),
    },
  }
}

/**
 * The payment's key becomes the sale's `p_id`, so a retry names the same sale. Empty names go as
 * null.
 */
const saleOf = ({ amount, buyer, recipient, phone }: CardSale, method: string, key: string) => ({
  p_local_id: restaurant.id,
  p_id: key,
  p_importe: amount,
  p_metodo_pago: method,
  p_comprador_nombre: buyer || null,
  p_comprador_telefono: phone,
  p_destinatario_nombre: recipient || null,
  p_terminal: device.terminal,
  p_device: device.id,
})

export async function register(wanted: PaymentOf<Checkout | CardSale>) {
  const { checkout, code } = wanted
  // `Object.entries` loses the link between name and arguments. The cast names one function for
  // the compiler, but at run time it may be any that `chargeOf` returns.
  const [[name, args]] = Object.entries(chargeOf(wanted)) as [
    ['rpc_cobrar_mesa', Functions['rpc_cobrar_mesa']['args']],
  ]
  // A gift card's code sends the same arguments nested in `p_cobro`; the function's name is not
  // passed on.
  const { data, error } = code
    ? await backendClient.rpc('rpc_cobrar_con_tarjeta_regalo', {
        p_mesa_id: checkout.table?.id ?? null,
        p_codigo: code,
        p_cobro: args,
      })
    : await backendClient.rpc(name, args)
  // Without data the null is handed on, which `pay` takes for a refusal.
  return { data: data && asRegistered(data), error }
}

type Answer = Functions['rpc_cobrar_mesa' | 'rpc_cobrar_lineas' | 'rpc_vender_tarjeta_regalo']['answer']

/** Whole bills answer with the payment alone: their table is always free afterwards. */
export function asRegistered(answer: Answer): Registered {
  // An answer without `pago` is itself the payment row, so this is asked before the fields beside
  // `pago` are read.
  if (!('pago' in answer)) return { payment: answer, freed: true }
  // A sale frees no table. `finish` finds `card` and hands the card over before it forgets the
  // payment.
  if ('tarjeta' in answer) return { payment: answer.pago, freed: false, card: answer.tarjeta }
  return { payment: answer.pago, freed: answer.liberada }
}
