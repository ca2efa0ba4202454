/** In which order the cards stand. */
import { expect, test } from 'vitest'
import { orderCards } from './board-order.ts'
import type { Card } from './card-view.ts'
import { anOrder } from './test-order.ts'

/**
 * Needs a minute of two digits; a single one would not make a valid time.
 */
const at = (minute: number) => `2026-05-01T20:${minute}:00Z`

/**
 * Holds just what orderCards reads, hence the cast. A smaller "since" means an older card.
 */
const card = (id: string, minute: number, rest: Partial<Card> = {}) =>
  ({
    order: anOrder({ id }),
    since: minute,
    isPending: true,
    marched: null,
    ...rest,
  }) as Card

const marched = (minute: number) => ({ marched: { course: 2, label: 'SEGUNDOS', releasedAt: at(minute) } })

const cards = [
  card('urgent, waits', 10, { isPending: false }),
  card('old', 11),
  card('marched early', 12, marched(40)),
  card('urgent', 13),
  card('marched late', 14, marched(50)),
  card('new', 15),
]

/**
 * Here a card is urgent if its id begins with "urgent", which includes the one that only waits.
 */
const order = (shown: Card[], manualOrder: string[] = []) =>
  orderCards(shown, { isUrgent: ({ order }) => order.id.startsWith('urgent'), manualOrder }).map(
    ({ order }) => order.id,
  )

test('released courses lead, then what is urgent, then the oldest; what only waits comes last', () => {
  // "urgent, waits" is the oldest and urgent, yet comes last, as isPending is compared first.
  expect(order(cards)).toEqual(['marched late', 'marched early', 'urgent', 'old', 'new', 'urgent, waits'])
})

test('dragged cards keep their order, others follow them', () => {
  // "new" and "old" have the places 1 and 2. The three cards that were not dragged share place 3,
  // and the stable sort leaves them as they were passed in, without regard to urgency.
  expect(order(cards, ['urgent, waits', 'new', 'old'])).toEqual([
    'new',
    'old',
    'marched early',
    'urgent',
    'marched late',
    'urgent, waits',
  ])
})

test('once the dragged cards are gone, the cards stand by urgency again', () => {
  // No card shown is in the list, so it is ignored.
  expect(order(cards, ['gone'])[0]).toBe('marched late')
})
