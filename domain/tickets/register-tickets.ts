/** The reports of the register: Z when it is closed, X in between. Sections of lines, for the paper and for the screen. */
import { roundMoney } from '../money.ts'
import type { Rows } from '../rows.ts'
import type { TaxShare, TillSummary } from '../till.ts'
import { blank, cut, feed, line, padLine, type Style } from './document.ts'
import { center, left, ruler } from './letterhead.ts'

export type Closing = Rows['cierre_caja']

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

// ---------------------------------------------------------------- Z

/** The stored cash is what should be there, float and withdrawals included. */
export const cashSalesOf = ({ total_efectivo, fondo_apertura, total_retiradas }: Closing) =>
  roundMoney((total_efectivo ?? 0) - (fondo_apertura ?? 0) + (total_retiradas ?? 0))

export const closingSections = (closing: Closing): ReportLine[][] =>
  [
    [
      strong('TOTAL VENTAS', closing.total_ventas),
      of(' - Mesa', closing.total_mesa),
      of(' - Llevar', closing.total_takeaway),
      of(' - Domicilio', closing.total_domicilio),
    ],
    [
      of('Efectivo (ventas)', cashSalesOf(closing)),
      of('Tarjeta (TPV)', closing.total_tarjeta),
      of('Bizum/Otros', closing.total_bizum),
    ],
    taxes(closing.iva_desglose as TaxShare[] | null, closing),
    [
      strong('EFECTIVO TEORICO', closing.total_efectivo),
      of(' + Fondo base', closing.fondo_apertura),
      of(' - Retiradas', closing.total_retiradas),
    ],
    [
      strong('EFECTIVO CONTADO', closing.efectivo_contado),
      strong('DIFERENCIA', signed(closing.diferencia ?? 0)),
    ],
  ].filter(section => section.length)

export const signed = (amount: number) => `${amount < 0 ? '' : '+'}${amount.toFixed(2)}`

function taxes(
  shares: TaxShare[] | null,
  { base_imponible_total, cuota_iva_total }: Pick<Closing, 'base_imponible_total' | 'cuota_iva_total'>,
) {
  if (!shares?.length) return []
  return [
    heading('DESGLOSE IVA'),
    ...shares.flatMap(({ tipo, base, cuota }) => [of(` Base ${tipo}%`, base), of(` Cuota ${tipo}%`, cuota)]),
    strong(' Base total', base_imponible_total),
    strong(' IVA total', cuota_iva_total),
  ]
}

export const closingTicket = (closing: Closing) => [
  ...head('CIERRE DE CAJA Z', [
    '',
    `Fecha: ${stamp(closing.cerrado_el)}`,
    closing.cajero_nombre ? `Cajero: ${closing.cajero_nombre}` : null,
    `Terminal: ${closing.terminal_id || 'Caja 1'}`,
  ]),
  ...print(closingSections(closing)),
  ...(closing.notas ? [line(`Notas: ${closing.notas}`, left)] : []),
  ...['', 'Firma Responsable', '', '_'.repeat(22), ''].map(text => line(text, center)),
  feed(3),
  cut(),
]

// ---------------------------------------------------------------- X

const takingsSections = (till: TillSummary): ReportLine[][] =>
  [
    [
      strong('TOTAL VENTAS', till.total_ventas),
      of(' Tickets emitidos', String(till.pagos_count)),
      ...till.por_tipo_venta.map(({ nombre, importe }) => of(` - ${nombre}`, importe)),
    ],
    [heading('METODO DE PAGO'), ...till.por_metodo.map(({ nombre, importe }) => of(` ${nombre}`, importe))],
    taxes(till.iva_desglose, till),
    till.retiradas.length
      ? [
          heading('RETIRADAS'),
          ...till.retiradas.map(({ motivo, importe }) => of(` - ${motivo.slice(0, 28)}`, importe)),
          strong(' Total retiradas', till.total_retiradas),
        ]
      : [],
    [
      strong('EFECTIVO TEORICO', till.efectivo_teorico),
      of(' Fondo apertura', till.fondo_apertura),
      of(' + Ventas efectivo', till.ventas_efectivo),
      of(' - Retiradas', till.total_retiradas),
    ],
  ].filter(section => section.length)

export const takingsTicket = (till: TillSummary, now: Date) => [
  ...head('RESUMEN X', [
    '(Informe parcial)',
    '',
    `Fecha: ${stamp(now)}`,
    till.cajero ? `Cajero: ${till.cajero}` : null,
    `Terminal: ${till.terminal}`,
    `Apertura: ${stamp(till.abierto_el).replace(/\/\d{4}/, '')}`,
  ]),
  ...print(takingsSections(till)),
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

const print = (sections: ReportLine[][]) =>
  sections.flatMap(section => [
    ...section.map(({ label, value, strong = false }) =>
      line(value === undefined ? label : padLine(label, written(value)), { ...left, em: strong }),
    ),
    ruler(),
  ])

/** A plain number of things stands without a currency, a signed difference with it. */
const written = (value: number | string) =>
  typeof value === 'number' ? `${value.toFixed(2)} EUR` : /^[+-]/.test(value) ? `${value} EUR` : value

/** "04/05/2026, 13:05" */
export const stamp = (moment: string | Date, other: Intl.DateTimeFormatOptions = {}) =>
  new Date(moment).toLocaleString('es-ES', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    ...other,
  })
