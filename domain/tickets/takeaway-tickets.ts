/** Papers of an order that is taken along or delivered: its receipt, and the list by which its bag is checked. */
import type { CustomerBag, OrderLine } from '../orders/order-line.ts'
import { isOwed, lineAmount, quantityOf } from '../orders/prices.ts'
import { dishListOf, noteOf } from '../orders/readers.ts'
import { ownTimeZone } from '../wall-clock.ts'
import { blank, cut, feed, line, type Part, qrCode, type Style, wrap } from './document.ts'
import {
  center,
  footerLines,
  left,
  logoLines,
  type Money,
  type Paper,
  priced,
  ruler,
  taxLines,
  totalLine,
} from './letterhead.ts'
import { amount, capitals, dateAndTime, dayAndTime, hourAndMinutes } from './texts.ts'
import { tipIn } from './tip.ts'

const strong: Style = { align: 'center', em: true }

export interface TakeawaySale {
  /** A new order has none yet. */
  id?: string
  tipo?: string
  items: OrderLine[]
  total: number
  datos_cliente: CustomerBag
  /** A bill before it is paid. */
  isProforma?: boolean
  /** The unpaid rest, be it the whole price or what the order costs more by now. */
  owed?: number
}

export function takeawayReceipt(sale: TakeawaySale, paper: Paper, now: Date): Part[] {
  const { items, total, datos_cliente: customer, isProforma, owed = 0 } = sale
  const { head, money, logo, invoiceAddress } = paper
  const whose = [capitals(sale.tipo || 'Llevar'), customer.nombre].filter(Boolean).join(' - ')
  return [
    ...logoLines(head, logo),
    line(capitals(head.name), center),
    ...(head.cif ? [line(head.cif, center)] : []),
    ...(head.address ? [line(head.address, center)] : []),
    ...(head.phone ? [line(`Tel: ${head.phone}`, center)] : []),
    ...(customer.numero_ticket ? [line(customer.numero_ticket, center)] : []),
    ruler(),
    ...(isProforma
      ? [
          line('PRE-CUENTA', { ...strong, width: 1, height: 2 }),
          line('(DOCUMENTO NO FISCAL)', center),
          ruler(),
        ]
      : []),
    priced(whose, dateAndTime(now)),
    ruler(),
    ...items
      .filter(isOwed)
      .flatMap(item => [
        priced(
          `${quantityOf(item)} ${item.nombre}`,
          amount(lineAmount(item, money.decimals), '', money.decimals),
        ),
        ...(noteOf(item) ? wrap(`* ${noteOf(item)}`, 39, '  ').map(text => line(`   ${text}`, left)) : []),
      ]),
    ruler(),
    ...taxLines(Math.max(0, total - tipIn(items)), head, money),
    ruler(),
    totalLine(isProforma ? 'TOTAL A PAGAR' : 'TOTAL', total, money),
    ruler(),
    ...(owed
      ? toCollect(owed, total, money, strong)
      : !isProforma && customer.metodo_pago
        ? [line(`Pagado con: ${customer.metodo_pago}`, center)]
        : []),
    blank(center),
    ...(isProforma
      ? [line('ESTE DOCUMENTO NO ES UN TICKET', strong), line('Solicite su ticket al pagar', center)]
      : footerLines(head.footer)),
    // what a platform sells it also invoices
    ...(!isProforma && invoiceAddress && customer.tipo_cobro !== 'plataforma' && head.show_qr
      ? [feed(1), line('Escanea para solicitar factura', { ...center, font: 'b' }), qrCode(invoiceAddress, 4)]
      : []),
    feed(3),
    cut(),
  ]
}

/** Names the amount where it is not the total that stands above. */
function toCollect(owed: number, total: number, { symbol, decimals }: Money, look: Style) {
  if (owed === total) return [line('PENDIENTE DE COBRO', look)]
  const price = (value: number) => amount(value, ` ${symbol}`, decimals)
  return [
    priced('YA PAGADO', price(total - owed)),
    priced('PENDIENTE DE COBRO', price(owed), { ...left, em: true }),
  ]
}

export interface Bag {
  tipo?: string
  nombre?: string | null
  telefono?: string | null
  items: OrderLine[]
  total: number
  datosCliente?: CustomerBag
  horaRecogida?: string | null
  isPaid?: boolean
  /** The unpaid rest; the whole price when nothing is said. */
  owed?: number
  metodo?: string | null
  /** The end of the order's id, by which the bag is called. */
  shortCode?: string
}

export function bagChecklist(bag: Bag, money: Money, now: Date): Part[] {
  const { items, telefono, horaRecogida, shortCode, datosCliente: customer = {} } = bag
  const large: Style = { ...strong, width: 2 }
  const isDelivery = bag.tipo?.toLowerCase() === 'domicilio'
  const address = isDelivery ? customer.direccion : null
  const price = (value: number) => amount(value, ` ${money.symbol}`, money.decimals)
  const { total, isPaid, owed = total } = bag
  return [
    line(capitals(bag.tipo || 'Para llevar'), large),
    ...(shortCode ? [line(shortCode, large)] : []),
    line(isDelivery ? 'DOMICILIO' : 'PARA LLEVAR', center),
    line(
      `${now.toLocaleDateString('es-ES', { ...day, timeZone: ownTimeZone() })} - ${hourAndMinutes(now)}`,
      center,
    ),
    ruler(),
    line(bag.nombre || 'Sin nombre', { ...left, em: true }),
    ...(telefono ? [line(`Tel: ${telefono}`, left)] : []),
    ruler(),
    ...(horaRecogida
      ? [line(`${isDelivery ? 'ENTREGA:' : 'RECOGIDA:'} ${dayAndTime(horaRecogida)}`, strong), ruler()]
      : []),
    ...(address ? [...wrap(`DIR: ${address}`, 42, '     ').map(text => line(text, left)), ruler()] : []),
    line('CHECKLIST BOLSA', strong),
    ruler(),
    ...items
      .filter(isOwed)
      .flatMap(item => [
        ...wrap(`[ ] ${quantityOf(item)}x ${item.nombre}`, 42, '    ').map(text => line(text, left)),
        ...(dishListOf(item) ?? []).map(dish => line(`    - ${dish.nombre}`, left)),
        ...(noteOf(item) ? wrap(`> ${noteOf(item)}`, 38, '  ').map(text => line(`    ${text}`, left)) : []),
      ]),
    ruler(),
    priced('TOTAL', price(total), { ...left, em: true }),
    ...(isPaid
      ? [line(`PAGADO - ${bag.metodo || 'Tarjeta'}`, center)]
      : toCollect(owed, total, money, center)),
    ...(customer.cambio_de && !isPaid
      ? [
          ruler(),
          line(`CLIENTE PAGA CON: ${price(customer.cambio_de)}`, strong),
          line(
            customer.cambio_de < owed
              ? `NO LLEGA, FALTAN: ${price(owed - customer.cambio_de)}`
              : `CAMBIO: ${price(customer.cambio_de - owed)}`,
            strong,
          ),
        ]
      : []),
    ...(address ? [ruler(), line('ESCANEAR PARA RUTA', strong), qrCode(routeTo(address), 6), feed(1)] : []),
    feed(3),
    cut(),
  ]
}

const day = { day: '2-digit', month: '2-digit', year: 'numeric' } as const

const routeTo = (address: string) =>
  `https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(address)}`
