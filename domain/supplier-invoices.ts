/** The products on a supplier's invoice, and the prices that they bring to the restaurant's ingredients. */
import { fold } from './fold.ts'
import { groupBy } from './group-by.ts'
import { line } from './scanned-dishes.ts'

export interface InvoiceLine {
  name: string
  quantity: number
  /** Of one `unit`. */
  price: number
  unit: string
  subtotal: number
}

const mostLines = 300

/** An invoice's lines, checked before anybody sees them; null when they are no list of products. */
export function invoiceLines(read: unknown): InvoiceLine[] | null {
  if (!Array.isArray(read)) return null
  const lines = read.slice(0, mostLines).map(one => ({
    name: line(one?.name, 150),
    quantity: numberOf(one?.quantity),
    price: numberOf(one?.price),
    unit: purchaseUnit(line(one?.unit, 20)),
    subtotal: one?.subtotal,
  }))
  return lines.every(({ name, subtotal }) => name && Number.isFinite(subtotal)) ? lines : null
}

const numberOf = (given: unknown) => (typeof given === 'number' && Math.abs(given) < 1_000_000 ? given : 0)

// ---------------------------------------------------------------- units

const spellings = {
  Kg: /^(kgs?|kilos?|kilogramos?)\.?$/i,
  L: /^(l|lts?|litros?)\.?$/i,
  Ud: /^(uds?|un|unid|unidad(es)?)?\.?$/i,
}

/** "kg", "Kilos" and "Kg" are one unit. One that is not known stays as it is written. */
export const purchaseUnit = (written: string | null) =>
  Object.entries(spellings).find(([, spelling]) => spelling.test((written ?? '').trim()))?.[0] ??
  (written ?? '').trim()

/** The unit that recipes measure by, and how many of them are in one that is bought. */
export const recipeUnitOf = (bought: string) =>
  bought === 'Kg'
    ? { unidad_receta: 'g', factor_conversion: 1000 }
    : bought === 'L'
      ? { unidad_receta: 'ml', factor_conversion: 1000 }
      : { unidad_receta: 'Ud', factor_conversion: 1 }

// ---------------------------------------------------------------- into the catalogue

interface Known {
  id: string
  nombre: string
  unidad_compra: string | null
}

const isSameUnit = (one: string | null, other: string | null) =>
  fold(purchaseUnit(one)) === fold(purchaseUnit(other))

/** By their names, as invoices write them: in capitals and without accents. */
const asWritten = (name: string) => fold(name.trim())
export const ingredientsByName = <Ingredient extends Known>(catalogue: Ingredient[]) =>
  groupBy(catalogue, ({ nombre }) => asWritten(nombre))

/** Ingredients with the name of a bought product; first the one that is bought by the same unit. */
export const ingredientsNamed = <Ingredient extends Known>(
  known: Map<string, Ingredient[]>,
  name: string,
  unit: string | null,
) =>
  (known.get(asWritten(name)) ?? []).toSorted(
    (one, other) => +isSameUnit(other.unidad_compra, unit) - +isSameUnit(one.unidad_compra, unit),
  )

/** A line of an invoice as somebody has reviewed it. */
export interface ReviewedLine {
  /** Of the ingredient that it may become. */
  id: string
  line: InvoiceLine
  /** The ingredient that was chosen for it; empty for a new one. */
  ingredient: string
  /** The price that was typed; 0 for none. */
  price: number
}

/**
 * The ingredient whose price each line tells: the chosen one, else the one of that name, which may come from a line before it,
 * else a new one.
 */
export function ingredientsOf(lines: ReviewedLine[], catalogue: Known[]): Known[] {
  const known = ingredientsByName(catalogue)
  return lines.map(({ id, line, ingredient }) => {
    const found =
      catalogue.find(one => one.id === ingredient) ?? ingredientsNamed(known, line.name, line.unit)[0]
    if (found) return found
    const made = { id, nombre: line.name, unidad_compra: line.unit }
    known.set(asWritten(line.name), [made])
    return made
  })
}

/** The price of a box says nothing of the kilo. */
export const hasUnitOf = ({ unit }: Pick<InvoiceLine, 'unit'>, { unidad_compra }: Known) =>
  isSameUnit(unit, unidad_compra)

/**
 * An import's new ingredients, and new prices by the ids of those that are there. Without a price they keep theirs. An ingredient
 * that is in the catalogue twice, by one name and one unit, has one price.
 */
export function importOf(lines: ReviewedLine[], catalogue: Known[]) {
  const prices = new Map<string, number>()
  const ingredients = ingredientsOf(lines, catalogue)
  const known = ingredientsByName(catalogue)
  for (const [place, { line, price }] of lines.entries()) {
    const ingredient = ingredients[place]
    const worth = price || (hasUnitOf(line, ingredient) ? line.price : 0)
    if (!(worth > 0)) continue
    const { nombre, unidad_compra } = ingredient
    const same = ingredientsNamed(known, nombre, unidad_compra).filter(one =>
      isSameUnit(one.unidad_compra, unidad_compra),
    )
    for (const { id } of [ingredient, ...same]) prices.set(id, worth)
  }
  const isThere = (id: string) => catalogue.some(one => one.id === id)
  const added = [...new Set(ingredients)].filter(({ id }) => !isThere(id))
  return {
    added: added.map(({ id, nombre, unidad_compra }) => ({
      id,
      nombre,
      unidad_compra,
      ...recipeUnitOf(unidad_compra ?? ''),
      precio_referencia: prices.get(id) ?? 0,
    })),
    priced: [...prices].filter(([id]) => isThere(id)),
  }
}
