/** Amounts of sales. Those of several restaurants may be in another currency than the page's. */

/** The currency, as it stands in every row that holds amounts. */
export interface Money {
  /** Null for a sum over several currencies, which says nothing. */
  simbolo: string | null
  decimales: number
}

/** `12.5` as "12.50€". */
export const amountIn = ({ simbolo, decimales }: Money, amount: number) =>
  simbolo === null ? '—' : Number(amount).toFixed(decimales) + simbolo
