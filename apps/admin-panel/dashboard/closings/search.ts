/** Finds a ticket by its number, however long ago it was. */
import { html, nothing } from 'lit-html'
import type { Sale } from '../../../../domain/sales/history.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { noSales, salesList } from '../../../shared/sales/list.ts'
import { managedIds } from '../../restaurants/list.ts'
import { placeOf } from '../place.ts'

const search = {
  typed: '',
  /** Null while the answer is on its way. */
  found: null as Sale[] | null,
  failure: '',
}
let waiting = 0

export async function searchTicketByNumber(number: string) {
  clearTimeout(waiting)
  Object.assign(search, { typed: number, found: null, failure: '' })
  redraw()
  if (!number.trim()) return
  const { data, error } = await backendClient.rpc('buscar_ticket', {
    p_locales: managedIds(),
    p_numero: number,
  })
  // something else was typed since
  if (search.typed !== number) return
  Object.assign(search, { found: data, failure: error?.message ?? '' })
  redraw()
}

export const searchField = () => html`
  <label class="input w-full text-base sm:w-84">
    ${icon('receipt_long', 'opacity-60')}
    <input
      id="cierres-ticket-search"
      type="search"
      placeholder="Buscar ticket (ej: 001-2026/0107)"
      aria-label="Buscar ticket por su número"
      autocomplete="off"
      .value=${search.typed}
      @input=${({ target }: Event) => {
        search.typed = (target as HTMLInputElement).value
        clearTimeout(waiting)
        waiting = window.setTimeout(() => searchTicketByNumber(search.typed), 400)
      }}
    />
  </label>`

export function searchResults() {
  const { typed, found, failure } = search
  if (!typed.trim()) return nothing
  return html`<div id="ticket-search-results" class="border-y border-base-300 bg-base-200/50" aria-live="polite">
    ${
      failure
        ? noSales(`Error al buscar: ${failure}`)
        : !found
          ? noSales('Buscando...')
          : found.length
            ? html`<h3 class="px-4 py-3 font-bold">Resultados (${found.length})</h3>${salesList(found, placeOf)}`
            : noSales(`No se encontraron facturas con "${typed.trim()}"`)
    }
  </div>`
}
