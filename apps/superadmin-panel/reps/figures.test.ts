/*
 * Sends five sales through `salesOf` and its result through `figuresOf`, as the view does, so that
 * both the match with the restaurants and the sums are checked in one go.
 */
import { expect, test } from 'vitest'
import { figuresOf, salesOf } from './figures.ts'

/**
 * A monthly sale of the basic plan by one rep; `more` comes last and overrides any of it.
 */
const sold = (local_id: string, precio_mensual: number, more = {}) => ({
  local_id,
  comercial_id: 'ana',
  plan_vendido: 'Básico',
  periodo: 'mensual',
  precio_mensual,
  ...more,
})
const state = (id: string, subscription_status: string | null) => ({ id, subscription_status })

test('restaurants that have left or were deleted bring nothing; one without a state pays, and a yearly one counts by the month', () => {
  const sales = salesOf({
    sales: [
      sold('new', 0.1),
      sold('yearly', 0.2, { periodo: 'anual' }),
      sold('late', 100, { plan_vendido: 'Cadena' }),
      sold('left', 1000),
      sold('deleted', 10_000),
    ],
    restaurants: [{ ...state('new', null), nombre: 'El Nuevo' }, state('late', 'canceled')],
    states: [state('late', 'past_due'), state('left', 'canceled'), state('deleted', 'active')],
    gone: [{ id: 'deleted' }],
  })
  // Only the deleted one is missing. The cancelled one is still in the list, as `salesOf` does not
  // look at the state.
  expect(sales.map(({ nombre }) => nombre)).toEqual(['El Nuevo', null, null, null])
  // 0.1 + 0.2 + 100 makes 100.3, without the 1000 of the cancelled one. The late one counts
  // because its `past_due` goes before the `canceled` in the list of restaurants. Pro sold nothing
  // and is left out.
  expect(figuresOf(sales, [{ nombre: 'Básico' }, { nombre: 'Pro' }, { nombre: 'Cadena' }])).toMatchObject({
    active: 3,
    monthly: 100.3,
    plans: '2 Básico · 1 Cadena',
  })
})
