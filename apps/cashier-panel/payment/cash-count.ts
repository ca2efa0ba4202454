/** The keys of the cash calculator: each turns the typed amount into the next one. */
import { roundMoney } from '../../../domain/money.ts'
import { typedNumber } from '../../../domain/typed-number.ts'

/** The only point that can be pressed stands before the cents, however many digits follow. */
export const amountOf = (typed: string) => typedNumber(typed, 3) ?? 0

/** A digit, "00", or the point, of which there is one. */
export const withDigit = (typed: string, key: string) =>
  typed.length > 8 || (key === '.' && typed.includes('.')) ? typed : typed + key

/** A note or coin is added; what is typed afterwards continues the sum. */
export const withCash = (typed: string, value: number) => `${roundMoney(amountOf(typed) + value, 4)}`

export const changeDue = (typed: string, due: number) => Math.max(0, roundMoney(amountOf(typed) - due, 4))
