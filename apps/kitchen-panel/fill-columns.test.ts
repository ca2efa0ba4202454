/*
 * Checks where fillColumns puts cards in columns 100 high with a gap of 10. placesOf turns the
 * parts of each card into one short string, so a case can be read as cards and their places.
 */
import { expect, test } from 'vitest'
import { fillColumns } from './fill-columns.ts'

const heading = { height: 20, leads: true }
const dish = { height: 50, leads: false }
/**
 * With a heading it makes 20 + 90 = 110, more than a column, so the two cannot stay together.
 */
const long = { height: 90, leads: false }

/** "1.0" is the top of the second column; "+2" says that the card goes on there with its third piece. */
const placesOf = (cards: (typeof dish)[][]) =>
  fillColumns(cards, 100, 10).map(parts =>
    parts.map(({ column, top, from }) => `${column}.${top}${from ? `+${from}` : ''}`).join(' '),
  )

// In the first case the second card begins at 50 + 10 = 60 and ends at exactly 100, which still
// fits.
test.each([
  ['one under the other', [[dish], [{ ...dish, height: 40 }]], ['0.0', '0.60']],
  ['on in the next column, in the middle of an order', [[heading, dish, dish]], ['0.0 1.0+2']],
  ['a heading goes along with its dish', [[dish], [heading, dish]], ['0.0', '1.0']],
  ['two headings too', [[dish, heading, heading, dish]], ['0.0 1.0+1']],
  ['an order longer than two columns', [[heading, dish, long, dish], [dish]], ['0.0 1.0+2 2.0+3', '3.0']],
  ['what is higher than a column leaves its heading', [[heading, long], [dish]], ['0.0 1.0+1', '2.0']],
])('%s', (_case, cards, places) => {
  expect(placesOf(cards)).toEqual(places)
})
