/** The page behind the link that the restaurant sends: a guest confirms a booking, or cancels it. */
import { html, nothing } from 'lit-html'
import { isOff } from '../../domain/bookings.ts'
import { dayInWords } from '../../domain/calendar.ts'
import type { GuestBooking } from '../../domain/http-functions/guests-from-home.ts'
import type { AnswerOf } from '../../domain/http-functions/index.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { paint } from '../shared/paint.ts'
import { card, detail } from './card.ts'

/**
 * ask() puts these words into the query as they stand, so they are part of the agreement with the
 * backend function and cannot be renamed here alone.
 */
type Action = 'confirm' | 'cancel'

/**
 * What the card says at the end. message is unknown because it may be a plain string or a lit-html
 * template; both can be put into the markup.
 */
interface Result {
  emoji: string
  /**
   * Looked up in colours, so a new kind needs an entry there as well.
   */
  kind: 'success' | 'cancellation' | 'error'
  title: string
  message: unknown
  /** No answer came, or one that no longer fits: opening the link again may help. */
  mayRetry?: boolean
}

/**
 * view() looks at result first, then at booking, and shows the loading text while both are null.
 * No code here sets result back to null, so a result stays on the card until the page is loaded
 * again.
 */
const page = {
  token: new URLSearchParams(location.search).get('token'),
  booking: null as GuestBooking | null,
  isWorking: false,
  /** The end: whoever wants more opens the link again. */
  result: null as Result | null,
}

/**
 * Rejects when the network fails, when 15 seconds have passed or when the body is not JSON.
 * Neither the timeout nor the parsing is caught here; both callers have a catch for it.
 */
async function ask(action?: Action): Promise<AnswerOf<'reserva-confirm'>> {
  // Spreading undefined adds nothing: with the token abc, ask() sends ?token=abc and ask('cancel')
  // sends ?token=abc&action=cancel.
  const query = new URLSearchParams({ token: page.token ?? '', ...(action && { action }) })
  const answer = await fetch(`/functions/v1/reserva-confirm?${query}`, {
    signal: AbortSignal.timeout(15_000),
  })
  // The HTTP status is not looked at: a refusal that comes as JSON reaches the caller as an
  // ordinary answer with its error inside.
  return answer.json()
}

async function init() {
  // No retry button here: a reload would open the same address, still without a token.
  if (!page.token) return fail('Enlace inválido.')
  try {
    const { error, reserva } = await ask()
    // The backend's own words are shown, and without a retry, unlike the catch below, where no
    // usable answer came.
    if (error !== undefined) return fail(error)
    document.title = `Confirmar Reserva - ${reserva.restaurant}`
    paint(reserva.color_primario)
    // Ends before page.booking is set, so a booking that is off never gets buttons.
    if (isOff(reserva))
      return showResult({
        emoji: '😔',
        kind: 'error',
        title: 'Reserva no disponible',
        message: 'Esta reserva ya fue cancelada.',
      })
    page.booking = reserva
    redraw()
  } catch {
    fail('No se pudo cargar la reserva.', true)
  }
}

/**
 * Draws "Procesando..." in place of the buttons, which keeps a second tap from sending another
 * request. isWorking is not set back, because each way out ends in showResult() and the result
 * takes the place of the booking.
 */
async function doAction(action: Action) {
  page.isWorking = true
  redraw()
  try {
    const { reserva } = await ask(action)
    // An answer without a booking counts as a failure even though the request itself went through.
    if (!reserva) return fail(trouble, true)
    const { fecha, hora, pax, restaurant } = reserva
    if (action === 'cancel')
      return showResult({
        emoji: '😔',
        kind: 'cancellation',
        title: 'Reserva Cancelada',
        message: html`Tu reserva en <b>${restaurant}</b> ha sido cancelada. Esperamos verte pronto.`,
      })
    // slice(0, 5) cuts the seconds: 20:30:00 becomes 20:30, and 20:30 stays as it is.
    showResult({
      emoji: '🎉',
      kind: 'success',
      title: '¡Reserva Confirmada!',
      message: html`Perfecto, te esperamos el <b>${fecha}</b> a las <b>${hora.slice(0, 5)}</b> (${pax} personas) en <b>${restaurant}</b>. ¡Hasta pronto!`,
    })
  } catch {
    fail(trouble, true)
  }
}

const trouble = 'Hubo un problema. Inténtalo de nuevo.'

/**
 * Returns nothing, like showResult(), so that callers can leave with "return fail(...)".
 */
const fail = (message: string, mayRetry = false) =>
  showResult({ emoji: '⚠️', kind: 'error', title: 'Error', message, mayRetry })

function showResult(result: Result) {
  page.result = result
  redraw()
}

// ---------------------------------------------------------------- what stands on the card

const view = () =>
  card(html`<section class="grid gap-4 p-4 pt-8 text-center sm:p-6" aria-live="polite">
    ${page.result ? outcome(page.result) : page.booking ? theBooking(page.booking) : loading()}
  </section>`)

const loading = () =>
  html`<p class="text-5xl" aria-hidden="true">🍽️</p><p class="opacity-75">Cargando reserva...</p>`

const theBooking = ({ restaurant, fecha, hora, pax, estado }: GuestBooking) => html`
  <p class="text-5xl" aria-hidden="true">🍽️</p>
  <div>
    <h1 class="text-xl font-semibold">Tu Reserva</h1>
    <p class="wrap-anywhere">${restaurant}</p>
  </div>
  <dl class="text-left">${detail('📅 Fecha', dayInWords(fecha))} ${detail('🕐 Hora', hora)} ${detail('👥 Personas', pax)}</dl>
  ${page.isWorking ? html`<p class="grid h-12 place-content-center">Procesando...</p>` : actions(estado === 'confirmada')}`

/**
 * A booking that is already confirmed can still be cancelled, but no longer offers the confirm
 * button.
 */
const actions = (isConfirmed: boolean) =>
  isConfirmed
    ? html`${badge('success', '✅ Ya confirmada')} ${button('cancel', 'Cancelar reserva')}`
    : html`<div class="grid gap-3">
        ${button('confirm', '✅ Sí, confirmo mi reserva', 'btn-primary')} ${button('cancel', '❌ No puedo ir, cancelar')}
      </div>`

const button = (action: Action, label: string, look = '') =>
  html`<button class="btn h-12 w-full text-base ${look}" @click=${() => doAction(action)}>${label}</button>`

/**
 * The class names are written out whole because Tailwind finds them by reading the source; a name
 * pieced together from kind could end up without styles.
 */
const colours = {
  success: 'bg-success text-success-content',
  cancellation: 'bg-error text-error-content',
  error: 'bg-warning text-warning-content',
}
const badge = (kind: Result['kind'], text: string) =>
  html`<p class="justify-self-center rounded-full px-4 py-1.5 font-semibold ${colours[kind]}">${text}</p>`

/**
 * The retry button reloads the page, so the booking is read anew with the same token.
 */
const outcome = ({ emoji, kind, title, message, mayRetry }: Result) => html`
  <p class="text-5xl" aria-hidden="true">${emoji}</p>
  ${badge(kind, title)}
  <p class="wrap-anywhere">${message}</p>
  ${mayRetry ? html`<button class="btn h-12 w-full text-base" @click=${() => location.reload()}>Reintentar</button>` : nothing}`

// These calls stand last because view, fail and trouble are constants, which cannot be used before
// their lines have run. Drawing starts before init() so that the loading text is there while the
// request runs.
startDrawing(view)
await init()
