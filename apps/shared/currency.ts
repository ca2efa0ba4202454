/** The country, the currency and the tax of the page, and how it writes amounts. */
import { type Country, type Currency, countries, countryOf } from '../../domain/countries.ts'
import { currentRestaurant, moneyOf, session } from './session.ts'

const zvCurrency: Currency = { code: 'EUR', symbol: '€', taxName: 'IVA', taxPct: 10, decimals: 2 }

/** With what a restaurant of each country starts, by the country's name. */
const ZV_COUNTRIES = Object.fromEntries(countries.map(({ name, money }) => [name, money]))

let here = countryOf(null)

export const currency = (): Readonly<Currency> => zvCurrency

/** Where the restaurant of the page is. */
export const country = (): Country => here

/** `12.5` as "12.50€". */
export const formatPrice = (amount?: number | string | null) => formatPriceNum(amount) + zvCurrency.symbol

/** `12.5` as "12.50". */
export const formatPriceNum = (amount?: number | string | null) =>
  Number(amount || 0).toFixed(zvCurrency.decimals ?? 2)

/** The cost of a gram or a spoonful, with `more` decimals than money has: `0.0125` as "0.0125€". */
export const formatCost = (amount: number, more: 1 | 2) =>
  amount.toFixed(zvCurrency.decimals + more) + zvCurrency.symbol

/** Takes the currency from the session, and from what has been saved on this device since it began. */
export function readCurrency() {
  const now = session()
  here = countryOf(now)
  if (now?.moneda_simbolo)
    Object.assign(zvCurrency, {
      symbol: now.moneda_simbolo,
      code: now.moneda_codigo || 'EUR',
      taxName: now.impuesto_nombre || 'IVA',
      taxPct: now.impuesto_pct ?? 10,
      decimals: now.moneda_decimales ?? 2,
    })
  const saved = savedHere()
  if (saved) Object.assign(zvCurrency, saved)
}

/** Guests have no session that says it: their page takes it from the restaurant's settings. */
export function takeCurrencyOf(config_fiscal: unknown) {
  const money = moneyOf(config_fiscal)
  here = countryOf(money)
  Object.assign(zvCurrency, {
    symbol: money.moneda_simbolo,
    code: money.moneda_codigo,
    taxName: money.impuesto_nombre,
    taxPct: money.impuesto_pct,
    decimals: money.moneda_decimales,
  })
}

/** Changes the currency or the tax of this page and of the next ones on this device. */
function saveCurrencyConfig(config: Partial<Currency>) {
  Object.assign(zvCurrency, config)
  localStorage.setItem('zv_currency_cache', JSON.stringify({ ...zvCurrency, localId: currentRestaurant() }))
}

/**
 * Takes over what the restaurant's office has set since the session began; what was saved on this device is older than that.
 * Returns whether anything is other than before.
 */
export function takeCurrency(config_fiscal: unknown) {
  const now = session()
  const money = moneyOf(config_fiscal)
  if (!now || Object.entries(money).every(([name, value]) => now[name as keyof typeof money] === value))
    return false
  sessionStorage.setItem('zv_session', JSON.stringify({ ...now, ...money }))
  localStorage.removeItem('zv_currency_cache')
  readCurrency()
  return true
}

/** The device may have been used for another restaurant, whose currency is none of ours. */
function savedHere(): Currency | null {
  try {
    const { localId, ...saved } = JSON.parse(localStorage.getItem('zv_currency_cache') ?? '{}')
    return saved.symbol && (!localId || localId === currentRestaurant()) ? saved : null
  } catch {
    return null
  }
}

readCurrency()
Object.assign(globalThis, { ZV_COUNTRIES, zvCurrency, formatPrice, formatPriceNum, saveCurrencyConfig })
