/** Tells a kitchen printer which dishes are not to be cooked any more. */
import type { OrderLine } from '../orders/order-line.ts'
import { quantityOf } from '../orders/prices.ts'
import { blank, cut, feed, line, type Part, rule, type Style, wrap } from './document.ts'
import { capitals, hourAndMinutes } from './texts.ts'

/**
 * One size for both directions, so letters keep their proportions. Magnified letters take room: of
 * the 42 columns that the rules span, size 2 leaves 42 / 2 = 21 characters and size 3 leaves 14.
 * That is why the dishes, also at width 2, are wrapped at 21, while the lines in this style are
 * not wrapped and have to be short: "MESA 4" takes 6 of the 14. `em` is on unless the caller says
 * otherwise, as for the time, which stands in lighter letters between the bold ones.
 */
const large = (size: 2 | 3, em = true): Style => ({
  align: 'center',
  font: 'a',
  width: size,
  height: size,
  em,
})

/** Its guests sit elsewhere now: what is still to be cooked goes there. */
export const movedTicket = (from: string, to: string, dishes: OrderLine[], now: Date): Part[] => [
  line('  CAMBIO DE MESA  ', { align: 'center', reverse: true }),
  blank({ reverse: false }),
  feed(1),
  line(`MESA ${from} → MESA ${to}`, large(2)),
  line(hourAndMinutes(now), large(2, false)),
  feed(1),
  rule('-', 42, { align: 'left' }),
  ...dishes.flatMap(dish =>
    wrap(`${quantityOf(dish)}x ${dish.nombre}`, 21, '   ').map(text =>
      line(text, { align: 'left', font: 'a', width: 2, height: 2, em: true }),
    ),
  ),
  rule('-', 42, { align: 'left' }),
  feed(3),
  cut(),
]

/** `place`: "MESA 4" */
export const cancelTicket = (place: string, dishes: OrderLine[], now: Date): Part[] => [
  line('  CANCELADA  ', { align: 'center', reverse: true }),
  blank({ reverse: false }),
  feed(1),
  line(place, large(3)),
  line(hourAndMinutes(now), large(2, false)),
  line('ANULADA', large(2)),
  feed(1),
  rule('-', 42, { align: 'left' }),
  ...dishes.flatMap(dish => [
    ...wrap(`X ${quantityOf(dish)}x ${capitals(dish.nombre || 'Plato')}`, 21, '  ').map(text =>
      line(text, { align: 'left', font: 'a', width: 2, height: 3, em: true }),
    ),
    line(`  ${'-'.repeat(10 + Math.min(20, dish.nombre.length))}`, {
      align: 'left',
      font: 'a',
      width: 1,
      height: 1,
    }),
  ]),
  rule('-', 42, { align: 'left' }),
  line('NO PREPARAR', large(2)),
  feed(3),
  cut(),
]
