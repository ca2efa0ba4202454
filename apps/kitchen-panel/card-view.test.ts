/** What the card of an order shows. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { type Card, cardOf } from './card-view.ts'
import { anOrder } from './test-order.ts'

/**
 * A choice that hides nothing; tests spread it and replace the one part they are about.
 */
const all = { isShown: () => true, hideWaiting: false }

/**
 * Without an estado_item the dish counts as cooking: the case "that cooks" below gets its isActive
 * from such a dish.
 */
const dish = (nombre: string, pase: number, rest: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  pase,
  ...rest,
})
const held = { estado_item: 'en_espera' } as const
const served = { estado_item: 'servido' } as const
const atPass = { estado_item: 'en_pase' } as const

/** The card as one reads it from top to bottom. */
const read = (card: Card | null) =>
  card?.sections.flatMap(({ menu, courses }) => [
    ...(menu ? [`[${menu}]`] : []),
    ...courses.flatMap(({ label, rows }) => [
      label,
      ...rows.map(
        row => `${row.marches ? '> ' : ''}${row.key.replace('order-1a41f-', '')} ${row.dish.nombre}`,
      ),
    ]),
  ])

test('dishes stand by menu and course, and the next held course can be started once', () => {
  const lunch = { es_menu: true, menu_id: 'lunch', menu_nombre: 'MENU: Marinero' }
  const items = [
    dish('Flan', 5, held),
    dish('Sopa', 1, served),
    dish('Lubina', 2, { ...lunch, ...held, parent_menu_id: 'a', nombre_pase: 'Del mar' }),
    dish('Gambas', 1, { ...lunch, parent_menu_id: 'a' }),
    dish('Merluza', 2, { ...lunch, ...held, parent_menu_id: 'b' }),
    dish('Solomillo', 2),
    { nombre: 'Descuento', es_descuento: true },
  ]
  // The numbers are places in `items`, so Flan is 0 although it stands last; the served Sopa and
  // the discount have no row. Courses 2 and 5 are held, 2 is the lowest, and Lubina is its first
  // row, so only Lubina gets the mark and Merluza does not. ×2 comes from the parents a and b.
  expect(read(cardOf(anOrder({ items }), all))).toEqual([
    '[Marinero ×2]',
    '1º Plato / Entrantes',
    '3 Gambas',
    'Del mar',
    '> 2 Lubina',
    '4 Merluza',
    '2º Plato',
    '5 Solomillo',
    'Postres',
    '0 Flan',
  ])
  // Merluza, the only dish of menu b, is hidden here, yet the heading still says ×2, because menus
  // are counted over all rows and not just the shown ones.
  expect(read(cardOf(anOrder({ items }), { ...all, hideWaiting: true }))).toEqual([
    '[Marinero ×2]',
    '1º Plato / Entrantes',
    '3 Gambas',
    '2º Plato',
    '5 Solomillo',
  ])
})

test('a station sees its own dishes, by their place in the whole order', () => {
  const menu = { nombre: 'Menú', isMenuHeader: true, subItems: [dish('Sopa', 1), dish('Flan', 2)] }
  const order = anOrder({ items: [dish('Solomillo', 2), menu, dish('Helado', 2, served)] })
  const at = (...names: string[]) =>
    cardOf(order, { ...all, isShown: ({ nombre }) => names.includes(nombre) })
  expect(read(at('Flan'))).toEqual(['2º Plato', '1-1 Flan'])
  // Helado is on this station but already served; Café matches no row at all. Both give null,
  // since the check that every row is done also holds for an empty list.
  expect(at('Helado')).toBeNull()
  expect(at('Café')).toBeNull()
})

// Held dishes do not count against allAtPass, only those cooking or at the pass do. With none of
// these it is false, as the last case shows.
test.each<[what: string, items: OrderLine[], expected: Partial<Card>]>([
  ['that cooks', [dish('Sopa', 1), dish('Flan', 5, held)], { isActive: true, allAtPass: false }],
  [
    'with all at the pass',
    [dish('Sopa', 1, atPass), dish('Flan', 5, held)],
    { isActive: true, allAtPass: true },
  ],
  [
    'that only waits',
    [dish('Sopa', 1, served), dish('Flan', 5, held)],
    { isActive: false, allAtPass: false },
  ],
])('a card %s', (_what, items, expected) => {
  expect(cardOf(anOrder({ items }), all)).toMatchObject(expected)
})

test('a dessert still to be chosen neither keeps a card nor starts with its course', () => {
  const later = dish('Para más tarde', 2, held)
  expect(cardOf(anOrder({ items: [dish('Sopa', 1, served), later] }), all)).toBeNull()
  // The held course to start is 5 and not 2: the dessert to be chosen is left out when the lowest
  // course is looked for, so the mark falls on Flan.
  const card = cardOf(anOrder({ items: [dish('Sopa', 1), later, dish('Flan', 5, held)] }), all)
  const rows = card?.sections.flatMap(section => section.courses.flatMap(course => course.rows))
  expect(rows?.map(row => !!row.marches)).toEqual([false, false, true])
})

test('a card says who it is for, and which course is on its way', () => {
  expect(cardOf(anOrder(), all)).toMatchObject({ title: '7', number: '', takeaway: false, marched: null })
  const away = { mesas: null, tipo: 'Para Llevar', datos_cliente: { nombre: 'Marta' } }
  expect(cardOf(anOrder(away), all)).toMatchObject({ title: 'Marta', number: '#a41f', takeaway: true })
  expect(cardOf(anOrder({ mesas: null }), all)?.title).toBe('BARRA')
  // The label is the second of the ordinals, as Solomillo brings no pase_nombre of its own.
  const released = anOrder({ items: [dish('Solomillo', 2)], ultimo_pase_marchado: 2 })
  expect(cardOf(released, all)?.marched).toMatchObject({ course: 2, label: 'SEGUNDOS' })
})
