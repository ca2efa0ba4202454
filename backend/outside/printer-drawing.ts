/** Draws a printed paper as a picture (SVG), dot by dot as it comes out of the printer. */
import QRCode from 'qrcode'
import { paperWidth, type Run, type Strip, startOf } from './printer-paper.ts'

const margin = 32

export function drawPaper(strips: Strip[]): string {
  let y = margin
  const drawn = strips.map(strip => {
    const [picture, dots] = drawStrip(strip, y)
    y += dots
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

/** The picture of a strip, and how many dots of paper it takes. */
function drawStrip(strip: Strip, y: number): [string, number] {
  if (strip.kind === 'line') return [strip.runs.map(run => drawRun(run, y, strip.dots)).join(''), strip.dots]
  if (strip.kind === 'picture') {
    const bits = Buffer.from(strip.data, 'base64')
    const isBlack = (column: number, row: number) =>
      (bits[(row * strip.width + column) >> 3] & (0x80 >> (column & 7))) !== 0
    return [drawDots(strip.x, y, strip.width, strip.dots, 1, isBlack), strip.dots]
  }
  if (strip.kind === 'bars') {
    const { x, bars, module, dots } = strip
    const isBlack = (column: number) => bars[column] === '1'
    return [drawDots(x, y, bars.length, Math.ceil(dots / module), module, isBlack), dots]
  }
  if (strip.kind === 'qr') {
    const { size, data } = QRCode.create(strip.text, { errorCorrectionLevel: strip.level }).modules
    const side = size * strip.module
    const isBlack = (column: number, row: number) => data[row * size + column] === 1
    return [drawDots(startOf(strip.align, side), y, size, size, strip.module, isBlack), side]
  }
  if (strip.kind === 'cut') {
    const line = y + strip.dots / 2
    return [
      `<path d="M${-margin} ${line}h${paperWidth + 2 * margin}" stroke="#9a9a9a" stroke-width="3" stroke-dasharray="12 8"/>`,
      strip.dots,
    ]
  }
  return ['', strip.dots]
}

function drawRun({ text, x, dots, font, width, height, em, reverse }: Run, y: number, line: number) {
  const bottom = y + line - 6
  const tall = 24 * height
  const box = reverse ? `<rect x="${x}" y="${bottom - tall}" width="${dots}" height="${tall + 4}"/>` : ''
  const size = font === 'font_b' ? 15 : 20
  const look = `${em ? ' font-weight="bold"' : ''}${reverse ? ' fill="#fffefa"' : ''}`
  return `${box}<text xml:space="preserve" style="white-space:pre" transform="translate(${x} ${bottom - 4 * height}) scale(${width} ${height})" font-size="${size}" textLength="${dots / width}" lengthAdjust="spacingAndGlyphs"${look}>${escaped(text)}</text>`
}

/** Black squares, drawn as one path of horizontal strokes. */
function drawDots(
  x: number,
  y: number,
  columns: number,
  rows: number,
  side: number,
  isBlack: (column: number, row: number) => boolean,
) {
  let path = ''
  for (let row = 0; row < rows; row++)
    for (let column = 0; column < columns; column++) {
      if (!isBlack(column, row)) continue
      const start = column
      while (column + 1 < columns && isBlack(column + 1, row)) column++
      const length = (column - start + 1) * side
      path += `M${x + start * side} ${y + row * side}h${length}v${side}h-${length}z`
    }
  return `<path d="${path}" shape-rendering="crispEdges"/>`
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
const escaped = (text: string) => text.replace(/[&<>]/g, character => entities[character])
