/** What a guest reads on the PDF of a ticket. */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, test } from 'vitest'
import { ticketPdf } from './ticket-pdf.ts'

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
  const page = await (await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise).getPage(1)
  const { items } = await page.getTextContent()
  expect(items.map(item => 'str' in item && item.str)).toContain(words)
})
