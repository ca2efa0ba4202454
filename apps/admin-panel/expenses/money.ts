/** Amounts as the books of expenses write them: always to the cent, the currency apart. */
import { currency } from '../../shared/currency.ts'

/** `7.5` as "7.50 €". */
export const gdMoney = (amount?: number | null) => `${(amount ?? 0).toFixed(2)} ${currency().symbol}`
