/** The plain forms of the three basic tickets: a sale, an order for the kitchen, a test of the printer. */
import { blank, cut, feed, line, padLine, qrCode, rule, type Style, ticketDocument } from './document.ts'
import { amount, capitals, dateAndTime, hourAndMinutes } from './texts.ts'

const center: Style = { align: 'center' }
const title: Style = { align: 'center', font: 'a', width: 2, height: 2 }

/**
 * Amounts print as they are given: nothing here adds them up or checks that they agree with the
 * total.
 */
interface SaleTicket {
  mesa: string
  restaurante?: string
  camarero?: string
  fecha?: string
  /**
   * A missing `cantidad` prints as 1. `precio` stands on the line as given, without being
   * multiplied: `cantidad` 2 with `precio` 3 prints "2x" beside the amount of 3.
   */
  items?: { cantidad?: number; nombre?: string; precio?: number; modificadores?: string[] }[]
  subtotal?: number
  /**
   * Given as a positive number, because the minus sign is put before it. Zero, negative or missing
   * leaves the line out, whereas a `subtotal` or `iva` of 0 still prints.
   */
  descuento?: number
  iva?: number
  total?: number
  metodoPago?: string
  /** As `rpc_enlace_factura` gives it. With `baseUrl`, prints the QR code under which the guest asks for an invoice. */
  comandaId?: string
  /**
   * Has no slash at its end, since "/factura/?id=" follows it directly.
   */
  baseUrl?: string
  currencySymbol?: string
}

/**
 * Optional parts are spread in as arrays, empty when their value is missing, so the list keeps the
 * order of the paper. `now` counts only when `fecha` is missing or empty.
 */
export function buildTicketVentaXml(ticket: SaleTicket, now: Date) {
  const { subtotal, descuento, iva, comandaId, baseUrl } = ticket
  const money = (value: number) => amount(value, ticket.currencySymbol ?? '€')
  return ticketDocument([
    line(ticket.restaurante || 'RESTAURANTE', title),
    blank({ ...center, font: 'a' }),
    line(ticket.fecha || dateAndTime(now), center),
    line(`Mesa: ${ticket.mesa} | ${ticket.camarero ?? ''}`, center),
    rule('-', 40, center),
    ...(ticket.items ?? []).flatMap(item => [
      line(padLine(`${item.cantidad ?? 1}x ${item.nombre || 'Producto'}`, money(item.precio ?? 0))),
      ...(item.modificadores ?? []).map(name => line(`   + ${name}`)),
    ]),
    rule('-', 40, center),
    ...(subtotal === undefined ? [] : [line(padLine('Subtotal:', money(subtotal)))]),
    ...(descuento && descuento > 0 ? [line(padLine('Descuento:', `-${money(descuento)}`))] : []),
    ...(iva === undefined ? [] : [line(padLine('IVA:', money(iva)))]),
    feed(1),
    line(`TOTAL: ${money(ticket.total ?? 0)}`, title),
    feed(1),
    ...(ticket.metodoPago ? [line(`Pagado con: ${ticket.metodoPago}`, center)] : []),
    blank(center),
    line('¡Gracias por su visita!', center),
    ...(comandaId && baseUrl
      ? [
          feed(1),
          line('Escanea para solicitar factura', { ...center, font: 'b' }),
          qrCode(`${baseUrl}/factura/?id=${comandaId}`, 4),
        ]
      : []),
    blank(center),
    cut(),
  ])
}

export interface KitchenTicket {
  mesa: string
  zona?: string
  hora?: string
  /**
   * A 0 prints no course line, just as a missing value does.
   */
  pase?: number | string
  items?: { cantidad?: number; nombre?: string; modificadores?: string[]; nota?: string }[]
  nota?: string
}

/**
 * Item names print in capitals at double height. Modifier lines name no style and still come out
 * at normal size, because `ticketDocument` takes back what the text before them has left.
 */
export function buildChivatoXml(ticket: KitchenTicket, now: Date) {
  return ticketDocument([
    line(`MESA ${ticket.mesa}`, title),
    line(`${ticket.zona ?? ''}  ${ticket.hora || hourAndMinutes(now)}`, center),
    ...(ticket.pase
      ? [line(`── PASE ${ticket.pase} ──`, { ...center, font: 'a', width: 1, height: 2 })]
      : []),
    rule('=', 40, center),
    ...(ticket.items ?? []).flatMap(item => [
      line(`${item.cantidad ?? 1}x ${capitals(item.nombre || 'Producto')}`, {
        font: 'a',
        width: 1,
        height: 2,
      }),
      ...(item.modificadores ?? []).map(name => line(`   ▸ ${name}`)),
      ...(item.nota ? [line(`   ★ ${item.nota}`, { em: true })] : []),
    ]),
    rule('=', 40, center),
    ...(ticket.nota ? [line(`NOTA: ${ticket.nota}`, { em: true })] : []),
    feed(2),
    cut(),
  ])
}

/**
 * Needs no data but the time, and is written by the same `ticketDocument` as the other two.
 */
export function buildTestTicketXml(now: Date) {
  return ticketDocument([
    line('TEST OK', title),
    blank(center),
    line('Zantivo', center),
    line('Impresora conectada', center),
    line(dateAndTime(now), center),
    feed(2),
    cut(),
  ])
}
