/** The QR code of a table, which opens its menu on a diner's phone, as a picture for the printed card. */
import { tableLabel } from '../../../domain/tables.ts'
import type { Piece } from '../../shared/floor-plan/floor.ts'
import { siteAddress } from '../../shared/site-address.ts'

/** Without a token of its own a table cannot be found, and the link says so. */
export function dinerLink({ id, token }: Pick<Piece, 'id' | 'token'>) {
  const [base] = location.pathname.split('/admin-panel')
  return `${siteAddress()}${base}/customer-app/index.html?token=${token ?? `TEMP_${id}`}`
}

/** What stays white around a code, in its squares: less, and cameras overlook it. */
const quietZone = 4

/** The code with the table's number under it, for whoever hands out the cards. `side` in pixels. */
export async function qrPicture(table: Piece, side: number) {
  const { create } = await import('qrcode')
  // a quarter of it may be dirty or scratched
  const { modules } = create(dinerLink(table), { errorCorrectionLevel: 'Q' })
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  const paper = canvas.getContext('2d') as CanvasRenderingContext2D
  paper.fillStyle = '#fff'
  paper.fillRect(0, 0, side, side)
  paper.fillStyle = '#000'
  // even, or the squares would lie between two pixels
  const foot = 2 * Math.round(side / 24)
  const square = (side - foot) / (modules.size + 2 * quietZone)
  const at = (place: number) => Math.round((place + quietZone) * square)
  for (let row = 0; row < modules.size; row++)
    for (let column = 0; column < modules.size; column++) {
      if (!modules.get(row, column)) continue
      const [x, y] = [at(column) + foot / 2, at(row)]
      paper.fillRect(x, y, at(column + 1) + foot / 2 - x, at(row + 1) - y)
    }
  paper.font = `600 ${foot}px "Outfit Variable", sans-serif`
  paper.textAlign = 'center'
  paper.fillText(tableLabel(table), side / 2, side - foot / 2, side - foot)
  return canvas
}

export const pngOf = (canvas: HTMLCanvasElement) =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('No picture'))), 'image/png'),
  )

/** A table may be called anything, a file may not. */
const fileName = (name: string) => name.replace(/[\\/:*?"<>|]|\p{Cc}/gu, '-').trim()

export const pictureName = ({ numero_mesa }: Piece) => `QR_Mesa_${fileName(numero_mesa ?? '')}.png`
