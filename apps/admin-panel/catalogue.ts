/** The restaurant's menu and kitchen as several views read them. Each list is replaced whole by its `load`. */
import type { Rows } from '../../domain/rows.ts'
import { backendClient } from '../shared/backend/index.ts'
import { newList } from '../shared/kit/index.ts'
import { page } from './state.ts'

export type Category = Rows['categorias']
export type Product = Rows['productos']
export type ModifierGroup = Rows['modificadores']
export type Station = Rows['kds_stations']

export const categories = newList<Category>({
  read: () =>
    backendClient
      .from('categorias')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('orden')
      .order('nombre'),
})

/** By name, as they are offered for a choice; their own tab shows them in the order in which they were dragged. */
export const products = newList<Product>({
  read: () => backendClient.from('productos').select().eq('local_id', page.adminLocalId).byName(),
  words: ({ nombre, descripcion }) => [nombre, descripcion],
  orders: { '': (one, other) => (one.orden ?? atTheEnd) - (other.orden ?? atTheEnd) },
  perPage: 36,
})

const atTheEnd = 9999

export const modifierGroups = newList<ModifierGroup>({
  read: () => backendClient.from('modificadores').select().eq('local_id', page.adminLocalId).byName(),
})

export const stations = newList<Station>({
  read: () =>
    backendClient
      .from('kds_stations')
      .select()
      .eq('local_id', page.adminLocalId)
      .order('orden')
      .order('nombre'),
})

export const _loadMenuData = async () => {
  await Promise.all([categories, products, modifierGroups, stations].map(list => list.load()))
}
