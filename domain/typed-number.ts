/** Amounts, percentages and quantities as people type them. */

/** "1.250", "24,000,000" */
const inThousands = /^[1-9]\d{0,2}(?:([.,])\d{3})(?:\1\d{3})*$/

/**
 * "12,5", "12.50 €", "1.250,00" and "1.250": a point or a comma stands before the cents, unless three digits follow it.
 * Where money has thousandths, three may. Nothing when it is no number.
 */
export function typedNumber(text: string, decimals = 2): number | undefined {
  const [, minus, digits] = /^([-−]?)(.*)$/.exec(text.replace(/[\s\p{Sc}%]/gu, '')) ?? ['', '', '']
  const isWhole = inThousands.test(digits) && !(decimals === 3 && /^\d+[.,]\d{3}$/.test(digits))
  const [, whole, sign, cents] = (!isWhole && /^(.*)([.,])(\d*)$/.exec(digits)) || ['', digits, '', '']
  const group = inThousands.exec(whole)?.[1]
  if (group ? group === sign : /\D/.test(whole)) return
  const plain = `${whole.replace(/\D/g, '')}.${cents}`
  return /\d/.test(plain) ? Number(plain) * (minus ? -1 : 1) : undefined
}

/** In a kitchen "1,500" is a kilo and a half. */
export const typedQuantity = (text: string) => typedNumber(text, 3)

/**
 * The price of a kilo, a litre or a napkin, which invoices write with more decimals than money has: "1,950" is not quite two euros.
 * Where money has no cents, "2.500" is two and a half thousand.
 */
export const typedUnitPrice = (text: string, decimals = 2) => typedNumber(text, decimals && 3)

/** Such a price as it stands in a field. */
export const unitPriceInField = (value: number, decimals = 2) => (decimals ? String(value) : inField(value))

/** A stored number as it stands in a field, where it is read as the same: a fraction in thousandths is none in thousands. */
export const inField = (value: number) => String(value).replace(/\.\d{3}$/, '$&0')
