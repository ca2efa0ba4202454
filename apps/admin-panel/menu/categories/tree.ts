/** The categories as a tree of two levels, with optimistic updates: shown at once, stored one after the other. */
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

/**
 * A refused change is told, and the tree stands again as it is stored. It is not read after every change: an answer from
 * before the next one would take that back for a moment, and the keyboard would go on from there.
 */
function store(write: () => PromiseLike<{ error: BackendError | null }>, trouble = 'Error') {
  const written = last.then(write).then(({ error }) => {
    if (!error) return true
    showToast(`${trouble}: ${error.message}`, 'error', 6000)
    categories.load()
    return false
  })
  last = written
  return written
}

function show(id: string, changes: Changes['categorias']) {
  categories.rows = all().map(one => (one.id === id ? { ...one, ...changes } : one))
  redraw()
}

const write = (id: string, changes: Changes['categorias']) => () =>
  backendClient.from('categorias').update(changes).eq('id', id)

export function changeCategory(id: string, changes: Changes['categorias'], trouble?: string) {
  show(id, changes)
  return store(write(id, changes), trouble)
}

/** Whether it may go there is for the database to say: until then it stays where it is. */
export async function _updateCatParent(id: string, parent: string) {
  const parent_id = parent || null
  if (await store(write(id, { parent_id }))) show(id, { parent_id })
}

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
  // somebody else may have put more into it
  await _loadMenuData()
  if (!(await confirmDelete(whatIsLost(category)))) return
  await store(() => backendClient.from('categorias').delete().eq('id', category.id))
  // its dishes have none now
  await _loadMenuData()
}

function whatIsLost(category: Category) {
  const dishes = (products.rows ?? []).filter(({ categoria_id }) => categoria_id === category.id).length
  const children = childrenOf(category).map(({ nombre }) => nombre)
  return [
    '¿Eliminar esta categoría? Los platos asociados quedarán sin categoría.',
    dishes &&
      `«${category.nombre}» tiene ${dishes === 1 ? 'un plato' : `${dishes} platos`}. Sin categoría, un plato solo se encuentra con el buscador del comandero.`,
    children.length && `Sus subcategorías pasarán a ser categorías raíz: ${children.join(', ')}.`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
