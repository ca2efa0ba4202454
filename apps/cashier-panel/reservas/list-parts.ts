/** Parts that the lists of bookings share. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../domain/fold.ts'
import { isInPhone } from '../../shared/customer-search.ts'
import { icon } from '../../shared/icon.ts'
import type { Booking } from './data.ts'
import { page } from './state.ts'

/** By a part of the name or of the phone. */
export function isSearched({ nombre_cliente, telefono_cliente }: Booking) {
  // Trimmed, so a space typed before or after the name does not hide anyone.
  const words = page.search.trim()
  // One match of the three is enough. An empty search lets every booking through, since any text
  // includes the empty one, and a missing name or phone counts as empty text.
  return (
    fold(nombre_cliente ?? '').includes(fold(words)) ||
    (telefono_cliente ?? '').includes(words) ||
    isInPhone(telefono_cliente, words)
  )
}

/**
 * Inner min() lets a column shrink to the full width where less than 14rem is there, so cards do
 * not stick out.
 */
export const grid = 'grid grid-cols-[repeat(auto-fill,minmax(min(14rem,100%),1fr))] gap-3'

export const nothingHere = (words: string, more = '') => html`
  <div class="grid justify-items-center gap-2 px-6 py-20 text-center">
    ${icon('event_busy', 'text-5xl opacity-50')}
    <p class="text-lg font-medium">${words}</p>
    ${more ? html`<p class="opacity-75">${more}</p>` : nothing}
  </div>`

/**
 * `again` is the click listener itself, so it is called with the event and its result is ignored.
 */
export const unread = (failure: string, again: () => unknown) => html`
  <div class="grid justify-items-center gap-3 px-6 py-20 text-center" role="alert">
    ${icon('cloud_off', 'text-5xl opacity-50')}
    <p class="text-lg font-medium">No se han podido leer las reservas.</p>
    <p class="opacity-75">${failure}</p>
    <button class="btn btn-lg bg-base-100" @click=${again}>Reintentar</button>
  </div>`

/**
 * A constant, as nothing in it varies. It reads `grid` while the module loads, so it has to stay
 * below it.
 */
export const skeletons = html`<p class="sr-only" role="status">Cargando...</p>
  <div class="${grid} pt-4">${Array.from({ length: 8 }, () => html`<div class="skeleton h-36"></div>`)}</div>`
