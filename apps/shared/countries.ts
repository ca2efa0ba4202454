/** The currency and the sales tax with which a restaurant of each country starts. */

export interface Currency {
  /** ISO 4217. */
  code: string
  /** Stands after an amount. */
  symbol: string
  taxName: string
  /**
   * In percent, not as a fraction: 4.5 means 4.5 %, and 0 is a valid rate.
   */
  taxPct: number
  /**
   * Digits after the decimal point; 0 for money that is written without cents.
   */
  decimals: number
}

/**
 * Two decimals unless a fifth argument says otherwise: Chile passes 0, España passes none and gets
 * 2.
 */
const country = (code: string, symbol: string, taxName: string, taxPct: number, decimals = 2): Currency => ({
  code,
  symbol,
  taxName,
  taxPct,
  decimals,
})

/**
 * The order counts where countries share a code, because `currencyWith` takes the first match:
 * 'EUR' gives España with its 10 % IVA, not Portugal with 23, and 'USD' gives Ecuador. Keys are
 * matched letter for letter, accents included.
 */
export const ZV_COUNTRIES: Record<string, Currency> = {
  España: country('EUR', '€', 'IVA', 10),
  México: country('MXN', '$', 'IVA', 16),
  Argentina: country('ARS', '$', 'IVA', 21),
  Colombia: country('COP', '$', 'IVA', 19, 0),
  Perú: country('PEN', 'S/', 'IGV', 18),
  Chile: country('CLP', '$', 'IVA', 19, 0),
  Ecuador: country('USD', '$', 'IVA', 15),
  Uruguay: country('UYU', '$', 'IVA', 22),
  Paraguay: country('PYG', '₲', 'IVA', 10, 0),
  Bolivia: country('BOB', 'Bs', 'IVA', 13),
  Venezuela: country('VES', 'Bs', 'IVA', 16),
  'Costa Rica': country('CRC', '₡', 'IVA', 13, 0),
  Panamá: country('USD', '$', 'ITBMS', 7),
  'Rep. Dominicana': country('DOP', 'RD$', 'ITBIS', 18),
  Guatemala: country('GTQ', 'Q', 'IVA', 12),
  Honduras: country('HNL', 'L', 'ISV', 15),
  'El Salvador': country('USD', '$', 'IVA', 13),
  Nicaragua: country('NIO', 'C$', 'IVA', 15),
  Portugal: country('EUR', '€', 'IVA', 23),
  Francia: country('EUR', '€', 'TVA', 20),
  Italia: country('EUR', '€', 'IVA', 22),
  Alemania: country('EUR', '€', 'MwSt', 19),
  'Reino Unido': country('GBP', '£', 'VAT', 20),
  'Estados Unidos': country('USD', '$', 'Tax', 0),
  Brasil: country('BRL', 'R$', 'ICMS', 18),
  Andorra: country('EUR', '€', 'IGI', 4.5),
}

/** The currency as the countries write it that have it. */
export const currencyWith = (code: string) =>
  Object.values(ZV_COUNTRIES).find(currency => currency.code === code)
