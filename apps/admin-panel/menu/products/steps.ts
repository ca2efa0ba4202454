/** Quick steps in the list of products: sold out and back, another order, gone. */
import { backendClient } from '../../../shared/backend/index.ts'
import { deleteRow } from '../../../shared/kit/index.ts'
import { found } from '../../../shared/kit/list.ts'
import { categories, products } from '../../catalogue.ts'
import { changeAtOnce } from '../change-at-once.ts'
import { reordered } from './reordered.ts'
import { isShown } from './shown.ts'

export const toggleProductActive = (id: string, activo: boolean) =>
  changeAtOnce(
    products,
    (products.rows ?? []).map(product => (product.id === id ? { ...product, activo } : product)),
    () => backendClient.from('productos').update({ activo }).eq('id', id),
  )

export const deleteProduct = (id: string) =>
  deleteRow('productos', id, '¿Estás seguro de eliminar este producto?', products)

/** `dragged` are the ids of the page on the screen; the other pages of the category keep their places. */
export function moveProducts(dragged: string[]) {
  const all = found(products, isShown()).map(({ id }) => id)
  const ids = reordered(all, dragged)
  const places = new Map(ids.map((id, orden) => [id, orden]))
  return changeAtOnce(
    products,
    (products.rows ?? []).map(row => ({ ...row, orden: places.get(row.id) ?? row.orden })),
    () => backendClient.rpc('guardar_orden', { p_tabla: 'productos', p_ids: ids }),
  )
}

export const moveCategories = (ids: string[]) =>
  changeAtOnce(
    categories,
    ids.flatMap(id => categories.rows?.find(category => category.id === id) ?? []),
    () => backendClient.rpc('guardar_orden', { p_tabla: 'categorias', p_ids: ids }),
  )
