/**
 * The maps service's data of a place that somebody has chosen on a page. Pages find streets by themselves, with the same key;
 * what an order costs goes by this answer.
 */
import type { Place } from '../../domain/delivery.ts'
import { trialPlaceOf } from '../../domain/trial-streets.ts'
import { RequestError } from '../server/errors.ts'
import type { Settings } from '../server/settings.ts'

export interface Maps {
  /** Null for an id that names no place. */
  placeOf(id: string): Promise<Place | null>
}

const patience = 10_000

export function openMaps(
  { mapsBrowserKey: key, trialPrinters, siteUrl }: Settings,
  service = 'https://places.googleapis.com/v1/places',
): Maps {
  if (!key) return { placeOf: async id => (trialPrinters ? trialPlace(id) : null) }
  return {
    async placeOf(id) {
      const reply = await fetch(`${service}/${encodeURIComponent(id)}?languageCode=es`, {
        headers: {
          'X-Goog-Api-Key': key,
          'X-Goog-FieldMask': 'formattedAddress,location',
          // the key is good for this site's pages
          Referer: `${siteUrl}/`,
        },
        signal: AbortSignal.timeout(patience),
      }).catch(error => {
        throw away(error.message)
      })
      const answer = await reply.text()
      // an unknown key is refused with the same status as an id that is none
      if (reply.status === 404 || (reply.status === 400 && !answer.includes('API_KEY'))) return null
      if (!reply.ok) throw away(reply.status)
      const { formattedAddress, location } = JSON.parse(answer) as ServicePlace
      if (!formattedAddress || !location) return null
      return { formatted: formattedAddress, lat: location.latitude, lng: location.longitude, place_id: id }
    },
  }
}

interface ServicePlace {
  formattedAddress?: string
  location?: { latitude: number; longitude: number }
}

function trialPlace(id: string): Place | null {
  const place = trialPlaceOf(id)
  return place && { formatted: place.formattedAddress, ...place.location, place_id: id }
}

function away(reason: string | number) {
  console.error('[maps]', reason)
  return new RequestError(
    502,
    'maps_away',
    'Ahora no se puede comprobar la dirección. Inténtalo de nuevo en unos minutos.',
  )
}
