/*
 * Follows a product through its form: the stored row becomes typed values, these become a row once
 * as opened and once as edited, and `changesOf` compares the two and merges the difference into
 * the row as others have left it. A case gives what is typed, what others store meanwhile, and the
 * columns expected to be written.
 */
import { expect, test } from 'vitest'
import type { Product } from '../../catalogue.ts'
import { changesOf } from './changes.ts'
import { asRow, asTyped, blank } from './values.ts'

const stored = {
  ...blank,
  nombre: 'Atún',
  categoria_id: 'pescados',
  precio_base: 18,
  precio_por_kg: null,
  unidad_peso: 'kg',
  alergenos: ['pescado', 'histamina'],
  estaciones_ids: [],
  estacion_id: 'plancha',
  puntos_coste: 0,
  dias_validez: null,
  fecha_fija_caducidad: null,
} as unknown as Product

/** What is stored when somebody changes `typed` in the form, and others have stored `meanwhile` since it was opened. */
function save(typed: Partial<typeof blank>, meanwhile: Partial<Product> = {}) {
  // Names that the form does not have and undefined values are dropped, so the defaults of `blank`
  // stay in their place.
  const known = Object.entries(asTyped(stored)).filter(
    ([name, value]) => name in blank && value !== undefined,
  )
  // Both rows pass through `asRow`, so a mere difference in notation never counts as a change.
  const first = { ...blank, ...Object.fromEntries(known), fecha_fija_caducidad: '' }
  return changesOf(asRow(first), asRow({ ...first, ...typed }), { ...stored, ...meanwhile })
}

// In the allergen case "pescado" was unticked here, "soja" was ticked here and "sulfitos" came
// from the colleague, which leaves the last three names in that order.
test.each([
  ['nothing is stored where nothing was changed', {}, {}, null],
  [
    'only what was changed',
    { descripcion: ' De almadraba ' },
    { nombre: 'Atún rojo' },
    { descripcion: 'De almadraba' },
  ],
  [
    'a price belongs to its type',
    { precio_base: '19,5' },
    { precio_tipo: 'peso', precio_base: 0, precio_por_kg: 42 },
    { precio_tipo: 'fijo', precio_base: 19.5, precio_por_kg: null, unidad_peso: null },
  ],
  [
    'a prize keeps its 0 points, and gets the days that the form shows',
    { es_premio: true },
    {},
    {
      es_premio: true,
      puntos_coste: 0,
      dias_validez: 15,
      tipo_caducidad: 'relativa',
      fecha_fija_caducidad: null,
    },
  ],
  [
    'two who tick in one list both keep their ticks',
    { alergenos: ['histamina', 'soja'] },
    { alergenos: ['pescado', 'histamina', 'sulfitos'] },
    { alergenos: ['histamina', 'soja', 'sulfitos'] },
  ],
  [
    'the first station is the main one',
    { estaciones_ids: ['plancha', 'frios'] },
    {},
    { estaciones_ids: ['plancha', 'frios'], estacion_id: 'plancha' },
  ],
  [
    'a station that a colleague has taken out does not come back',
    { estaciones_ids: ['plancha', 'frios'] },
    { estacion_id: null },
    { estaciones_ids: ['frios'], estacion_id: 'frios' },
  ],
])('%s', (_what, typed, meanwhile, changes) => {
  expect(save(typed, meanwhile as Partial<Product>)).toEqual(changes)
})
