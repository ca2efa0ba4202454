/** Finds customers by a part of their name, their phone or their e-mail, as somebody types it. */
import { literally, quoted } from './backend/rows.ts'

export const digitsOf = (phone: string | null | undefined) => (phone ?? '').replace(/\D/g, '')

/**
 * `condition` is for the `or` of a request. Phones are kept as somebody has grouped them, "600 000 311": of a long number it
 * finds too many, so more rows are asked for, and `fits` picks the right ones.
 */
export function customersLike(words: string, most: number) {
  const digits = /^[\d\s+().-]+$/.test(words) ? digitsOf(words) : ''
  const isLong = digits.length > 4
  const pattern = quoted(`%${isLong ? [...digits].join('%') : literally(words)}%`)
  return {
    condition: ['nombre', 'telefono', 'email'].map(column => `${column}.ilike.${pattern}`).join(),
    rows: isLong ? 50 : most,
    fits: ({ telefono }: { telefono: string | null }) => !isLong || digitsOf(telefono).includes(digits),
  }
}
