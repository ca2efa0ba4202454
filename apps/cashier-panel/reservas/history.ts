/** The bookings that were cancelled, and those whose guests did not come. */
import { html } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { offStates } from '../../../domain/bookings.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { quoted } from '../../shared/backend/rows.ts'
import { phonePattern, spellings, typedDigits } from '../../shared/customer-search.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { type Booking, onBookings } from './data.ts'
import { grid, isSearched, nothingHere, skeletons, unread } from './list-parts.ts'
import { placesOf } from './places.ts'
import { page } from './state.ts'
import { lookOf } from './states.ts'

/**
 * `rows` is null until a reading has succeeded, and an empty array once one found nothing;
 * historyList tells the two apart. `failure` is about the latest reading only and is empty after a
 * good one.
 */
const past = { rows: null as Booking[] | null, failure: '' }

/** The last hundred, and of all the years those that are looked for. */
const readHistory = oneAtATime(async () => {
  // Nothing is sent yet: the query goes out when it is awaited below, which is why a condition can
  // still be added in between.
  let bookings = backendClient.from('reservas').select().eq('local_id', restaurant.id).in('estado', offStates)
  const words = page.search.trim()
  // The alternatives for name and phone form one group beside the conditions above, so a search
  // stays within this restaurant and these states.
  if (words) bookings = bookings.or(guestsLike(words))
  const { data, error } = await bookings
    .order('fecha', { ascending: false })
    .order('hora', { ascending: false })
    .limit(100)
  // A failed reading brings no data and leaves the earlier rows in place, so the list stays on the
  // screen instead of giving way to an error.
  if (data) past.rows = data
  past.failure = error?.message ?? ''
  redraw()
})

function guestsLike(words: string) {
  const digits = typedDigits(words)
  const names = spellings(words).map(name => `nombre_cliente.ilike.${quoted(name)}`)
  // join() without an argument puts commas between the parts, which is how `or` expects its
  // alternatives. Two spellings and a number give three conditions, any of which is enough;
  // without digits the phone is left out.
  return [...names, ...(digits ? [`telefono_cliente.ilike.${phonePattern(digits)}`] : [])].join()
}

// Changes are passed over while the other tab is open, since switchTab reads again on the way in.
onBookings(() => page.tab === 'historial' && readHistory())

/**
 * The search is stored first because readHistory takes it from page.search, not from an argument.
 * The redraw does not wait for the answer: rows already held are narrowed at once, and the reading
 * draws again when it ends.
 */
export function searchBookings(search: string) {
  page.search = search
  if (page.tab === 'historial') readHistory()
  redraw()
}

export function switchTab(name: string) {
  // Takes any string, as it is also published by name; whatever is not 'reservas' opens the
  // history.
  page.tab = name === 'reservas' ? name : 'historial'
  if (page.tab === 'historial') readHistory()
  redraw()
}

export function historyList() {
  // The error with its retry button appears only if no reading has ever succeeded. With neither
  // rows nor an error, the first answer is still on its way.
  if (!past.rows) return past.failure ? unread(past.failure, readHistory) : skeletons
  // Filtered here as well, because the rows may still belong to the search before this one.
  const shown = past.rows.filter(isSearched)
  if (!shown.length)
    return nothingHere('No hay historial de reservas', 'Las reservas canceladas y no-shows aparecerán aquí')
  return html`<ul class="${grid} pt-4">${repeat(
    shown,
    ({ id }) => id,
    booking => html`<li class="min-w-0">${card(booking)}</li>`,
  )}</ul>`
}

/**
 * The time loses its seconds, '21:30:00' becoming '21:30', and an empty one is shown as '--:--'.
 */
function card(booking: Booking) {
  const [words, look] = lookOf(booking.estado)
  return html`<article class="card h-full gap-1.5 border-2 border-base-300 bg-base-100 p-3" aria-label="${booking.fecha} ${booking.nombre_cliente}">
    <header class="flex items-center justify-between gap-2">
      <time class="money text-sm">${booking.fecha}</time>
      <span class="badge badge-soft ${look} text-xs font-semibold">${words}</span>
    </header>
    <h3 class="line-clamp-2 text-lg leading-tight font-semibold wrap-anywhere">${booking.nombre_cliente || 'Sin nombre'}</h3>
    <footer class="mt-auto flex items-center gap-3">
      <span class="money">${booking.hora.slice(0, 5) || '--:--'}</span>
      <span class="money flex items-center gap-1">${icon('group', 'text-base')} ${booking.pax}</span>
      <span class="min-w-0 flex-1 truncate opacity-80">${placesOf(booking)}</span>
    </footer>
  </article>`
}
