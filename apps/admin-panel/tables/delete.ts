/** Takes tables, walls and rooms off the plan, after a question that says what is lost with them. */
import {
  deletePiece,
  deleteRoom,
  floor,
  lostBookings,
  type Piece,
  piecesOf,
} from '../../shared/floor-plan/floor.ts'
import { confirmDelete } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'

export async function deleteTable(table: Piece) {
  const question = `¿Eliminar esta mesa?${await lostBookings([table])}`
  // False if the person declines, otherwise what deletePiece answers. The settings dialog closes
  // only on a truthy result.
  return (await confirmDelete(question, '🗑️', 'Eliminar mesa')) && deletePiece(table.id)
}

export async function deleteWall(id: string) {
  if (await confirmDelete('¿Eliminar este muro?')) await deletePiece(id)
}

export async function deleteSalon(id: string, name: string) {
  // Rooms that have not been read count as 0, so nothing can be deleted before they are known.
  if ((floor.rooms?.length ?? 0) < 2)
    return showToast('Debe haber al menos una zona. No puedes eliminar la última.', 'info', 6000)
  // Asked for all pieces of the room at once, before the question, whose last words it supplies.
  const lost = await lostBookings(piecesOf(id))
  const question = `¿Eliminar la zona "${name}" y todas sus mesas? Esta acción no se puede deshacer.${lost}`
  if (await confirmDelete(question)) await deleteRoom(id)
}
