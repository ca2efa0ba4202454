/** The invoices that guests ask for with the code on their receipt. */
import { groupBy } from '../group-by.ts'
import { sumMoney } from '../money.ts'
import { billLines } from '../orders/bill-lines.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { unitPrice } from '../orders/prices.ts'
import { nameWithOptions } from '../orders/readers.ts'
import type { Rows } from '../rows.ts'
import type { Issuer } from './issuer.ts'

export type Invoice = Rows['facturas_clientes']

/** The lines of an invoice: equal things on one line, a set menu by its name. */
export function invoiceLines(items: OrderLine[], { decimales }: Pick<Issuer, 'decimales'>) {
  const sold = billLines([{ id: '', items }], null, decimales).map(line => {
    const { kind, units, amount, seen } = line
    return {
      name: nameWithOptions(line).replace(/^men[uú]:\s*/i, ''),
      units,
      amount,
      price: kind !== 'menu' && seen ? unitPrice(seen.line) : amount,
    }
  })
  return [...groupBy(sold, ({ name, price }) => `${price} ${name}`).values()].map(equal => ({
    name: equal[0].name,
    price: equal[0].price,
    units: sumMoney(
      equal.map(({ units }) => units),
      3,
    ),
    amount: sumMoney(equal.map(({ amount }) => amount)),
  }))
}

/** `12.1` as "12.10 EUR". */
export const amountWith = (
  amount: number,
  { decimales = 2, datos_fiscales }: Pick<Issuer, 'decimales' | 'datos_fiscales'>,
) => `${amount.toFixed(decimales)} ${datos_fiscales.currency_code}`
