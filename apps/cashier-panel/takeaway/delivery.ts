/** How the restaurant delivers, as whoever takes an order needs it: channels, zones, from where, and its time zone. */
import { type DeliveryZone, type Point, pointOf } from '../../../domain/delivery.ts'
import type { Rows } from '../../../domain/rows.ts'
import { momentOf } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'

export type Channel = Rows['canales_reparto']

export const delivery = {
  /** The oldest first. One that is switched off takes no new orders, and keeps those it has. */
  channels: [] as Channel[],
  /** The zones that are switched on, in the order in which they count, the same as on the web. */
  zones: [] as DeliveryZone[],
  point: null as Point | null,
  timeZone: undefined as string | undefined,
}

/** Read at the start, and whenever an order is begun. What cannot be read stays as it was. */
export const _loadDeliveryChannelsAndZones = oneAtATime(async () => {
  const { id } = restaurant
  const [channels, config, own] = await Promise.all([
    backendClient.from('canales_reparto').select().eq('local_id', id).order('created_at'),
    backendClient.rpc('get_delivery_config', { p_local_id: id }),
    backendClient.from('locales').select('zona_horaria').eq('id', id).maybeSingle(),
  ])
  const error = channels.error ?? config.error ?? own.error
  if (error) console.error('[DELIVERY] Error loading channels/zones:', error.message)
  delivery.channels = channels.data ?? delivery.channels
  if (config.data) {
    const [found] = config.data
    delivery.zones = found?.zonas ?? []
    delivery.point = found ? pointOf(found) : null
  }
  delivery.timeZone = own.data?.zona_horaria ?? delivery.timeZone
  redraw()
})

/** The time on the restaurant's wall clock at that moment. */
export const wallClockAt = (moment: string | number) => momentOf(new Date(moment), delivery.timeZone)

/** And what it says so many minutes from now. */
export const wallClock = (minutes = 0) => wallClockAt(serviceTime() + minutes * 60_000)
