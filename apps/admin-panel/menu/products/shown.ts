/** Which products the tab shows, and which of them are selected. */
import { redraw } from '../../../shared/draw.ts'
import { categories, type Product, products } from '../../catalogue.ts'

export const shown = {
  /** "all", "solo_menus" for those that only set menus offer, or the id of a category. */
  filter: 'all',
}

export function showOnly(filter: string) {
  shown.filter = filter
  products.page = 0
  redraw()
}

/** The filter in force: a category may have been deleted since it was chosen. */
export const filterNow = () =>
  shown.filter === 'solo_menus' || categories.rows?.some(({ id }) => id === shown.filter)
    ? shown.filter
    : 'all'

export function isShown() {
  const filter = filterNow()
  if (filter === 'solo_menus') return ({ solo_menus }: Product) => solo_menus
  return ({ solo_menus, categoria_id }: Product) =>
    !solo_menus && (filter === 'all' || categoria_id === filter)
}

/** All products together have no order of their own: it is that of each category. */
export const inOwnOrder = () => filterNow() !== 'all'

// ---------------------------------------------------------------- the selection

/** Ids, also of products that the filter hides. */
const selection = new Set<string>()

export const isSelected = ({ id }: Product) => selection.has(id)

/** What somebody else has deleted meanwhile is not selected any more. */
export const selected = () => (products.rows ?? []).filter(isSelected)

export function select({ id }: Product, on: boolean) {
  if (on) selection.add(id)
  else selection.delete(id)
  redraw()
}

export function clearSelection() {
  selection.clear()
  redraw()
}
