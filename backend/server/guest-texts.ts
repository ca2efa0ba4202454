/** Texts of strangers stand on the restaurant's screens: nothing in them turns their lines around or runs over them. */
const unreadable = /(?!\n)[\p{Cc}\p{Cs}\u200b\u2028-\u202e\u2060-\u2069\ufeff]/gu
const piledAccents = /(\p{M}{3})\p{M}+/gu

/** Null for what is no text, or a longer one. */
export const readable = (given: unknown, most: number) =>
  typeof given === 'string' && given.trim().length <= most
    ? given.replace(unreadable, ' ').replace(piledAccents, '$1').trim()
    : null

export const inOneLine = (text: string) => text.replace(/\s+/g, ' ')
