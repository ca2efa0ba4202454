/*
 * Pins down which handover is offered for an order by its type, state, payment and customer data.
 * Each row is one case, run with a total of 20, and null means that the kitchen is still at work.
 */
import { expect, test } from 'vitest'
import type { CustomerBag } from '../../../domain/orders/order-line.ts'
import { type Handover, handoverOf } from './life.ts'

const ofPlatform: CustomerBag = { tipo_cobro: 'plataforma' }
const withRider: CustomerBag = { cobrado_por_rider: true }
/**
 * With an amount still to collect, a paid order that was ready to close has to be charged again.
 */
const changed: CustomerBag = { por_cobrar: 3.5 }

test.each<[string, string, boolean, CustomerBag, Handover | null]>([
  ['Para Llevar', 'en_cocina', false, {}, null],
  ['Para Llevar', 'listo', false, {}, 'charge'],
  ['Para Llevar', 'listo', true, {}, 'close'],
  ['Para Llevar', 'listo', true, changed, 'charge'],
  ['Domicilio', 'listo', false, {}, 'send'],
  ['Domicilio', 'listo', false, ofPlatform, 'close'],
  ['Domicilio', 'en_reparto', false, {}, 'charge'],
  ['Domicilio', 'en_reparto', true, {}, 'close'],
  ['Domicilio', 'entregado', false, withRider, 'confirm'],
  ['Domicilio', 'entregado', true, changed, 'charge'],
  // nobody has received cash for it, whatever an older page has noted
  ['Domicilio', 'entregado', false, { ...ofPlatform, ...withRider }, 'close'],
])('%s, %s, paid: %s, %j: %s', (tipo, estado, pagado, datos_cliente, next) => {
  expect(handoverOf({ tipo, estado, total: 20, pagado, datos_cliente })).toBe(next)
})
