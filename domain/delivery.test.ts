/*
 * Follows an order's delivery from distance to zone to fee, then takes typed addresses apart into
 * street, house and floor. The two example zones meet at 3 km, and Spain's five-digit postcode is
 * what separates a town from a floor. All inputs are plain values, so the tests may run in any
 * order.
 */
import { expect, test } from 'vitest'
import { countryOf } from './countries.ts'
import {
  addressIn,
  deliveryFee,
  findZoneForDistance,
  haversineKm,
  houseIn,
  isStillPlace,
  pointOf,
  preparationTime,
  shortOfFree,
  shortOfMinimum,
  withHouse,
  zoneFor,
} from './delivery.ts'

const near = { id: 'near', km_min: 0, km_max: 3 }
const far = { id: 'far', km_min: 3, km_max: 6 }

test('distances are those of a sphere', () => {
  expect(haversineKm(36.78, -6.35, 36.78, -6.35)).toBe(0)
  // One degree along a meridian is 6371 × π / 180 = 111.19 km.
  expect(haversineKm(36, -6, 37, -6)).toBeCloseTo(111.19, 2)
  // a degree of longitude shrinks towards the poles
  expect(haversineKm(60, 0, 60, 1)).toBeCloseTo(55.6, 1)
})

// Both ends belong to a zone, so 3 km lies in two of them and the order of the list decides. A
// missing `km_max` is 0, which leaves a zone that holds only the distance 0.
test.each([
  [3, [near, far], near],
  [3, [far, near], far],
  [6.01, [near, far], null],
  [0, [{ km_min: 0 }], { km_min: 0 }],
  [0.1, [{ km_min: 0 }], null],
  [Number.NaN, [near], null],
  [null, [near], null],
  [5, null, null],
])('%s km among %j is in %j', (km, zones, zone) => {
  expect(findZoneForDistance(km, zones)).toEqual(zone)
})

test('a zone chosen by hand counts only where the distance gives none', () => {
  const zones = [near, far]
  expect(zoneFor(zones, 1, 'far')).toBe(near)
  expect(zoneFor(zones, null, 'far')).toBe(far)
  expect(zoneFor(zones, 9, 'far')).toBe(far)
  expect(zoneFor(zones, 9, null)).toBeNull()
})

test('the fee falls away, and the minimum is reached, at the very amount', () => {
  const zone = { coste_envio: 2.5, pedido_minimo: 15, envio_gratis_desde: 30 }
  const at = (products: number) => [
    deliveryFee(zone, products),
    shortOfMinimum(zone, products),
    shortOfFree(zone, products),
  ]
  // The comparison is exact: a bare 15 - 14.9 gives 0.0999… in floating point and would fail here.
  expect(at(14.9)).toEqual([2.5, 0.1, 15.1])
  expect(at(15)).toEqual([2.5, 0, 15])
  expect(at(30)).toEqual([0, 0, 0])
  // Without the check for more than 0, an amount of 0 would make every delivery free.
  for (const never of [null, 0])
    expect(deliveryFee({ ...zone, envio_gratis_desde: never }, 1000), `${never}`).toBe(2.5)
  expect([deliveryFee(null, 5), shortOfMinimum(null, 5)]).toEqual([0, 0])
})

/**
 * Settings without `pais` give Spain.
 */
const spain = countryOf({})

test('a restaurant without both coordinates, or at 0, has no point', () => {
  expect(pointOf({ delivery_lat: 36.78, delivery_lng: -6.35 })).toEqual({ lat: 36.78, lng: -6.35 })
  expect(pointOf({ delivery_lat: 36.78, delivery_lng: null })).toBeNull()
  expect(pointOf({ delivery_lat: 0, delivery_lng: -6.35 })).toBeNull()
})

// What precedes the postcode, "Calle San Pedro, 3", must begin the text, and no digit may follow
// it: "35" is another house.
test.each([
  ['Calle San Pedro, 3, 2º B', true],
  ['Calle San Pedro, 3 bajo, 11540 Sanlúcar', true],
  ['', true],
  ['Calle San Pedro, 35', false],
  ['Calle San Juan, 3', false],
])('after choosing "Calle San Pedro, 3" the text "%s" still means it: %s', (text, isStill) => {
  expect(isStillPlace(text, { formatted: 'Calle San Pedro, 3, 11540 Sanlúcar, España' }, spain)).toBe(isStill)
})

test.each([
  ['20', 20],
  ['', 15],
  ['0', 15],
  ['pronto', 15],
  ['300', 240],
  ['-5', 0],
])('"%s" minutes of preparation are %i', (typed, minutes) => {
  expect(preparationTime(typed)).toBe(minutes)
})

// Only one number belongs to the street. "Calle Sol 3" already ends in one, so the 2 after it is
// the floor; "Calle Mayor" has none and takes the 12.
test.each([
  ['Calle Mayor, 12, 3º B', 'Calle Mayor, 12', '3º B'],
  ['Calle Mayor, 12', 'Calle Mayor, 12', ''],
  ['Calle Mayor, nº 12 A, bajo', 'Calle Mayor, nº 12 A', 'bajo'],
  ['Calle Sol 3, 2', 'Calle Sol 3', '2'],
  ['Calle Sol 3, 2º A', 'Calle Sol 3', '2º A'],
  ['Calle Sol, 3, 11540 Sanlúcar', 'Calle Sol, 3, 11540 Sanlúcar', ''],
  ['Plaza Mayor', 'Plaza Mayor', ''],
])('of the typed "%s" the street is "%s", and "%s" the floor', (address, calle, piso) => {
  expect(addressIn(address, null, spain)).toEqual({ calle, piso })
})

// Read as typed by hand, everything from the postcode on would count as the street, and "2º" would
// be lost in it.
test('what the map wrote is the street', () => {
  const formatted = 'C. Ancha, 5, 11540 Sanlúcar, España'
  expect(addressIn(`${formatted}, 2º`, formatted, spain)).toEqual({ calle: formatted, piso: '2º' })
})

// A number counts only at the end of a part between commas, which rules out the 28 of "28 de
// Febrero" and a postcode before its town.
test.each([
  ['Calle Ancha, 12, 11540 Sanlúcar', '12'],
  ['Av. Providencia 1234, 7500000 Providencia, Chile', '1234'],
  ['Calle Ancha, 12 bis, 11540 Sanlúcar', '12 bis'],
  ['Plaza Mayor, s/n, 28012 Madrid', 's/n'],
  ['Avenida 28 de Febrero, 11540 Sanlúcar', undefined],
  ['Calle Ancha, 11540 Sanlúcar', undefined],
])('the house in "%s" is %s', (address, house) => {
  expect(houseIn(address)).toBe(house)
})

// A house that is already there wins: the 5 stays and the typed 12 is dropped.
test('a number goes behind the street, where the map knows none', () => {
  expect(withHouse('Calle Ancha, 11540 Sanlúcar', ' 12 ')).toBe('Calle Ancha, 12, 11540 Sanlúcar')
  expect(withHouse('Calle Ancha, 5, 11540 Sanlúcar', '12')).toBe('Calle Ancha, 5, 11540 Sanlúcar')
})
