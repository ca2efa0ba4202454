/** Long words break at their syllables, in capitals too: browsers have no rules for those, and some have none at all. */
import { html } from 'lit-html'

/** Shorter words fit into every line of the board. No line begins with the full stop after a word. */
const longWord = /\p{L}{10,}[.,;:!?)]*/gu

/** The consonants that begin a syllable, with the vowel after them: "PRE-SA", "CAL-DO". */
const syllableStart = /(?:[BCFGP][LR]|[DT]R|CH|LL|RR|[B-DF-HJ-NP-TV-ZÑ])(?=[AEIOUÁÉÍÓÚÜ])/giu

/** Never a single letter by itself. */
export const syllablesOf = (word: string) =>
  word.replace(syllableStart, (start, place) => (place < 2 ? start : `-${start}`)).split('-')

/** The hyphens are no part of the text: whoever copies or searches it finds the words whole. */
export function breakable(text: string) {
  const long = text.match(longWord)
  if (!long) return text
  const between = text.split(longWord)
  return between.map((words, place) =>
    long[place]
      ? html`${words}<span class="long-word">${syllablesOf(long[place]).map((syllable, first) =>
          first ? html`<i></i>${syllable}` : syllable,
        )}</span>`
      : words,
  )
}
