/** What a receipt printer puts on its paper: reads an ePOS-Print request and lays its lines out on 80 mm paper. */
import JsBarcode from 'jsbarcode'
import { type SaxesAttributeNS, SaxesParser } from 'saxes'

/** Dots across the paper: 48 characters of the usual font. */
export const paperWidth = 576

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

/** A strip of the paper, `dots` high; a QR code is as high as its text makes it. */
export type Strip =
  | { kind: 'line'; dots: number; runs: Run[] }
  | { kind: 'feed'; dots: number }
  | { kind: 'cut'; dots: number }
  | { kind: 'picture'; dots: number; x: number; width: number; data: string }
  | { kind: 'bars'; dots: number; x: number; bars: string; module: number }
  | { kind: 'qr'; align: string; text: string; module: number; level: 'L' | 'M' }

/** The printer does not understand the request. */
export class SchemaError extends Error {}

const namespace = 'http://www.epson-pos.com/schemas/2011/03/epos-print'

interface Command {
  name: string
  attributes: Record<string, string | undefined>
  text: string
}

const commandNames = ['text', 'feed', 'cut', 'symbol', 'barcode', 'image', 'sound']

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
      if (open || !commandNames.includes(local)) throw new SchemaError(`<${local}> no se entiende`)
      const values = Object.values(attributes as Record<string, SaxesAttributeNS>)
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

/** The paper of one request, from top to bottom. */
export function printOnPaper(request: string): Strip[] {
  const strips: Strip[] = []
  // a style stays until the next text changes it
  let style: Style = { align: 'left', font: 'font_a', width: 1, height: 1, em: false, reverse: false }
  let runs: Run[] = []

  const endLine = () => {
    const used = runs.reduce((sum, run) => sum + run.dots, 0)
    let x = startOf(style.align, used)
    for (const run of runs) {
      run.x = x
      x += run.dots
    }
    const tallest = Math.max(1, ...runs.map(run => run.height))
    strips.push({ kind: 'line', dots: lineSpacing + (tallest - 1) * 24, runs })
    runs = []
  }

  const write = (character: string) => {
    const { align: _ofTheLine, ...look } = style
    const dots = characterWidth[style.font] * style.width
    if (runs.reduce((sum, run) => sum + run.dots, dots) > paperWidth) endLine()
    const last = runs.at(-1)
    if (last && isSameLook(last, style)) {
      last.text += character
      last.dots += dots
    } else runs.push({ ...look, text: character, x: 0, dots })
  }

  for (const { name, attributes, text } of readCommands(request)) {
    if (name === 'text') {
      style = styleAfter(style, attributes)
      for (const character of text) character === '\n' ? endLine() : write(character)
      continue
    }
    if (runs.length) endLine()
    const align = attributes.align ?? style.align
    if (name === 'feed') strips.push({ kind: 'feed', dots: (Number(attributes.line) || 1) * lineSpacing })
    if (name === 'cut') strips.push({ kind: 'cut', dots: 2 * lineSpacing })
    if (name === 'image') strips.push(pictureOf(attributes, align, text))
    if (name === 'symbol') strips.push(codeOf(attributes, align, text))
    if (name === 'barcode') strips.push(...barcodeOf(attributes, align, text))
  }
  if (runs.length) endLine()
  return strips
}

const isSameLook = (run: Run, style: Style) =>
  (['font', 'width', 'height', 'em', 'reverse'] as const).every(key => run[key] === style[key])

export function startOf(align: string, dots: number) {
  const free = Math.max(0, paperWidth - dots)
  return align === 'center' ? Math.floor(free / 2) : align === 'right' ? free : 0
}

function styleAfter(style: Style, given: Command['attributes']): Style {
  const size = (value: string | undefined, kept: number) => (value ? Number(value) : kept)
  const flag = (value: string | undefined, kept: boolean) => (value ? value === 'true' : kept)
  return {
    align: given.align ?? style.align,
    font: given.font ? (given.font === 'font_b' ? 'font_b' : 'font_a') : style.font,
    width: given.dw === 'true' ? 2 : size(given.width, style.width),
    height: size(given.height, style.height),
    em: flag(given.em ?? given.bold, style.em),
    reverse: flag(given.reverse, style.reverse),
  }
}

function pictureOf(attributes: Command['attributes'], align: string, data: string): Strip {
  const width = Number(attributes.width)
  const height = Number(attributes.height)
  if (Buffer.from(data, 'base64').length !== (width / 8) * height)
    throw new SchemaError('La imagen no tiene el tamaño que dice')
  return { kind: 'picture', dots: height, x: startOf(align, width), width, data }
}

function codeOf(attributes: Command['attributes'], align: string, text: string): Strip {
  if (attributes.type !== 'qrcode_model_2') throw new SchemaError(`${attributes.type} no se entiende`)
  const module = Number(attributes.width) || 3
  const level = attributes.level === 'level_m' ? 'M' : 'L'
  return { kind: 'qr', align, text, module, level }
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
  const module = Number(width) || 3
  const code: Strip = {
    kind: 'bars',
    dots: Number(height) || 162,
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
