/*
 * Checks how the lines of an invoice become prices and new ingredients, and which input passes as
 * an invoice at all. Reviewed lines go through `importOf` with a small catalogue, and its result
 * splits into `added` and `priced`. `invoiceLines` gets raw values instead.
 */
import { expect, test } from 'vitest'
import { type InvoiceLine, importOf, invoiceLines } from './supplier-invoices.ts'

/**
 * `more` overrides the outer `price` and `ingredient`, not the price in `line`; 0 and an empty
 * string mean that nothing was typed or chosen.
 */
const bought = (name: string, unit: string, price: number, more = {}) => ({
  id: `${name} ${unit}`,
  line: { name, unit, price, quantity: 1, subtotal: price } satisfies InvoiceLine,
  ingredient: '',
  price: 0,
  ...more,
})

const oil = { id: 'oil', nombre: 'Aceite', unidad_compra: 'l' }
const limes = ['one', 'other'].map(id => ({ id, nombre: 'Limón', unidad_compra: 'kg' }))
const boxes = { id: 'boxes', nombre: 'Limón', unidad_compra: 'caja' }

test.each([
  ['a line of a known name', [bought('ACEITE', 'L', 42)], [['oil', 42]]],
  ['a typed price', [bought('ACEITE', 'L', 42, { price: 40 })], [['oil', 40]]],
  ['a line that was linked', [bought('AOVE 5L', 'L', 9, { ingredient: 'oil' })], [['oil', 9]]],
  ['the price of a box', [bought('Aceite', 'Caja', 42)], []],
  ['a box with the price of a litre', [bought('Aceite', 'Caja', 42, { price: 7 })], [['oil', 7]]],
  ['no price', [bought('Aceite', 'L', 0)], []],
  [
    'what is there twice',
    [bought('LIMON', 'Kg', 3)],
    [
      ['one', 3],
      ['other', 3],
    ],
  ],
  ['what is bought by two units', [bought('LIMON', 'Caja', 20)], [['boxes', 20]]],
])('prices of what is in the catalogue: %s', (_, lines, priced) => {
  expect(importOf(lines, [oil, ...limes, boxes])).toEqual({ added: [], priced })
})

test('new ingredients are measured as they are bought; a name makes one, however many lines it has', () => {
  const lines = [
    bought('Tomate', 'Kg', 2),
    bought('Leche', 'L', 1),
    bought('Huevos', 'Caja', 30),
    bought('tomate', 'Kg', 2.5),
    bought('Tomate', 'Caja', 12),
  ]
  // Both kilo lines price the one Tomate, and the later 2.5 replaces 2; the box's 12 is skipped,
  // since that ingredient is bought by Kg.
  const { added, priced } = importOf(lines, [oil])
  expect(priced).toEqual([])
  expect(
    added.map(one => [one.nombre, one.unidad_receta, one.factor_conversion, one.precio_referencia]),
  ).toEqual([
    ['Tomate', 'g', 1000, 2.5],
    ['Leche', 'ml', 1000, 1],
    ['Huevos', 'Ud', 1, 30],
  ])
})

test('only a list of products with their sums is an invoice', () => {
  const line = { name: 'Tomate', quantity: 2, price: 1.5, unit: 'kilos', subtotal: 3 }
  expect(invoiceLines([line])).toEqual([{ ...line, unit: 'Kg' }])
  // A bare object is no array, and the sum '3' is a string, which `Number.isFinite` refuses.
  for (const wrong of [null, { ...line }, [{ ...line, subtotal: '3' }], [null], ['Tomate']])
    expect(invoiceLines(wrong)).toBeNull()
})
