/** Deliveries: the zones around the restaurant and the channels that orders come through. */
import type { Query } from '../server/database/index.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

/**
 * The ranges join without a gap: 0 to 1 km, 1 to 3, 3 to 7. A limit stands in both neighbours, so
 * move the km_max of one zone together with the km_min of the next.
 */
const zones = [
  { nombre: 'Centro', km_min: 0, km_max: 1, coste_envio: 2, pedido_minimo: 12, tiempo_estimado_min: 25 },
  { nombre: 'Playa', km_min: 1, km_max: 3, coste_envio: 3.5, pedido_minimo: 18, tiempo_estimado_min: 35 },
  { nombre: 'Afueras', km_min: 3, km_max: 7, coste_envio: 5, pedido_minimo: 25, tiempo_estimado_min: 50 },
]

/**
 * The const assertions keep tipo_cobro a union of two literals rather than a plain string, and
 * channelOf hands that type on.
 */
const channels = [
  {
    nombre: 'Teléfono',
    color: '#0b6e99',
    comision_pct: 0,
    tipo_cobro: 'directo' as const,
    frecuencia_pago: null,
    dia_cobro: null,
    campos_requeridos: ['nombre', 'telefono', 'direccion'],
  },
  {
    nombre: 'Plataforma',
    color: '#e0574f',
    comision_pct: 25,
    tipo_cobro: 'plataforma' as const,
    frecuencia_pago: 'mensual',
    dia_cobro: 5,
    campos_requeridos: ['codigo'],
  },
]

export const zoneId = (name: string) => idOf('zone', name)
const channelId = (name: string) => idOf('channel', name)

/** The delivery channel of an order, as the order names it. */
export function channelOf(name: string) {
  // A name that is not listed still gets an id, but tipo_cobro and comision_pct are then
  // undefined. 'Plataforma' gives 25.
  const channel = channels.find(one => one.nombre === name)
  return {
    canal_reparto: channelId(name),
    canal_nombre: name,
    tipo_cobro: channel?.tipo_cobro,
    comision_pct: channel?.comision_pct,
  }
}

export async function addDeliveries(query: Query) {
  // The spread comes first, so id and local_id are set here; envio_gratis_desde is 60 for the
  // three zones alike.
  await add(
    query,
    'zonas_reparto',
    zones.map(zone => ({ ...zone, id: zoneId(zone.nombre), local_id: restaurantId, envio_gratis_desde: 60 })),
  )
  await add(
    query,
    'canales_reparto',
    channels.map(channel => ({ ...channel, id: channelId(channel.nombre), local_id: restaurantId })),
  )
}
