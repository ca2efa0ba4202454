/** The balance of an order that is taken along or delivered, paid and unpaid: the same on every paper and screen. */
import { roundMoney } from '../money.ts'
import { wayOfPaying } from '../ways-of-paying.ts'
import type { CustomerBag } from './order-line.ts'

interface Placed {
  total: number
  pagado: boolean
  datos_cliente: CustomerBag
}

export function balanceOf({ total, pagado, datos_cliente: customer }: Placed) {
  const { tipo_cobro, por_cobrar = 0, cobrado_en_puerta = 0, cambio_de, metodo_pago_cliente } = customer
  // they are rounded already, and no currency has more decimals: a difference may have drifted
  const amount = (value: number) => roundMoney(Math.max(0, value), 3)
  // a platform collects for itself; a paid order may cost more since it was changed
  const owed = amount(tipo_cobro === 'plataforma' ? 0 : pagado ? por_cobrar : total)
  // a rider may have brought a part of the order before, and have its money
  const toCollect = amount(owed - cobrado_en_puerta)
  const isCash = !metodo_pago_cliente || wayOfPaying(metodo_pago_cliente) === 'cash'
  const left = cambio_de && toCollect && isCash ? cambio_de - toCollect : null
  return {
    /** Still missing in the till. */
    owed,
    /** Still to be collected from the customer. */
    toCollect,
    /** The customer has paid the rider more than it costs by now. */
    toReturn: amount(cobrado_en_puerta - owed),
    /** Paid by the customer. */
    paid: amount(total - toCollect),
    /** For the note that he has named; null when none is needed. */
    change: left === null ? null : amount(left),
    /** Missing from the customer's note: the order may have grown since. */
    lacking: amount(-(left ?? 0)),
  }
}
