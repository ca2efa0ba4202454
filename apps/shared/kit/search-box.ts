/** What somebody looks for, wherever something can be found. */
import { html, nothing } from 'lit-html'
import { icon } from '../icon.ts'

interface SearchBox {
  search: string
  placeholder: string
  /** What it is called where the placeholder does not say it. */
  label?: string
  /** Called with each letter. */
  find: (typed: string) => unknown
  id?: string
  look?: string
  sign?: unknown
  /** The dialog begins with it, and what stands in it is typed over. */
  isFirst?: boolean
}

export const searchBox = ({
  search,
  placeholder,
  label = placeholder,
  find,
  id,
  look = 'w-full',
  sign = icon('search', 'opacity-60'),
  isFirst = false,
}: SearchBox) => html`
  <label class="input text-base ${look}">
    ${sign}
    <input
      id=${id || nothing}
      type="search"
      placeholder=${placeholder}
      aria-label=${label}
      autocomplete="off"
      ?autofocus=${isFirst}
      .value=${search}
      @focus=${({ target }: Event) => isFirst && (target as HTMLInputElement).select()}
      @input=${({ target }: Event) => find((target as HTMLInputElement).value)}
    />
  </label>`
