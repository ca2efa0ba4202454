/** Prices of order lines. */
import { roundMoney, sumMoney } from '../money.ts'
import type { OrderLine } from './order-line.ts'

export const unitPrice = (line: OrderLine) => line.precio_unitario ?? line.precio ?? line.precio_base ?? 0

export const quantityOf = (line: OrderLine) => line.cantidad || 1

export const lineAmount = (line: OrderLine, decimals = 2) =>
  roundMoney(unitPrice(line) * quantityOf(line), decimals)

/** A line that is still to be paid: neither cancelled nor paid on its own. */
export const isOwed = (line: OrderLine) =>
  line.estado_item !== 'cancelado' && !line.pagado_el && !line._cancelled

/**
 * The unpaid total of these lines. The total of an order is worked out by the database; this is for what it has not stored yet.
 */
export const totalOf = (lines: OrderLine[], decimals = 2) =>
  sumMoney(
    lines.filter(isOwed).map(line => lineAmount(line, decimals)),
    decimals,
  )

/** Grams that make one weight unit. */
const unitWeight: Record<string, number> = { kg: 1000, '100g': 100, g: 1 }

/** The price of a product sold by weight. */
export function weighedPrice(
  product: { precio_por_kg?: number | null; unidad_peso?: string | null },
  grams: number,
  decimals = 2,
) {
  return roundMoney(
    (grams / (unitWeight[product.unidad_peso ?? 'kg'] ?? 1000)) * (product.precio_por_kg ?? 0),
    decimals,
  )
}
