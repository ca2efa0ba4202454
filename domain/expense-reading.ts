/** Readings of suppliers' documents: checked before anybody sees them, and again before they are stored. */
import { roundMoney } from './money.ts'
import { line, priceIn } from './scanned-dishes.ts'
import { writtenDay } from './written-day.ts'

export interface ExpenseReading {
  proveedor: string
  nif: string
  /** "YYYY-MM-DD"; null when none could be read, or none that can be true. */
  fecha: string | null
  base_4: number
  base_10: number
  base_21: number
  iva_4: number
  iva_10: number
  iva_21: number
  total: number
  lineas: ExpenseLine[]
}

export interface ExpenseLine {
  producto: string
  cantidad: number
  unidad: string
  /** Of one unit, discounts taken off. */
  precio_unitario: number
  total: number
  iva_pct: number
}

const mostLines = 300

/** `today` is the restaurant's: nobody has a document of tomorrow. */
export const expenseReading = (read: Record<string, unknown>, today: string): ExpenseReading => ({
  proveedor: line(read.proveedor, 150),
  nif: line(read.nif, 30),
  fecha: dayIn(read.fecha, today),
  base_4: money(read.base_4),
  base_10: money(read.base_10),
  base_21: money(read.base_21),
  iva_4: money(read.iva_4),
  iva_10: money(read.iva_10),
  iva_21: money(read.iva_21),
  total: money(read.total),
  lineas: (Array.isArray(read.lineas) ? read.lineas : []).flatMap(lineIn).slice(0, mostLines),
})

function lineIn(read: Record<string, unknown> | null): ExpenseLine[] {
  const producto = line(read?.producto, 150)
  if (!read || !producto) return []
  return [
    {
      producto,
      cantidad: roundMoney(amountIn(read.cantidad), 3),
      unidad: line(read.unidad, 20),
      // of a gram or a napkin it has more decimals than money has
      precio_unitario: roundMoney(amountIn(read.precio_unitario), 4),
      total: money(read.total),
      iva_pct: money(read.iva_pct),
    },
  ]
}

const money = (given: unknown) => roundMoney(amountIn(given))

/** Refunds to the restaurant are negative. */
function amountIn(given: unknown): number {
  if (typeof given === 'string') return (priceIn(given) ?? 0) * (/^\s*[-−]|[-−]\s*$/.test(given) ? -1 : 1)
  return typeof given === 'number' ? (priceIn(Math.abs(given)) ?? 0) * Math.sign(given) : 0
}

function dayIn(given: unknown, today: string): string | null {
  const day = typeof given === 'string' ? writtenDay(given) : null
  return day && day >= '2000-01-01' && day <= today ? day : null
}
