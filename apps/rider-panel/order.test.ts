import { expect, test } from 'vitest'
import type { CustomerBag } from '../../domain/orders/order-line.ts'
import { changeFor, changesOnTheWay, type Order, owedAtDoor } from './order.ts'

const inCash: CustomerBag = { metodo_pago_cliente: 'Efectivo', cambio_de: 50 }

test.each<[string, boolean, CustomerBag, number, number | null]>([
  ['in cash, with a note of 50', false, inCash, 24, 26],
  ['in cash, with a note that is not enough any more', false, { cambio_de: 20 }, 24, 0],
  ['by card, though a note was named before', false, { ...inCash, metodo_pago_cliente: 'Tarjeta' }, 24, null],
  ['paid already', true, inCash, 0, null],
  ['paid already, and a dish was added since', true, { ...inCash, por_cobrar: 6 }, 6, 44],
  ['paid already, and a dish was taken off since', true, { por_cobrar: -6 }, 0, null],
  ['delivered, and brought another dish', false, { ...inCash, cobrado_en_puerta: 18 }, 6, 44],
  ['collected by the platform', false, { ...inCash, tipo_cobro: 'plataforma' }, 0, null],
])('what the rider collects at the door: %s', (_, pagado, datos_cliente, owed, change) => {
  const order = { total: 24, pagado, datos_cliente } as Order
  expect([owedAtDoor(order), changeFor(order)]).toEqual([owed, change])
})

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
  const [was, is] = [before, now].map(changes => ({ ...taken, ...changes }) as unknown as Order)
  expect(changesOnTheWay(was, is, String)).toEqual(words)
})
