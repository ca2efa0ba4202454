/** The customer's ticket: the pro-forma of an open bill, and the receipt of a payment. */
import type { Country } from '../countries.ts'
import { roundMoney, sumMoney } from '../money.ts'
import { type BillLine, billLines } from '../orders/bill-lines.ts'
import type { OrderLine } from '../orders/order-line.ts'
import { isOwed, lineAmount, totalOf, unitPrice } from '../orders/prices.ts'
import type { Rows } from '../rows.ts'
import { tableLabel } from '../tables.ts'
import { blank, cut, feed, line, type Part, qrCode, type Style, wrap } from './document.ts'
import {
  center,
  footerLines,
  left,
  logoLines,
  type Paper,
  priced,
  ruler,
  taxLines,
  totalLine,
} from './letterhead.ts'
import { amount, capitals, dateAndTime } from './texts.ts'
import { tipIn } from './tip.ts'

export interface Receipt {
  /** A ticket titled "PROFORMA …" is no receipt, and says so. */
  title: string
  /** Everything that the customer pays for. Cancelled lines, and those paid on their own before, are left out. */
  lines: OrderLine[]
  /** The table's number. */
  table?: string
  /** The tip in the amount, which bears no tax. */
  tip?: number
  /** The payment as the backend has registered it. */
  payment?: Pick<
    Rows['pagos'],
    'numero_ticket' | 'ticket_fiscal_id' | 'metodo_pago' | 'importe' | 'comanda_id'
  > &
    Partial<Pick<Rows['pagos'], 'id' | 'tipo_pago'>>
}

interface ReceiptPaper extends Paper {
  /** The payment's fiscal ticket. */
  issued?: Rows['tickets_fiscales'] | null
}

const small: Style = { align: 'center', font: 'b' }

export const isProforma = ({ title }: Pick<Receipt, 'title'>) => capitals(title).startsWith('PROFORMA')

export function receiptTicket(receipt: Receipt, paper: ReceiptPaper, now: Date): Part[] {
  const { lines, table, payment } = receipt
  const { head, money, logo, issued, invoiceAddress } = paper
  const owed = lines.filter(isOwed)
  const tip = receipt.tip ?? tipIn(owed)
  const total =
    payment?.importe ??
    sumMoney(
      owed.map(item => lineAmount(item, money.decimals)),
      money.decimals,
    )
  const cif = issued?.emisor_nif || head.cif
  const address = issued?.emisor_direccion || head.address
  const proforma = isProforma(receipt)
  return [
    ...logoLines(head, logo),
    line(capitals(issued?.emisor_razon_social || head.name), center),
    ...(cif ? [line(`${head.country.taxId}: ${cif}`, center)] : []),
    ...(address ? [line(address, center)] : []),
    ...(head.phone ? [line(`Tel: ${head.phone}`, center)] : []),
    ...(proforma
      ? [
          line(receipt.title, { ...center, width: 1, height: 2, em: true }),
          line('(DOCUMENTO NO FISCAL)', center),
        ]
      : []),
    ...(payment?.numero_ticket ? [line(payment.numero_ticket, { ...center, em: true })] : []),
    ...customerOf(issued, head.country),
    ruler(),
    priced(
      table ? `Mesa: ${tableLabel({ numero_mesa: table })}` : '',
      dateAndTime(issued ? new Date(issued.fecha_emision) : now, paper.timeZone),
    ),
    ruler(),
    ...soldLines(owed, money.decimals),
    ruler(),
    ...(payment?.tipo_pago === 'giftcard' && !issued?.cuota_iva
      ? [line(`Sin ${money.taxName}: se aplica al canjearla`, center)]
      : taxLines(total - tip, head, money, issued)),
    ruler(),
    totalLine('TOTAL', total, money),
    ruler(),
    ...(payment ? [line(`Pagado con: ${payment.metodo_pago}`, center)] : []),
    ...(issued && head.country.isVerifactu ? fingerprintOf(issued) : []),
    blank(center),
    ...footerLines(head.footer),
    // nobody invoices what was given back
    ...(invoiceAddress && !proforma && total > 0 && head.show_qr
      ? [feed(1), line('Escanea para solicitar factura completa', small), qrCode(invoiceAddress, 4)]
      : []),
    feed(3),
    cut(),
  ]
}

function customerOf(issued: ReceiptPaper['issued'], { taxId }: Country): Part[] {
  if (!issued?.receptor_nif && !issued?.receptor_nombre) return []
  const nif = issued.receptor_nif ? ` · ${taxId} ${issued.receptor_nif}` : ''
  return [line(`Cliente: ${issued.receptor_nombre ?? ''}${nif}`, small)]
}

/** By it the Spanish tax agency knows that the ticket was not changed. */
function fingerprintOf({
  hash_actual,
  qr_contenido,
  verifactu_modo,
  verifactu_csv,
}: Rows['tickets_fiscales']) {
  return [
    line(`Huella ticket: ${hash_actual.slice(-16)}`, small),
    ...(qr_contenido
      ? [feed(1), line('Verificable en Sede AEAT', small), qrCode(qr_contenido, 5, 'level_m')]
      : []),
    line(
      verifactu_modo === 'verifactu'
        ? 'Factura emitida en Verifactu (RD 1007/2023)'
        : 'Software certificado RD 1007/2023',
      small,
    ),
    ...(verifactu_csv ? [line(`CSV: ${verifactu_csv}`, small)] : []),
  ]
}

// ---------------------------------------------------------------- what was sold

/** "💰 Cashback Eva": printers have no such letters. */
const withoutPictures = (name: string) => name.replace(/\p{Emoji_Presentation} ?/gu, '')

/** The line as it is given back, or as it was before. */
export const returned = (line: OrderLine): OrderLine => ({ ...line, precio_unitario: -unitPrice(line) })

/** The sold lines as people read them: equal things on one line, a set menu as one thing with its dishes. */
export function soldTogether(lines: OrderLine[], decimals?: number): BillLine[] {
  // a ticket that takes another one back holds its lines with their prices below zero
  if (totalOf(lines, decimals) < 0)
    return soldTogether(lines.map(returned), decimals).map(line => ({ ...line, amount: -line.amount }))
  const sold = new Map<string, BillLine>()
  for (const unit of billLines([{ id: '', items: lines }], null, decimals)) {
    const key = JSON.stringify([unit.name, unit.options, unit.amount / unit.units, unit.dishes])
    const equal = sold.get(key)
    sold.set(
      key,
      equal
        ? {
            ...equal,
            units: roundMoney(equal.units + unit.units, 3),
            amount: roundMoney(equal.amount + unit.amount, decimals),
          }
        : unit,
    )
  }
  return [...sold.values()]
}

const soldLines = (lines: OrderLine[], decimals?: number): Part[] =>
  soldTogether(lines, decimals).flatMap(({ kind, name, options, units, amount: price, dishes }) => [
    priced(
      withoutPictures(kind === 'discount' ? name : `${units} ${name.replace(/^men[uú]:\s*/i, '')}`),
      amount(price, '', decimals),
    ),
    // a long name would leave them no place beside it
    ...wrap(options.join(', '), 38).map(words => line(`    ${words}`, left)),
    ...dishes.map(dish => line(`  - ${dish}`.slice(0, 42), left)),
  ])
