/** The booking page: a guest asks a restaurant for a table, in four steps. */
import { html, nothing } from 'lit-html'
import { takesGuestBookings } from '../../domain/bookings.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { paint } from '../shared/paint.ts'
import { card, phoneLink } from './card.ts'
import { contact, validateStep1 } from './contact.ts'
import { checkAvailability, loadRestaurant } from './data.ts'
import { changeMonth, dayAndTime, selectTime } from './day-and-time.ts'
import { details } from './details.ts'
import { submitReserva } from './send.ts'
import { now, page, type Restaurant } from './state.ts'
import { followHistory, goStep } from './steps.ts'
import { result, summary } from './summary.ts'

publish({ goStep, validateStep1, changeMonth, selectTime, checkAvailability, submitReserva })

/**
 * Having a restaurant decides what is drawn. Once it is there, page.waiting and the retry button
 * are out of sight, even if a later load fails.
 */
const view = () => (page.restaurant ? card(booking(page.restaurant)) : waiting())

/**
 * The retry runs init() from the start, so a late success also sets the month, the title and the
 * colour.
 */
const waiting = () => html`
  <div class="waiting gap-3 opacity-75">
    <p role="status">${page.waiting}</p>
    ${page.mayRetry ? html`<button class="btn h-11" @click=${init}>Reintentar</button>` : nothing}
  </div>`

/**
 * A restaurant that takes no guest bookings comes first, then the stored booking, then the steps.
 * The logo has an empty alt because the name stands beside it.
 */
const booking = (restaurant: Restaurant) => html`
  <header class="flex items-center gap-3 border-b border-base-300 px-4 py-3 sm:px-6">
    ${restaurant.logo_url ? html`<img class="size-12 shrink-0 rounded-field object-contain" src=${restaurant.logo_url} alt="">` : nothing}
    <h1 class="line-clamp-2 min-w-0 grow text-lg leading-tight font-semibold wrap-anywhere">${restaurant.nombre}</h1>
    <span class="shrink-0 rounded-full bg-primary px-3 py-1 text-sm font-medium text-primary-content">Reserva</span>
  </header>
  ${!takesGuestBookings(restaurant) ? noBookings(restaurant) : page.isStored ? result() : steps(restaurant)}`

const noBookings = ({ telefono }: Restaurant) => html`
  <p class="px-4 py-16 text-center sm:px-6">
    Este restaurante no acepta reservas por internet.${telefono ? html`<br>Llámanos al ${phoneLink(telefono)}` : nothing}
  </p>`

/**
 * All four steps are drawn side by side, each as wide as the card, and the strip is shifted to the
 * current one: step 3 gives translateX(-200%) and a bar of 75%. stepView() makes the others inert,
 * so the focus cannot wander into them.
 */
const steps = (restaurant: Restaurant) => html`
  <div
    class="h-1 bg-base-300"
    role="progressbar"
    aria-label="Paso"
    aria-valuemin="1"
    aria-valuemax="4"
    aria-valuenow=${page.currentStep}
  >
    <div class="h-full bg-primary transition-[width] duration-200" style="width: ${page.currentStep * 25}%"></div>
  </div>
  <div class="strip flex items-start transition-transform duration-200" style="transform: translateX(${(page.currentStep - 1) * -100}%)">
    ${contact()} ${dayAndTime(restaurant)} ${details(restaurant)} ${summary()}
  </div>`

async function init() {
  // Without a place in the link no request is sent, and mayRetry keeps its false: a retry could
  // not help.
  if (page.localId) await loadRestaurant()
  else page.waiting = 'Enlace no valido'
  if (page.restaurant) {
    // Has to wait for the restaurant, since now() reads its time zone. A date such as 2027-01-15
    // is cut to 2027-01.
    page.month = now().date.slice(0, 7)
    document.title = `Reservar — ${page.restaurant.nombre}`
    paint(page.restaurant.color_primario)
  }
  redraw()
}

/** Polling: while the guest thinks, others book. */
function keepCounting() {
  setInterval(() => {
    // Skipped in a hidden tab, on the first two steps, where no count is shown, and after the
    // booking is stored.
    if (!document.hidden && page.currentStep > 2 && !page.isStored) checkAvailability()
  }, 30_000)
}

// Drawing starts first so that the waiting text is seen during the load. followHistory() marks the
// first history entry as step 1 before any goStep() adds another.
startDrawing(view)
followHistory()
await init()
// Outside init() on purpose of order: the retry button runs init() again, and a call in there
// would start one more timer each time.
keepCounting()
