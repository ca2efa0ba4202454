/** The menu as the order view walks through it. Worked out once for each load, not for each drawing. */
import type { Category, Product } from './records.ts'
import { page } from './state.ts'

interface MenuTree {
  roots: Category[]
  /** Sub-categories by their category. */
  children: Map<string, Category[]>
  /** Products that can be ordered on their own, by category. */
  offered: Map<string, Product[]>
}

let read: { categories: Category[]; products: Product[]; tree: MenuTree } | undefined

export function menuTree(): MenuTree {
  const { categories, products } = page
  if (read?.categories !== categories || read.products !== products) {
    const tree = {
      roots: categories.filter(category => !category.parent_id),
      children: groupBy(categories, category => category.parent_id),
      offered: groupBy(products, product =>
        product.activo === false || product.solo_menus ? null : product.categoria_id,
      ),
    }
    read = { categories, products, tree }
  }
  return read.tree
}

function groupBy<Item>(items: Item[], keyOf: (item: Item) => string | null) {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (!key) continue
    const group = groups.get(key)
    if (group) group.push(item)
    else groups.set(key, [item])
  }
  return groups
}

export const categoryOf = (id: string | null) => page.categories.find(category => category.id === id)

/** The sub-category that is open; none once it has left the category shown. */
export const openSubcategory = () =>
  page.categoryId
    ? menuTree()
        .children.get(page.categoryId)
        ?.find(({ id }) => id === page.subcategoryId)
    : undefined
