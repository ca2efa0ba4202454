/** The whole page: the way back to the till, the calendar, and the bookings of the day. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { addressOf } from '../../shared/panels.ts'
import { bookingsList } from './day-list.ts'
import { header, newBooking } from './header.ts'
import { sidePanel } from './side-panel.ts'
import { page } from './state.ts'

export const view = () => html`
  <div class="flex h-dvh max-lg:flex-col-reverse">
    ${rail()} ${sidePanel()}
    <main class="flex min-h-0 min-w-0 flex-1 flex-col" aria-busy=${page.start === 'loading'}>
      ${header()} ${bookingsList()}
    </main>
  </div>`

/** On a phone it lies at the foot, where the thumb is. */
const rail = () => html`
  <nav class="flex shrink-0 gap-1 bg-neutral p-1.5 pb-[max(.375rem,env(safe-area-inset-bottom))] text-neutral-content lg:w-18 lg:flex-col" aria-label="Paneles">
    <a class="${entry} hover:bg-white/10" href=${addressOf('cashier-panel')}>${icon('table_restaurant')} Salón</a>
    <a class="${entry} bg-primary text-primary-content max-lg:hidden" aria-current="page">${icon('event')} Reservas</a>
    ${newBooking('h-14 flex-1 lg:hidden')}
  </nav>`

const entry =
  'flex h-15 min-w-15 flex-col items-center justify-center gap-0.5 rounded-field text-xs leading-tight'
