/**
 * Documents for receipt printers that speak ePOS-Print: a ticket is a list of parts, `ticketDocument` writes it.
 *
 *   ticketDocument([line('MESA 4', { align: 'center', width: 2, height: 2 }), rule('-', 32), feed(2), cut()])
 */

export interface Style {
  align?: 'left' | 'center' | 'right'
  font?: 'a' | 'b'
  /** Magnification of the characters. */
  width?: 1 | 2 | 3 | 4
  height?: 1 | 2 | 3 | 4
  /** Emphasis. */
  em?: boolean
  /** White on black. */
  reverse?: boolean
}

/** A one-bit picture: width / 8 bytes a row, the highest bit at the left, a set bit prints black. */
export interface Raster {
  /** Base64. */
  data: string
  width: number
  height: number
}

/** A printer's command of its own says what it shows, for paper of another kind. */
export type Part =
  { text: string; style: Style } | { xml: string; qr?: string; picture?: Raster; lines?: number }

export const line = (text: string | number, style: Style = {}): Part => ({ text: `${text}\n`, style })

export const blank = (style?: Style) => line('', style)

export const rule = (character: string, width: number, style?: Style) => line(character.repeat(width), style)

export const feed = (lines: number): Part => ({ xml: `<feed line="${lines}"/>`, lines })

/** Feeds the paper to the cutter and cuts it. */
export const cut = (): Part => ({ xml: '<cut type="feed"/>' })

/** Opens the cash drawer that is wired to the printer. */
export const pulse = (): Part => ({ xml: '<pulse drawer="drawer_1" time="pulse_100"/>' })

export const sound = (): Part => ({ xml: '<sound pattern="pattern_a" repeat="1"/>' })

/** A QR code; `size` is the width of one of its squares. */
export const qrCode = (text: string, size: 4 | 5 | 6, level: 'default' | 'level_m' = 'default'): Part => ({
  xml: `<symbol type="qrcode_model_2" level="${level}" width="${size}" height="0">${escapeText(text)}</symbol>`,
  qr: text,
})

export const picture = (raster: Raster): Part => ({
  xml: `<image width="${raster.width}" height="${raster.height}" align="center" color="color_1" mode="mono">${raster.data}</image>`,
  picture: raster,
})

/** A line with a left and a right part, `width` columns wide. Beside a long left part the right one has a line of its own. */
export const padLine = (left: string, right: string, width = 42) =>
  left.length + right.length < width
    ? left + right.padStart(width - left.length)
    : `${left}\n${right.padStart(width)}`

/** The same for a left part of any length: it is cut, so that the right one ends at the edge. */
export const twoColumns = (left: string, right: string, width = 42) =>
  padLine(left.slice(0, Math.max(0, width - right.length - 1)), right, width)

/** A text in lines of at most `width` characters, broken between words; `indent` stands before all but the first. */
export function wrap(text: string, width: number, indent = ''): string[] {
  const lines: string[] = []
  let rest = text.trim()
  while (rest) {
    const room = width - (lines.length ? indent.length : 0)
    const space = rest.lastIndexOf(' ', room)
    const end = rest.length <= room ? rest.length : space > 0 ? space : room
    lines.push((lines.length ? indent : '') + rest.slice(0, end))
    rest = rest.slice(end).trim()
  }
  return lines
}

/** How a printer prints when nothing is said. */
const plain = { align: 'left', font: 'a', width: 1, height: 1, em: false, reverse: false } as const

/**
 * A printer keeps a style until the next one. Each text names its own style, and takes back what the text before it
 * has left.
 */
export function ticketDocument(parts: Part[]) {
  let kept: Required<Style> = plain
  const write = (part: Part) => {
    if ('xml' in part) return part.xml
    const wanted = { ...plain, ...part.style }
    const attributes = (Object.keys(plain) as (keyof Style)[])
      .filter(key => part.style[key] !== undefined || wanted[key] !== kept[key])
      .map(key => ` ${key}="${key === 'font' ? `font_${wanted.font}` : wanted[key]}"`)
    kept = wanted
    return `<text${attributes.join('')}>${escapeText(part.text)}</text>`
  }
  return parts.map(write).join('')
}

const entities: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\n': '&#10;',
}

/** Control characters, which a note may hold, would make the printer refuse the whole ticket. */
const escapeText = (text: string) =>
  text
    .replace(/\r\n?/g, '\n')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
    .replace(/[\0-\x09\x0b-\x1f\ufffe\uffff]/g, ' ')
    .replace(/[&<>"\n]/g, character => entities[character])
