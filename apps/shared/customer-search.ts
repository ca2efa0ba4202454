/** Finds customers by a part of their name, their phone or their e-mail, as somebody types it. */
import { literally, quoted } from './backend/rows.ts'

/** As it is dialled from here: "+34 600 000 311", "0034600000311" and "600 000 311" are one phone. */
export const digitsOf = (phone: string | null | undefined) =>
  (phone ?? '')
    .replace(/[^\d+]/g, '')
    .replace(/^(\+|00)(34)?|^34(?=\d{9}$)/, '')
    .replaceAll('+', '')

/** Whether somebody has typed a part of this phone, however either of them is grouped. */
export function isInPhone(phone: string | null | undefined, typed: string) {
  const digits = typedDigits(typed)
  return Boolean(digits) && (phone ?? '').replace(/\D/g, '').includes(digits)
}

const typedDigits = (typed: string) => (/^[\d\s+().-]+$/.test(typed) ? digitsOf(typed) : '')

/** For a request that looks for a phone by its digits. */
export const phonePattern = (digits: string) => quoted(`%${[...digits].join('%')}%`)

/**
 * `condition` is for the `or` of a request. Phones are kept as somebody has grouped them, "600 000 311": of a long number it
 * finds too many, so more rows are asked for, and `fits` picks the right ones.
 */
export function customersLike(words: string, most: number) {
  const digits = typedDigits(words)
  const isLong = digits.length > 4
  const pattern = isLong ? phonePattern(digits) : quoted(`%${literally(words)}%`)
  return {
    condition: ['nombre', 'telefono', 'email'].map(column => `${column}.ilike.${pattern}`).join(),
    rows: isLong ? 50 : most,
    fits: ({ telefono }: { telefono: string | null }) => !isLong || isInPhone(telefono, words),
  }
}
