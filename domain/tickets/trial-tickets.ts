/** Trial prints: of a receipt printer, and of any other one through the browser. */
import type { TicketDesign } from '../settings.ts'
import { blank, cut, feed, line, type Part, padLine, rule, type Style, sound, wrap } from './document.ts'
import { type Money, ruler } from './letterhead.ts'
import { amount, capitals, dateAndTime } from './texts.ts'

export interface Trial {
  /** Whose printer it is: "BARRA", "Plancha". */
  label: string
  address: string
}

const large: Style = { align: 'left', font: 'a', width: 2, height: 2 }
const small: Style = { align: 'left', font: 'b', width: 1, height: 1 }
const normal: Style = { align: 'left', font: 'a', width: 1, height: 1 }
/** Letters across the paper in each of them. */
const columns = { large: 24, small: 64, normal: 48 }

export function trialTicket({ label, address }: Trial, design: TicketDesign, now: Date): Part[] {
  const lines = (text: string, style: Style, width: number) =>
    wrap(text, width).map(words => line(words, style))
  return [
    ...lines(capitals(design.name || 'ZANTIVO'), large, columns.large),
    ...lines(design.cif ?? '', normal, columns.normal),
    ...lines(capitals(design.address ?? ''), normal, columns.normal),
    ...(design.phone ? [line(`TEL: ${design.phone}`, normal)] : []),
    rule('-', 32, normal),
    ...lines(`TEST DIRECTO OK - ${label}`, small, columns.small),
    line(`FECHA: ${dateAndTime(now)}`, small),
    line(`IP: ${address}`, small),
    rule('-', 32, normal),
    ...lines(
      capitals(design.footer || 'Gracias por su visita'),
      { ...normal, align: 'center' },
      columns.normal,
    ),
    feed(2),
    cut(),
    sound(),
  ]
}

/** For a printer that only the browser reaches. */
export function trialSheet(
  { label, address, isStation }: Trial & { isStation?: boolean },
  money: Money,
  now: Date,
) {
  const center: Style = { align: 'center' }
  const nothing = amount(0, money.symbol, money.decimals)
  return [
    line('ZANTIVO', { align: 'center', width: 2, em: true }),
    line(`TEST DE HARDWARE - ${label}`, center),
    line(isStation ? 'PRUEBA DE ESTACIÓN OK' : 'PRUEBA DE SISTEMA OK', center),
    ruler(),
    line('IMPRESORA:'),
    line(address, { em: true }),
    blank(),
    line(padLine('1x TEST DE TEXTO', nothing)),
    line(padLine('1x TEST DE CORTE', nothing)),
    ruler(),
    line(`FECHA PRUEBA: ${dateAndTime(now)}`, center),
  ]
}
