/*
 * Checks how a table and its orders become a tile, and when the bar gets its tab. Builders
 * complete a whole row from the few fields a test names, and `tile` hands them to `tileOf` with
 * euros, two decimals and a fixed clock, so no result depends on the real time or on another test.
 */
import { describe, expect, test } from 'vitest'
import type { Order, Room, Table } from './records.ts'
import { tileOf, visibleRooms } from './tiles.ts'

/**
 * Half an hour after the `creado_el` that `order` fills in, hence "30m" for an order without a
 * time of its own.
 */
const now = Date.parse('2026-05-04T20:30:00Z')

const table = (given: Partial<Table>): Table => ({
  id: 't',
  salon_id: 'sala',
  numero_mesa: '7',
  capacidad: 4,
  pos_x: null,
  pos_y: null,
  forma: null,
  estado: 'ocupada',
  sesion_actual_id: null,
  pax: 2,
  llamada_camarero: false,
  cliente_id: null,
  descuento_aplicado: false,
  valor_descuento_actual: null,
  pagado_en_partes: 0,
  ultima_sesion_id: null,
  version: 0,
  ...given,
})

const order = (given: Partial<Order>): Order => ({
  id: 'o',
  mesa_id: 't',
  sesion_id: null,
  tipo: 'Mesa',
  estado: 'en_cocina',
  pagado: false,
  total: 0,
  items: [],
  datos_cliente: {},
  urgente: false,
  idempotency_key: null,
  creado_el: '2026-05-04T20:00:00Z',
  pagado_el: null,
  por_servir: true,
  en_espera: false,
  ultimo_plato_el: null,
  listo_el: null,
  kds_archivada: false,
  impresa: true,
  version: 0,
  ...given,
})

const tile = (ofTable: Partial<Table>, ...orders: Partial<Order>[]) =>
  tileOf(table(ofTable), orders.map(order), { symbol: '€', decimals: 2 }, now)

describe('a tile', () => {
  test('shows the most urgent state', () => {
    // The table is occupied by default, so each expectation below takes away the reason that
    // outranked the next state.
    const bill = { estado: 'pendiente_pago' }
    expect(tile({ llamada_camarero: true }, bill).state).toBe('calling')
    expect(tile({}, bill).state).toBe('paying')
    expect(tile({}).state).toBe('busy')
    expect(tile({ estado: 'libre' }).state).toBe('free')
  })

  test.each([
    ['-10%', 37.8],
    ['-15%', 35.7],
    ['-5€', 37],
    ['5€', 37],
    ['-50€', 0],
    ['Premio', 42],
  ])('takes the discount %j off 42.00', (valor_descuento_actual, amount) => {
    // The orders are summed before the discount: 10% of 42 is 4.20, which leaves 37.80. The minus
    // sign is optional, and a discount above the sum is capped at it, so "-50€" leaves 0.
    const shown = tile({ descuento_aplicado: true, valor_descuento_actual }, { total: 30 }, { total: 12 })
    expect(shown.amount).toBeCloseTo(amount, 10)
  })

  test('owes to the cent what the bill says, with cashback that pays like money', () => {
    const tenth = { descuento_aplicado: true, valor_descuento_actual: '-10%' }
    // The discount is rounded before it is taken off: 1.375 becomes 1.38, which leaves 12.37.
    expect(tile(tenth, { total: 13.75 }).amount).toBe(12.37)
    const cashback = { nombre: 'Cashback', precio_unitario: -5, club_meta: { type: 'cashback' as const } }
    // The total of 15 already has the cashback off. The discount is reckoned on 20, so 2 comes
    // off; on 15 it would be 1.50.
    expect(tile(tenth, { total: 15, items: [cashback] }).amount).toBe(13)
  })

  test('takes off what the guests have paid in parts', () => {
    // Parts paid do not shrink the base of the discount: 42 - 4.20 - 12.60 = 25.20.
    const bill = { descuento_aplicado: true, valor_descuento_actual: '-10%', pagado_en_partes: 12.6 }
    expect(tile(bill, { total: 42 }).amount).toBe(25.2)
  })

  test('tells how long the guests have been served, from their first order on', () => {
    // Passed second though it is earlier, so taking simply the first order of the list would fail:
    // 19:05 to 20:30 is 85 minutes.
    const first = { creado_el: '2026-05-04T19:05:00Z' }
    expect(tile({}, {}, first).seatedFor).toBe('1h25m')
    expect(tile({}, {}).seatedFor).toBe('30m')
    expect(tile({}).seatedFor).toBe('')
  })

  test('says that a dessert is still to be chosen, until it is served', () => {
    const dessert = (estado_item?: 'servido') => ({ items: [{ nombre: 'Para más tarde', estado_item }] })
    expect(tile({}, dessert()).dessertPending).toBe(true)
    expect(tile({}, dessert('servido')).dessertPending).toBe(false)
  })
})

test('the bar has its tab only while somebody stands there', () => {
  const rooms: Room[] = [
    { id: 'sala', nombre: 'Sala', es_virtual: false },
    { id: 'barra', nombre: 'Barra', es_virtual: true },
  ]
  const names = (...tables: Partial<Table>[]) =>
    visibleRooms(rooms, tables.map(table)).map(room => room.nombre)
  // A free table in the bar is not enough to show its room.
  expect(names({}, { salon_id: 'barra', estado: 'libre' })).toEqual(['Sala'])
  expect(names({}, { salon_id: 'barra' })).toEqual(['Sala', 'Barra'])
})
