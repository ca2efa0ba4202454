/** The menu as the order view walks through it. */
import { categoryOf, menuTree, restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { page, setMenusCategory } from '../state.ts'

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

export function beginMenu() {
  page.categoryId = (menuTree().roots[0] ?? restaurant.categories[0])?.id ?? null
  page.subcategoryId = null
}

/** The category shown may go, or move into another, while an order is taken. */
export function stayInMenu() {
  if (!page.categoryId || page.categoryId === setMenusCategory) return
  const category = categoryOf(page.categoryId)
  if (!category) beginMenu()
  else if (category.parent_id)
    Object.assign(page, { categoryId: category.parent_id, subcategoryId: category.id })
}

export const setWaiterSubcategory = (id: string) => showSubcategory(id)
export const clearWaiterSubcategory = () => showSubcategory(null)

function showSubcategory(id: string | null) {
  page.subcategoryId = id
  redraw()
  requestAnimationFrame(() => {
    document.getElementById('product-grid')?.scrollTo(0, 0)
    document
      .getElementById(`category-${page.categoryId}`)
      ?.scrollIntoView({ behavior: 'smooth', block: 'nearest', inline: 'center' })
  })
}
