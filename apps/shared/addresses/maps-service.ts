/** The maps service: its script is loaded lazily, when somebody first needs an address, once for the page. */
import type { Place } from '../../../domain/delivery.ts'
import { backendClient } from '../backend/index.ts'
import { country } from '../currency.ts'
import { redraw } from '../draw.ts'
import type { GeocodedPlace, Location, MapsService } from './maps-sdk.ts'

const page = globalThis as typeof globalThis & {
  /** A key that a page brings along goes before that of the service's settings. */
  mapsBrowserKey?: unknown
  google?: { maps?: MapsService }
  /** The service calls it when it refuses the key: an unknown one, or one that is not for this site. */
  gm_authFailure?: () => void
}

function browserKey() {
  if (typeof page.mapsBrowserKey === 'string' && page.mapsBrowserKey) return page.mapsBrowserKey
  const inPage = document.querySelector<HTMLMetaElement>('meta[name=zv-gmaps-key]')?.content
  return inPage || backendClient?.settings.mapsBrowserKey || ''
}

/** Some streets around the demo restaurant are known without the service. */
export const areTrialStreets = () => !browserKey() && Boolean(backendClient?.settings.trialStreets)

/** Whether places can be found here at all; else addresses are typed by hand. */
export const hasKey = () => Boolean(browserKey()) || areTrialStreets()

let areLost = false

/** There is a map, but it answers nobody: its script has not come, or it refuses the key. Addresses are typed by hand. */
export const areStreetsLost = () => areLost

export function loseStreets(reason: unknown) {
  if (areLost) return
  areLost = true
  console.warn('[direcciones]', reason)
  redraw()
}

let load: Promise<MapsService> | undefined

export function loadSdk(): Promise<MapsService> {
  const maps = page.google?.maps
  if (maps?.places) return Promise.resolve(maps)
  if (load) return load
  if (!hasKey()) return Promise.reject(new Error('Falta la clave del servicio de mapas (MAPS_BROWSER_KEY).'))
  load = areTrialStreets()
    ? import('./trial-streets.ts').then(({ trialStreets }) => trialStreets)
    : loadScript(browserKey())
  return load
}

const loadScript = (key: string) =>
  new Promise<MapsService>((resolve, reject) => {
    page.gm_authFailure = () => loseStreets('El servicio de mapas no acepta la clave MAPS_BROWSER_KEY.')
    const callback = `_zvMapsCb_${Date.now()}`
    const callbacks = globalThis as unknown as Record<string, () => void>
    callbacks[callback] = () => {
      delete callbacks[callback]
      resolve(page.google?.maps as MapsService)
    }
    const asked = { key, libraries: 'places', loading: 'async', callback, v: 'weekly' }
    const script = document.createElement('script')
    script.src = `https://maps.googleapis.com/maps/api/js?${new URLSearchParams(asked)}`
    script.async = true
    script.onerror = () => reject(new Error('No se pudo cargar Google Maps SDK'))
    document.head.append(script)
  })

export const pointAt = ({ lat, lng }: Location) => ({
  lat: typeof lat === 'function' ? lat() : lat,
  lng: typeof lng === 'function' ? lng() : lng,
})

/** The place that an address means; null when the service knows none. */
export async function geocodeAddress(address: string): Promise<Place | null> {
  if (!address?.trim()) return null
  const { Geocoder } = await loadSdk()
  const found = await new Promise<GeocodedPlace | undefined>(resolve => {
    const answer = new Geocoder().geocode({ address, region: country().region }, (results, status) => {
      if (status === 'REQUEST_DENIED') console.warn('[direcciones] La clave no vale para Geocoding API.')
      resolve(status === 'OK' ? results?.[0] : undefined)
    })
    // it also answers with a promise, which fails when nothing is found
    answer.then(undefined, () => resolve(undefined))
  })
  const location = found?.geometry?.location
  if (!found || !location) return null
  return { formatted: found.formatted_address ?? '', ...pointAt(location), place_id: found.place_id ?? null }
}
