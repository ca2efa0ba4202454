/** The QR code of a table, which opens its menu on a diner's phone, as a picture for the printed card. */
import { tableLabel } from '../../../domain/tables.ts'
import type { Piece } from '../../shared/floor-plan/floor.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { codePicture } from '../code-picture.ts'

/** Without a token of its own a table cannot be found, and the link says so. */
export function dinerLink({ id, token }: Pick<Piece, 'id' | 'token'>) {
  const [base] = location.pathname.split('/admin-panel')
  return `${siteAddress()}${base}/customer-app/index.html?token=${token ?? `TEMP_${id}`}`
}

/** The code with the table's number under it, for whoever hands out the cards. `side` in pixels. */
export const qrPicture = (table: Piece, side: number) =>
  codePicture(dinerLink(table), side, tableLabel(table))

/** A table may be called anything, a file may not. */
const fileName = (name: string) => name.replace(/[\\/:*?"<>|]|\p{Cc}/gu, '-').trim()

export const pictureName = ({ numero_mesa }: Piece) => `QR_Mesa_${fileName(numero_mesa ?? '')}.png`
