/** One booking of the day, with the menu of what can be done with it. */
import { html, nothing } from 'lit-html'
import { notesWithoutMarks } from '../../../domain/bookings.ts'
import { redraw } from '../../shared/draw.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { showToast } from '../../shared/toast.ts'
import {
  cancelarReserva,
  canRemind,
  confirmarReserva,
  noShowReserva,
  sendWhatsAppReminder,
  sentarReserva,
  volverPendienteReserva,
} from './actions.ts'
import { type Booking, shownDay } from './data.ts'
import { openReservaForm } from './form/index.ts'
import { placesOf } from './places.ts'
import { page } from './state.ts'
import { lookOf } from './states.ts'

/**
 * The article and its three-dot button both call toggleCardMenu, so the whole card opens the menu.
 * The menu is drawn inside the article, and its clicks bubble through here too; toggleCardMenu
 * sorts them out.
 */
export function bookingCard(booking: Booking) {
  const { id, hora, estado, nombre_cliente, pax } = booking
  const [words, look] = lookOf(estado)
  const notes = notesWithoutMarks(booking.notas)
  // a colleague's step changes what can be done: no entry moves under the finger
  const isOpen = page.menu?.id === id && page.menu.estado === estado
  // The time is cut to five characters, so "21:30:00" is shown as "21:30".
  return html`<article
    class="card h-full cursor-pointer gap-1.5 border-2 bg-base-100 p-3 ${estado === 'pendiente' ? 'is-waiting border-warning/50' : 'border-base-300'}"
    aria-label="${hora.slice(0, 5)} ${nombre_cliente}"
    @click=${(event: Event) => toggleCardMenu(event, id)}
  >
    <header class="flex items-center justify-between gap-2">
      <time class="money text-2xl">${hora.slice(0, 5)}</time>
      <span class="badge badge-soft ${look} text-xs font-semibold">${words}</span>
    </header>
    <h3 class="line-clamp-2 text-lg leading-tight font-semibold wrap-anywhere">${nombre_cliente || 'Sin nombre'}</h3>
    ${notes ? html`<p class="line-clamp-2 text-sm text-warning wrap-anywhere" title=${notes}>${notes}</p>` : nothing}
    <footer class="mt-auto flex items-center gap-2">
      <span class="money flex items-center gap-1">${icon('group', 'text-base')} ${pax}</span>
      <span class="line-clamp-2 min-w-0 flex-1 text-sm leading-tight opacity-80">${placesOf(booking)}</span>
      ${canRemind(booking) ? iconButton('chat', 'Enviar recordatorio WhatsApp', () => sendWhatsAppReminder(id), 'text-success') : nothing}
      <button
        class="btn btn-ghost -mr-2 -ml-2 w-8 px-0 max-lg:w-11"
        aria-label="Acciones"
        aria-expanded=${isOpen}
        @click=${(event: Event) => toggleCardMenu(event, id)}
      >${icon('more_vert')}</button>
    </footer>
    ${isOpen ? menu(booking) : nothing}
  </article>`
}

// ---------------------------------------------------------------- the menu

/** A click anywhere else closes it; one on the menu or on a button of the card is meant for that alone. */
export function toggleCardMenu(event: Event, id: string) {
  const target = event.target as Element
  // Null when the click fell on the card itself. The three-dot button is its own currentTarget and
  // passes; the WhatsApp button, seen from the article, is not and is left to its own handler.
  const control = target.closest('button')
  if (target.closest('[role=menu]') || (control && control !== event.currentTarget)) return
  // A listener further out that closes the menu on clicks elsewhere would otherwise undo the step
  // below.
  event.stopPropagation()
  // Read from the day's rows at the click, not from what was drawn; a booking that has gone gives
  // an empty state.
  const estado = shownDay().get(id)?.estado ?? ''
  // The same test as in bookingCard. A menu opened while the booking was "pendiente" is no longer
  // drawn once it is "confirmada", so it counts as closed and the next click opens it anew instead
  // of seeming to do nothing.
  const isOpen = page.menu?.id === id && page.menu.estado === estado
  // The page holds a single menu, so opening one replaces that of another card. The place is
  // measured now and kept, and later redraws do not move the menu.
  page.menu = isOpen ? null : { id, estado, place: placeOver(target.closest('article') as Element) }
  redraw()
}

export function closeCardMenu() {
  // Spares a redraw for each call while no menu is open.
  if (!page.menu) return
  page.menu = null
  redraw()
}

/** Over the card, and whole within the window. */
function placeOver(card: Element) {
  // These are coordinates within the window, which is what the menu's fixed position expects.
  const { left, top, width } = card.getBoundingClientRect()
  // With a root size of 16px, 25rem are 400px: in a window 800px high a card at 650 gets its menu
  // at 400, one at 120 keeps 120. A menu that grows beyond 25rem needs a larger figure here.
  return `left:${left}px;width:${width}px;top:min(${top}px, 100dvh - 25rem)`
}

type Entry = [sign: string, words: string, use: (id: string) => unknown]

function menu(booking: Booking) {
  const { id, estado } = booking
  // A condition that fails leaves false in the list, filtered out before drawing. A "confirmada"
  // booking gets Editar, Sentar and Volver a Pendiente, and WhatsApp if canRemind agrees.
  const entries: (Entry | false)[] = [
    ['edit', 'Editar', editReserva],
    estado === 'pendiente' && ['check_circle', 'Confirmar', confirmarReserva],
    estado !== 'sentada' && ['event_seat', 'Sentar', sentarReserva],
    ['sentada', 'confirmada'].includes(estado) && ['undo', 'Volver a Pendiente', volverPendienteReserva],
    canRemind(booking) && ['chat', 'WhatsApp', sendWhatsAppReminder],
  ]
  // Offered in every state and set apart below the line; both steps ask before they change
  // anything.
  const last: Entry[] = [
    ['person_off', 'No Show', noShowReserva],
    ['cancel', 'Cancelar', cancelarReserva],
  ]
  // The menu closes first, so it does not stay open behind the question or form that the step may
  // bring. The id comes from the booking, not from page.menu, and survives the closing.
  const entry = ([sign, words, use]: Entry) => html`<li role="none">
    <button
      class="btn btn-ghost btn-lg w-full justify-start gap-3 text-base font-normal"
      role="menuitem"
      @click=${() => {
        closeCardMenu()
        use(id)
      }}
    >${icon(sign)} ${words}</button>
  </li>`
  return html`<ul
    class="fixed z-20 min-w-60 rounded-box border border-base-content/30 bg-base-100 p-1.5 shadow-2xl"
    style=${page.menu?.place ?? ''}
    role="menu"
    aria-label="Acciones"
  >
    <li class="truncate px-4 py-1 text-sm opacity-75" role="none">${booking.hora.slice(0, 5)} · ${booking.nombre_cliente || 'Sin nombre'}</li>
    ${entries.filter(one => one !== false).map(entry)}
    <li role="none"><hr class="my-1 border-base-300" /></li>
    ${last.map(entry)}
  </ul>`
}

/**
 * Looks the booking up again among those of the shown day, so the form starts from the latest row.
 * It may have left that day since the menu was drawn, hence the message.
 */
export function editReserva(id: string) {
  const booking = shownDay().get(id)
  if (booking) openReservaForm(booking)
  else showToast('Reserva no encontrada', 'error')
}
