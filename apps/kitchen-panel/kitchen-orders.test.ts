/** Which orders the kitchen has work on, and what it is told of their changes. */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { canBeRead, isForKitchen, type News, newsOf } from './kitchen-orders.ts'
import { anOrder } from './test-order.ts'

const soup: OrderLine = { nombre: 'Sopa', creado_el: '20:00' }
const steak: OrderLine = { nombre: 'Solomillo', cantidad: 3, creado_el: '20:00' }
const held = { ...steak, estado_item: 'en_espera' } as const
const served = { ...soup, estado_item: 'servido' } as const
const cancelled = { estado_item: 'cancelado' } as const
const off = { ...soup, ...cancelled }

test.each<[what: string, order: Parameters<typeof anOrder>[0], expected: boolean]>([
  ['with a dish to do', { items: [served, steak] }, true],
  ['that was paid before all was served', { items: [steak], estado: 'pagada' }, true],
  ['that its rider collected too early', { tipo: 'Domicilio', items: [steak], estado: 'en_reparto' }, true],
  ['that left when it was ready', { items: [steak], estado: 'en_reparto', listo_el: '20:30' }, false],
  ['without dishes', { items: [] }, false],
  ['of which all is served or cancelled', { items: [served, { ...steak, estado_item: 'cancelado' }] }, false],
  [
    'with nothing left but a discount',
    { items: [served, { nombre: 'Descuento', es_descuento: true }] },
    false,
  ],
  ['whose dishes went over to another bill', { datos_cliente: { consolidada_en_master: 'x' } }, false],
  ['that is off the display since the till was closed', { kds_archivada: true }, false],
  ['of yesterday', { creado_el: '2026-05-01T01:00:00Z' }, false],
  ['that nobody can read', { items: [], unreadable: true }, true],
  ['to take along that waits for its hour', { tipo: 'Para Llevar', estado: 'pendiente_pago' }, false],
])('an order %s', (_what, order, expected) => {
  expect(isForKitchen(anOrder(order), Date.parse('2026-05-01T20:00:00Z'))).toBe(expected)
})

const nothing: News = {
  cancelled: false,
  removed: [],
  dishCancelled: false,
  incoming: false,
  added: [],
  released: false,
}
const cooking = (...items: OrderLine[]) => ({ estado: 'en_cocina', items })

test.each<
  [
    what: string,
    before: Parameters<typeof newsOf>[0],
    after: Parameters<typeof newsOf>[1],
    news: Partial<News>,
  ]
>([
  ['a new order', undefined, cooking(soup), { incoming: true }],
  ['an order that is not paid yet', undefined, { estado: 'pendiente_pago', items: [soup] }, {}],
  ['its payment', { estado: 'pendiente_pago', items: [soup] }, cooking(soup), { incoming: true }],
  ['a dish that moves on', cooking(soup, steak), cooking(served, steak), {}],
  ['more dishes', cooking(soup), cooking(soup, steak), { added: [1] }],
  [
    'a free dish for guests who have eaten',
    { estado: 'listo', items: [served] },
    cooking(served, { ...steak, anadido: 1 }),
    { added: [1] },
  ],
  ['a released course', cooking(served, held), cooking(served, steak), { released: true }],
  ['a cancelled order', cooking(soup, served), { estado: 'cancelada', items: [soup] }, { cancelled: true }],
  ['the cancellation of what was served', cooking(served), { estado: 'cancelada', items: [served] }, {}],
  [
    'a table that is freed without an order',
    { estado: 'abierta', items: [] },
    { estado: 'cancelada', items: [] },
    {},
  ],
  [
    'a change of an order that was cancelled before',
    { estado: 'cancelada', items: [soup] },
    { estado: 'cancelada', items: [soup] },
    {},
  ],
  ['a cancelled dish', cooking(soup), cooking(off), { dishCancelled: true }],
  ['another one', cooking(off, steak), cooking(off, { ...steak, ...cancelled }), { dishCancelled: true }],
  ['a served dish that is taken off the bill', cooking(served, steak), cooking(steak), {}],
  ['one that is cancelled there', cooking(served, steak), cooking({ ...served, ...cancelled }, steak), {}],
  [
    'a dish that was taken off',
    cooking(soup, steak),
    cooking(soup),
    { removed: [{ key: 'Solomillo|3|20:00', dish: steak }] },
  ],
  [
    'one unit less',
    cooking(steak),
    cooking({ ...steak, cantidad: 2 }),
    { removed: [{ key: 'Solomillo|3|20:00', dish: { ...steak, cantidad: 1 } }] },
  ],
  [
    'units told apart on the bill',
    { estado: 'pagada', items: [steak] },
    {
      estado: 'pagada',
      items: [
        { ...steak, cantidad: 1, pagado_el: '21:00' },
        { ...steak, cantidad: 2 },
      ],
    },
    {},
  ],
  [
    'the dessert of a menu that was left for later',
    cooking(soup, { nombre: 'Para más tarde', creado_el: '20:00' }),
    cooking(soup, { nombre: 'Flan', creado_el: '20:00', anadido: 1 }),
    { added: [1] },
  ],
])('the kitchen is told of %s', (_what, before, after, news) => {
  expect(newsOf(before, after)).toEqual({ ...nothing, ...news })
})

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
  expect(canBeRead([soup, line as OrderLine])).toBe(expected)
})
