/** Writes on the pages of a PDF, in millimetres from the top left corner. */
import type { jsPDF } from 'jspdf'

export interface Look {
  /** In points. */
  size: number
  bold?: boolean
  grey?: boolean
  accent?: boolean
  spaced?: boolean
}

type Align = 'left' | 'center' | 'right'

/**
 * Measures a text, and makes a picture of it: the fonts that every reader of PDFs has know the letters of western Europe
 * alone. `width` and `height` are in ems.
 */
export type Paint = (text: string, bold: boolean) => { png: () => string; width: number; height: number }

export type Pen = ReturnType<typeof openPen>

const known = /^[\x20-\x7e\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]*$/
const millimetres = (points: number) => (points * 25.4) / 72

export function openPen(doc: jsPDF, paint?: Paint) {
  function take({ size, bold, grey, accent, spaced }: Look) {
    doc.setFont('helvetica', bold ? 'bold' : 'normal')
    doc.setFontSize(size)
    doc.setCharSpace(spaced ? 0.3 : 0)
    doc.setTextColor(accent ? '#0f6fd1' : grey ? '#5b6474' : '#13203a')
  }

  function widthOf(text: string, look: Look) {
    take(look)
    return paint && !known.test(text)
      ? paint(text, !!look.bold).width * millimetres(look.size)
      : doc.getTextWidth(text)
  }

  /** Into lines of a width; a word that is longer than one is cut. */
  function wrap(text: string, width: number, look: Look) {
    const lines: string[] = []
    let line = ''
    const isTooWide = (part: string) => widthOf(part.trimEnd(), look) > width
    const makeRoomFor = (part: string) => {
      if (!line || !isTooWide(line + part)) return
      lines.push(line.trimEnd())
      line = ''
    }
    const words = text.normalize().replace(/\s+/g, ' ').trim()
    for (const word of words.match(/\S+ ?/g) ?? []) {
      makeRoomFor(word)
      for (const part of isTooWide(word) ? word : [word]) {
        makeRoomFor(part)
        line += part
      }
    }
    return [...lines, line.trimEnd()]
  }

  function write(text: string, x: number, y: number, look: Look, align: Align = 'left') {
    take(look)
    if (!paint || known.test(text)) return void doc.text(text, x, y, { align })
    const picture = paint(text, !!look.bold)
    const em = millimetres(look.size)
    const width = picture.width * em
    const start = x - { left: 0, center: width / 2, right: width }[align]
    doc.addImage(picture.png(), 'PNG', start, y - em, width, picture.height * em)
  }

  const leading = (look: Look) => millimetres(look.size) * 1.4

  type Lines = [text: string | null | undefined | false, look: Look][]

  /** Writes the texts that are there, one below the other from `y` on. Answers where they end. */
  function column(x: number, width: number, y: number, texts: Lines, align?: Align) {
    for (const [text, look] of texts)
      for (const line of text ? wrap(text, width, look) : []) {
        write(line, x, y + millimetres(look.size), look, align)
        y += leading(look)
      }
    return y
  }

  const heightOf = (texts: Lines, width: number) =>
    texts.reduce((sum, [text, look]) => sum + (text ? wrap(text, width, look).length * leading(look) : 0), 0)

  function rule(from: number, to: number, y: number, light = false) {
    doc.setDrawColor(light ? '#e3e7ee' : '#9aa3b2')
    doc.setLineWidth(0.2)
    doc.line(from, y, to, y)
  }

  function box(x: number, y: number, width: number, height: number) {
    doc.setFillColor('#f3f5f9')
    doc.roundedRect(x, y, width, height, 2, 2, 'F')
  }

  /** Answers where the new page's first line stands. */
  function nextPage() {
    doc.addPage()
    return 24
  }

  function onEachPage(draw: (page: number, pages: number) => void) {
    const pages = doc.getNumberOfPages()
    for (let page = 1; page <= pages; page++) {
      doc.setPage(page)
      draw(page, pages)
    }
  }

  return { write, wrap, column, heightOf, rule, box, nextPage, onEachPage }
}
