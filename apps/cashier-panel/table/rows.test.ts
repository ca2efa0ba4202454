/*
 * Checks that rowsOf puts equal units together and that a row's key still finds it after the bill
 * has changed. Small builders make the bills and lines, and the keys of a first bill are then
 * looked up among the rows of a second.
 */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { rowsOf } from './rows.ts'

/**
 * Orders are numbered by position, so the first order has id "0" in both bills; the keys depend on
 * that.
 */
const bill = (...orders: OrderLine[][]) => ({
  mesa_id: '',
  sesion_id: '',
  total: 0,
  descuento: null,
  pagado: 0,
  pagado_en_partes: 0,
  partes_de: {},
  pendiente: 0,
  division: null,
  por_llegar: [],
  esperan: false,
  saldada: false,
  comensales: 0,
  socio: null,
  comandas: orders.map((items, i) => ({ id: `${i}`, estado: 'en_cocina', creado_el: '', version: 0, items })),
})
const line = (nombre: string, more: Partial<OrderLine> = {}): OrderLine => ({
  nombre,
  precio_unitario: 2,
  ...more,
})
const course = (nombre: string) => line(nombre, { es_menu: true, menu_nombre: 'Menú', parent_menu_id: 'a' })

test('equal units of an order are one row, which is known again after the kitchen, a colleague and a guest changed the order', () => {
  const before = rowsOf(bill([line('Pan'), line('Caña', { cantidad: 3 }), course('Sopa')]))
  expect(before.map(row => [row.line.name, row.units.length, row.amount, row.places])).toEqual([
    ['Pan', 1, 2, [0]],
    ['Caña', 3, 6, [1, 2, 3]],
    ['Menú', 1, 2, [4]],
  ])
  const beer = line('Caña', { cantidad: 1, estado_item: 'servido' })
  const after = rowsOf(
    bill(
      [{ ...beer, pagado_el: '2026-05-04' }, beer, line('Caña', { notas: 'Sin espuma' }), course('Sopa')],
      [course('Merluza'), line('Caña')],
    ),
  )
  // The bread is gone. The beer is found at place 1, since the paid one and the one with a note
  // have other keys.
  const places = before.map(({ key }) => after.find(row => row.key === key)?.places)
  expect(places).toEqual([undefined, [1], [3]])
})
