/** A stand-in for the maps service where there is none: some streets around the demo restaurant, and one too far away. */
import { fold } from './fold.ts'

const streets: [street: string, town: string, lat: number, lng: number][] = [
  ['Calle Ancha', '11540 Sanlúcar de Barrameda', 36.7787, -6.3536],
  ['Plaza del Cabildo', '11540 Sanlúcar de Barrameda', 36.7796, -6.3541],
  ['Calle San Juan', '11540 Sanlúcar de Barrameda', 36.7779, -6.3553],
  ['Calle Banda de la Playa', '11540 Sanlúcar de Barrameda', 36.7817, -6.3527],
  ['Avenida de la Calzada', '11540 Sanlúcar de Barrameda', 36.7831, -6.3585],
  ['Avenida de Bajo de Guía', '11540 Sanlúcar de Barrameda', 36.7903, -6.3449],
  ['Calle El Palomar', '11540 Sanlúcar de Barrameda', 36.7712, -6.3668],
  ['Camino de La Jara', '11540 Sanlúcar de Barrameda', 36.7683, -6.3952],
  ['Avenida de Huelva', '11540 Sanlúcar de Barrameda', 36.7641, -6.3302],
  ['Calle Isaac Peral', '11550 Chipiona', 36.7372, -6.4368],
]

const mostOffered = 5

/** As the service names things. */
export interface TrialPlace {
  formattedAddress: string
  displayName: string
  location: { lat: number; lng: number }
  id: string
}

/** "ancha 5": the number goes into the address, and some metres along the street. */
export function findTrialPlaces(text: string): TrialPlace[] {
  const [, name, number = ''] = /^(\D*)(\d*)/.exec(text) ?? []
  const words = fold(name)
    .split(/[\s,]+/)
    .filter(Boolean)
  if (!words.length) return []
  return streets
    .filter(([street, town]) => words.every(word => fold(`${street} ${town}`).includes(word)))
    .slice(0, mostOffered)
    .map(street => placeIn(street, number))
}

const placeIn = ([street, town, lat, lng]: (typeof streets)[number], number: string): TrialPlace => ({
  formattedAddress: [street, number, town].filter(Boolean).join(', '),
  displayName: [street, number].filter(Boolean).join(', '),
  location: { lat, lng: lng + Math.min(Number(number), 200) * 0.00001 },
  id: `prueba ${street} ${number}`.trim(),
})

/** The place that was offered under this id. */
export function trialPlaceOf(id: string): TrialPlace | null {
  const [, name, number = ''] = /^prueba (\D+?) ?(\d*)$/.exec(id) ?? []
  const street = streets.find(([street]) => street === name)
  return street ? placeIn(street, number) : null
}
