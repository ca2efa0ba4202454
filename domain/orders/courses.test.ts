/*
 * Checks which newly ordered dishes are held back for an earlier course, and which dishes already
 * sent still count as awaited. The first test compares the new dishes with what the table had
 * before; the second fixes the present time, so that age can be tested without a clock.
 */
import { expect, test } from 'vitest'
import { heldByCourse, stillAwaited } from './courses.ts'
import type { LineState, OrderLine } from './order-line.ts'

const of = (pase: number, more: Partial<OrderLine> = {}): OrderLine => ({ nombre: `${pase}º`, pase, ...more })
/**
 * Course 4 stands for drinks, which neither wait nor make others wait.
 */
const [starter, main, drink, dessert] = [1, 2, 4, 5].map(course => of(course))
const half = [2, 3].map(pase => of(pase, { es_menu: true }))
/** At the table before. */
const had = (pase: number, estado_item?: LineState) => of(pase, { estado_item })

test.each<[what: string, ordered: OrderLine[], sent: OrderLine[], held: OrderLine[]]>([
  ['the first course comes, the rest waits', [starter, main, drink, dessert], [], [main, drink, dessert]],
  ['a table that skips the starters waits for nothing', [main, dessert], [], [dessert]],
  ['half a menu begins with its own first course', half, [], [half[1]]],
  ['they wait for a main course that is cooking', [dessert], [had(2)], [dessert]],
  ['or held, or at the pass', [main, dessert], [had(1, 'en_pase'), had(2, 'en_espera')], [main, dessert]],
  ['one more main course waits with those that are held', [main], [had(2, 'en_espera')], [main]],
  ['a starter that was forgotten comes at once', [starter], [had(2), had(5, 'en_espera')], []],
  ['drinks come at any time, and nothing waits for them', [drink, dessert], [had(4)], []],
  ['drinks do not wait for what is on its way', [drink], [had(2)], []],
  [
    'a dessert still to be chosen holds nobody up, nor does a dish without a course',
    [dessert],
    [of(3, { nombre: 'Para más tarde' }), { nombre: 'Pan' }],
    [],
  ],
])('%s', (_what, ordered, sent, held) => {
  // The states are matched to the ordered dishes by place, so heldByCourse has to return one line
  // for each dish in the same order.
  const waiting = heldByCourse(ordered, sent).map(({ estado_item }) => estado_item === 'en_espera')
  expect(ordered.filter((_line, place) => waiting[place])).toEqual(held)
})

test('what was marked as served is awaited no more; where nobody marks dishes, what was ordered half an hour ago is not', () => {
  const at = (time: string) => `2026-05-04T${time}:00Z`
  const sent = [
    had(1, 'servido'),
    had(1, 'cancelado'),
    of(1, { creado_el: at('20:00') }),
    of(2, { creado_el: at('20:00'), estado_item: 'en_espera' }),
    of(3, { creado_el: at('20:50') }),
  ]
  const awaited = (areMarked: boolean) => stillAwaited(sent, areMarked, Date.parse(at('21:00')))
  expect(awaited(true)).toEqual(sent.slice(2))
  // At 21:00 the starter of 20:00 drops out. The main course is just as old but still held, so it
  // stays, as does the dish sent ten minutes ago.
  expect(awaited(false)).toEqual(sent.slice(3))
})
