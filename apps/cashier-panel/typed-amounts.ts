/** Amounts and percentages as a cashier types them: "2,5" is a number too, and what is none counts as nothing. */
import { roundMoney } from '../../domain/money.ts'
import { currency } from '../shared/currency.ts'

export const numberIn = (text: string) => Math.max(0, Number(text.replace(',', '.')) || 0)

export const percentageIn = (text: string) => Math.min(100, numberIn(text))

export const amountIn = (text: string) => roundMoney(numberIn(text), currency().decimals)
