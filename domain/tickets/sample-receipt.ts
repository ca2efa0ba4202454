/** A receipt with two things sold, which shows the restaurant how its tickets will look. */
import { type Country, taxIdIn } from '../countries.ts'
import type { TicketDesign } from '../settings.ts'
import { blank, feed, line, type Part, qrCode, wrap } from './document.ts'
import { center, footerLines, type Money, priced, ruler, totalLine } from './letterhead.ts'
import { amount, capitals } from './texts.ts'

/** `invoiceAddress` is what its QR code leads to. */
export function sampleReceipt(
  design: TicketDesign,
  money: Money,
  invoiceAddress: string,
  country: Country,
): Part[] {
  const centered = (text: string) => wrap(text, 42).map(words => line(words, center))
  const labelled = (label: string, text: string) => (text.startsWith(label) ? text : `${label} ${text}`)
  const price = (value: number) => amount(value, money.symbol, money.decimals)
  return [
    ...centered(capitals(design.name || 'ZANTIVO RESTO')),
    ...centered(labelled(`${taxIdIn(country, 'CIF')}:`, design.cif || 'B12345678')),
    ...centered(
      capitals(design.address || `CALLE EJEMPLO 123, ${country.isVerifactu ? 'MADRID' : country.city}`),
    ),
    ...centered(labelled('TEL:', design.phone || '900 000 000')),
    ruler(),
    priced('1x PRODUCTO A', price(12.5)),
    priced('2x PRODUCTO B', price(24)),
    ruler(),
    totalLine('TOTAL', 36.5, money),
    ruler(),
    blank(center),
    ...footerLines(capitals(design.footer || 'GRACIAS POR SU VISITA')),
    ...(design.show_qr === false
      ? []
      : [
          feed(1),
          line('Escanea para solicitar factura completa', { ...center, font: 'b' }),
          qrCode(invoiceAddress, 4),
        ]),
  ]
}
