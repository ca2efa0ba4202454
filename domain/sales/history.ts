/** The sales one by one, as the database lists them. */

export interface Sale {
  /** The payment's, or the order's when no payment was registered. With `movido_el` it names one row. */
  id: string
  local_id: string
  /** "venta": money came in. "devolucion": it was given back. "cancelada": it never came. "pendiente": it is to come. */
  clase: 'venta' | 'devolucion' | 'cancelada' | 'pendiente'
  movido_el: string
  /** Below zero for what was given back; what a cancelled order would have cost. */
  importe: number
  /** The taxable part, as the sale's ticket says; null without a ticket. */
  base_imponible: number | null
  metodo_pago: string
  tipo: 'Mesa' | 'Para Llevar' | 'Domicilio' | 'Tarjeta Regalo'
  numero_ticket: string | null
  /** The number of the ticket that takes this one back. */
  corregido_por: string | null
  /** When the money of a sale was given back; that is a row of its own, too. */
  devuelto_el: string | null
  numero_mesa: string | null
  cliente: string | null
  cajero: string | null
  motivo: string | null
  comanda_id: string | null
  pago_id: string | null
  /** The restaurant's own clock and currency: several restaurants may stand in one list. */
  zona_horaria: string
  simbolo: string
  decimales: number
}

/** From where the next page goes on. */
export interface SalesMark {
  antes_de: string
  id: string
}

export interface SalesPage {
  ventas: Sale[]
  /** Null at the end. What is rare is looked for one month at a time: there may be more though the page is not full. */
  sigue: SalesMark | null
}
