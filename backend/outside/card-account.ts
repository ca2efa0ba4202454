/** A restaurant's account for card payments, at the provider or on trial. */

export interface Checkout {
  /** The idempotency key: a checkout is opened once under it. */
  reference: string
  amount: number
  /** As "EUR". */
  currency: string
  /** The words that the guest reads beside the amount. */
  title: string
  /** Where the guest comes back to. `{CHECKOUT_SESSION_ID}` in it becomes the checkout's name here. */
  paidUrl: string
  cancelledUrl: string
}

/** A payment by a link that somebody is sent. */
type LinkPayment = Omit<Checkout, 'cancelledUrl'>

export interface CheckoutState {
  /** "over": nobody can pay it any more. */
  state: 'open' | 'paid' | 'over'
  /** The payment's name, for a refund. */
  transaction: string | null
}

export interface CardAccount {
  open(checkout: Checkout): Promise<{ id: string; url: string }>
  /**
   * An address for one payment. It stays good for days, or until it is paid; asked for again in the first of them, it is the
   * same.
   */
  link(payment: LinkPayment): Promise<string>
  stateOf(id: string): Promise<CheckoutState>
  /** Closes a checkout. Fails when somebody has just paid it. */
  close(id: string): Promise<void>
  /** Refunds what is missing until so much of it has gone back: idempotent, however often it is asked for. */
  giveBack(transaction: string, amount: number, currency: string): Promise<'done' | 'waiting' | 'failed'>
}
