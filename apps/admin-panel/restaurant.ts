/** The restaurant's own row, with its settings, and every change of it from the back office. */
import type { Changes, Rows } from '../../domain/rows.ts'
import { changeRow } from '../shared/backend/change-row.ts'
import { backendClient } from '../shared/backend/index.ts'
import { redraw } from '../shared/draw.ts'
import { oneRow } from '../shared/kit/one-row.ts'
import { showToast } from '../shared/toast.ts'
import { page } from './state.ts'

export type Restaurant = Rows['locales']

export const restaurant = oneRow<Restaurant>(() =>
  backendClient.from('locales').select().eq('id', page.adminLocalId).single(),
)

export const loadRestaurant = restaurant.load

/**
 * Changes what is stored by now, as others may have changed the rest. Answers whether it is stored; why not is told, and
 * nothing is written where nothing could be read.
 */
export async function changeRestaurant(change: (row: Restaurant) => Changes['locales']) {
  const { data, error } = await changeRow('locales', page.adminLocalId, change)
  if (data) restaurant.row = data
  if (error) showToast(`Error al guardar: ${error.message}`, 'error', 6000)
  redraw()
  return !error
}
