/** The categories as a tree of two levels, and its changes: shown at once, stored one after the other. */
import type { Changes } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { BackendError } from '../../../shared/backend/request.ts'
import { redraw } from '../../../shared/draw.ts'
import { confirmDelete } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { _loadMenuData, type Category, categories, products } from '../../catalogue.ts'

const all = () => categories.rows ?? []
export const roots = () => all().filter(({ parent_id }) => !parent_id)
export const childrenOf = ({ id }: Category) => all().filter(({ parent_id }) => parent_id === id)

/** Sub-categories stand under their root, wherever their number would put them. */
const inTree = () => roots().flatMap(root => [root, ...childrenOf(root)])

// ---------------------------------------------------------------- changes

let last: Promise<unknown> = Promise.resolve()
let waiting = 0

/** What is refused is told, and the tree stands again as it is stored. */
function store(write: () => PromiseLike<{ error: BackendError | null }>, trouble = 'Error') {
  waiting++
  const written = last.then(write).then(async ({ error }) => {
    waiting--
    if (error) showToast(`${trouble}: ${error.message}`, 'error', 6000)
    // what has been changed since would go back for a moment
    if (!waiting) await categories.load()
    return !error
  })
  last = written
  return written
}

export function changeCategory(id: string, changes: Changes['categorias'], trouble?: string) {
  categories.rows = all().map(one => (one.id === id ? { ...one, ...changes } : one))
  redraw()
  return store(() => backendClient.from('categorias').update(changes).eq('id', id), trouble)
}

/** Whether it may go there is for the database to say: until then it stays where it is. */
export const _updateCatParent = (id: string, parent: string) =>
  store(() =>
    backendClient
      .from('categorias')
      .update({ parent_id: parent || null })
      .eq('id', id),
  )

/** `ids` are siblings in their new order. */
export function sortSiblings(ids: string[]) {
  const moved = ids.flatMap(id => all().find(one => one.id === id) ?? [])
  let next = 0
  categories.rows = all().map(one => (ids.includes(one.id) ? moved[next++] : one))
  redraw()
  const order = inTree().map(({ id }) => id)
  return store(() => backendClient.rpc('guardar_orden', { p_tabla: 'categorias', p_ids: order }))
}

export async function _deleteCategory(category: Category) {
  if (!(await confirmDelete(whatIsLost(category)))) return
  await store(() => backendClient.from('categorias').delete().eq('id', category.id))
  await _loadMenuData()
}

function whatIsLost(category: Category) {
  const dishes = (products.rows ?? []).filter(({ categoria_id }) => categoria_id === category.id).length
  const children = childrenOf(category).map(({ nombre }) => nombre)
  return [
    '¿Eliminar esta categoría? Los platos asociados quedarán sin categoría.',
    dishes && `«${category.nombre}» tiene ${dishes === 1 ? 'un plato' : `${dishes} platos`}.`,
    children.length && `Sus subcategorías pasarán a ser categorías raíz: ${children.join(', ')}.`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
