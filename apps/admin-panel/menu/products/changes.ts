/** Merges what one person has changed in a product's form into the product as it stands by now. */
import type { Changes } from '../../../../domain/rows.ts'
import type { Product } from '../../catalogue.ts'
import { type ProductRow, stationsOf } from './values.ts'

/** These make sense together only: who changes one of them stores them all. */
const together: (keyof ProductRow)[][] = [
  ['precio_tipo', 'precio_base', 'precio_por_kg', 'unidad_peso'],
  ['es_premio', 'puntos_coste', 'dias_validez', 'tipo_caducidad', 'fecha_fija_caducidad'],
]

/** Null when there is nothing to store. `stored` may hold what somebody else has changed since the form was opened. */
export function changesOf(first: ProductRow, row: ProductRow, stored: Product): Changes['productos'] | null {
  const isChanged = (column: keyof ProductRow) =>
    JSON.stringify(first[column]) !== JSON.stringify(row[column])
  const columns = (Object.keys(row) as (keyof ProductRow)[]).filter(column =>
    (together.find(group => group.includes(column)) ?? [column]).some(isChanged),
  )
  if (!columns.length) return null
  const now = { ...stored, estaciones_ids: stationsOf(stored) }
  const changes = Object.fromEntries(
    columns.map(column => {
      const value = row[column]
      return [
        column,
        Array.isArray(value) ? joined(first[column] as string[], value, now[column] as string[]) : value,
      ]
    }),
  ) as Changes['productos']
  const { estaciones_ids } = changes
  return estaciones_ids ? { ...changes, estacion_id: estaciones_ids[0] ?? null } : changes
}

/** A list as it was left, without what others have taken out of it and with what they have put in. */
const joined = (first: string[], left: string[], stored: string[]) => [
  ...left.filter(one => stored.includes(one) || !first.includes(one)),
  ...stored.filter(one => !first.includes(one) && !left.includes(one)),
]
