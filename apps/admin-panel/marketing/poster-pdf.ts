/** Draws the poster of the club as a PDF page of A5. It is large: load it when a poster is made. */
import { jsPDF } from 'jspdf'
import { type Look, openPen } from '../../../domain/invoices/pen.ts'
import { paintText } from '../../shared/invoice.ts'

const width = 148
const middle = width / 2
const side = 100
const amber = '#b45309'

/** `code` is the picture of the QR code. */
export function posterPdf(restaurant: string, code: HTMLCanvasElement) {
  const doc = new jsPDF({ unit: 'mm', format: 'a5', compress: true })
  doc.setProperties({ title: `Mi club · ${restaurant}`, creator: 'Zantivo' })
  const pen = openPen(doc, paintText)
  const line = (text: string, y: number, look: Look) => pen.write(text, middle, y, look, 'center')

  doc.setFont('helvetica', 'bold').setFontSize(11).setTextColor(amber).setCharSpace(1.2)
  // the space after the last letter counts too
  doc.text('MI CLUB', middle - (doc.getTextWidth('MI CLUB') + 7 * 1.2) / 2, 22)

  const large = [28, 22, 17, 13].map((size): Look => ({ size, bold: true }))
  const title = large.find(look => pen.wrap(restaurant, width - 30, look).length < 3) ?? large[3]
  const end = pen.column(middle, width - 30, 26, [[restaurant, title]], 'center')

  const top = Math.max(56, end + 11)
  invitation(doc, top - 5)
  doc.setDrawColor('#e3e7ee').setLineWidth(0.4)
  doc.roundedRect(middle - side / 2 - 2, top - 2, side + 4, side + 4, 4, 4, 'S')
  doc.addImage(code, 'PNG', middle - side / 2, top, side, side)

  line('Escanea con tu móvil', top + side + 12, { size: 15, bold: true })
  line('Introduce tu email y verás al instante tus recompensas.', top + side + 19, { size: 10.5 })
  pen.rule(15, width - 15, 194, true)
  line('Programa de fidelización gestionado con Zantivo', 199, { size: 8, grey: true })
  return doc.output('blob')
}

/** A line that ends in bold. */
function invitation(doc: jsPDF, y: number) {
  const parts = [
    ['Consulta tus ', 'normal'],
    ['puntos, cashback y sellos', 'bold'],
  ]
  doc.setFontSize(12).setTextColor('#13203a').setCharSpace(0)
  const widths = parts.map(([text, style]) => doc.setFont('helvetica', style).getTextWidth(text))
  let x = middle - (widths[0] + widths[1]) / 2
  parts.forEach(([text, style], part) => {
    doc.setFont('helvetica', style).text(text, x, y)
    x += widths[part]
  })
}
