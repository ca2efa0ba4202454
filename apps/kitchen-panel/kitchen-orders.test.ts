/** What the kitchen is told of the changes of its orders. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { canBeRead, type News, newsOf } from './kitchen-orders.ts'

/**
 * No `cantidad` here, which counts as one unit: that is why a removed soup is expected with
 * `cantidad: 1`. Both dishes share their time, so the name alone tells them apart.
 */
const soup: OrderLine = { nombre: 'Sopa', creado_el: '20:00' }
const steak: OrderLine = { nombre: 'Solomillo', cantidad: 3, creado_el: '20:00' }
const held = { ...steak, estado_item: 'en_espera' } as const
const served = { ...soup, estado_item: 'servido' } as const
const cancelled = { estado_item: 'cancelado' } as const
const off = { ...soup, ...cancelled }

/**
 * Each case names only what differs from this. A new field of `News` needs its quiet value here.
 */
const nothing: News = {
  cancelled: false,
  removed: [],
  incoming: false,
  added: [],
  changed: [],
  released: false,
}
const cooking = (...items: OrderLine[]) => ({ tipo: 'Mesa', estado: 'en_cocina', items })
const away = (estado: string, ...items: OrderLine[]) => ({ tipo: 'Para Llevar', estado, items })
/**
 * Only the order's state changes, the lines stay as given. So `over(off)` has its dish cancelled
 * as well, while `over(soup)` still holds an open one and does not count as a cancelled order.
 */
const over = (...items: OrderLine[]) => ({ ...cooking(...items), estado: 'cancelada' })

// A removed dish's key starts with the units that were open before, then name, wish and time. With
// one steak less, 3 units become 2: one is missing, one fewer is open, so `cantidad` is 1 under
// '3|Solomillo||20:00'. When the bill splits 3 into 1 and 2, the sum by name and time is still 3,
// so nothing is removed, and the second line is no addition since its dish was known. The same sum
// keeps a steak that becomes 'SIN SAL' out of `removed`; it shows up in `changed`.
test.each<
  [
    what: string,
    before: Parameters<typeof newsOf>[0],
    after: Parameters<typeof newsOf>[1],
    news: Partial<News>,
  ]
>([
  ['a new order', undefined, cooking(soup), { incoming: true }],
  ['an order that is not paid yet', undefined, away('pendiente_pago', soup), {}],
  ['its payment', away('pendiente_pago', soup), away('en_cocina', soup), { incoming: true }],
  ['a dish that moves on', cooking(soup, steak), cooking(served, steak), {}],
  ['more dishes', cooking(soup), cooking(soup, steak), { added: [1] }],
  [
    'a free dish for guests who have eaten',
    cooking(served),
    cooking(served, { ...steak, anadido: 1 }),
    { added: [1] },
  ],
  ['a released course', cooking(served, held), cooking(served, steak), { released: true }],
  ['a cancelled order', cooking(soup, served), over(off, served), { cancelled: true }],
  ['the cancellation of what was served', cooking(served), over(served), {}],
  ['a bill whose money is given back', cooking(soup), over(soup), {}],
  ['a table that is freed without an order', cooking(), over(), {}],
  ['a change of an order that was cancelled before', over(off), over(off), {}],
  [
    'a cancelled dish',
    cooking(soup, steak),
    cooking(off, steak),
    { removed: [{ key: '1|Sopa||20:00', dish: { ...soup, cantidad: 1 } }] },
  ],
  [
    'another one',
    cooking(off, steak),
    cooking(off, { ...steak, ...cancelled }),
    { removed: [{ key: '3|Solomillo||20:00', dish: steak }] },
  ],
  ['a served dish that is taken off the bill', cooking(served, steak), cooking(steak), {}],
  ['one that is cancelled there', cooking(served, steak), cooking({ ...served, ...cancelled }, steak), {}],
  [
    'a dish that was taken off',
    cooking(soup, steak),
    cooking(soup),
    { removed: [{ key: '3|Solomillo||20:00', dish: steak }] },
  ],
  [
    'one unit less',
    cooking(steak),
    cooking({ ...steak, cantidad: 2 }),
    { removed: [{ key: '3|Solomillo||20:00', dish: { ...steak, cantidad: 1 } }] },
  ],
  [
    'the one with an allergy among equal names',
    cooking({ ...soup, notas: 'SIN APIO' }, soup),
    cooking({ ...off, notas: 'SIN APIO' }, soup),
    { removed: [{ key: '1|Sopa|SIN APIO|20:00', dish: { ...soup, notas: 'SIN APIO', cantidad: 1 } }] },
  ],
  [
    'an allergy that one of them turns out to have, while another one is taken off',
    cooking({ ...soup, notas: 'con pan' }, steak),
    cooking(
      { ...off, notas: 'con pan' },
      { ...steak, cantidad: 2 },
      { ...steak, cantidad: 1, notas: 'SIN SAL' },
    ),
    {
      removed: [{ key: '1|Sopa|con pan|20:00', dish: { ...soup, notas: 'con pan', cantidad: 1 } }],
      changed: [2],
    },
  ],
  [
    'units told apart on the bill',
    cooking(steak),
    cooking({ ...steak, cantidad: 1, pagado_el: '21:00' }, { ...steak, cantidad: 2 }),
    {},
  ],
  [
    'the dessert of a menu that was left for later',
    cooking(soup, { nombre: 'Para más tarde', creado_el: '20:00' }),
    cooking(soup, { nombre: 'Flan', creado_el: '20:00', anadido: 1 }),
    { added: [1] },
  ],
])('the kitchen is told of %s', (_what, before, after, news) => {
  // The whole object is compared, so news that a case does not expect makes it fail too.
  expect(newsOf(before, after)).toEqual({ ...nothing, ...news })
})

// `unknown` lets the table hold what the type of a line forbids, as stored rows might.
test.each<[what: string, line: unknown, expected: boolean]>([
  ['a dish', steak, true],
  ['a set menu', { nombre: 'Menú', isMenuHeader: true, subItems: [soup] }, true],
  ['nothing', null, false],
  ['a text', 'Sopa', false],
  ['no name', { cantidad: 1 }, false],
  ['a state that there is not', { ...soup, estado_item: 'perdido' }, false],
  ['a note that is none', { ...soup, notas: 7 }, false],
  ['a set menu with nothing in it', { nombre: 'Menú', isMenuHeader: true, subItems: [null] }, false],
])('lines with %s can be read: %s', (_what, line, expected) => {
  // A good soup stands before each line, so a false answer shows that one bad line spoils the
  // whole order. Reading a field of `null` throws, and that has to come out as false, not as an
  // error.
  expect(canBeRead([soup, line as OrderLine])).toBe(expected)
})
