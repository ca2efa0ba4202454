/** Finds customers by a part of their name, their phone or their e-mail, as somebody types it. */
import { dialled } from '../../domain/countries.ts'
import { literally, quoted } from './backend/rows.ts'
import { country } from './currency.ts'

/** As it is dialled from here: in Spain "+34 600 000 311", "0034600000311" and "600 000 311" are one phone. */
export const digitsOf = (phone: string | null | undefined) => dialled(phone, country())

/** Whether somebody has typed a part of this phone, however either of them is grouped. */
export function isInPhone(phone: string | null | undefined, typed: string) {
  const digits = typedDigits(typed)
  return Boolean(digits) && (phone ?? '').replace(/\D/g, '').includes(digits)
}

/** Of words that can only be a phone; otherwise empty. */
export const typedDigits = (typed: string) => (/^[\d\s+().-]+$/.test(typed) ? digitsOf(typed) : '')

/** For a request that looks for a phone by its digits. */
export const phonePattern = (digits: string) => quoted(`%${[...digits].join('%')}%`)

/**
 * Names are typed in haste: "jose garcia" is José García too. A word has one accent at most. Patterns for the word that is
 * being typed; in those before it any letter may stand for a vowel.
 */
export function spellings(name: string) {
  const plain = name
    .normalize('NFD')
    .replace(/([aeiou])\u0301/gi, '$1')
    .normalize('NFC')
  const last = plain.lastIndexOf(' ') + 1
  const before = literally(plain.slice(0, last)).replace(/[aeiou]/gi, '_')
  const word = plain.slice(last)
  const accented = [...word.matchAll(/[aeiou]/gi)].map(
    ({ 0: vowel, index }) => word.slice(0, index) + `${vowel}\u0301`.normalize('NFC') + word.slice(index + 1),
  )
  return [word, ...accented.slice(0, 7)].map(one => `%${before}${literally(one)}%`)
}

/**
 * `condition` is for the `or` of a request. Phones are kept as somebody has grouped them, "600 000 311": of a long number it
 * finds too many, so more rows are asked for, and `fits` picks the right ones.
 */
export function customersLike(words: string, most: number) {
  const digits = typedDigits(words)
  const isLong = digits.length > 4
  const pattern = isLong ? phonePattern(digits) : quoted(`%${literally(words)}%`)
  const names = isLong ? [] : spellings(words).map(name => `nombre.ilike.${quoted(name)}`)
  return {
    condition: [...names, `telefono.ilike.${pattern}`, `email.ilike.${pattern}`].join(),
    rows: isLong ? 50 : most,
    fits: ({ telefono }: { telefono: string | null }) => !isLong || isInPhone(telefono, words),
  }
}
