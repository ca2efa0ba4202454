/*
 * Order lines are priced and put into words, orders are judged live or not at a table, and dishes
 * at the pass are grouped for carrying out. The builders `line` and `order` fill in plain
 * defaults, so each case states only what matters to it. Ages are counted back from one fixed
 * `now`, which keeps the results independent of the clock.
 */
import { describe, expect, test } from 'vitest'
import type { LineState, OrderLine } from './order-line.ts'
import { dishesAtPass, groupsAtPass } from './pass-list.ts'
import { totalOf, weighedPrice } from './prices.ts'
import { optionNames, wantedAs } from './readers.ts'
import { isLiveAtTable, type Order } from './states.ts'

const now = '2026-05-04T13:00:00.000Z'
/**
 * `more` is spread last and so can replace the default quantity and price. Without a state the key
 * is absent, as on stored lines that are in the kitchen.
 */
const line = (nombre: string, estado_item?: LineState, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  cantidad: 1,
  precio_unitario: 10,
  ...(estado_item && { estado_item }),
  ...more,
})
const order = (...items: OrderLine[]): Order => ({ estado: 'en_cocina', pagado: false, items })

describe('prices', () => {
  test('a total leaves out cancelled lines and those paid on their own', () => {
    const lines = [
      line('Café', undefined, { cantidad: 3, precio_unitario: 1.1 }),
      line('Pan', 'cancelado'),
      line('Vino', 'servido', { pagado_el: now }),
      { nombre: 'Agua', precio: 2 },
      { nombre: 'Descuento', precio_unitario: -0.5 },
      line('Lo último que se borró', undefined, { _cancelled: true }),
    ]
    // 3 × 1.10 for the coffee, plus 2 for the water, which has only `precio` and counts as one
    // unit, less 0.50 discount: 4.80.
    expect(totalOf(lines)).toBe(4.8)
  })

  // 250 g are 0.25 kg, 2.5 times 100 g or 250 times 1 g; without a unit the price is per kilo.
  test.each([
    [18, 'kg', 4.5],
    [2.4, '100g', 6],
    [0.02, 'g', 5],
    [18, null, 4.5],
  ])('250 g at %d per %s cost %d', (precio_por_kg, unidad_peso, price) => {
    expect(weighedPrice({ precio_por_kg, unidad_peso }, 250)).toBe(price)
  })
})

// An option held in both fields is named once, and an empty `modifiers` must not hide what
// `modificaciones` holds.
test.each<[Partial<OrderLine>, string[]]>([
  [{ modifiers: [{ nombre: 'Poco hecho' }], modificaciones: [{ opcion: 'Poco hecho' }] }, ['Poco hecho']],
  [{ modifiers: [], modificaciones: [{ opcion: 'Sin sal' }] }, ['Sin sal']],
  [{ modifiers: ['Al punto'] }, ['Al punto']],
  [{}, []],
])('the options of a line with %j', (chosen, names) => {
  expect(optionNames(line('Solomillo', undefined, chosen))).toEqual(names)
})

// "Ajo" is dropped from the note as a repeated option, but "Ajoblanco aparte" has to stay although
// it begins with the same letters.
test.each<[what: string, Partial<OrderLine>, string]>([
  [
    'a product, whose note names its options',
    {
      notas: 'Familiar | sin sal',
      opciones: [{ grupo: 'Tamaño', nombre: 'Familiar', precio: 4 }],
    },
    'Familiar | sin sal',
  ],
  [
    'a dish of a set menu, whose note names them once more, and the menu',
    {
      modificaciones: [{ opcion: 'Ajo' }],
      notas: 'Ajo · Ajoblanco aparte · [Menú del día · 2º Plato]',
    },
    'Ajo · Ajoblanco aparte',
  ],
  ['a dessert that is left for later', { nota: 'PEDIR LATER' }, ''],
])('how a dish is wanted is said once: %s', (_what, more, words) => {
  expect(wantedAs(line('Solomillo', undefined, more))).toBe(words)
})

describe('orders of a table', () => {
  const at = Date.parse(now)
  const minutesAgo = (minutes: number) => new Date(at - minutes * 60_000).toISOString()
  const free = { id: 't1', estado: 'libre' }
  const busy = { id: 't1', estado: 'ocupada' }

  // Both limits are exclusive: exactly ten minutes is too old for a free table, exactly 24 hours
  // for a busy one. A missing time counts as live, an unreadable one does not.
  test.each([
    ['young on a free table', { creado_el: minutesAgo(9.9) }, free, true],
    ['ten minutes old on a free table', { creado_el: minutesAgo(10) }, free, false],
    ['of this morning on a busy table', { creado_el: minutesAgo(23 * 60) }, busy, true],
    ['of yesterday', { creado_el: minutesAgo(24 * 60) }, busy, false],
    ['without a time', {}, free, true],
    ['with an unreadable time', { creado_el: 'ayer' }, busy, false],
    ['paid', { pagado: true, estado: 'abierta' }, busy, false],
    ['cancelled', { estado: 'cancelado' }, busy, false],
    ['of another table', { mesa_id: 't2' }, busy, false],
  ])('%s', (_name, standing, table, isLive) => {
    expect(isLiveAtTable({ mesa_id: 't1', ...standing }, table, at)).toBe(isLive)
  })
})

test('dishes at the pass are grouped by table, with those that its earlier guests have paid', () => {
  const tables = ['10', '2'].map(numero_mesa => ({ id: numero_mesa, numero_mesa }))
  // Of these three lines only "Sopa" counts: "Para más tarde" is still to be chosen, and "Flan"
  // has no state, so it is in the kitchen.
  const sent = (id: string, mesa_id: string | null, more = {}) => ({
    ...order(line('Sopa', 'en_pase'), line('Para más tarde', 'en_pase'), line('Flan')),
    id,
    mesa_id,
    ...more,
  })
  const waiting = dishesAtPass(
    [
      sent('a', '10'),
      sent('b', null, { tipo: 'Para Llevar', datos_cliente: { nombre: 'Ana' } }),
      sent('c', '2'),
      sent('d', '2', { estado: 'pagada' }),
    ],
    tables,
  )
  // Table 2 has the dishes of `c` and of the paid `d`. It comes before 10 because labels are
  // compared as numbers, not as text.
  expect(groupsAtPass(waiting).map(group => [group.label, group.dishes.length])).toEqual([
    ['2', 2],
    ['10', 1],
    ['Llevar (Ana)', 1],
  ])
  const ana = { tipo: 'Para Llevar', datos_cliente: { nombre: 'Ana' } }
  // Two orders share a label here, so each gets the last four characters of its id; the single Ana
  // above needed none.
  const namesakes = dishesAtPass([sent('e-8a90', null, ana), sent('f-dfb9', null, ana)], tables)
  expect(namesakes.map(({ label }) => label)).toEqual(['Llevar (Ana) #8a90', 'Llevar (Ana) #dfb9'])
})
