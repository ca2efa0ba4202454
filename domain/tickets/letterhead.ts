/** Head and foot of the customer's tickets, and how they write money. */
import { type Country, countryOf } from '../countries.ts'
import { roundMoney } from '../money.ts'
import type { BusinessData, FiscalSettings, TicketDesign } from '../settings.ts'
import { line, type Part, picture, type Raster, rule, type Style, twoColumns, wrap } from './document.ts'
import { amount } from './texts.ts'
import { tipOn } from './tip.ts'

interface Letterhead {
  name: string
  cif: string
  address: string
  phone: string
  footer: string
  show_logo: boolean
  show_qr: boolean
  /** The tax rate in per cent. */
  iva: number
  country: Country
}

/**
 * The letterhead: gaps in the tickets' design are filled from the restaurant's own data, at first as they were given at sign-up.
 */
export const letterheadOf = (restaurant: {
  name: string
  ticketDesign: TicketDesign
  business: BusinessData
  country?: Country
}): Letterhead => {
  const { ticketDesign: design, business, country = countryOf(null) } = restaurant
  return {
    name: design.name || restaurant.name || 'RESTAURANTE',
    cif: design.cif || (business.nif ?? business.cif ?? ''),
    address: design.address || (business.address ?? business.direccion ?? ''),
    phone: design.phone || (business.phone ?? business.telefono ?? ''),
    footer: design.footer || 'Gracias por su visita',
    show_logo: design.show_logo !== false,
    show_qr: design.show_qr !== false,
    iva: Number(business.iva ?? 10),
    country,
  }
}

/** The restaurant's words at the foot of its tickets: there are two places to say them. */
export const footerOf = ({ footer }: TicketDesign, { pie_ticket }: FiscalSettings) =>
  [...new Set([footer?.trim(), pie_ticket?.trim()])].filter(Boolean).join('\n')

export const footerLines = (footer: string): Part[] =>
  footer.split('\n').flatMap(words => wrap(words, 42).map(part => line(part, center)))

export interface Money {
  symbol: string
  taxName: string
  decimals?: number
}

/** Letterhead, money and clock of a customer's ticket. */
export interface Paper {
  head: Letterhead
  money: Money
  logo?: Raster | null
  /** Where the customer asks for an invoice. */
  invoiceAddress?: string
  /** The restaurant's clock: an owner may print it elsewhere. */
  timeZone?: string
}

export const center: Style = { align: 'center' }
export const left: Style = { align: 'left' }
export const ruler = () => rule('-', 42, left)

export const logoLines = ({ show_logo }: Letterhead, logo?: Raster | null): Part[] =>
  logo && show_logo ? [picture(logo), line('', center)] : []

export const priced = (name: string, price: string, style = left) => line(twoColumns(name, price), style)

const withSymbol = (value: number, { symbol, decimals }: Money) => amount(value, ` ${symbol}`, decimals)

/** The taxes that a total contains. */
export function taxLines(
  total: number,
  { iva }: Letterhead,
  money: Money,
  issued?: { base_imponible: number; cuota_iva: number; iva_desglose: unknown } | null,
): Part[] {
  const base = issued?.base_imponible ?? roundMoney(total / (1 + iva / 100), money.decimals)
  const listed = (issued?.iva_desglose ?? []) as { tipo: number; cuota: number }[]
  const tip = issued && listed.length ? tipOn(issued) : 0
  const taxes = listed.length
    ? listed.filter(({ tipo }, place) => tipo || !place)
    : [{ tipo: iva, cuota: issued?.cuota_iva ?? roundMoney(total - base, money.decimals) }]
  return [
    priced('Base imponible', withSymbol(base - tip, money)),
    ...taxes.map(({ tipo, cuota }) => priced(`${money.taxName} (${tipo}%)`, withSymbol(cuota, money))),
  ]
}

export const totalLine = (label: string, total: number, money: Money) =>
  priced(label, withSymbol(total, money), { align: 'left', width: 1, height: 2, em: true })
