/** Filters for sales: one of a few kinds, or some words. */
import { icon } from '../icon.ts'
import { searchBox } from '../kit/search-box.ts'

export const saleTypes = { '': 'Todos', Mesa: 'Mesa', 'Para Llevar': 'Llevar', Domicilio: 'Delivery' }

interface Search {
  id?: string
  label: string
  placeholder: string
  sign?: string
  look?: string
  /** Asks the database, once the typing pauses. */
  find: () => unknown
}

/** The debounce of all search fields: nobody types into two at once. */
let typing = 0

export const salesSearch = (
  wish: { search: string },
  { id, label, placeholder, sign = 'search', look = 'sm:w-72', find }: Search,
) =>
  searchBox({
    search: wish.search,
    placeholder,
    label,
    find(typed) {
      wish.search = typed
      clearTimeout(typing)
      typing = window.setTimeout(find, 350)
    },
    id,
    look: `w-full ${look}`,
    sign: icon(sign, 'opacity-60'),
  })
