/** A checkout: what a guest is about to pay at a table, as it stands on the screen. */
import { tableLabel } from '../../../domain/tables.ts'
import type { Table } from '../../shared/dining-room/records.ts'

export interface Checkout {
  table: Table
  /** The guests whose bill it is. */
  seating: string | null
  /** The member of the club whom the cashier sees: who earns with the payment. */
  member?: string
  /** Handed over by the guest, tip included. */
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
  /** The amount is all that the guest's gift card has. The bill stays open for the rest. */
  onAccount?: boolean
}

interface PickedLines {
  kind: 'lines'
  lines: ReturnType<typeof import('../../../domain/orders/bill-lines.ts').linesToPay>
  /** Their share of the table's discount. It is off the amount already. */
  discount: number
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

/** An order that is picked up or delivered; no table has to do with it. */
export interface OutsideOrder {
  table: null
  /** Handed over by the customer, tip included. */
  amount: number
  /** "Para Llevar · Marta" */
  title: string
  pays: {
    kind: 'order'
    /** Its id; null until it is stored. */
    order: string | null
    /** The part still to be stored, together with the payment. */
    save: null | { p_pedido: { urgente?: boolean }; p_clave: string }
    /** Under which it was typed at this till (takeaway/entry.ts). */
    entry: string | null
    /** Given at the checkout: per cent off a stored order, and a tip. Those of a new one are part of it. */
    discount: number
    tip: number
  }
}

export type AnyCheckout = Checkout | CardSale | OutsideOrder

export const isOutside = (checkout: AnyCheckout): checkout is OutsideOrder =>
  'pays' in checkout && checkout.pays.kind === 'order'

/** Where one payment at a time is on its way. */
export function spotOf(checkout: AnyCheckout) {
  if (isOutside(checkout)) return checkout.pays.entry ?? checkout.pays.order ?? ''
  return checkout.table?.id ?? ''
}

export function placeOf(checkout: AnyCheckout) {
  if (isOutside(checkout)) return checkout.title
  return checkout.table ? `Mesa ${tableLabel(checkout.table)}` : 'Tarjeta Regalo'
}
