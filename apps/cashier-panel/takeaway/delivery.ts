/** How the restaurant delivers, as whoever takes an order needs it: channels, zones, from where, and its time zone. */
import { type Point, pointOf } from '../../../domain/delivery.ts'
import type { Rows } from '../../../domain/rows.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'

export type Channel = Rows['canales_reparto']
export type Zone = Rows['zonas_reparto']

export const delivery = {
  /** The oldest first. One that is switched off takes no new orders, and keeps those it has. */
  channels: [] as Channel[],
  /** Those that are switched on, the nearest first. */
  zones: [] as Zone[],
  point: null as Point | null,
  timeZone: undefined as string | undefined,
}

/** Read at the start, and whenever an order is begun. What cannot be read stays as it was. */
export const _loadDeliveryChannelsAndZones = oneAtATime(async () => {
  const { id } = restaurant
  const [channels, zones, config, own] = await Promise.all([
    backendClient.from('canales_reparto').select().eq('local_id', id).order('created_at'),
    backendClient.from('zonas_reparto').select().eq('local_id', id).eq('activo', true).order('km_min'),
    backendClient.rpc('get_delivery_config', { p_local_id: id }),
    backendClient.from('locales').select('zona_horaria').eq('id', id).maybeSingle(),
  ])
  const error = channels.error ?? zones.error ?? config.error ?? own.error
  if (error) console.error('[DELIVERY] Error loading channels/zones:', error.message)
  delivery.channels = channels.data ?? delivery.channels
  delivery.zones = zones.data ?? delivery.zones
  if (config.data) delivery.point = config.data[0] ? pointOf(config.data[0]) : null
  delivery.timeZone = own.data?.zona_horaria ?? delivery.timeZone
  redraw()
})

/** What the clock on the restaurant's wall said then. */
export const wallClockAt = (moment: string | number) => momentOf(new Date(moment), delivery.timeZone)

/** And what it says so many minutes from now. */
export const wallClock = (minutes = 0) => wallClockAt(serviceTime() + minutes * 60_000)
