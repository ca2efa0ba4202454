/*
 * Checks the texts that suppliers and owner get, the products offered for ordering again, and the
 * stock that has run low. The cases share a few order lines, built with only the fields that
 * matter; two have no supplier, and one is written differently from its counterpart in a past
 * order.
 */
import { expect, test } from 'vitest'
import {
  belowMinimum,
  bySupplier,
  notYetIn,
  type OrderLine,
  ownerMessage,
  recurringProducts,
  supplierMessage,
} from './purchasing.ts'

type Ingredient = Parameters<typeof belowMinimum>[0][number]

const market = { nombre: 'Huerta', telefono: '600 100 201' }
/**
 * The cast lets a line leave out columns that the code under test does not read for it.
 */
const line = (more: object) =>
  ({ ingrediente_id: null, producto_manual: null, proveedor_id: null, unidad: null, ...more }) as OrderLine
const tomatoes = line({
  ingrediente_id: 't',
  ingredientes: { nombre: 'Tomate', unidad_medida: 'kg' },
  proveedor_id: 'h',
  proveedores: market,
  cantidad: 2.5,
  notas: 'maduro',
})
const salt = line({ producto_manual: 'Sal', cantidad: 1 })
/**
 * The trailing space is on purpose: messages print the name as typed, but products are compared
 * trimmed and in lower case, so this is the same as "pan" below.
 */
const bread = line({ producto_manual: 'Pan ', cantidad: 3, unidad: 'caja' })
/**
 * Months count from zero, so this is 5 March.
 */
const day = new Date(2026, 2, 5)

const ingredient = (id: string, more: object) =>
  ({ id, nombre: id, proveedor_id: null, unidad_medida: 'kg', ...more }) as Ingredient

test('a supplier reads what to bring, the owner who brings what', () => {
  expect(supplierMessage('Huerta', [tomatoes], day)).toBe(
    '🛒 *PEDIDO - 5/3/2026*\nProveedor: Huerta\n\n• Tomate: 2.5 kg (maduro)',
  )
  // Groups follow their first lines, so salt puts those without a supplier ahead of Huerta. Salt
  // has no unit and falls back to "ud".
  expect(ownerMessage('PEDIDO COCINA - Casa Paca', [salt, tomatoes, bread], day)).toBe(
    '🛒 *PEDIDO COCINA - Casa Paca - 5/3/2026*\n\n*Sin proveedor:*\n• Sal: 1 ud\n• Pan : 3 caja\n\n*Huerta:*\n• Tomate: 2.5 kg (maduro)',
  )
  expect(
    bySupplier([salt, tomatoes, bread]).map(({ name, phone, lines }) => [name, phone, lines.length]),
  ).toEqual([
    ['Sin proveedor', '', 2],
    ['Huerta', '600 100 201', 1],
  ])
})

test('what was ordered last counts more than what is usual, and what is in the order is not offered again', () => {
  const ingredients = [
    ingredient('harina', { es_recurrente: true, cantidad_habitual: 3 }),
    ingredient('arroz', { es_recurrente: true, cantidad_habitual: null }),
    ingredient('trufa', { es_recurrente: false }),
  ]
  // Past lines come after the usual ones under the same key and replace them: flour is offered as
  // 5 "saco", not 3 kg. Rice was not ordered and has no usual quantity, so it gets 1.
  const past = [
    line({ ingrediente_id: 'harina', cantidad: 5, unidad: 'saco' }),
    line({ producto_manual: 'pan', cantidad: 2 }),
  ]
  const products = recurringProducts(ingredients, past)
  expect(products.map(({ nombre, cantidad, unidad }) => [nombre, cantidad, unidad])).toEqual([
    ['arroz', 1, 'kg'],
    ['harina', 5, 'saco'],
    ['pan', 2, null],
  ])
  expect(notYetIn([bread, salt], products).map(({ nombre }) => nombre)).toEqual(['arroz', 'harina'])
})

test('only what has a minimum can be below it', () => {
  // A stock equal to its minimum is not below it, and a null on either side rules the ingredient
  // out.
  const stocks = [
    ['low', 1, 2],
    ['enough', 2, 2],
    ['uncounted', null, 2],
    ['without a minimum', 0, null],
  ] as const
  const ingredients = stocks.map(([id, stock_actual, stock_minimo]) =>
    ingredient(id, { stock_actual, stock_minimo }),
  )
  expect(belowMinimum(ingredients).map(({ id }) => id)).toEqual(['low'])
})
