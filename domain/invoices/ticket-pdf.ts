/** Draws a guest's ticket as a PDF. It is large: load it when a ticket is made. */
import { jsPDF } from 'jspdf'
import { countryOf, taxIdIn } from '../countries.ts'
import { qrSquares } from '../qr-squares.ts'
import { invoiceLines } from './invoice.ts'
import type { Issuer, PaidTicket } from './issuer.ts'
import { type Look, openPen, type Paint, type Pen } from './pen.ts'

/**
 * What the caller has already put into words. The date is printed as it comes and `money` writes
 * the amounts, so this code knows neither clock nor currency format.
 */
interface Wording {
  seller: Issuer
  /** "12/05/2026, 21:40", by the restaurant's clock. */
  date: string
  money: (amount: number) => string
}

/**
 * Millimetres on a letter page, which is 215.9 wide: 20 remain on both sides.
 */
const left = 20
const right = 195.9
const lowest = 255

const plain: Look = { size: 10 }
const quiet: Look = { size: 10, grey: true }

export function ticketPdf(ticket: PaidTicket, words: Wording, paint?: Paint): ArrayBuffer {
  const doc = new jsPDF({ unit: 'mm', format: 'letter', compress: true })
  doc.setProperties({ title: ticket.numero_ticket, creator: 'Zantivo' })
  const pen = openPen(doc, paint)
  // The head is an argument, so it is drawn first and its end, plus 10, is where the table starts.
  const y = lines(pen, ticket, words, head(pen, ticket, words) + 10)
  const end = total(pen, ticket, words, y + 8) + 12
  // The square code is drawn only where the seller's country has `isVerifactu`; elsewhere the
  // closing words move up to its place.
  foot(pen, countryOf(words.seller).isVerifactu ? proof(doc, pen, ticket, end) : end)
  return doc.output('arraybuffer')
}

function head(pen: Pen, { numero_ticket }: PaidTicket, { seller, date }: Wording) {
  const ofSeller = pen.column(left, 95, 20, [
    [seller.nombre || 'ZANTIVO', { size: 18, bold: true }],
    [seller.razon_social !== seller.nombre && seller.razon_social, quiet],
    [seller.datos_fiscales.address, quiet],
    [
      seller.datos_fiscales.nif && `${taxIdIn(countryOf(seller), 'CIF')}: ${seller.datos_fiscales.nif}`,
      quiet,
    ],
  ])
  // Covers 125.9 to 195.9 and the seller's column 20 to 115, so they cannot meet.
  const ofTicket = pen.column(
    right,
    70,
    20,
    [
      ['Ticket de Compra', { size: 15, bold: true, accent: true }],
      [`Nº: ${numero_ticket}`, plain],
      [`Fecha: ${date}`, quiet],
    ],
    'right',
  )
  return Math.max(ofSeller, ofTicket)
}

function tableHead(pen: Pen, y: number) {
  const small: Look = { size: 8, grey: true }
  pen.write('Cant.', left, y, small)
  pen.write('Concepto', left + 18, y, small)
  pen.write('Total', right, y, small, 'right')
  pen.rule(left, right, y + 2.5)
  return y + 8.5
}

function lines(pen: Pen, { items }: PaidTicket, { money, seller }: Wording, top: number) {
  let y = tableHead(pen, top)
  for (const { units, name, amount } of invoiceLines(items, seller)) {
    const words = pen.wrap(name, 125, plain)
    // Counts one row more than the name has, which leaves air below the last: one row at 250 stays
    // (254.8), at 251 it moves (255.8) and the head is repeated.
    if (y + words.length * 4.8 > lowest) y = tableHead(pen, pen.nextPage())
    pen.write(`${units}x`, left, y, plain)
    pen.write(money(amount), right, y, plain, 'right')
    for (const [row, part] of words.entries()) pen.write(part, left + 18, y + row * 4.8, plain)
    // From the last row of a name to the next line are 7.6, so a name of two rows takes 12.4.
    y += (words.length - 1) * 4.8 + 7.6
  }
  return y
}

function total(pen: Pen, { importe, fiscal }: PaidTicket, { money, seller }: Wording, top: number) {
  // The 60 also cover what follows, so total, square code and closing words share a page: the
  // closing words stand at most 58 below this y.
  const y = top + 60 > lowest ? pen.nextPage() : top
  // The record of the sale goes before the restaurant's present rate. `??` lets a recorded rate or
  // tax of 0 stand.
  const rate = fiscal?.iva_desglose[0]?.tipo ?? seller.datos_fiscales.iva
  // `importe` includes the tax, so the net amount is divided out first: 10.7 at 7% is 10 net and
  // 0.7 tax.
  const tax = fiscal?.cuota_iva ?? importe - importe / (1 + rate / 100)
  pen.rule(left, right, y - 8)
  pen.write('Total Pagado', left, y, { size: 12, bold: true })
  pen.write(money(importe), right, y, { size: 20, bold: true }, 'right')
  pen.write(`Incluye ${seller.impuesto} (${rate}%): ${money(tax)}`, right, y + 7, quiet, 'right')
  return y + 7
}

/**
 * 107.95, the centre of the page.
 */
const middle = (left + right) / 2

/** By which the Spanish tax agency knows the ticket. */
function proof(doc: jsPDF, pen: Pen, { numero_ticket, fiscal }: PaidTicket, y: number) {
  const size = 28
  const squares = qrSquares(fiscal?.qr_contenido ?? `VERIFACTU_${numero_ticket}`)
  // The code is 28 wide whatever its text, so more squares make each smaller: with 25 a side, one
  // measures 1.12.
  const square = size / squares.length
  doc.setFillColor('#13203a')
  for (const [row, line] of squares.entries())
    for (const [column, isBlack] of line.entries())
      if (isBlack) doc.rect(middle - size / 2 + column * square, y + row * square, square, square, 'F')
  // The label stands 5 under the code, and the answer leaves 6 more before the closing words.
  pen.write('SISTEMA VERIFACTU - AEAT', middle, y + size + 5, { size: 8, grey: true }, 'center')
  return y + size + 11
}

const foot = (pen: Pen, y: number) => pen.write('Gracias por elegir Zantivo', middle, y, quiet, 'center')
