/** Gives the person an invoice as a PDF. What draws it comes over the line when the first one is wanted. */
import type { Invoice } from '../../domain/invoices/invoice.ts'
import type { Paint } from '../../domain/invoices/pen.ts'
import { download } from './download.ts'

/** `corrected` is the number of the invoice that this one takes back. */
export async function downloadInvoice(invoice: Invoice, corrected?: string) {
  const { invoicePdf } = await import('../../domain/invoices/invoice-pdf.ts')
  const pdf = new Blob([invoicePdf(invoice, corrected, paintText)], { type: 'application/pdf' })
  download(pdf, `${invoice.numero_factura}.pdf`)
}

/** The browser has letters of all scripts. */
export const paintText: Paint = (text, bold) => {
  const em = 64
  const font = `${bold ? 'bold ' : ''}${em}px Arial, sans-serif`
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D
  pen.font = font
  const width = Math.ceil(pen.measureText(text).width)
  const height = Math.floor(em * 1.4)
  // a long text is measured for each of its letters, and drawn once for each line
  const png = () => {
    Object.assign(canvas, { width, height })
    // a canvas forgets its font with its size
    Object.assign(pen, { font, fillStyle: '#13203a' })
    pen.fillText(text, 0, em)
    return canvas.toDataURL('image/png')
  }
  return { png, width: width / em, height: height / em }
}
