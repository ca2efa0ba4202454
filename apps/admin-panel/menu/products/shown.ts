/** Which products the tab shows, and which of them are selected. */
import { redraw } from '../../../shared/draw.ts'
import { categories, type Product, products } from '../../catalogue.ts'

export const shown = {
  /** "all", "solo_menus" for those that only set menus offer, "sin_categoria", or the id of a category. */
  filter: 'all',
}

export function showOnly(filter: string) {
  shown.filter = filter
  products.page = 0
  redraw()
}

/** Handsets and guests list dishes by category: those without one are found by searching only. */
export const withoutCategory = () =>
  (products.rows ?? []).filter(({ categoria_id, solo_menus }) => !categoria_id && !solo_menus).length

/** The filter in force: what it shows may be gone since it was chosen. */
export function filterNow() {
  const { filter } = shown
  const isThere =
    filter === 'sin_categoria'
      ? withoutCategory() > 0
      : filter === 'solo_menus' || categories.rows?.some(({ id }) => id === filter)
  return isThere ? filter : 'all'
}

export function isShown() {
  const filter = filterNow()
  if (filter === 'solo_menus') return ({ solo_menus }: Product) => solo_menus
  const category = filter === 'sin_categoria' ? null : filter
  return ({ solo_menus, categoria_id }: Product) =>
    !solo_menus && (filter === 'all' || categoria_id === category)
}

/** All products together have no order of their own: it is that of each category. */
export const inOwnOrder = () => filterNow() !== 'all'

// ---------------------------------------------------------------- the selection

/** Ids, also of products that the filter hides. */
const selection = new Set<string>()

export const isSelected = ({ id }: Product) => selection.has(id)

/** Products that somebody else has deleted meanwhile are not selected any more. */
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
