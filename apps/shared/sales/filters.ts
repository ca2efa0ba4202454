/** What somebody looks for among the sales: one of a few kinds, or some words. */
import { html, nothing } from 'lit-html'
import { icon } from '../icon.ts'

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
) => html`
  <label class="input w-full text-base ${look}">
    ${icon(sign, 'opacity-60')}
    <input
      id=${id ?? nothing}
      type="search"
      placeholder=${placeholder}
      aria-label=${label}
      autocomplete="off"
      .value=${wish.search}
      @input=${({ target }: Event) => {
        wish.search = (target as HTMLInputElement).value
        clearTimeout(typing)
        typing = window.setTimeout(find, 350)
      }}
    />
  </label>`
