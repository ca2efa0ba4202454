/** Over the bookings: the day with its figures, the search, and what is begun from here. */
import { html, nothing } from 'lit-html'
import { figuresOf } from '../../../domain/booking-day.ts'
import { dayInWords } from '../../../domain/calendar.ts'
import { redraw } from '../../shared/draw.ts'
import { toggleFullScreen } from '../../shared/full-screen.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { searchBox } from '../../shared/kit/search-box.ts'
import { bookableTables, shownDay } from './data.ts'
import { openReservaForm } from './form/index.ts'
import { searchBookings, switchTab } from './history.ts'
import { openSidePanel } from './side-panel.ts'
import { page } from './state.ts'
import { toggleWaitlist } from './waiting-list.ts'

/**
 * Disabled until page.start is 'running', which main.ts sets only once the restaurant is known and
 * read, so no booking is begun before that. `look` decides at which width the button shows: the
 * header passes 'max-lg:hidden' and the rail in view.ts passes 'lg:hidden', so one of the two is
 * in sight at a time. Keep the two in step.
 */
export const newBooking = (look: string) => html`
  <button class="btn btn-primary btn-lg text-base ${look}" ?disabled=${page.start !== 'running'} @click=${() => openReservaForm()}>
    ${icon('add')} Nueva Reserva
  </button>`

/**
 * The date is written twice. Wide screens get a plain line, narrow ones a button that opens the
 * side panel as a dialog, because the panel itself is hidden below `lg`. Both read 'Cargando...'
 * while page.day is empty.
 */
export const header = () => html`
  <header class="flex flex-wrap items-center gap-2 px-4 pt-3">
    <div class="mr-auto min-w-0">
      <h1 class="text-xl leading-tight font-bold">Reservas</h1>
      <p class="first-letter:uppercase max-lg:hidden">${page.day ? dayInWords(page.day) : 'Cargando...'}</p>
      <button class="btn -ml-2 px-2 lg:hidden" @click=${openSidePanel}>
        ${icon('calendar_month')} ${page.day ? dayInWords(page.day) : 'Cargando...'}
      </button>
    </div>
    ${searchBox({
      search: page.search,
      placeholder: 'Buscar...',
      find: searchBookings,
      look: 'min-w-0 h-12 grow basis-28 lg:max-w-52 max-lg:order-last max-lg:basis-full',
      sign: icon('search', 'opacity-60 max-sm:hidden'),
    })}
    ${iconButton('fullscreen', 'Pantalla Completa', toggleFullScreen, 'size-12 max-lg:hidden')}
    <button class="btn btn-lg text-base max-lg:hidden" aria-pressed=${page.showsWaiting} @click=${toggleWaitlist}>
      ${icon('hourglass_top')} ${page.showsWaiting ? 'Cerrar Espera' : 'Lista Espera'}
    </button>
    ${newBooking('max-lg:hidden')}
    <span id="zv-topbar-slot"></span>
  </header>
  <div class="flex flex-wrap items-center gap-2 px-4 py-3">
    ${figures()}
    <nav class="flex gap-1 max-lg:w-full" aria-label="Listas">
      ${tab('reservas', 'Reservas')} ${tab('historial', 'Historial')}
      <button
        class="btn h-12 flex-1 whitespace-nowrap ${page.showsSeated ? 'btn-success btn-soft' : 'btn-ghost'}"
        aria-pressed=${page.showsSeated}
        @click=${toggleSentadas}
      >${page.showsSeated ? 'Ocultar Sentadas' : 'Ver Sentadas'}</button>
    </nav>
  </div>`

/**
 * `nothing` makes lit-html leave aria-current out altogether, where an empty or false value would
 * still be written. The type of `name` comes from page.tab, so a tab that the state does not know
 * fails the type check.
 */
const tab = (name: typeof page.tab, words: string) => html`
  <button
    class="btn h-12 flex-1 ${page.tab === name ? 'bg-base-300' : 'btn-ghost'}"
    aria-current=${page.tab === name ? 'page' : nothing}
    @click=${() => switchTab(name)}
  >${words}</button>`

/**
 * Used by the button above and also published by name in main.ts, so a new name has to be changed
 * in both places.
 */
export function toggleSentadas() {
  page.showsSeated = !page.showsSeated
  redraw()
}

/**
 * Counted anew at each drawing, so the figures follow the bookings without a copy that could grow
 * stale.
 */
function figures() {
  // While page.day is empty the day's bookings are not asked for, and the figures are taken over
  // an empty list. The list is passed on without applying the search or the lunch and dinner
  // switches, so typing a name does not change the totals.
  const day = figuresOf(page.day ? shownDay().all() : [], bookableTables())
  // Compared with null and not by truthiness: a `full` of 0 still reads '0% Cap.', and only null
  // leaves the place beside Pax blank.
  return html`<dl class="mr-auto flex gap-2 max-lg:w-full">
    ${figure('Reservas', day.bookings)}
    ${figure('Pax', day.pax, day.full === null ? '' : `${day.full}% Cap.`)}
    ${figure('Libre', day.freeSeats, `${day.freeTables} Libres`)}
  </dl>`
}

const figure = (name: string, value: number, more = '') => html`
  <div class="flex-auto rounded-box bg-base-100 px-2 py-1.5 lg:min-w-28 lg:px-3">
    <dt class="text-xs opacity-75">${name}</dt>
    <dd class="flex items-baseline gap-1 lg:gap-2">
      <span class="money text-2xl leading-tight">${value}</span>
      <span class="text-xs whitespace-nowrap opacity-75">${more}</span>
    </dd>
  </div>`
