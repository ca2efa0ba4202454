/** A restaurant's account for card payments, at the provider or on trial. */

export interface Checkout {
  /** A checkout is opened once under its reference. */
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
  /** Its name, to give the money back. */
  transaction: string | null
}

export interface CardAccount {
  open(checkout: Checkout): Promise<{ id: string; url: string }>
  /**
   * An address at which it can be paid once. It stays good for days, until somebody has; asked for again in the first of them, it is
   * the same.
   */
  link(payment: LinkPayment): Promise<string>
  stateOf(id: string): Promise<CheckoutState>
  /** From then on nobody can pay it. Fails when somebody just has. */
  close(id: string): Promise<void>
  /** Gives back what is missing until so much of it has gone back: once, however often it is asked for. */
  giveBack(transaction: string, amount: number, currency: string): Promise<'done' | 'waiting' | 'failed'>
}
