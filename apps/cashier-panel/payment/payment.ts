/** One payment at this till, from the first talk about it until the guest has the change. */
import type { AnswerOf } from '../../../domain/http-functions/index.ts'
import type { Rows } from '../../../domain/rows.ts'
import type { AnyCheckout } from './checkout.ts'

export interface Payment {
  checkout: AnyCheckout
  method: string
  /** Under this name the payment is registered once, however often it is asked for. */
  key: string
  /**
   * "agreeing": the cashier still talks it over with the guest. "paying": it is on its way. "unanswered": it may be
   * registered or not. "paid": it is registered, and the guest gets the change.
   */
  step: 'agreeing' | 'paying' | 'unanswered' | 'paid'
  /** The card is charged on the terminal that the backend drives. */
  onTerminal: boolean
  /** The cashier had given it up, and the card was charged after all. */
  isLate: boolean
  card: CardReceipt | null
  /** Of the gift card that pays. */
  code?: string
  /** Why it was not registered, or what is new about the bill. */
  notice: string
  /** When the amount on the screen became another one. */
  changedAt: number
  /** The code of the refusal. */
  refusal: string | null
  /** Nothing is owed any more for which this payment was meant. */
  isVoid: boolean
  /** Cash that the guest hands over, as it was typed. */
  typed: string
  registered: Registered | { order: Rows['comandas'] } | null
}

/** The part of a payment that charging needs. */
export type PaymentOf<Kind extends AnyCheckout> = Pick<Payment, 'method' | 'key' | 'code'> & {
  checkout: Kind
}

export interface Registered {
  payment: Rows['pagos']
  /** Nothing is left to pay, and the guests have gone. */
  freed: boolean
  /** The gift card that was sold. */
  card?: Rows['tarjetas_regalo']
}

/** The terminal's answer for an accepted card. */
type CardReceipt = Pick<AnswerOf<'mypos-payment'>, 'authCode' | 'transactionId' | 'simulated'>
