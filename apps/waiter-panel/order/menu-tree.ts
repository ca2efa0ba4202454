/** The menu as the order view walks through it. */
import { menuTree } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { page } from '../state.ts'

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
