/** Amounts as the books of expenses write them: always to the last decimal, the currency apart. */
import { currency, formatPriceNum } from '../../shared/currency.ts'

/** `7.5` as "7.50 €". */
export const gdMoney = (amount?: number | null) => `${formatPriceNum(amount)} ${currency().symbol}`
