/** What has to leave the kitchen first. */
import { expect, test } from 'vitest'
import type { OrderLine } from './order-line.ts'
import { isUrgentOrder, openMarchedCourse } from './urgency.ts'

/**
 * With no `estado_item` it counts as still to be done, on which the cases below rely.
 */
const soup: OrderLine = { nombre: 'Sopa' }
const served = { ...soup, estado_item: 'servido' } as const
/**
 * The header has no course, category or state of its own, so whatever a case finds in a menu comes
 * from its `subItems`.
 */
const menu = (...subItems: OrderLine[]): OrderLine => ({ nombre: 'Menú', isMenuHeader: true, subItems })

// The mark on the order decides before any line is looked at, so a served dish does not undo it; a
// mark on a dish ends once that dish is served.
test.each<[what: string, urgente: boolean, items: OrderLine[], expected: boolean]>([
  ['marked as a whole, even when all is served', true, [served], true],
  ['with a dish that goes at once', false, [soup, { ...soup, urgente: true }], true],
  ['with such a dish that is served', false, [soup, { ...served, urgente: true }], false],
  ['with a dish of a category with priority', false, [{ ...soup, categoria_id: 'kids' }], true],
  ['with such a dish inside a menu', false, [menu(served, { ...soup, categoria_id: 'kids' })], true],
  ['of plain dishes', false, [soup, menu(soup)], false],
])('an order %s', (_what, urgente, items, expected) => {
  expect(isUrgentOrder({ urgente, items }, new Set(['kids']))).toBe(expected)
})

test('a released course is open until its last dish is served, also inside a menu', () => {
  const released = { ultimo_pase_marchado: 2, ultimo_pase_marchado_el: '2026-05-01T20:00:00Z' }
  const course = (items: OrderLine[]) => openMarchedCourse({ ...released, items })?.course
  expect(course([{ ...soup, pase: 2, estado_item: 'en_pase' }])).toBe(2)
  expect(course([menu({ ...soup, pase: 2 })])).toBe(2)
  // The soup of course 3 is open, but course 2 was released, and its only dish is served. The
  // helper's `?.` turns the null answer into undefined.
  expect(
    course([
      { ...served, pase: 2 },
      { ...soup, pase: 3 },
    ]),
  ).toBeUndefined()
  expect(
    openMarchedCourse({ ...released, ultimo_pase_marchado: null, items: [{ ...soup, pase: 2 }] }),
  ).toBeNull()
})
