/** The customer's tickets: pro-forma and receipt. */
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import type { Rows } from '../../../domain/rows.ts'

export interface Receipt {
  title: 'PROFORMA' | 'TICKET'
  lines: OrderLine[]
  /** The table's number. */
  table?: string
  payment?: Pick<Rows['pagos'], 'numero_ticket' | 'ticket_fiscal_id' | 'metodo_pago'>
}

export async function printTicket(_receipt: Receipt) {}

/** Asks whether the customer wants the ticket, and prints it. */
export async function askPrintTicket(_receipt: Receipt) {}
