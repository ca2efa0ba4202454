/** The menu as the order view walks through it. */
import { groupBy } from '../../../domain/group-by.ts'
import { derived } from '../../shared/derived.ts'
import { redraw } from '../../shared/draw.ts'
import type { Category, Product } from '../records.ts'
import { page } from '../state.ts'

interface MenuTree {
  roots: Category[]
  /** Sub-categories by their category. */
  children: Map<string, Category[]>
  /** Products that can be ordered on their own, by category. */
  offered: Map<string, Product[]>
}

export const menuTree = derived(
  () => [page.categories, page.products],
  (categories, products): MenuTree => ({
    roots: categories.filter(category => !category.parent_id),
    children: groupBy(categories, category => category.parent_id),
    offered: groupBy(products, product =>
      product.activo === false || product.solo_menus ? null : product.categoria_id,
    ),
  }),
)

export const categoryOf = (id: string | null) => page.categories.find(category => category.id === id)

/** The sub-category that is open; none once it has left the category shown. */
export const openSubcategory = () =>
  page.categoryId
    ? menuTree()
        .children.get(page.categoryId)
        ?.find(({ id }) => id === page.subcategoryId)
    : undefined

// ---------------------------------------------------------------- walking through it

export function switchCategory(id: string) {
  page.categoryId = id
  showSubcategory(null)
}

export const setWaiterSubcategory = (id: string) => showSubcategory(id)
export const clearWaiterSubcategory = () => showSubcategory(null)

function showSubcategory(id: string | null) {
  page.subcategoryId = id
  redraw()
  requestAnimationFrame(() =>
    document
      .getElementById(`category-${page.categoryId}`)
      ?.scrollIntoView({ behavior: 'smooth', block: 'nearest', inline: 'center' }),
  )
}
