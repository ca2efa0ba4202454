/** The reports of the register: Z when it is closed, X in between. Sections of lines, for the paper and for the screen. */
import type { Currency } from '../countries.ts'
import { roundMoney, sumMoney } from '../money.ts'
import type { Rows } from '../rows.ts'
import type { Share, TaxShare, TillSummary } from '../till.ts'
import { wayOfPaying } from '../ways-of-paying.ts'
import { blank, cut, feed, line, padLine, type Style } from './document.ts'
import { center, left, ruler } from './letterhead.ts'
import { stamp } from './texts.ts'

export type Closing = Rows['cierre_caja']

/** Printers lack the signs of some currencies: reports name theirs by its code. */
export interface ReportMoney extends Pick<Currency, 'code' | 'taxName' | 'decimals'> {
  /** As `otherWays` says. */
  others: string
}

interface ReportLine {
  label: string
  /** An amount; a number of things has none. */
  value?: number | string
  strong?: boolean
}

const of = (label: string, value?: number | string | null): ReportLine => ({ label, value: value ?? 0 })
const strong = (label: string, value?: number | string | null): ReportLine => ({
  ...of(label, value),
  strong: true,
})
const heading = (label: string): ReportLine => ({ label, strong: true })

/** Of two tills that were open together both count the evening: neither may read as if its own had sold all that. */
export const whoseSales = 'todo el restaurante'

const totalSales = (amount: number | null): ReportLine[] => [
  strong('TOTAL VENTAS', amount),
  { label: `(${whoseSales})` },
]

const ownDrawer = heading('ESTA CAJA')

// ---------------------------------------------------------------- Z

/** The stored cash is what should be there, float and withdrawals included. */
const cashSalesOf = ({ total_efectivo, fondo_apertura, total_retiradas }: Closing) =>
  sumMoney([total_efectivo ?? 0, -(fondo_apertura ?? 0), total_retiradas ?? 0])

/**
 * Sales in cash, by card and in all other ways. Closings of earlier versions only know the cash of their drawer, and what the
 * person has typed.
 */
export function salesByWay(closing: Closing) {
  if (!closing.por_metodo)
    return { cash: cashSalesOf(closing), card: closing.total_tarjeta, others: closing.total_bizum }
  const sums = { cash: 0, card: 0, others: 0 }
  for (const { nombre, importe } of sharesOf(closing.por_metodo)) {
    const way = wayOfPaying(nombre)
    const sum = way === 'cash' || way === 'card' ? way : 'others'
    sums[sum] = roundMoney(sums[sum] + importe, 3)
  }
  return sums
}

export const closingSections = (closing: Closing, money: ReportMoney): ReportLine[][] =>
  [
    [
      ...totalSales(closing.total_ventas),
      of(' - Mesa', closing.total_mesa),
      of(' - Llevar', closing.total_takeaway),
      of(' - Domicilio', closing.total_domicilio),
      ...(othersIn(closing) ? [of(' - Otros', othersIn(closing))] : []),
    ],
    byMethod(heading('METODO DE PAGO'), sharesOf(closing.por_metodo)),
    ...notSold(closing),
    taxes(closing.iva_desglose as TaxShare[] | null, closing, money),
    [
      ownDrawer,
      of(`Efectivo (${cashFrom(closing)})`, cashSalesOf(closing)),
      of('Tarjeta (TPV)', closing.total_tarjeta),
      of(money.others, closing.total_bizum),
    ],
    [
      strong('EFECTIVO TEORICO', closing.total_efectivo),
      of(' + Fondo base', closing.fondo_apertura),
      of(' - Retiradas', closing.total_retiradas),
    ],
    [
      strong('EFECTIVO CONTADO', closing.efectivo_contado),
      strong('DIFERENCIA', signed(closing.diferencia ?? 0, money.decimals)),
    ],
  ].filter(section => section.length)

const sharesOf = (stored: unknown) => (stored ?? []) as Share[]

/** Sales at no table, neither picked up nor delivered. */
const othersIn = ({ total_ventas, total_mesa, total_takeaway, total_domicilio }: Closing) =>
  sumMoney([total_ventas ?? 0, -(total_mesa ?? 0), -(total_takeaway ?? 0), -(total_domicilio ?? 0)])

const byMethod = (first: ReportLine, shares: Share[]): ReportLine[] =>
  shares.length ? [first, ...shares.map(({ nombre, importe }) => of(` ${nombre}`, importe))] : []

type NotSold = Pick<Closing, 'tarjetas_regalo' | 'propinas'>

/** Where the cash of a drawer comes from. */
const cashFrom = ({ tarjetas_regalo }: NotSold) =>
  sharesOf(tarjetas_regalo).some(({ nombre }) => wayOfPaying(nombre) === 'cash')
    ? 'ventas y regalos'
    : 'ventas'

/** Money that came in and is no sale. */
const notSold = ({ tarjetas_regalo, propinas }: NotSold) =>
  Object.entries({ 'TARJETAS REGALO VENDIDAS': sharesOf(tarjetas_regalo), PROPINAS: sharesOf(propinas) }).map(
    ([words, shares]) => byMethod(strong(words, sumMoney(shares.map(({ importe }) => importe))), shares),
  )

export const signed = (amount: number, decimals = 2) => `${amount < 0 ? '' : '+'}${amount.toFixed(decimals)}`

function taxes(
  shares: TaxShare[] | null,
  { base_imponible_total, cuota_iva_total }: Pick<Closing, 'base_imponible_total' | 'cuota_iva_total'>,
  { taxName }: ReportMoney,
) {
  if (!shares?.length) return []
  return [
    heading(`DESGLOSE ${taxName}`),
    ...shares.flatMap(({ tipo, base, cuota }) => [of(` Base ${tipo}%`, base), of(` Cuota ${tipo}%`, cuota)]),
    strong(' Base total', base_imponible_total),
    strong(` ${taxName} total`, cuota_iva_total),
  ]
}

/** Printed elsewhere, it says the time at the restaurant. */
export const closingTicket = (closing: Closing & { zona_horaria?: string }, money: ReportMoney) => [
  ...head('CIERRE DE CAJA Z', [
    '',
    `Fecha: ${stamp(closing.cerrado_el, { timeZone: closing.zona_horaria })}`,
    closing.cajero_nombre ? `Cajero: ${closing.cajero_nombre}` : null,
    `Terminal: ${closing.terminal_id || 'Caja 1'}`,
  ]),
  ...print(closingSections(closing, money), money),
  ...(closing.notas ? [line(`Notas: ${closing.notas}`, left)] : []),
  ...['', 'Firma Responsable', '', '_'.repeat(22), ''].map(text => line(text, center)),
  feed(3),
  cut(),
]

// ---------------------------------------------------------------- X

const takingsSections = (till: TillSummary, money: ReportMoney): ReportLine[][] =>
  [
    [
      ...totalSales(till.total_ventas),
      of(' Tickets emitidos', String(till.pagos_count)),
      ...till.por_tipo_venta.map(({ nombre, importe }) => of(` - ${nombre}`, importe)),
    ],
    byMethod(heading('METODO DE PAGO'), till.por_metodo),
    ...notSold(till),
    taxes(till.iva_desglose, till, money),
    till.retiradas.length
      ? [
          heading('RETIRADAS'),
          ...till.retiradas.map(({ motivo, importe }) => of(` - ${motivo.slice(0, 28)}`, importe)),
          strong(' Total retiradas', till.total_retiradas),
        ]
      : [],
    [
      ownDrawer,
      strong('EFECTIVO TEORICO', till.efectivo_teorico),
      of(' Fondo apertura', till.fondo_apertura),
      of(
        cashFrom(till) === 'ventas' ? ' + Ventas efectivo' : ' + Ventas y regalos efectivo',
        till.ventas_efectivo,
      ),
      of(' - Retiradas', till.total_retiradas),
    ],
  ].filter(section => section.length)

export const takingsTicket = (till: TillSummary, now: Date, money: ReportMoney) => [
  ...head('RESUMEN X', [
    '(Informe parcial)',
    '',
    `Fecha: ${stamp(now)}`,
    till.cajero ? `Cajero: ${till.cajero}` : null,
    `Terminal: ${till.terminal}`,
    `Apertura: ${stamp(till.abierto_el).replace(/\/\d{4}/, '')}`,
  ]),
  ...print(takingsSections(till, money), money),
  ...['', 'CAJA SIGUE ABIERTA', 'No es un cierre Z'].map(text => line(text, center)),
  feed(3),
  cut(),
]

// ---------------------------------------------------------------- on paper

const title: Style = { align: 'center', em: true, width: 2, height: 2 }

const head = (name: string, lines: (string | null)[]) => [
  line(name, title),
  ...lines.filter(text => text !== null).map(text => (text ? line(text, center) : blank(center))),
  ruler(),
]

const print = (sections: ReportLine[][], money: ReportMoney) =>
  sections.flatMap(section => [
    ...section.map(({ label, value, strong = false }) =>
      line(value === undefined ? label : padLine(label, written(value, money)), { ...left, em: strong }),
    ),
    ruler(),
  ])

/** A plain number of things stands without a currency, a signed difference with it. */
const written = (value: number | string, { code, decimals }: ReportMoney) =>
  typeof value === 'number'
    ? `${value.toFixed(decimals)} ${code}`
    : /^[+-]/.test(value)
      ? `${value} ${code}`
      : value
