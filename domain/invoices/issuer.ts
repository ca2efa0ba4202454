/** The restaurant and its sales, as tickets and invoices tell them. */
import type { OrderLine } from '../orders/order-line.ts'

/** The restaurant as it stands on its invoices. */
export interface Issuer {
  nombre: string
  razon_social: string | null
  /** The code of its country. Invoices of earlier versions do not tell it. */
  pais?: string
  /** The tax's name there: "IVA". */
  impuesto: string
  /** Of the currency: what is sold by weight costs whole pesos. */
  decimales: number
  /** Legal words that the restaurant owes on every invoice. Invoices of earlier versions have none. */
  nota_legal?: string | null
  datos_fiscales: {
    nif: string | null
    address: string | null
    phone: string | null
    iva: number
    currency_code: string
  }
}

/** The restaurant as its guests know it. */
export interface IssuersFace {
  nombre: string
  logo_url: string | null
  color_primario: string | null
  config_fiscal: unknown
}

/** A sale that has no invoice yet. */
export interface Uninvoiced {
  comanda: {
    id: string
    local_id: string
    items: OrderLine[]
    total: number
    datos_cliente: { numero_ticket: string | null }
  }
  local: Issuer & IssuersFace
}

/** A ticket that has its invoice; only whoever asked for it gets more than its number. */
export type Invoiced<Invoice> = ({ factura_existente: string } | { factura: Invoice }) & {
  local: IssuersFace
}

export interface PaidTicket {
  numero_ticket: string
  importe: number
  items: OrderLine[]
  creado_el: string
  /** The tax agency's record of the ticket. */
  fiscal: {
    cuota_iva: number
    iva_desglose: { tipo: number }[]
    /** The address under which the agency shows it. */
    qr_contenido: string | null
  } | null
}
