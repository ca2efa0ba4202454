/*
 * Checks how portionsToMake adds up dishes over several orders: first which states and quantities
 * count, then how sizes split one dish into separate rows. Each test builds small orders with
 * anOrder and compares the result with totals worked out by hand. The two callbacks stand for the
 * stations chosen on the screen and for the choice of options that belong in the name.
 */
import { expect, test } from 'vitest'
import type { OrderLine } from '../../domain/orders/order-line.ts'
import { portionsToMake } from './portions.ts'
import { anOrder } from './test-order.ts'

const dish = (nombre: string, cantidad?: number, estado_item?: OrderLine['estado_item']): OrderLine => ({
  nombre,
  cantidad,
  estado_item,
})

const never = () => false

test('portions of a dish add up over the orders, those of set menus included', () => {
  const menu = {
    nombre: 'MENÚ',
    isMenuHeader: true,
    subItems: [dish('Sopa', 1), dish('Flan', 1, 'en_espera')],
  }
  // Sopa is 2 + 1 + 3 + 1 = 7: a dish without a state counts as being prepared. Half a Pan
  // truncates to 0 and so counts as 1, while the 9 served ones add nothing.
  const orders = [
    anOrder({ items: [dish('Pan', 0.5), dish('Sopa', 2, 'en_cocina'), dish('Vino', 4, 'en_pase'), menu] }),
    anOrder({ items: [dish('Sopa', 3), dish('Flan', 2, 'en_espera'), dish('Para más tarde')] }),
    // guests may pay before all is out
    anOrder({ items: [dish('Sopa', 1), dish('Pan', 9, 'servido')], estado: 'pagada' }),
  ]
  expect(portionsToMake(orders, () => true, never)).toEqual({
    preparing: [
      ['Sopa', 7],
      ['Pan', 1],
    ],
    waiting: [['Flan', 3]],
  })
  // Both lots of Flan are held, so with only Flan shown nothing is left to prepare.
  expect(portionsToMake(orders, ({ nombre }) => nombre === 'Flan', never).preparing).toEqual([])
})

test('small and large ones are counted apart, whatever else their guests want', () => {
  const pizza = (cantidad: number, size: string, extra = '') => {
    const options = [
      { grupo: 'size', nombre: size, precio: 8 },
      { grupo: 'extras', nombre: extra, precio: 1 },
    ].filter(({ nombre }) => nombre)
    const notas = ['sin sal', ...options.map(({ nombre }) => nombre)].join(' | ')
    return { ...dish('Margarita', cantidad), notas, opciones: options }
  }
  // Has no quantity, so each use of it counts as one portion.
  const ofMenu = { ...dish('Margarita'), es_menu: true, notas: 'Grande · ALERGIA: gluten' }
  const orders = [
    anOrder({ items: [pizza(2, 'Grande'), pizza(1, 'Pequeña')] }),
    anOrder({ items: [pizza(1, 'Grande', 'Queso')] }),
    // as the till and guests' phones write them, and as the handset does
    anOrder({ items: [{ ...ofMenu, modificaciones: [{ grupo: 'size', opcion: 'Grande' }] }] }),
    anOrder({ items: [{ ...ofMenu, opciones: [{ grupo: 'size', nombre: 'Grande', precio: 0 }] }] }),
  ]
  // Grande is 2 + 1 + 1 + 1 = 5. Queso is no size, so that pizza joins the plain large ones.
  expect(
    portionsToMake(
      orders,
      () => true,
      ({ grupo }) => grupo === 'size',
    ).preparing,
  ).toEqual([
    ['Margarita · Grande', 5],
    ['Margarita · Pequeña', 1],
  ])
})
