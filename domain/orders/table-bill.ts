/** The bill of a table, as `rpc_cuenta_mesa` answers it. */
import type { OrderLine } from './order-line.ts'

/** An unpaid order of the seating. */
export interface BilledOrder {
  id: string
  estado: string
  creado_el: string
  version: number
  items: OrderLine[]
}

interface BillPart {
  importe: number
  estado: 'pagada' | 'pendiente'
  /** The diner who has paid it from the own phone. */
  comensal_id: string | null
}

/** A bill in equal parts. */
interface Division {
  id: string
  partes: BillPart[]
  /** The orders that were divided: later ones are paid apart. */
  comandas: string[]
  /** The diners with phones for whom it was divided. */
  comensales: string[] | null
}

/** Something that its guests have ordered, or want to, and have not got yet. */
export interface StillToCome {
  /** Held, a dessert to be chosen, in a guest's cart, cooking, at the pass. */
  que: 'en_espera' | 'postre' | 'sin_enviar' | 'en_cocina' | 'en_pase'
  /** None for what is not sent. */
  comanda_id: string | null
  linea: OrderLine
}

export interface TableBill {
  mesa_id: string
  /** None at a free table. */
  sesion_id: string | null
  /** Oldest first. */
  comandas: BilledOrder[]
  /** The price of all lines that are neither cancelled nor paid on their own. */
  total: number
  /** The table's own discount. */
  descuento: { texto: string; importe: number } | null
  pagado: number
  /** Of `pagado`, the parts that come off the unpaid orders. */
  pagado_en_partes: number
  /** What diners have paid of that with their phones, by their ids. */
  partes_de: Record<string, number>
  /** Due now: this is charged. */
  pendiente: number
  division: Division | null
  /** Paid or not. What nobody has marked as served for half an hour counts as served. */
  por_llegar: StillToCome[]
  /** The guests have paid on their phones, and keep the table until they have got that. */
  esperan: boolean
  /** They owe nothing for what they have had: whoever frees the table cancels none of it. */
  saldada: boolean
  /** Diners who joined from their phones. */
  comensales: number
  /** For the staff: the member of the club who earns with what is charged, and whether a phone at the table is signed in as that. */
  socio: { id: string; nombre: string; desde_movil: boolean } | null
}

/** How much per cent a table's discount ("-10%") takes off; null when it is an amount or a gift. */
export function percentageOff(discount: string | null) {
  const [, figure] = /-\s*(\d+(?:[.,]\d+)?)\s*%/.exec(discount ?? '') ?? []
  return figure ? Number(figure.replace(',', '.')) : null
}
