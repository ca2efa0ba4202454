/** What a guest reads on the PDFs of tickets and invoices. */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import type { Invoice } from './invoice.ts'
import { invoicePdf } from './invoice-pdf.ts'
import { ticketPdf } from './ticket-pdf.ts'

/**
 * The price includes the tax: at 7%, 10.7 is 10 plus 0.70.
 */
const ticket = {
  numero_ticket: 'T-1',
  importe: 10.7,
  items: [{ nombre: 'Paella', cantidad: 1, precio_unitario: 10.7 }],
  creado_el: '2026-05-12T19:40:00Z',
}
const seller = {
  nombre: 'Casa Paca',
  razon_social: null,
  impuesto: 'IGIC',
  decimales: 2,
  datos_fiscales: { nif: null, address: null, phone: null, iva: 7, currency_code: 'EUR' },
}

/**
 * Reads the first page alone, which is enough for a single line of sale. Entries without a text
 * become `false`.
 */
async function textsOf(pdf: ArrayBuffer) {
  const page = await (await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise).getPage(1)
  const { items } = await page.getTextContent()
  return items.map(item => 'str' in item && item.str)
}

test('an invoice ends with the legal note of its restaurant', async () => {
  // The cast allows for absent fields: the customer's data and the ticket's number are undefined
  // here, and the PDF leaves out their lines.
  const invoice = {
    numero_factura: 'F-1',
    fecha: '2026-05-12',
    items: ticket.items,
    total_bruto: 10,
    iva_pct: 7,
    iva_importe: 0.7,
    total_con_iva: 10.7,
    emisor: { ...seller, nota_legal: 'Inscrita en el Registro Mercantil' },
  } as Invoice
  expect(await textsOf(invoicePdf(invoice))).toContain('Inscrita en el Registro Mercantil')
})

// Without a fiscal record the tax is worked out from the seller's 7%: 10.7 - 10.7 / 1.07 = 0.70.
// With one, its rate of 3 and its amount of 0.31 are printed, though the seller still says 7.
test.each([
  ['the restaurant’s own', null, 'Incluye IGIC (7%): 0.70€'],
  [
    'that of the sale',
    { cuota_iva: 0.31, iva_desglose: [{ tipo: 3 }], qr_contenido: null },
    'Incluye IGIC (3%): 0.31€',
  ],
])('the tax is %s', async (_, fiscal, words) => {
  const money = (amount: number) => `${amount.toFixed(2)}€`
  const pdf = ticketPdf({ ...ticket, fiscal }, { seller, date: '12/05/2026, 21:40', money })
  expect(await textsOf(pdf)).toContain(words)
})
