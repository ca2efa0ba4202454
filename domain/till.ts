/** The sums of an open till since its opening, as `rpc_resumen_caja` answers them. */

/** A part of a sum, by name: a way of paying, or a kind of sale. */
export interface Share {
  nombre: string
  importe: number
}

export interface TaxShare {
  tipo: number
  base: number
  cuota: number
}

export interface TillSummary {
  apertura_id: string
  abierto_el: string
  cajero: string
  terminal: string
  fondo_apertura: number
  pagos_count: number
  /** The restaurant's sales since the opening, whichever till took the money. */
  total_ventas: number
  /** The sales by way of paying and by kind, in the order in which they first came. */
  por_metodo: Share[]
  por_tipo_venta: Share[]
  /** Income from gift cards that were sold, and from tips, by way of paying. They are no sales. */
  tarjetas_regalo: Share[]
  propinas: Share[]
  total_mesa: number
  total_takeaway: number
  total_domicilio: number
  /** Cash that this till's own drawer has taken, that for gift cards too. */
  ventas_efectivo: number
  /** Tips that were paid in cash may still be in that drawer. */
  propinas_efectivo: number
  retiradas: { importe: number; motivo: string; creado_el: string }[]
  total_retiradas: number
  /** Float and cash payments less withdrawals. */
  efectivo_teorico: number
  base_imponible_total: number
  cuota_iva_total: number
  iva_desglose: TaxShare[]
  pendientes: Unpaid
  encargos: LaterOrder[]
}

/** An order that goes to the kitchen by itself later in the service; none while another till is open. */
interface LaterOrder {
  id: string
  tipo: string
  nombre: string | null
  /** For which the customer has ordered it: "21:30". */
  hora: string
  pagado: boolean
}

/** Unpaid tables and orders, by which the last till is kept open. At any other one there are none. */
export interface Unpaid {
  mesas: UnpaidTable[]
  /** Orders that are picked up or delivered. */
  pedidos: UnpaidOrder[]
  total: number
}

export interface UnpaidTable {
  id: string
  numero: string
  sesion_id: string | null
  comandas: string[]
  importe: number
}

export interface UnpaidOrder {
  id: string
  tipo: string
  nombre: string | null
  importe: number
  /** The rider who has the money, and brings it to a till. */
  repartidor: string | null
  /** The order costs more since it was paid: that goes on missing, whatever is cancelled. */
  pagado: boolean
}
