/** Finds a ticket by its number, however long ago it was. */
import { html, nothing } from 'lit-html'
import type { Sale } from '../../../../domain/sales/history.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { salesSearch } from '../../../shared/sales/filters.ts'
import { noSales, salesList } from '../../../shared/sales/list.ts'
import { managedIds } from '../../restaurants/list.ts'
import { placeOf } from '../place.ts'

/**
 * Holds the one ticket search of the closings section. The field writes to `ticket` and its `find`
 * starts the request, which redraws once to show that it is searching and once with the answer;
 * `searchResults` draws from the same object.
 */
const ticket = {
  search: '',
  /** Null while the answer is on its way. */
  found: null as Sale[] | null,
  failure: '',
}

export async function searchTicketByNumber(number: string) {
  Object.assign(ticket, { search: number, found: null, failure: '' })
  redraw()
  // A blank number has already emptied the state above, which hides the results; there is nothing
  // to ask.
  if (!number.trim()) return
  const { data, error } = await backendClient.rpc('buscar_ticket', {
    p_locales: managedIds(),
    p_numero: number,
  })
  // something else was typed since
  if (ticket.search !== number) return
  // With an error the data is null, which alone would read as still searching. That is why
  // `searchResults` asks for the failure first.
  Object.assign(ticket, { found: data, failure: error?.message ?? '' })
  redraw()
}

export const ticketSearch = () =>
  salesSearch(ticket, {
    id: 'cierres-ticket-search',
    label: 'Buscar ticket por su número',
    placeholder: 'Buscar ticket (ej: 001-2026/0107)',
    sign: 'receipt_long',
    look: 'sm:w-84',
    // Reads the number when the search starts, not when the field was drawn.
    find: () => searchTicketByNumber(ticket.search),
  })

export function searchResults() {
  const { search, found, failure } = ticket
  if (!search.trim()) return nothing
  return html`<div id="ticket-search-results" class="border-y border-base-300 bg-base-200/50" aria-live="polite">
    ${
      failure
        ? noSales(`Error al buscar: ${failure}`)
        : !found
          ? noSales('Buscando...')
          : found.length
            ? html`<h3 class="px-4 py-3 font-bold">Resultados (${found.length})</h3>${salesList(found, placeOf)}`
            : noSales(`No se encontraron facturas con "${search.trim()}"`)
    }
  </div>`
}
