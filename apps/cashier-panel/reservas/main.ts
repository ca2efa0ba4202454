/**
 * The restaurant's bookings, for whoever answers the telephone at the till. Start-up, in the order it happens. Where things
 * are:
 *
 *   header.ts, side-panel.ts  the day's figures and switches; the calendar (calendar.ts) and who waits (waiting-list.ts)
 *   day-list.ts, card.ts      the bookings of the day, and what can be done with one (actions.ts)
 *   history.ts                those that came to nothing
 *   form/                     writes a booking down, or changes it
 *
 * data.ts reads and follows the bookings, state.ts holds what the page remembers, view.ts draws it.
 */
import '../../shared/update-detector.ts'
import { fetchData, followChanges } from '../../shared/dining-room/data.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw, startDrawing } from '../../shared/draw.ts'
import { toggleFullScreen } from '../../shared/full-screen.ts'
import { publish } from '../../shared/handlers.ts'
import { ownRestaurant } from '../../shared/own-restaurant.ts'
import { openStaffPage } from '../../shared/staff-page.ts'
import { showToast } from '../../shared/toast.ts'
import { showPrintFailures } from '../printing/failures.ts'
import { followUnprinted } from '../printing/unprinted.ts'
import {
  cancelarReserva,
  cancelWaitlist,
  checkInWaitlist,
  confirmarReserva,
  noShowReserva,
  notifyWhatsApp,
  sendWhatsAppReminder,
  sentarReserva,
  volverPendienteReserva,
} from './actions.ts'
import { closeCardMenu, editReserva, toggleCardMenu } from './card.ts'
import { followBookings, followClock, readRestaurant, showDay } from './data.ts'
import { toggleSentadas } from './header.ts'
import { switchTab } from './history.ts'
import { now, page, recallServices } from './state.ts'
import { view } from './view.ts'

publish({
  switchTab,
  toggleSentadas,
  toggleCardMenu,
  toggleFullScreen,
  editReserva,
  confirmarReserva,
  sentarReserva,
  volverPendienteReserva,
  noShowReserva,
  cancelarReserva,
  sendWhatsAppReminder,
  notifyWhatsApp,
  checkInWaitlist,
  cancelWaitlist,
})

startDrawing(view)
const session = await openStaffPage({ branded: false })
await startBookings()

async function startBookings() {
  restaurant.id = await ownRestaurant(session, () => showToast('Reconectando…', 'note', 3000))
  if (!restaurant.id) {
    page.start = 'none'
    return redraw()
  }
  await readRestaurant()
  recallServices()
  const today = now().date
  page.month = today.slice(0, 7)
  page.start = 'running'
  showDay(today)
  followBookings()
  followClock()
  addEventListener('click', closeCardMenu)
  addEventListener('keydown', ({ key }) => key === 'Escape' && closeCardMenu())
  // the menu lies over its card, which would go away under it
  addEventListener('scroll', closeCardMenu, { capture: true, passive: true })
  printForKitchen()
}

/** The kitchen gets its tickets from whichever page of the till is open. */
async function printForKitchen() {
  await fetchData()
  followChanges('reservas-kitchen', 30_000)
  followUnprinted()
  showPrintFailures()
}
