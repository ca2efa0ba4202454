/** Draws the QR code of a link as a picture to be printed. */

/** White squares around a code: with fewer, cameras overlook it. */
const quietZone = 4

/** `caption` stands under the code. `side` in pixels. */
export async function codePicture(link: string, side: number, caption = '') {
  const { qrSquares } = await import('../../domain/qr-squares.ts')
  // a quarter of it may be dirty or scratched
  const squares = qrSquares(link, 'quartile')
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side })
  const paper = canvas.getContext('2d') as CanvasRenderingContext2D
  paper.fillStyle = '#fff'
  paper.fillRect(0, 0, side, side)
  paper.fillStyle = '#000'
  // even, or the squares would lie between two pixels
  const foot = caption ? 2 * Math.round(side / 24) : 0
  const square = (side - foot) / (squares.length + 2 * quietZone)
  const at = (place: number) => Math.round((place + quietZone) * square)
  for (const [row, line] of squares.entries())
    for (const [column, isBlack] of line.entries()) {
      if (!isBlack) continue
      const [x, y] = [at(column) + foot / 2, at(row)]
      paper.fillRect(x, y, at(column + 1) + foot / 2 - x, at(row + 1) - y)
    }
  paper.font = `600 ${foot}px "Outfit Variable", sans-serif`
  paper.textAlign = 'center'
  paper.fillText(caption, side / 2, side - foot / 2, side - foot)
  return canvas
}

export const pngOf = (canvas: HTMLCanvasElement) =>
  new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(blob => (blob ? resolve(blob) : reject(new Error('No picture'))), 'image/png'),
  )
