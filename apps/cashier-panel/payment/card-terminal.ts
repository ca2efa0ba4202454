/** Charges a card on the restaurant's terminal. The backend registers the payment itself as soon as the terminal approves. */
import type { AnswerOf, BodyOf } from '../../../domain/http-functions/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import type { CardSale, Checkout } from './checkout.ts'
import type { Payment } from './payment.ts'
import { asRegistered, chargeOf } from './register.ts'

type Asked = BodyOf<'mypos-payment'>
type Answer = AnswerOf<'mypos-payment'>

const tell = (asked: Asked) => backendClient.functions.invoke('mypos-payment', asked)

/** Idempotent: asked again with the same key, it says how that charge stands. */
export async function chargeCard(payment: Payment, checkout: Checkout | CardSale) {
  const [wanted] = Object.values(chargeOf({ ...payment, checkout }))
  const { data, error } = await tell({ action: 'purchase', id: payment.key, payment: wanted })
  if (!data) return { data: null, error }
  if (data.success && data.registered) {
    payment.card = data
    return { data: asRegistered(data.registered), error: null }
  }
  return { data: null, error: refusal(data) }
}

const refusal = ({ pending, refund, error }: Answer): BackendError => ({
  code: refund ? 'refund' : 'declined',
  message: error || 'El terminal rechazó la transacción',
  details: null,
  hint: null,
  ...(pending && { inDoubt: true }),
})

/** The cashier has seen on the terminal that nothing was charged. */
export const discardCharge = ({ key }: Payment) => tell({ action: 'discard', id: key })

export const tellReturned = (id: string) => tell({ action: 'returned', id })
