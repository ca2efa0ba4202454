/** Quick steps in the list: sold out and back, another order, gone. They show at once, and go back if they are refused. */
import { backendClient } from '../../../shared/backend/index.ts'
import type { Answer } from '../../../shared/backend/rows.ts'
import { redraw } from '../../../shared/draw.ts'
import { deleteRow } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { type Category, categories, type Product, products } from '../../catalogue.ts'
import { reordered } from './reordered.ts'
import { isShown } from './shown.ts'

let last: PromiseLike<unknown> = Promise.resolve()

/** Steps are stored in the order in which they were taken. */
async function step<Row>(
  list: { rows: Row[] | null; load: () => Promise<void> },
  rows: Row[],
  store: () => PromiseLike<Answer<unknown>>,
) {
  const before = list.rows
  list.rows = rows
  redraw()
  const own = last.then(store)
  last = own
  const { error } = await own
  if (!error) {
    if (last !== own) return
    // a reading from before the step has shown the old state again, or is about to
    if (list.rows === rows) list.rows = [...rows]
    else await list.load()
    return
  }
  showToast(`Error: ${error.message}`, 'error', 6000)
  list.rows = before
  redraw()
  await list.load()
}

export const toggleProductActive = (id: string, activo: boolean) =>
  step(
    products,
    (products.rows ?? []).map(product => (product.id === id ? { ...product, activo } : product)),
    () => backendClient.from('productos').update({ activo }).eq('id', id),
  )

export const deleteProduct = (id: string) =>
  deleteRow('productos', id, '¿Estás seguro de eliminar este producto?', products)

// ---------------------------------------------------------------- order

/** `dragged` are the ids of the page on the screen; the other pages of the category keep their places. */
export function moveProducts(dragged: string[]) {
  const compare = products.orders?.[''] ?? undefined
  const ids = reordered(
    (products.rows ?? [])
      .filter(isShown())
      .sort(compare)
      .map(({ id }) => id),
    dragged,
  )
  const places = new Map(ids.map((id, orden) => [id, orden]))
  return step<Product>(
    products,
    (products.rows ?? []).map(row => ({ ...row, orden: places.get(row.id) ?? row.orden })),
    () => backendClient.rpc('guardar_orden', { p_tabla: 'productos', p_ids: ids }),
  )
}

export const moveCategories = (ids: string[]) =>
  step<Category>(
    categories,
    ids.flatMap(id => categories.rows?.find(category => category.id === id) ?? []),
    () => backendClient.rpc('guardar_orden', { p_tabla: 'categorias', p_ids: ids }),
  )
