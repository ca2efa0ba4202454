/** Amounts of sales. Those of several restaurants may be in another currency than the page's. */
import { currency } from '../currency.ts'

export interface Money {
  /** Null for a sum over several currencies, which says nothing. */
  symbol: string | null
  decimals: number
}

export const ownMoney = (): Money => ({ symbol: currency().symbol, decimals: currency().decimals ?? 2 })

/** `12.5` as "12.50€". */
export const amountIn = ({ symbol, decimals }: Money, amount: number) =>
  symbol === null ? '—' : Number(amount).toFixed(decimals) + symbol
