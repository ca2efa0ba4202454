/** The menu as it is shown: the categories with their dishes, and which of them a search finds. */
import { fold } from '../../../domain/fold.ts'
import { groupBy } from '../../../domain/group-by.ts'
import type { Category, Product } from '../state.ts'

export interface ShownCategory {
  id: string
  nombre: string
  /** Its own dishes first, then those of its sub-categories under their names. */
  groups: { id: string; nombre: string | null; products: Product[] }[]
}

/** Without the dishes that are served in set menus only, and without the categories that hold nothing else. */
export function shownCategories(categories: Category[], products: Product[]): ShownCategory[] {
  const dishes = groupBy(
    products.filter(({ solo_menus }) => !solo_menus),
    ({ categoria_id }) => categoria_id,
  )
  return categories
    .filter(({ parent_id }) => !parent_id)
    .map(({ id, nombre }) => ({
      id,
      nombre,
      groups: [
        { id, nombre: null, products: dishes.get(id) ?? [] },
        ...categories
          .filter(({ parent_id }) => parent_id === id)
          .map(part => ({ id: part.id, nombre: part.nombre, products: dishes.get(part.id) ?? [] })),
      ].filter(group => group.products.length),
    }))
    .filter(({ groups }) => groups.length)
}

/** Whether a dish is found by what the diner reads of it, whatever the capitals and accents. An empty text finds all. */
export function finder(text: string) {
  const wanted = fold(text.trim())
  return ({ nombre, descripcion }: Product) => !wanted || fold(`${nombre}\n${descripcion}`).includes(wanted)
}
