/** Draws a printed paper as a picture (SVG), dot by dot as it comes out of the printer. */
import { paperWidth, type Run, type Strip } from './printer-paper.ts'

const margin = 32

export function drawPaper(strips: Strip[]): string {
  let y = margin
  const drawn = strips.map(strip => {
    const picture = drawStrip(strip, y)
    y += strip.dots
    return picture
  })
  const width = paperWidth + 2 * margin
  const height = y + margin
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">
<rect width="100%" height="100%" fill="#fffefa"/>
<g transform="translate(${margin} 0)" font-family="'DejaVu Sans Mono', Menlo, Consolas, monospace" fill="#1b1b1b">
${drawn.join('\n')}
</g>
</svg>`
}

function drawStrip(strip: Strip, y: number): string {
  if (strip.kind === 'line') return strip.runs.map(run => drawRun(run, y, strip.dots)).join('')
  if (strip.kind === 'picture') {
    const bits = Buffer.from(strip.data, 'base64')
    const isBlack = (column: number, row: number) =>
      (bits[(row * strip.width + column) >> 3] & (0x80 >> (column & 7))) !== 0
    return drawDots(strip.x, y, strip.width, strip.dots, bitmap(strip.width, strip.dots, isBlack))
  }
  if (strip.kind === 'bars') {
    const { x, bars, module, dots } = strip
    return drawDots(
      x,
      y,
      bars.length * module,
      dots,
      bitmap(bars.length, 1, column => bars[column] === '1'),
    )
  }
  if (strip.kind === 'qr') {
    const { x, dots, squares } = strip
    const isBlack = (column: number, row: number) => squares[row][column]
    return drawDots(x, y, dots, dots, bitmap(squares.length, squares.length, isBlack))
  }
  if (strip.kind === 'cut') {
    const line = y + strip.dots / 2
    return `<path d="M${-margin} ${line}h${paperWidth + 2 * margin}" stroke="#9a9a9a" stroke-width="3" stroke-dasharray="12 8"/>`
  }
  return ''
}

function drawRun({ text, x, dots, font, width, height, em, reverse }: Run, y: number, line: number) {
  const bottom = y + line - 6
  const tall = 24 * height
  const box = reverse ? `<rect x="${x}" y="${bottom - tall}" width="${dots}" height="${tall + 4}"/>` : ''
  const size = font === 'font_b' ? 15 : 20
  const look = `${em ? ' font-weight="bold"' : ''}${reverse ? ' fill="#fffefa"' : ''}`
  return `${box}<text xml:space="preserve" style="white-space:pre" transform="translate(${x} ${bottom - 4 * height}) scale(${width} ${height})" font-size="${size}" textLength="${dots / width}" lengthAdjust="spacingAndGlyphs"${look}>${escaped(text)}</text>`
}

const drawDots = (x: number, y: number, width: number, height: number, picture: string) =>
  `<image x="${x}" y="${y}" width="${width}" height="${height}" preserveAspectRatio="none" style="image-rendering:pixelated" href="data:image/bmp;base64,${picture}"/>`

/** A BMP of two colours, in base64. */
function bitmap(columns: number, rows: number, isBlack: (column: number, row: number) => boolean) {
  const start = 62
  const bytesOfRow = Math.ceil(columns / 32) * 4
  const file = Buffer.alloc(start + bytesOfRow * rows)
  file.write('BM')
  file.writeUInt32LE(file.length, 2)
  file.writeUInt32LE(start, 10)
  file.writeUInt32LE(40, 14)
  file.writeInt32LE(columns, 18)
  // from top to bottom
  file.writeInt32LE(-rows, 22)
  file.writeUInt16LE(1, 26)
  file.writeUInt16LE(1, 28)
  file.writeUInt32LE(0xfffefa, 54)
  file.writeUInt32LE(0x1b1b1b, 58)
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++)
      if (isBlack(column, row)) file[start + row * bytesOfRow + (column >> 3)] |= 0x80 >> (column & 7)
  return file.toString('base64')
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
const escaped = (text: string) => text.replace(/[&<>]/g, character => entities[character])
