/** A receipt printer's paper: reads an ePOS-Print request and lays its lines out on 80 mm paper. */
import JsBarcode from 'jsbarcode'
import { type SaxesAttributeNS, SaxesParser } from 'saxes'
import { qrSquares } from '../../domain/qr-squares.ts'

/** Dots across the paper: 48 characters of the usual font. */
export const paperWidth = 576

/** Ten metres: a large party's order, twice. */
const longestPaper = 80_000
const mostCommands = 3000
/** QR and bar codes. */
const mostCodes = 5
const longestCode = 500
const longestAttribute = 100

const characterWidth = { font_a: 12, font_b: 9 }
const lineSpacing = 30

interface Style {
  align: string
  font: 'font_a' | 'font_b'
  width: number
  height: number
  em: boolean
  reverse: boolean
}

/** Characters of one style, `x` dots from the left edge. */
export interface Run extends Omit<Style, 'align'> {
  text: string
  x: number
  dots: number
}

/** A strip of the paper, `dots` high. */
export type Strip =
  | { kind: 'line'; dots: number; runs: Run[] }
  | { kind: 'feed'; dots: number }
  | { kind: 'cut'; dots: number }
  | { kind: 'picture'; dots: number; x: number; width: number; data: string }
  | { kind: 'bars'; dots: number; x: number; bars: string; module: number }
  | { kind: 'qr'; dots: number; x: number; text: string; squares: boolean[][] }

/** The printer does not understand the request. */
export class SchemaError extends Error {}

const namespace = 'http://www.epson-pos.com/schemas/2011/03/epos-print'

interface Command {
  name: string
  attributes: Record<string, string | undefined>
  text: string
}

const aligned = /^(left|center|right)$/
const flag = /^(true|false)$/
const number = /^\d+$/
const colour = /^(none|color_[1-4])$/
const symbolLevel = /^(level_([lmqh]|[0-8])|default)$/

/** The commands that a printer knows, and what may be said of each. Anything else makes it refuse the whole document. */
const grammar: Record<string, Record<string, RegExp>> = {
  text: {
    align: aligned,
    font: /^font_[a-e]$/,
    width: number,
    height: number,
    dw: flag,
    dh: flag,
    em: flag,
    ul: flag,
    reverse: flag,
    smooth: flag,
    rotate: flag,
    color: colour,
    linespc: number,
    lang: /^[a-z]{2}(-[a-z]+)?$/,
    x: number,
    y: number,
  },
  feed: { line: number, unit: number, linespc: number },
  cut: { type: /^(no_feed|feed|reserve)$/ },
  symbol: { type: /^\w+$/, level: symbolLevel, width: number, height: number, size: number, align: aligned },
  barcode: {
    type: /^\w+$/,
    hri: /^(none|above|below|both)$/,
    font: /^font_[a-e]$/,
    width: number,
    height: number,
    align: aligned,
  },
  image: { width: number, height: number, color: colour, align: aligned, mode: /^(mono|gray16)$/ },
  sound: { pattern: /^(none|pattern_([a-e]|10|[1-9])|error|paper_end)$/, repeat: number, cycle: number },
  pulse: { drawer: /^drawer_[12]$/, time: /^pulse_[1-5]00$/ },
}

function readCommands(request: string): Command[] {
  const commands: Command[] = []
  let isDocument = false
  let isInside = false
  let open: Command | null = null
  const parser = new SaxesParser({ xmlns: true })
  parser.on('error', error => {
    throw new SchemaError(error.message)
  })
  parser.on('opentag', ({ local, uri, attributes }) => {
    if (uri === namespace && local === 'epos-print') isDocument = isInside = true
    else if (isInside) {
      if (open || !Object.hasOwn(grammar, local)) throw new SchemaError(`<${local}> no se entiende`)
      const values = Object.values(attributes as Record<string, SaxesAttributeNS>).filter(
        ({ prefix, name }) => prefix !== 'xmlns' && name !== 'xmlns',
      )
      if (commands.length === mostCommands || values.some(({ value }) => value.length > longestAttribute))
        throw tooLong()
      const known = grammar[local]
      const wrong = values.find(({ name, value }) => !Object.hasOwn(known, name) || !known[name].test(value))
      if (wrong) throw new SchemaError(`<${local} ${wrong.name}="${wrong.value}"> no se entiende`)
      open = {
        name: local,
        attributes: Object.fromEntries(values.map(one => [one.local, one.value])),
        text: '',
      }
      commands.push(open)
    }
  })
  parser.on('text', text => {
    if (open) open.text += text
  })
  parser.on('closetag', ({ local }) => {
    open = null
    if (local === 'epos-print') isInside = false
  })
  parser.write(request).close()
  if (!isDocument) throw new SchemaError('No hay ningún documento')
  return commands
}

const tooLong = () => new SchemaError('El documento es demasiado largo')

/** The paper of one request, from top to bottom. */
export function printOnPaper(request: string): Strip[] {
  const strips: Strip[] = []
  let length = 0
  const add = (strip: Strip) => {
    length += strip.dots
    if (length > longestPaper) throw tooLong()
    strips.push(strip)
  }
  let codes = 0
  // a style stays until the next text changes it
  let style: Style = { align: 'left', font: 'font_a', width: 1, height: 1, em: false, reverse: false }
  let runs: Run[] = []
  /** How far the line has come. */
  let used = 0

  const endLine = () => {
    let x = startOf(style.align, used)
    for (const run of runs) {
      run.x = x
      x += run.dots
    }
    const tallest = Math.max(1, ...runs.map(run => run.height))
    add({ kind: 'line', dots: lineSpacing + (tallest - 1) * 24, runs })
    runs = []
    used = 0
  }

  const write = (words: string) => {
    const { align: _ofTheLine, ...look } = style
    const width = characterWidth[style.font] * style.width
    const characters = [...words]
    for (let from = 0; from < characters.length; ) {
      if (used + width > paperWidth) endLine()
      const part = characters.slice(from, from + Math.floor((paperWidth - used) / width))
      runs.push({ ...look, text: part.join(''), x: 0, dots: part.length * width })
      used += part.length * width
      from += part.length
    }
  }

  for (const { name, attributes, text } of readCommands(request)) {
    if (name === 'text') {
      style = styleAfter(style, attributes)
      for (const [place, words] of text.split('\n').entries()) {
        if (place) endLine()
        write(words)
      }
      continue
    }
    if (runs.length) endLine()
    const align = attributes.align ?? style.align
    if (name === 'feed') add({ kind: 'feed', dots: numberOf(attributes.line, 1, [0, 255]) * lineSpacing })
    if (name === 'cut') add({ kind: 'cut', dots: 2 * lineSpacing })
    // a real drawer would be seen
    if (name === 'pulse') write('[Se abre el cajón]')
    if (name === 'image') add(pictureOf(attributes, align, text))
    if (name !== 'symbol' && name !== 'barcode') continue
    if (++codes > mostCodes || text.length > longestCode) throw tooLong()
    if (name === 'symbol') add(codeOf(attributes, align, text))
    else for (const strip of barcodeOf(attributes, align, text)) add(strip)
  }
  if (runs.length) endLine()
  return strips
}

function startOf(align: string, dots: number) {
  const free = Math.max(0, paperWidth - dots)
  return align === 'center' ? Math.floor(free / 2) : align === 'right' ? free : 0
}

/** The printer takes whole numbers within a range. */
function numberOf(given: string | undefined, usual: number, [least, most]: [number, number]) {
  const number = given ? Number(given) : usual
  if (Number.isInteger(number) && number >= least && number <= most) return number
  throw new SchemaError(`${given} no está entre ${least} y ${most}`)
}

function styleAfter(style: Style, given: Command['attributes']): Style {
  const flag = (value: string | undefined, kept: boolean) => (value ? value === 'true' : kept)
  return {
    align: given.align ?? style.align,
    font: given.font ? (given.font === 'font_b' ? 'font_b' : 'font_a') : style.font,
    width: given.dw === 'true' ? 2 : numberOf(given.width, style.width, [1, 8]),
    height: numberOf(given.height, style.height, [1, 8]),
    em: flag(given.em, style.em),
    reverse: flag(given.reverse, style.reverse),
  }
}

function pictureOf(attributes: Command['attributes'], align: string, data: string): Strip {
  const width = numberOf(attributes.width, 0, [1, paperWidth])
  const height = numberOf(attributes.height, 0, [1, longestPaper])
  if (Buffer.from(data, 'base64').length !== (width / 8) * height)
    throw new SchemaError('La imagen no tiene el tamaño que dice')
  return { kind: 'picture', dots: height, x: startOf(align, width), width, data }
}

function codeOf(attributes: Command['attributes'], align: string, text: string): Strip {
  if (attributes.type !== 'qrcode_model_2') throw new SchemaError(`${attributes.type} no se entiende`)
  const module = numberOf(attributes.width, 3, [1, 16])
  const squares = qrSquares(text, attributes.level === 'level_m' ? 'medium' : 'low')
  const dots = squares.length * module
  return { kind: 'qr', dots, x: startOf(align, dots), text, squares }
}

/** The printer's names of bar codes, and the ones by which they are made here. */
const barcodes: Record<string, string | undefined> = {
  upc_a: 'UPC',
  upc_e: 'UPCE',
  ean13: 'EAN13',
  jan13: 'EAN13',
  ean8: 'EAN8',
  jan8: 'EAN8',
  code39: 'CODE39',
  itf: 'ITF',
  codabar: 'codabar',
  code93: 'CODE93',
  code128: 'CODE128',
}

/** The bars, and above or below them what they say. */
function barcodeOf(
  { type = '', width, height, hri = 'none' }: Command['attributes'],
  align: string,
  given: string,
) {
  // Code 128 begins with the set of characters it starts in
  const text = type === 'code128' ? given.replace(/^\{[ABC]/, '') : given
  const made: { encodings?: { data: string }[] } = {}
  if (barcodes[type]) JsBarcode(made, text, { format: barcodes[type], flat: true, valid: () => {} })
  if (!made.encodings) throw new SchemaError(`«${text}» no vale como ${type}`)
  const [{ data: bars }] = made.encodings
  const module = numberOf(width, 3, [2, 6])
  const code: Strip = {
    kind: 'bars',
    dots: numberOf(height, 162, [1, 255]),
    x: startOf(align, bars.length * module),
    bars,
    module,
  }
  const dots = text.length * characterWidth.font_a
  const look = { font: 'font_a', width: 1, height: 1, em: false, reverse: false } as const
  const words: Strip = {
    kind: 'line',
    dots: lineSpacing,
    runs: [{ ...look, text, dots, x: startOf(align, dots) }],
  }
  return [
    ...(['above', 'both'].includes(hri) ? [words] : []),
    code,
    ...(['below', 'both'].includes(hri) ? [words] : []),
  ]
}

/** The words on the paper, for those who cannot see it. */
export const textOfPaper = (strips: Strip[]) =>
  strips
    .map(strip => (strip.kind === 'line' ? strip.runs.map(run => run.text).join('') : ''))
    .join('\n')
    .trim()
