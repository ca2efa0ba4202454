/** What a diner has picked, while others pay at the same table. */
import { expect, test } from 'vitest'
import { billLines } from '../../../domain/orders/bill-lines.ts'
import { stillPicked, unitsWithKeys } from './picks.ts'

/**
 * All beers share one order, id, name and price, so only payment and position tell them apart.
 */
const beers = (paid: number, left: number) => {
  const line = { id: 'a', nombre: 'Cerveza', precio_unitario: 2 }
  const items = [
    { ...line, cantidad: paid, pagado_el: '2026-05-01' },
    { ...line, cantidad: left },
  ]
  // A quantity of 0 is left out: `beers(2, 0)` has paid beers only.
  return unitsWithKeys(billLines([{ id: 'order', items: items.filter(({ cantidad }) => cantidad) }]))
}

test.each([
  ['the second beer is still picked when somebody pays the first', beers(1, 1), 1],
  ['nothing is picked once all are paid', beers(2, 0), 0],
])('%s', (_, now, count) => {
  // Its key ends in place 1. In `beers(1, 1)` the only open beer has place 0, so the pick has to
  // move.
  const second = beers(0, 2)[1].key
  const picked = stillPicked(new Set([second]), now)
  expect(now.filter(({ key }) => picked.has(key)).map(({ line }) => line.paid)).toEqual(
    Array(count).fill(false),
  )
})
