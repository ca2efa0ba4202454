/** Which orders stand on the kitchen's board, and how old they are there. */
import { expect, test } from 'vitest'
import { isForKitchen, minutesSince, waitsSince } from './kitchen-board.ts'
import type { OrderLine } from './order-line.ts'

/**
 * Checks which orders the kitchen still has to see and how many minutes they have waited. Rows
 * override parts of one basic order, and fixed UTC clocks, 20:00 for the board and 21:00 for the
 * ages, keep the results independent of the day and place of the run.
 */
const soup: OrderLine = { nombre: 'Sopa' }
const steak: OrderLine = { nombre: 'Solomillo', cantidad: 3 }
/**
 * `as const` keeps the state a literal type; as a plain string it would not fit an order line.
 */
const served = { ...soup, estado_item: 'servido' } as const

/**
 * By itself this order passes every condition of the board, so a row that expects false shows what
 * its own change does.
 */
const anOrder = {
  tipo: 'Mesa',
  estado: 'en_cocina',
  kds_archivada: false,
  creado_el: '2026-05-01T19:50:00Z',
  items: [soup],
}

// The order of yesterday is 19 hours old at 20:00, one more than the longest wait allows.
test.each<[what: string, order: Partial<Parameters<typeof isForKitchen>[0]>, expected: boolean]>([
  ['with a dish to do', { items: [served, steak] }, true],
  ['that was paid before all was served', { items: [steak], estado: 'pagada' }, true],
  ['that its rider collected too early', { tipo: 'Domicilio', items: [steak], estado: 'en_reparto' }, true],
  ['whose money was given back while it cooks', { items: [steak], estado: 'cancelada' }, true],
  ['without dishes', { items: [] }, false],
  ['of which all is served or cancelled', { items: [served, { ...steak, estado_item: 'cancelado' }] }, false],
  [
    'with nothing left but a discount',
    { items: [served, { nombre: 'Descuento', es_descuento: true }] },
    false,
  ],
  ['that is off the display since the till was closed', { kds_archivada: true }, false],
  ['of yesterday', { creado_el: '2026-05-01T01:00:00Z' }, false],
  ['that nobody can read', { items: [], unreadable: true }, true],
  ['to take along that waits for its hour', { tipo: 'Para Llevar', estado: 'pendiente_pago' }, false],
])('an order %s', (_what, order, expected) => {
  expect(isForKitchen({ ...anOrder, ...order }, Date.parse('2026-05-01T20:00:00Z'))).toBe(expected)
})

const at = (time: string) => `2026-05-01T${time}:00Z`
const dessert: OrderLine = { nombre: 'Flan', creado_el: at('20:40'), estado_item: 'en_espera' }

// A dish without a time takes the order's: 19:50 to 21:00 is 70 minutes. For the later order 20:55
// outweighs the dish's 12:00, which gives 5. A time ahead of the clock is cut off at 0.
test.each<[what: string, order: Partial<Parameters<typeof waitsSince>[0]>, minutes: number]>([
  ['with a dish that says nothing', { items: [soup] }, 70],
  ['whose first dish is served', { items: [{ ...served, creado_el: at('19:50') }, dessert] }, 20],
  ['with an older dish cooking', { items: [dessert, { ...soup, creado_el: at('20:30') }] }, 30],
  [
    'for later, whose hour has come',
    { items: [{ ...soup, creado_el: at('12:00') }], en_cocina_el: at('20:55') },
    5,
  ],
  [
    'with a dessert that nobody has chosen yet',
    { items: [{ nombre: 'Para más tarde', creado_el: at('19:50') }, dessert] },
    20,
  ],
  ['that was stored a moment ahead of this clock', { items: [{ ...soup, creado_el: at('21:01') }] }, 0],
])('an order %s is so many minutes old', (_what, order, minutes) => {
  expect(minutesSince(waitsSince({ ...anOrder, ...order }), Date.parse(at('21:00')))).toBe(minutes)
})
