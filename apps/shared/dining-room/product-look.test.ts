/*
 * Puts one radio group with sizes at 8 and 12 into the shared `restaurant`, then expects a product
 * whose base price is 0 to show the first size's price, 8.00€.
 */
import { expect, test } from 'vitest'
import { priceOf } from './product-look.ts'
import type { ModifierGroup, Product } from './records.ts'
import { restaurant } from './restaurant.ts'

test('a pizza whose price is in its sizes is not offered for nothing', () => {
  const sizes = {
    id: 'sizes',
    tipo: 'radio',
    opciones: [
      { nombre: 'Mediana', precio: 8 },
      { nombre: 'Grande', precio: 12 },
    ],
  }
  restaurant.modifiers = [sizes as ModifierGroup]
  expect(priceOf({ precio_base: 0, modificadores_ids: ['sizes'] } as Partial<Product> as Product)).toBe(
    '8.00€',
  )
})
