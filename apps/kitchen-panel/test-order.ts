/** An order for the tests, of a soup at table 7. */
import type { Order } from './records.ts'

export function anOrder(given: Partial<Order> = {}): Order {
  return {
    id: 'order-1a41f',
    tipo: 'Mesa',
    estado: 'en_cocina',
    items: [{ nombre: 'Sopa' }],
    datos_cliente: {},
    mesas: { numero_mesa: '7' },
    creado_el: '2026-05-01T20:00:00Z',
    en_cocina_el: null,
    urgente: false,
    kds_archivada: false,
    ultimo_pase_marchado: null,
    ultimo_pase_marchado_el: null,
    ...given,
  } as Order
}
