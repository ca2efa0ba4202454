/** Amounts of money: rounded to the currency's decimals, added without drift. */
import { currencyWith } from './countries.ts'

/** Half a cent goes away from zero, as in the database. */
export function roundMoney(amount: number, decimals = 2): number {
  const scale = 10 ** decimals
  // 1.005 × 100 is 100.49999999999999: fifteen digits bring back the amount that was meant
  const units = Math.round(Number((Math.abs(amount) * scale).toPrecision(15)))
  return units === 0 ? 0 : (Math.sign(amount) * units) / scale
}

/** Keeps every decimal that a currency can have, unless told to how many it is rounded. */
export function sumMoney(amounts: Iterable<number>, decimals = 4): number {
  let sum = 0
  for (const amount of amounts) sum += amount
  return roundMoney(sum, decimals)
}

/** `12.5` as "12.50€", for whoever knows only the code of the currency. */
export function inCurrency(amount: number, currency: string) {
  const known = currencyWith(currency)
  if (known) return amount.toFixed(known.decimals) + known.symbol
  const format = new Intl.NumberFormat('es-ES', { style: 'currency', currency })
  const symbol = format.formatToParts(0).find(({ type }) => type === 'currency')?.value ?? currency
  return amount.toFixed(format.resolvedOptions().maximumFractionDigits) + symbol
}
