/** The QR codes of all tables of a room, in one ZIP archive. */
import { tableLabel } from '../../../domain/tables.ts'
import { download } from '../../shared/download.ts'
import { floor, type Piece, piecesOf } from '../../shared/floor-plan/floor.ts'
import { isWall } from '../../shared/floor-plan/look.ts'
import { once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { pngOf } from '../code-picture.ts'
import { pictureName, qrPicture } from './qr.ts'

export function exportSalonQrZip() {
  const tables = piecesOf(floor.roomId).filter(piece => !isWall(piece))
  if (!tables.length) return showToast('No hay mesas en este salón para exportar QRs.', 'info')
  // The key is the one that the button's busyLabel is given, so both must change together. What is
  // caught inside ends the whole archive, such as fflate failing to load; a single code that fails
  // is dealt with in pack.
  return once('qr-archive', async () => {
    try {
      await pack(tables)
    } catch (error) {
      console.error('Error generando ZIP:', error)
      showToast('Error al generar el ZIP de QRs.', 'error')
    }
  })
}

async function pack(tables: Piece[]) {
  // Loaded at the first export, so that opening the floor plan does not have to wait for it.
  const { zipSync } = await import('fflate')
  const room = floor.rooms?.find(({ id }) => id === floor.roomId)
  // Names both the folder and the archive. 'Salón #1' becomes 'Salón 1'; a name of which nothing
  // is left falls back to 'QRs'.
  const folder = room?.nombre.replace(/[^a-zA-Z0-9áéíóúñÁÉÍÓÚÑ ]/g, '').trim() || 'QRs'
  const pictures = new Map<string, Uint8Array>()
  // a card without a token would lead its guests nowhere
  const missing = tables.filter(({ token }) => !token)
  for (const table of tables) {
    if (!table.token) continue
    // Caught for each table, so that one failed picture costs only its own file. The table then
    // joins those without a token in the closing warning.
    try {
      const png = await pngOf(await qrPicture(table, 500))
      pictures.set(freeName(pictureName(table), pictures), new Uint8Array(await png.arrayBuffer()))
    } catch (error) {
      console.error(`Error descargando QR para mesa ${table.numero_mesa}:`, error)
      missing.push(table)
    }
  }
  // pictures do not get smaller
  const archive = zipSync({ [folder]: Object.fromEntries(pictures) }, { level: 0 })
  download(new Blob([archive as BlobPart], { type: 'application/zip' }), `${folder}_QRs.zip`)
  showToast(`✅ ZIP con ${pictures.size} QRs descargado correctamente.`)
  if (missing.length) showToast(`Sin código QR: ${missing.map(tableLabel).join(', ')}.`, 'warning', 8000)
}

/** Two tables of one number both get their file, also where capitals make no difference. */
function freeName(name: string, taken: Map<string, unknown>) {
  const isTaken = (wanted: string) =>
    [...taken.keys()].some(one => one.toLowerCase() === wanted.toLowerCase())
  let free = name
  // Counts from 2 and always starts from the original name: a second 'QR_Mesa_5.png' becomes
  // 'QR_Mesa_5 (2).png' and a third 'QR_Mesa_5 (3).png'.
  for (let count = 2; isTaken(free); count++) free = name.replace(/\.png$/, ` (${count}).png`)
  return free
}
