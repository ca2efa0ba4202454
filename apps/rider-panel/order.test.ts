/*
 * Checks changesOnTheWay on pairs of orders made from one that a rider has taken. A row holds what
 * differs before, what differs now and the words expected; String replaces the price format, so 30
 * reads "30".
 */
import { expect, test } from 'vitest'
import { changesOnTheWay, type Order } from './order.ts'

const taken = {
  estado: 'listo',
  total: 24,
  pagado: false,
  datos_cliente: { repartidor_nombre: 'Ana', direccion: 'Sol 3' },
}

test.each<[string, object, object, string[]]>([
  [
    'another door',
    {},
    { datos_cliente: { ...taken.datos_cliente, direccion: 'Luna 5' } },
    ['Ahora se entrega en: Luna 5'],
  ],
  [
    'another dish, so that it goes back to the kitchen',
    {},
    { total: 30, estado: 'en_cocina' },
    ['Ahora hay que cobrar 30.'],
  ],
  ['paid at the till', {}, { pagado: true }, ['Ya está pagado: no hay que cobrar nada.']],
  ['the same order, ready by now', { estado: 'en_cocina' }, {}, []],
  ['handed over', {}, { estado: 'entregado', pagado: true }, []],
  ['not taken yet', { datos_cliente: {} }, { total: 30 }, []],
])('the rider is told on the way: %s', (_, before, now, words) => {
  // The spread is shallow: a row's datos_cliente replaces the whole object, so {} also removes the
  // rider's name.
  const [was, is] = [before, now].map(changes => ({ ...taken, ...changes }) as unknown as Order)
  expect(changesOnTheWay(was, is, String)).toEqual(words)
})
