/** The invoices that guests ask for with the code on their receipt. */
import { groupBy } from '../group-by.ts'
import { sumMoney } from '../money.ts'
import { billLines } from '../orders/bill-lines.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { unitPrice } from '../orders/prices.ts'
import type { Rows } from '../rows.ts'

export type Invoice = Rows['facturas_clientes']

/** The restaurant as it stands on its invoices. */
export interface Issuer {
  nombre: string
  razon_social: string | null
  /** What the tax is called there: "IVA". */
  impuesto: string
  /** Of the currency: what is sold by weight costs whole pesos. */
  decimales: number
  /** What the restaurant has to tell on every invoice. Those of earlier versions have none. */
  nota_legal?: string | null
  datos_fiscales: {
    nif: string | null
    address: string | null
    phone: string | null
    iva: number
    currency_code: string
  }
}

/** What a link leads to: a sale without an invoice, the number of the one it has, an invoice itself, or nothing. */
export type BehindLink =
  | {
      comanda: {
        id: string
        local_id: string
        items: OrderLine[]
        total: number
        datos_cliente: { numero_ticket: string | null }
      }
      local: Issuer & { logo_url: string | null }
    }
  | { factura_existente: string }
  | { factura: Invoice }
  | null

/** What was sold as an invoice lists it: equal things on one line, a set menu by its name. */
export function invoiceLines(items: OrderLine[], { decimales }: Pick<Issuer, 'decimales'>) {
  const sold = billLines([{ id: '', items }], null, decimales).map(({ kind, name, units, amount, seen }) => ({
    name: name.replace(/^men[uú]:\s*/i, ''),
    units,
    amount,
    price: kind !== 'menu' && seen ? unitPrice(seen.line) : amount,
  }))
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
export const amountWith = (amount: number, currency: string) => `${amount.toFixed(2)} ${currency}`
