/** The tip on the ticket of an order that is taken along: it stands beside what bears tax. */
import { sumMoney } from '../money.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { lineAmount } from '../orders/prices.ts'

interface Rate {
  tipo: number
  base: number
  cuota: number
}

/** As the fiscal ticket lists it, after the taxes. */
export const tipOn = ({ iva_desglose }: { iva_desglose: unknown }) =>
  sumMoney((iva_desglose as Rate[]).slice(1).map(({ tipo, base }) => (tipo ? 0 : base)))

export const tipIn = (lines: OrderLine[]) =>
  sumMoney(lines.filter(line => line.es_propina).map(line => lineAmount(line)))
