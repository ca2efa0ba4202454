/** Puts dishes that were read from a photo into the menu: all in one call, and once however often it is sent. */
import { fold } from '../../../../domain/fold.ts'
import type { NewRows } from '../../../../domain/rows.ts'
import type { ScannedDish } from '../../../../domain/scanned-dishes.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { page } from '../../state.ts'

/** From the reading on a dish has the id under which it will be stored. */
export type FoundDish = ScannedDish & { id: string }

const plain = (name: string) => name.trim().toLowerCase()

/**
 * Leaves out dishes whose names the menu has already. Without a chosen category each goes to that of its heading. Answers how
 * many are in the menu now, and how many were left out.
 */
export async function importDishes(dishes: FoundDish[], chosen: string | null) {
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
    const headings = await categoriesFor(chosen ? [] : missing)
    if (headings.error) return { error: headings.error }
    const written = await backendClient.from('productos').upsert(
      missing.map(({ id, nombre, descripcion, precio, seccion }) => ({
        id,
        local_id: page.adminLocalId,
        nombre,
        descripcion,
        precio_base: precio ?? 0,
        categoria_id: chosen ?? headings.ids.get(fold(seccion)) ?? null,
        // nobody is to order it for nothing
        activo: precio !== null,
      })),
      { onConflict: 'id' },
    )
    if (written.error) return { error: written.error }
  }
  return { error: null, stored, skipped: dishes.length - stored }
}

/** The ids of the categories by their names, those of the dishes' headings included: what the menu does not have yet is made. */
async function categoriesFor(dishes: FoundDish[]) {
  const ids = new Map<string, string>()
  const { data, error } = await backendClient
    .from('categorias')
    .select('id, nombre')
    .eq('local_id', page.adminLocalId)
  if (error) return { error, ids }
  for (const { id, nombre } of data) ids.set(fold(nombre.trim()), id)
  const made: NewRows['categorias'][] = []
  for (const { seccion: nombre } of dishes) {
    if (!nombre || ids.has(fold(nombre))) continue
    const id = idempotencyKey()
    ids.set(fold(nombre), id)
    made.push({ id, local_id: page.adminLocalId, nombre })
  }
  if (!made.length) return { error: null, ids }
  const written = await backendClient.from('categorias').insert(made)
  return { error: written.error, ids }
}
