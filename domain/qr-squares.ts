/** The squares of a QR code, row by row: true where it is black. The white around it is for whoever draws it. */
import { type ErrorCorrection, encodeQR } from 'qr'

export const qrSquares = (text: string, repairs: ErrorCorrection = 'medium') =>
  encodeQR(text, 'raw', { ecc: repairs, border: 1 })
    .slice(1, -1)
    .map(row => row.slice(1, -1))
