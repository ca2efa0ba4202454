/** What a guest is about to pay at a table, as it stands on the screen. */
import { tableLabel } from '../../../domain/tables.ts'
import type { Table } from '../../shared/dining-room/records.ts'

export interface Checkout {
  table: Table
  /** The guests whose bill it is. */
  seating: string | null
  /** What the guest hands over, tip included. */
  amount: number
  pays: WholeBill | PickedLines | OnePart
}

interface WholeBill {
  kind: 'whole'
  /** The orders that were on the screen. */
  orders: string[]
  /** Per cent, typed at the till. */
  discount: number
  tip: number
}

interface PickedLines {
  kind: 'lines'
  lines: ReturnType<typeof import('../../../domain/orders/bill-lines.ts').linesToPay>
}

interface OnePart {
  kind: 'part'
  /** The division of the bill, and which of its parts; the first is 1. */
  division: string
  part: number
  of: number
}

/** A gift card that somebody buys; no table has to do with it. */
export interface CardSale {
  table: null
  amount: number
  buyer: string
  recipient: string
  /** The buyer's, for WhatsApp. */
  phone: string
  /** Stands on the card's picture. */
  phrase: string
}

export const placeOf = ({ table }: Checkout | CardSale) =>
  table ? `Mesa ${tableLabel(table)}` : 'Tarjeta Regalo'
