/** The PIN pad of a restaurant's device, with which its staff sign in. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { deviceWord } from '../../shared/device-word.ts'
import { redraw } from '../../shared/draw.ts'
import logo from '../../shared/logo.svg'
import { paint } from '../../shared/paint.ts'
import { addressOf, firstPanel, onPhone, panelsFor } from '../../shared/panels.ts'
import { manager, type Person, type SessionRestaurant, startSession } from '../../shared/session.ts'
import { showToast } from '../../shared/toast.ts'
import { signOut } from './account.ts'
import { page, type Screen, show } from './state.ts'

const pad = {
  typed: '',
  attempts: 0,
  /** Until when nobody may try, in milliseconds; 0 when the pad is open. */
  lockedUntil: 0,
  /** The dots show that the PIN was not taken. */
  refused: false,
  checking: false,
}

const digits = 4
const allowedAttempts = 3
const lockSeconds = 30

export const pinScreen = () => html`
  <div class="pin-pad grid justify-items-center gap-3 text-center short:gap-2 sideways:grid-cols-2 sideways:gap-x-6">
    <div class="grid w-full justify-items-center gap-3 short:gap-1">
      <button class="btn btn-ghost -mt-2 -ml-3 justify-self-start" @click=${leaveRestaurant}>← Cerrar sesión</button>
      <div class="grid max-w-full justify-items-center gap-3 short:flex short:items-center short:text-left">
        <img class="h-16 max-w-52 rounded-2xl object-contain short:h-11 short:max-w-24 short:rounded-xl" src=${page.restaurant?.logo_url || logo} alt="" />
        <div class="min-w-0">
          <h2 class="line-clamp-2 text-xl leading-tight font-bold wrap-break-word short:text-lg">${page.restaurant?.nombre || 'Restaurante'}</h2>
          <p class="text-sm opacity-75">Introduce tu PIN de empleado</p>
        </div>
      </div>
      ${dots()}
      <p class="min-h-5 content-center text-sm font-medium ${page.error ? 'text-error' : ''}" role=${pad.lockedUntil ? 'timer' : 'alert'}>${line()}</p>
    </div>
    <div class="grid w-full max-w-80 grid-cols-3 gap-3 transition-opacity short:gap-2 sideways:row-span-2 ${pad.lockedUntil ? 'opacity-40' : ''}">
      ${[1, 2, 3, 4, 5, 6, 7, 8, 9].map(digit => key(String(digit), () => type(String(digit))))}
      <span></span>
      ${key('0', () => type('0'))}
      ${key('⌫', deleteDigit, 'Borrar')}
    </div>
    <div class="flex flex-wrap justify-center short:-mb-3">
      ${localStorage.getItem('zv_role') === 'encargado' ? link('Entrar con mi contraseña', 'login') : nothing}
      ${link('¿Has perdido el PIN maestro?', 'lost-pin')}
    </div>
  </div>`

/** Managers whom the owner has let in have no PIN; the device remembers one of them. */
const link = (words: string, screen: Screen) => html`
  <button class="link link-hover min-h-11 px-3 text-sm" @click=${() => show(screen)}>${words}</button>`

const dots = () => html`
  <div
    class="flex gap-4 py-2 short:py-1 ${pad.checking ? 'animate-pulse' : ''}"
    role="img"
    aria-label="${pad.typed.length} de ${digits} cifras"
  >
    ${Array.from({ length: digits }, (_, place) => {
      const look = pad.refused
        ? 'border-error'
        : place < pad.typed.length
          ? 'border-base-content/50 bg-primary'
          : 'border-base-content/30'
      return html`<span class="size-4 rounded-full border-2 ${look}"></span>`
    })}
  </div>`

const key = (sign: string, press: () => void, label = sign) => html`
  <button
    class="btn h-[clamp(2.75rem,8.2dvh,4.5rem)] rounded-2xl border-0 bg-base-200 text-2xl touch-manipulation"
    data-every-tap
    aria-label=${label}
    @click=${press}
  >${sign}</button>`

function line() {
  if (pad.lockedUntil) return `Bloqueado por ${Math.ceil((pad.lockedUntil - Date.now()) / 1000)} segundos`
  return page.error || page.notice || nothing
}

/** Digits of the keyboard count while the pad is shown. */
addEventListener('keydown', event => {
  if (page.screen !== 'pin' || event.ctrlKey || event.metaKey || event.altKey) return
  if (/^\d$/.test(event.key)) type(event.key)
  else if (event.key === 'Backspace') deleteDigit()
})

/** Opens the pad of a restaurant by its id, if there is such a restaurant. */
export async function openPinPadOf(id: string): Promise<'open' | 'missing' | 'no answer'> {
  const { data, error } = await backendClient.rpc('get_public_local', { p_local_id: id })
  if (error?.code === 'network') {
    // the employees' button then tries again
    page.employeesOf = id
    showToast(error.message, 'error')
    return 'no answer'
  }
  if (!data?.length) return 'missing'
  openPinPad(data[0])
  return 'open'
}

export function openPinPad(restaurant: SessionRestaurant) {
  page.restaurant = restaurant
  if (restaurant.logo_url) paint(restaurant.color_primario)
  Object.assign(pad, { typed: '', attempts: 0, refused: false, checking: false })
  show('pin')
  if (sessionStorage.getItem('zv_signed_out')) page.notice = 'Tu sesión ha terminado. Entra de nuevo.'
  sessionStorage.removeItem('zv_signed_out')
}

function type(digit: string) {
  // whoever tries again at once loses no digit
  if (pad.refused) emptyPad()
  if (pad.lockedUntil || pad.typed.length === digits) return
  page.error = ''
  pad.typed += digit
  if (pad.typed.length === digits) setTimeout(checkPin, 200)
  redraw()
}

function deleteDigit() {
  if (pad.refused) return emptyPad()
  pad.typed = pad.typed.slice(0, -1)
  redraw()
}

export async function checkPin() {
  const { restaurant } = page
  if (!restaurant || pad.checking) return
  if (pad.lockedUntil) return emptyPad()
  pad.checking = true
  redraw()
  const { data, error } = await backendClient.rpc('rpc_verificar_pin', {
    p_local_id: restaurant.id,
    p_pin: pad.typed,
    p_dispositivo: deviceWord(),
  })
  const person = data?.[0]
  // a manager who is signed in already keeps that sign-in: no token comes for them
  const signedIn = person?.renewal_token
    ? await backendClient.auth.setSession({ refresh_token: person.renewal_token })
    : null
  const lost = error ?? signedIn?.error
  // the pad stays as it is until the app is there
  if (person && !lost) return enterAs(person.es_master ? manager : person)
  pad.checking = false
  if (lost) refuse(lost.message)
  else countAttempt()
}

function countAttempt() {
  pad.attempts++
  const left = allowedAttempts - pad.attempts
  const s = left === 1 ? '' : 's'
  if (left) return refuse(`PIN incorrecto. ${left} intento${s} restante${s}.`)
  pad.attempts = 0
  pad.lockedUntil = Date.now() + lockSeconds * 1000
  const counting = setInterval(() => {
    if (Date.now() >= pad.lockedUntil) {
      clearInterval(counting)
      pad.lockedUntil = 0
      page.error = ''
    }
    redraw()
  }, 500)
  refuse('')
}

/** The dots show for a moment that the PIN was not taken; then the pad is empty again. */
function refuse(error: string) {
  page.error = error
  pad.refused = true
  redraw()
  setTimeout(() => pad.refused && emptyPad(), 600)
}

function emptyPad() {
  pad.typed = ''
  pad.refused = false
  redraw()
}

/** Starts the person's session and opens the app for their roles, or the view to which a link has led them. */
export function enterAs(person: Person) {
  const { roles } = startSession(person, page.restaurant as SessionRestaurant)
  const link = sessionStorage.getItem('zv_link')
  sessionStorage.removeItem('zv_link')
  const mayOpen = panelsFor(roles).some(panel => link?.startsWith(`/${panel.key}/`))
  location.assign(link && mayOpen ? link : addressOf(firstPanel(roles, onPhone())))
}

/** Takes the device from the restaurant, which is more than a waiter who ends the shift may think. */
async function leaveRestaurant() {
  const question = `Este dispositivo dejará de ser de ${page.restaurant?.nombre}. Para volver hará falta el email del restaurante o el enlace de empleados.`
  if (!(await confirmDelete(question, '🚪', 'Cerrar sesión'))) return
  for (const key of ['zv_device_local_id', 'admin_local_id', 'current_local_id', 'currentLocal'])
    localStorage.removeItem(key)
  await signOut()
  sessionStorage.clear()
  location.assign('/')
}
