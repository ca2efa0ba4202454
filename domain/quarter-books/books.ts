/** The three spreadsheets of a quarter: what was received, what was issued, and the tax that results. */
import { fullDate } from '../calendar.ts'
import { countryOf } from '../countries.ts'
import { groupBy } from '../group-by.ts'
import { sumMoney } from '../money.ts'
import { type Cell, workbook } from './spreadsheet.ts'

/** In which money the books are kept, and what its tax is called. */
export interface BookMoney {
  simbolo: string
  decimales: number
  impuesto: string
  /** The code of the country. */
  pais: string
}

/** The sums of the books, as the database works them out. */
export interface QuarterSums {
  /** The first and the last day. */
  desde: string
  hasta: string
  recibidas_count: number
  emitidas_count: number
  gastos: number
  ventas: number
  iva_soportado: number
  iva_soportado_deducible: number
  iva_repercutido: number
  resultado: number
  dinero: BookMoney
  /** Documents that are in no quarter. */
  sin_fecha: UndatedExpense[]
}

export interface UndatedExpense {
  proveedor: string | null
  numero: string | null
  total: number | null
}

interface Amounts {
  base: number
  cuota: number
  total: number
}

interface BookLine extends Amounts {
  fecha: string
  tipo_iva: number | null
  numero: string | null
  clase: string | null
  nif: string | null
  nombre: string | null
}

interface ReceivedLine extends BookLine {
  categoria: string | null
  deducible: number
}

/** Without a rate it is a gift card that was sold: tax stands on the tickets that it pays. */
interface IssuedLine extends BookLine {
  /** The ticket, or the payment without one. */
  venta_id: string
  rectifica: string | null
  factura: string | null
}

/** A received document whose file goes with the books. */
export interface Voucher {
  archivo_url: string
  proveedor: string | null
  fecha: string | null
  total: number | null
  /** Its size; null where there is no such file. */
  bytes: number | null
}

/** The database's answer for a quarter. */
export interface StoredQuarter {
  dinero: BookMoney
  sumas: {
    facturas: number
    gastos: number
    soportado: number
    deducible: number
    ventas: number
    repercutido: number
    resultado: number
  }
  recibidas: ReceivedLine[]
  emitidas: IssuedLine[]
  soportes: Voucher[]
  sin_fecha: UndatedExpense[]
}

interface Summary {
  sums: QuarterSums
  issued: IssuedLine[]
  received: ReceivedLine[]
}

export const quarterBooks = async (quarter: Summary) => ({
  recibidas: await receivedBook(quarter.received, quarter.sums.dinero),
  emitidas: await issuedBook(quarter.issued, quarter.sums.dinero),
  resumen: await summaryBook(quarter),
})

const day = (date: string) => new Date(`${date}T00:00Z`)

/** No currency has more than three decimals. */
const sumOf = <Key extends string>(lines: Record<Key, number>[], key: Key) =>
  sumMoney(
    lines.map(line => line[key]),
    3,
  )

/**
 * The part of a total that is neither base nor tax: a gift card that was sold, a tax that was withheld. With it each row adds up.
 */
const apartFromTax = ({ base, cuota, total }: Amounts) => sumMoney([total, -base, -cuota], 3)

const sumApartFromTax = (lines: Amounts[]) => sumMoney(lines.map(apartFromTax), 3)

const receivedBook = (lines: ReceivedLine[], { impuesto, decimales, pais }: BookMoney) =>
  workbook({
    decimals: decimales,
    name: 'Facturas recibidas',
    columns: [
      ['Fecha expedición', 16],
      ['Tipo de factura', 14],
      ['Número', 20],
      [`${countryOf({ pais }).taxId} expedidor`, 15],
      ['Nombre expedidor', 36],
      ['Concepto', 24],
      [`Tipo de ${impuesto} %`, 13],
      ['Base imponible', 15],
      [`Cuota ${impuesto} soportado`, 19],
      ['Cuota deducible', 16],
      ['Retenciones y otros', 19],
      ['Importe total', 15],
    ],
    rows: lines.map(line => [
      day(line.fecha),
      line.clase,
      line.numero,
      line.nif,
      line.nombre,
      line.categoria,
      rateOf(line),
      line.base,
      line.cuota,
      line.deducible,
      apartFromTax(line),
      line.total,
    ]),
    total: [
      'TOTAL',
      ...Array(6).fill(null),
      sumOf(lines, 'base'),
      sumOf(lines, 'cuota'),
      sumOf(lines, 'deducible'),
      sumApartFromTax(lines),
      sumOf(lines, 'total'),
    ],
  })

const issuedBook = (lines: IssuedLine[], { impuesto, decimales, pais }: BookMoney) =>
  workbook({
    decimals: decimales,
    name: 'Facturas emitidas',
    columns: [
      ['Fecha expedición', 16],
      ['Tipo de factura', 16],
      ['Serie y número', 20],
      ['Rectifica a', 18],
      ['Canjeado por factura', 20],
      [`${countryOf({ pais }).taxId} destinatario`, 16],
      ['Nombre destinatario', 32],
      [`Tipo de ${impuesto} %`, 13],
      ['Base imponible', 15],
      [`Cuota ${impuesto} repercutido`, 20],
      [`No sujeto a ${impuesto}`, 15],
      ['Importe total', 15],
    ],
    rows: lines.map(line => [
      day(line.fecha),
      line.clase ?? 'Sin ticket fiscal',
      line.numero,
      line.rectifica,
      line.factura,
      line.nif,
      line.nombre,
      rateOf(line) ?? 'Tarjeta regalo',
      line.base,
      line.cuota,
      apartFromTax(line),
      line.total,
    ]),
    total: [
      'TOTAL',
      ...Array(7).fill(null),
      sumOf(lines, 'base'),
      sumOf(lines, 'cuota'),
      sumApartFromTax(lines),
      sumOf(lines, 'total'),
    ],
  })

const isGiftCard = ({ tipo_iva }: IssuedLine) => tipo_iva === null

const summaryBook = ({ sums, issued, received }: Summary) => {
  const giftCards = sumOf(issued.filter(isGiftCard), 'total')
  const { impuesto, decimales } = sums.dinero
  return workbook({
    decimals: decimales,
    name: `Resumen ${impuesto}`,
    columns: [
      [`Del ${fullDate(sums.desde)} al ${fullDate(sums.hasta)}`, 46],
      [`Tipo de ${impuesto} %`, 13],
      ['Base imponible', 15],
      [`Cuota de ${impuesto}`, 15],
      ['Importe total', 15],
    ],
    rows: [
      ...byRate(
        `${impuesto} repercutido`,
        issued.filter(line => !isGiftCard(line)),
      ),
      ...byRate(`${impuesto} soportado`, received),
      [],
      [`Total ${impuesto} repercutido`, null, null, sums.iva_repercutido, sums.ventas],
      [`Total ${impuesto} soportado`, null, null, sums.iva_soportado, sums.gastos],
      [`Total ${impuesto} soportado deducible`, null, null, sums.iva_soportado_deducible],
      ...(giftCards ? [['Tarjetas regalo vendidas (cuentan al usarse)', null, null, null, giftCards]] : []),
    ],
    total: [`RESULTADO ${outcome(sums.resultado).toUpperCase()}`, null, null, sums.resultado],
  })
}

const rateOf = ({ tipo_iva }: BookLine): Cell => (tipo_iva === null ? null : { rate: tipo_iva })

const byRate = (label: string, lines: BookLine[]): Cell[][] =>
  [...groupBy(lines, line => line.tipo_iva ?? '')]
    .sort(([one], [other]) => Number(one === '') - Number(other === '') || Number(one) - Number(other))
    .map(([, ofRate]) => [
      label,
      rateOf(ofRate[0]),
      sumOf(ofRate, 'base'),
      sumOf(ofRate, 'cuota'),
      sumOf(ofRate, 'total'),
    ])

export const outcome = (result: number) => (result > 0 ? '(a pagar)' : '(a compensar)')
