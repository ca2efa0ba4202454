/** What somebody looks for among the sales: one of a few kinds, or some words. */
import { html } from 'lit-html'
import { icon } from '../icon.ts'
import { searchBox } from '../kit/search-box.ts'

export const saleTypes = { '': 'Todos', Mesa: 'Mesa', 'Para Llevar': 'Llevar', Domicilio: 'Delivery' }

/** One of a few, side by side. */
export const tabButtons = <Key extends string>(
  label: string,
  options: Record<Key, string>,
  chosen: Key,
  choose: (key: Key) => unknown,
) => html`<div class="tabs tabs-box max-w-full flex-nowrap overflow-x-auto bg-base-300/60" role="group" aria-label=${label}>
  ${(Object.keys(options) as Key[]).map(
    key => html`<button
      class="tab shrink-0 text-base-content ${key === chosen ? 'tab-active font-semibold' : ''}"
      aria-pressed=${key === chosen}
      @click=${() => choose(key)}
    >${options[key]}</button>`,
  )}
</div>`

interface Search {
  id?: string
  label: string
  placeholder: string
  sign?: string
  look?: string
  /** Asks the database, once the typing pauses. */
  find: () => unknown
}

/** One for all: nobody types into two fields at once. */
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
