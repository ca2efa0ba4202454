/** Puts dishes that were read from a photo into the menu: all in one call, and once however often it is sent. */
import type { ScannedDish } from '../../../../domain/scanned-dishes.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { page } from '../../state.ts'

/** From the reading on a dish has the id under which it will be stored. */
export type FoundDish = ScannedDish & { id: string }

const plain = (name: string) => name.trim().toLowerCase()

/** Leaves out dishes whose names the menu has already. Answers how many are in it now, and how many were left out. */
export async function importDishes(dishes: FoundDish[], categoria_id: string | null) {
  const { data: known, error } = await backendClient
    .from('productos')
    .select('id, nombre')
    .eq('local_id', page.adminLocalId)
  if (error) return { error }
  // stored by a call whose answer was lost
  const ids = new Set(known.map(({ id }) => id))
  const names = new Set(known.map(({ nombre }) => plain(nombre)))
  const missing = dishes.filter(({ id, nombre }) => !ids.has(id) && !names.has(plain(nombre)))
  const stored = dishes.filter(({ id }) => ids.has(id)).length + missing.length
  if (missing.length) {
    const written = await backendClient.from('productos').upsert(
      missing.map(({ id, nombre, descripcion, precio }) => ({
        id,
        local_id: page.adminLocalId,
        nombre,
        descripcion,
        precio_base: precio ?? 0,
        categoria_id,
        activo: true,
      })),
      { onConflict: 'id' },
    )
    if (written.error) return { error: written.error }
  }
  return { error: null, stored, skipped: dishes.length - stored }
}
