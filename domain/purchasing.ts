/** The kitchen's purchasing: who brings what, what runs out, and the messages with which it is ordered. */
import { shortDate } from './calendar.ts'
import { groupBy } from './group-by.ts'
import { sumMoney } from './money.ts'
import type { Rows } from './rows.ts'
import { momentOf } from './wall-clock.ts'

type Ingredient = Rows['ingredientes']
export type Supplier = Rows['proveedores']
export type OrderState = 'borrador' | 'enviado' | 'recibido'

/** A line of an order, with what it names. */
export type OrderLine = Rows['pedidos_lineas'] & {
  ingredientes: Pick<Ingredient, 'nombre' | 'unidad_medida'> | null
  proveedores: Pick<Supplier, 'nombre' | 'telefono'> | null
}

/** Something that could be ordered: an ingredient, or whatever else by its name. */
type Product = Pick<Rows['pedidos_lineas'], 'ingrediente_id' | 'producto_manual'>
export type Wanted = Product & Pick<Rows['pedidos_lineas'], 'proveedor_id' | 'cantidad' | 'unidad'>

const steps: OrderState[] = ['borrador', 'enviado', 'recibido']

export const stateAfter = (state: string): OrderState | undefined =>
  steps[steps.indexOf(state as OrderState) + 1]
export const stateBefore = (state: string): OrderState | undefined =>
  steps[steps.indexOf(state as OrderState) - 1]

// ---------------------------------------------------------------- an order

export const productOf = ({ ingredientes, producto_manual }: OrderLine) =>
  ingredientes?.nombre || producto_manual || 'Producto'

/** "2.5 kg" */
export const quantityOf = ({ cantidad, unidad, ingredientes }: OrderLine) =>
  `${cantidad} ${unidad || ingredientes?.unidad_medida || 'ud'}`

const noSupplier = 'Sin proveedor'

/** In the order of their first lines. */
export const bySupplier = (lines: OrderLine[]) =>
  [...groupBy(lines, line => line.proveedor_id ?? '')].map(([id, lines]) => ({
    id,
    name: lines[0].proveedores?.nombre ?? noSupplier,
    phone: lines[0].proveedores?.telefono ?? '',
    lines,
  }))

/** Prices are those of whole lines. */
export const estimateOf = (lines: OrderLine[], decimals?: number) =>
  sumMoney(
    lines.map(line => line.precio_estimado ?? 0),
    decimals,
  )

// ---------------------------------------------------------------- messages

const wordsOf = (line: OrderLine) =>
  `• ${productOf(line)}: ${quantityOf(line)}${line.notas ? ` (${line.notas})` : ''}`

const listOf = (lines: OrderLine[]) => lines.map(wordsOf).join('\n')

/** "5/3/2026" */
const dayOf = (now: Date) => shortDate(momentOf(now).date)

/** The order for one supplier. */
export const supplierMessage = (name: string, lines: OrderLine[], now: Date) =>
  `🛒 *PEDIDO - ${dayOf(now)}*\nProveedor: ${name}\n\n${listOf(lines)}`

/** The whole order, for the owner. `title` says whose it is. */
export function ownerMessage(title: string, lines: OrderLine[], now: Date) {
  const groups = [...groupBy(lines, line => line.proveedores?.nombre ?? noSupplier)]
  const parts = groups.map(([name, lines]) => `*${name}:*\n${listOf(lines)}`)
  return [`🛒 *${title} - ${dayOf(now)}*`, ...parts].join('\n\n')
}

// ---------------------------------------------------------------- what could be ordered

export const belowMinimum = (ingredients: Ingredient[]) =>
  ingredients.filter(
    ({ stock_actual, stock_minimo }) =>
      stock_actual !== null && stock_minimo !== null && stock_actual < stock_minimo,
  )

/** As much of an ingredient as is usual, from whom it usually comes. */
export const usualOrder = (ingredient: Ingredient): Wanted => ({
  ingrediente_id: ingredient.id,
  producto_manual: null,
  proveedor_id: ingredient.proveedor_id,
  cantidad: ingredient.cantidad_habitual || 1,
  unidad: ingredient.unidad_medida,
})

/** The same for all lines that order one thing, as `producto` in the database. */
const keyOf = ({ ingrediente_id, producto_manual }: Product) =>
  ingrediente_id ?? producto_manual?.trim().toLowerCase()

export function notYetIn<Wished extends Product>(order: OrderLine[], products: Wished[]) {
  const there = new Set(order.map(keyOf))
  return products.filter(product => !there.has(keyOf(product)))
}

/** Products ordered again and again, by name. The last order (`past`) counts more than what is usual. */
export function recurringProducts(ingredients: Ingredient[], past: Rows['pedidos_lineas'][]) {
  const names = new Map(ingredients.map(({ id, nombre }) => [id, nombre]))
  const usual = ingredients.filter(one => one.es_recurrente).map(usualOrder)
  return [...new Map([...usual, ...past].map(one => [keyOf(one), one])).values()]
    .map(({ ingrediente_id, producto_manual, proveedor_id, cantidad, unidad }) => ({
      nombre: (ingrediente_id ? names.get(ingrediente_id) : producto_manual) ?? '(sin nombre)',
      ...{ ingrediente_id, producto_manual, proveedor_id, cantidad, unidad },
    }))
    .sort((one, other) => one.nombre.localeCompare(other.nombre, 'es'))
}
