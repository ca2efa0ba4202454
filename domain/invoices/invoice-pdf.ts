/** Draws an invoice as a PDF of A4 pages. It is large: load it when an invoice is made. */
import { jsPDF } from 'jspdf'
import { shortDate } from '../calendar.ts'
import { amountWith, type Invoice, invoiceLines } from './invoice.ts'
import { type Look, openPen, type Paint, type Pen } from './pen.ts'

/**
 * Millimetres on an A4 page, which is 210 wide, so both margins are 20. `lowest` is the last
 * baseline that the table and the totals may use; the foot stands below it, from 281 on.
 */
const left = 20
const right = 190
const lowest = 272

const small: Look = { size: 8, grey: true }
const quiet: Look = { size: 10, grey: true }
const strong: Look = { size: 10.5, bold: true }

/** `corrected` is the number of the invoice that this one takes back. */
export function invoicePdf(invoice: Invoice, corrected?: string, paint?: Paint): ArrayBuffer {
  // The pen counts in millimetres, so the unit here must stay `mm`.
  const doc = new jsPDF({ unit: 'mm', format: 'a4', compress: true })
  doc.setProperties({ title: invoice.numero_factura, creator: 'Zantivo' })
  const pen = openPen(doc, paint)
  // Each part answers the y where it ends and the next starts a gap below it. A part that turns
  // the page answers a y on the new page, so the calls must keep the order of the paper.
  let y = head(pen, invoice, corrected)
  y = customerBox(pen, invoice, y + 8)
  y = linesTable(pen, invoice, y + 10)
  y = totals(pen, invoice, y + 6)
  legalNote(pen, invoice, y + 8)
  // Comes last, because the number of pages is settled only after the legal note.
  feet(pen)
  return doc.output('arraybuffer')
}

function head(pen: Pen, { emisor, numero_factura, fecha, numero_ticket }: Invoice, corrected?: string) {
  const { nif, address, phone } = emisor.datos_fiscales
  // Becomes `false` when both names are equal. `column` skips such a text without leaving a gap,
  // as it does with a missing address or phone.
  const legalName = emisor.razon_social !== emisor.nombre && emisor.razon_social
  const ofRestaurant = pen.column(left, 100, 20, [
    [emisor.nombre || 'Restaurante', { size: 18, bold: true }],
    [legalName, quiet],
    [nif, quiet],
    [address, quiet],
    [phone && `Tel: ${phone}`, quiet],
  ])
  // Aligned right, x is the edge where the texts end: this column covers 126 to 190 and the other
  // 20 to 120, so long texts wrap before they meet.
  const ofInvoice = pen.column(
    right,
    64,
    20,
    [
      [corrected ? 'FACTURA RECTIFICATIVA' : 'FACTURA', { size: 15, bold: true, accent: true }],
      [numero_factura, strong],
      [`Fecha: ${shortDate(fecha)}`, quiet],
      [numero_ticket && `Ref. ticket: ${numero_ticket}`, small],
      [corrected && `Rectifica la factura ${corrected}`, small],
    ],
    'right',
  )
  // The longer column decides where the customer's box may begin.
  return Math.max(ofRestaurant, ofInvoice)
}

function customerBox(pen: Pen, { cliente_nombre, cliente_nif, cliente_direccion }: Invoice, y: number) {
  const data: [string, Look][] = [
    ['DATOS DEL CLIENTE', { ...small, spaced: true }],
    [cliente_nombre, strong],
    [cliente_nif, { size: 10 }],
    [cliente_direccion, { size: 10 }],
  ]
  // Measured before anything is drawn, since the filled box would cover words written earlier. The
  // width must equal the one given to `column`, or the lines wrap differently from what was
  // measured. The 10 is the padding, 5 above and 5 below.
  const height = pen.heightOf(data, right - left - 12) + 10
  pen.box(left, y, right - left, height)
  pen.column(left + 6, right - left - 12, y + 5, data)
  return y + height
}

// ---------------------------------------------------------------- lines

const places = { units: 116, price: 156, total: right }

/**
 * Answers the baseline of the first row beneath it. It is drawn again on each page that the table
 * goes on to.
 */
function tableHead(pen: Pen, y: number) {
  pen.write('CONCEPTO', left, y, small)
  pen.write('CANT.', places.units, y, small, 'center')
  pen.write('PRECIO', places.price, y, small, 'right')
  pen.write('TOTAL', places.total, y, small, 'right')
  pen.rule(left, right, y + 2.5)
  return y + 8.5
}

function linesTable(pen: Pen, { items, emisor }: Invoice, top: number) {
  const money = (amount: number) => amountWith(amount, emisor)
  const look: Look = { size: 10 }
  let y = tableHead(pen, top)
  for (const { name, units, price, amount } of invoiceLines(items, emisor)) {
    const words = pen.wrap(name, 84, look)
    // A line moves whole to the next page if its last row would pass `lowest`. From y = 265, two
    // rows end at 269.8 and stay; three would end at 274.6 and move, to start at 32.5 under a new
    // head.
    if (y + (words.length - 1) * 4.8 > lowest) y = tableHead(pen, pen.nextPage())
    pen.write(`${units}`, places.units, y, look, 'center')
    pen.write(money(price), places.price, y, look, 'right')
    pen.write(money(amount), places.total, y, look, 'right')
    for (const [row, part] of words.entries()) pen.write(part, left, y + row * 4.8, look)
    // The rule lies 2.4 under the last row and the next baseline 5.2 under the rule, so a line of
    // one row takes 7.6 and one of two rows 12.4.
    y += (words.length - 1) * 4.8 + 2.4
    pen.rule(left, right, y, true)
    y += 5.2
  }
  return y
}

function totals(pen: Pen, invoice: Invoice, top: number) {
  const { emisor, total_bruto, iva_pct, iva_importe, total_con_iva } = invoice
  const money = (amount: number) => amountWith(amount, emisor)
  const start = right - 70
  const row = (label: string, amount: number, at: number, look: Look) => {
    pen.write(label, start, at, look)
    pen.write(money(amount), right, at, look, 'right')
  }
  // Keeps the three amounts together: the last baseline is 15.5 below the first, so a `top` of 256
  // still fits.
  const y = top + 16 > lowest ? pen.nextPage() : top
  row('Base imponible', total_bruto, y, { size: 10 })
  row(`${emisor.impuesto} (${iva_pct}%)`, iva_importe, y + 6, { size: 10 })
  pen.rule(start, right, y + 9)
  row('TOTAL', total_con_iva, y + 15.5, { size: 12, bold: true })
  return y + 15.5
}

function legalNote(pen: Pen, { emisor: { nota_legal } }: Invoice, top: number) {
  // Each line of the note is a text of its own, because `wrap` would turn its line breaks into
  // spaces. Empty lines take no height.
  const note = (nota_legal ?? '').split('\n').map((words): [string, Look] => [words, small])
  const width = right - left
  // Compares the end of the text, not a baseline, and may go down to 277, still above the foot's
  // rule at 281.
  const y = top + pen.heightOf(note, width) > lowest + 5 ? pen.nextPage() : top
  pen.column(left, width, y, note)
}

/** On every page, when it is known how many there are. */
function feet(pen: Pen) {
  pen.onEachPage((page, pages) => {
    pen.rule(left, right, 281, true)
    pen.write('Factura generada por Zantivo', 105, 286, small, 'center')
    if (pages > 1) pen.write(`Página ${page} de ${pages}`, right, 286, small, 'right')
  })
}
