/**
 * Names and short texts of strangers, made safe for mails. Anybody may open a restaurant, name a dish or join a club, and others
 * read it in the service's name: so it is short, on one line, and leads nowhere.
 */

/** "bar.example", "BAR.EXAMPLE" and whatever has the signs of an address. "St.Pauli" only lacks a space. */
const isAddress = (word: string) =>
  /:\/\/|@|^\W*www\.|\.(com|net|org|info|es)\b/i.test(word) ||
  /\.(?!\p{Lu})\p{L}{2}|\p{L}{2}\.\p{Lu}{2}/u.test(word)

/** Digits, whatever stands between them. A year and a house number are no telephone number. */
const digits = /[+(]*\p{N}(?:[^\p{L}\p{N}]*\p{N})+\)?/gu
const isTelephone = (found: string) => /\p{N}{5}/u.test(found) || found.replace(/\P{N}/gu, '').length > 6

const unusual = /[^\p{L}\p{M}\p{N}\s&'’".,:;!¡?¿()/+«»“”%#·–—-]/gu
const looseEnds = /^[\s.,:;/+&·–—)-]+|[\s,:;/+&·–—(-]+$/gu

export function plainName(typed: string | null, otherwise = 'el restaurante', longest = 60) {
  // what is far too long takes hours, and everybody waits
  const words = (typed ?? '')
    .slice(0, 1000)
    .split(/\s+/)
    .filter(word => !isAddress(word))
  const plain = words
    .join(' ')
    .replace(unusual, ' ')
    .replace(digits, found => (isTelephone(found) ? ' ' : found))
    .replace(/\.(?=\p{L}{2})/gu, '. ')
    .replace(/\s+/g, ' ')
  const short = [...plain.replace(looseEnds, '')].slice(0, longest).join('').trim()
  return /[\p{L}\p{N}]/u.test(short) ? short : otherwise
}
