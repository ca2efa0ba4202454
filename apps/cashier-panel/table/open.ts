/** Opens the panel of a table and closes it again. */
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'

export async function selectMesa(id: string) {
  page.tableId = id
  redraw()
}

export function closeTableOverlay() {
  page.tableId = null
  redraw()
}
