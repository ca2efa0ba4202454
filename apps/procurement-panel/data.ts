/** Data of the pages: the restaurant's ingredients and suppliers. */
import type { Rows } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { newList } from '../shared/kit/index.ts'

export type Ingredient = Rows['ingredientes']

/**
 * Both lists read the id at the moment they load, so it has to be set before loadProcurementData.
 */
export const page = { restaurantId: '', restaurantName: 'Zantivo' }

export const suppliers = newList({
  read: () => backendClient.from('proveedores').select().eq('local_id', page.restaurantId).byName(),
})

/**
 * Undefined while the suppliers have not arrived, or when none matches; the words then take an
 * empty text.
 */
const supplierOf = ({ proveedor_id }: Ingredient) => suppliers.rows?.find(({ id }) => id === proveedor_id)

export const ingredients = newList({
  read: () => backendClient.from('ingredientes').select().eq('local_id', page.restaurantId).byName(),
  words: row => [
    row.nombre,
    row.categoria,
    row.unidad_compra,
    row.unidad_receta,
    stockOf(row),
    supplierOf(row)?.nombre ?? '',
  ],
})

export const loadProcurementData = () => Promise.all([ingredients.load(), suppliers.load()])

/**
 * Null shows a dash, while zero is a real stock: 0 and "kg" give "0 kg". Without a unit, trim
 * removes the space left over, so 3 gives "3".
 */
export const stockOf = ({ stock_actual, unidad_compra }: Ingredient) =>
  stock_actual === null ? '—' : `${stock_actual} ${unidad_compra ?? ''}`.trim()
