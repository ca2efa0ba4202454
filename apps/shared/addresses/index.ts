/**
 * Addresses and the delivery's zones. A form asks for one with `addressField`:
 *
 *   addressField(form, 'calle', {
 *     label: 'Calle y número',
 *     place: order.place,
 *     picked: place => {
 *       order.place = place
 *       redraw()
 *     },
 *   })
 *
 * Without a map (`hasKey`) nothing is ever picked: the address is typed by hand, and the zone chosen from the list. What
 * follows from a place, its distance, zone, fee and least order, is in domain/delivery.ts.
 */
import { findZoneForDistance, haversineKm } from '../../../domain/delivery.ts'
import { attachAutocomplete } from './autocomplete.ts'
import { areStreetsLost, geocodeAddress, hasKey, loadSdk } from './maps-service.ts'

export { addressField } from './field.ts'
export { areTrialStreets } from './maps-service.ts'
export { areStreetsLost, attachAutocomplete, geocodeAddress, hasKey }

Object.assign(globalThis, {
  ZV_GMAPS: { loadSdk, attachAutocomplete, haversineKm, findZoneForDistance, geocodeAddress, hasKey },
})
