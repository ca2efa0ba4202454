/** The search for a dish. While it is open, its field stands in the place of the categories. */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'

export const search = { isOpen: false, text: '' }

/** The field is there before it is seen: a phone shows its keys only for a field that gets the focus within the tap. */
export const searchField = () => html`
  <button
    class="btn btn-square btn-ghost ${search.isOpen ? 'hidden' : ''}"
    aria-label="Buscar platos"
    @click=${() => document.getElementById('search-input')?.focus()}
  >${icon('search', 'text-2xl')}</button>
  <div id="search-bar" class=${search.isOpen ? 'flex min-w-0 flex-1 items-center gap-1' : 'sr-only'} role="search">
    <input
      id="search-input"
      class="input h-11 min-w-0 flex-1 text-base [&::-webkit-search-cancel-button]:hidden"
      type="search"
      enterkeyhint="search"
      autocomplete="off"
      maxlength="60"
      placeholder="Buscar platos..."
      aria-label="Buscar platos..."
      tabindex=${search.isOpen ? 0 : -1}
      .value=${live(search.text)}
      @focus=${open}
      @input=${({ target }: Event) => find((target as HTMLInputElement).value)}
      @keydown=${({ key, target }: KeyboardEvent) => {
        if (key === 'Enter') (target as HTMLElement).blur()
        if (key === 'Escape') clearSearch()
      }}
    >
    ${search.isOpen ? iconButton('close', 'Cerrar la búsqueda', clearSearch) : ''}
  </div>`

function open() {
  search.isOpen = true
  redraw()
}

/** Found dishes begin right below the field. */
function find(text: string) {
  search.text = text
  redraw()
  document.getElementById('products-list')?.scrollIntoView({ behavior: 'instant' })
}

export function clearSearch() {
  Object.assign(search, { isOpen: false, text: '' })
  redraw()
}
