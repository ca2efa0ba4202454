/**
 * Tickets about dishes that the kitchen has on paper already: they are not to be cooked any more, go to another
 * table, or are wanted otherwise.
 */
import type { OrderLine } from '../orders/order-line.ts'
import { noteOf, notesOfOrder } from '../orders/readers.ts'
import { blank, cut, feed, line, type Part, rule, wrap } from './document.ts'
import { columns, dishLines, doubt, howItIsWanted, large, together } from './kitchen-dishes.ts'
import { type KitchenOrder, placeLines } from './kitchen-tickets.ts'
import { capitals, hourAndMinutes } from './texts.ts'

/** `place` is what the ticket of the order says on top. */
export const cancelTicket = (place: Part[], dishes: OrderLine[], now: Date, mayBeOut: boolean): Part[] => [
  line('  CANCELADA  ', { align: 'center', reverse: true }),
  blank({ reverse: false }),
  feed(1),
  ...doubt(mayBeOut),
  ...place,
  line(hourAndMinutes(now), large(2, false)),
  line('ANULADA', large(2)),
  feed(1),
  rule('-', columns, { align: 'left' }),
  ...together(dishes).flatMap(({ dish, units }) => [
    ...wrap(`X ${units}x ${capitals(dish.nombre || 'Plato')}`, columns / 2, '  ').map(text =>
      line(text, { align: 'left', font: 'a', width: 2, height: 3, em: true }),
    ),
    ...howItIsWanted(dish),
    line(`  ${'-'.repeat(10 + Math.min(20, dish.nombre.length))}`, {
      align: 'left',
      font: 'a',
      width: 1,
      height: 1,
    }),
  ]),
  rule('-', columns, { align: 'left' }),
  line('NO PREPARAR', large(2)),
  feed(3),
  cut(),
]

/** Printers have no arrow among their letters. */
export const movedTicket = (
  from: string,
  to: string,
  dishes: OrderLine[],
  now: Date,
  mayBeOut: boolean,
): Part[] => [
  line('  CAMBIO DE MESA  ', { align: 'center', reverse: true }),
  blank({ reverse: false }),
  feed(1),
  ...doubt(mayBeOut),
  line(`MESA ${from}`, large(3)),
  line(`A MESA ${to}`, large(3)),
  line(hourAndMinutes(now), large(2, false)),
  rule('-', columns, { align: 'left' }),
  ...together(dishes).flatMap(({ dish, units }) => dishLines(dish, units, 2)),
  rule('-', columns, { align: 'left' }),
  feed(3),
  cut(),
]

/** An allergy that the guests have told late is what has to be read first. */
export const notesTicket = (
  order: KitchenOrder,
  table: string,
  dishes: OrderLine[],
  now: Date,
  mayBeOut: boolean,
): Part[] => [
  line('  CAMBIO DE NOTAS  ', { align: 'center', reverse: true }),
  blank({ reverse: false }),
  feed(1),
  ...doubt(mayBeOut),
  ...placeLines(order, table),
  line(hourAndMinutes(now), large(2, false)),
  rule('-', columns, { align: 'left' }),
  // the dishes say their own
  ...wrap(notesOfOrder(order) || (dishes.some(noteOf) ? '' : 'Ya sin notas'), columns / 2).map(text =>
    line(text, { align: 'left', font: 'a', width: 2, height: 2, em: true }),
  ),
  rule('-', columns, { align: 'left' }),
  line('YA PEDIDO:', { align: 'left', font: 'a', width: 1, height: 1, em: false }),
  ...together(dishes).flatMap(({ dish, units }) => dishLines(dish, units, 2)),
  feed(3),
  cut(),
]
