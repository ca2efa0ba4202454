/** The whole page: one screen at a time, in the card. */
import { html, nothing } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { frame } from '../../shared/sign-in/frame.ts'
import { creatingScreen } from './creating.ts'
import { forgotScreen } from './forgot.ts'
import { knownAccountScreen } from './known-account.ts'
import { loginScreen } from './login.ts'
import { lostPinScreen, masterPinScreen } from './master-pin.ts'
import { noAccountScreen } from './no-account.ts'
import { pinScreen } from './pin-pad.ts'
import { registerScreen } from './register.ts'
import { restaurantFormScreen } from './restaurant-form.ts'
import { page, type Screen } from './state.ts'
import { troubleScreen } from './trouble.ts'
import { unconfirmedScreen } from './unconfirmed.ts'

/**
 * Turns page.screen into what the visitor sees: the table gives the function that draws each
 * screen, and view puts its result into the frame. The Record type makes the compiler refuse a
 * Screen without an entry. focusNewScreen looks for the card in the document, so it has to run
 * after the new screen has been drawn.
 */
const screens: Record<Screen, () => unknown> = {
  loading: () =>
    html`<span class="loading loading-spinner loading-lg mx-auto my-16 text-primary" role="status" aria-label="Cargando"></span>`,
  login: loginScreen,
  forgot: forgotScreen,
  pin: pinScreen,
  'no-account': noAccountScreen,
  'restaurant-form': restaurantFormScreen,
  register: registerScreen,
  // This screen is handed over as a value, not called, so it needs a function around it to fit the
  // table.
  creating: () => creatingScreen,
  'master-pin': masterPinScreen,
  'known-account': knownAccountScreen,
  'lost-pin': lostPinScreen,
  unconfirmed: unconfirmedScreen,
  trouble: troubleScreen,
}

/**
 * keyed discards the old elements when the screen's name changes, so that an input of one form is
 * not reused, with its text, in the next. Redraws of the same screen keep them.
 */
export const view = () => html`
  ${page.screen === 'pin' && page.restaurant?.logo_url ? backdrop(page.restaurant.logo_url) : nothing}
  ${frame(keyed(page.screen, screens[page.screen]()))}`

const backdrop = (picture: string) =>
  html`<img class="pointer-events-none fixed inset-0 size-full object-cover opacity-5 blur-sm" src=${picture} alt="" />`

/**
 * Undefined until the first call, so the very first screen counts as new too.
 */
let shown: Screen | undefined

/** Takes the keyboard and the screen reader along to a new screen; on a phone no keyboard opens by itself. */
export function focusNewScreen() {
  // Without this, a redraw of the same screen, such as the one whileBusy makes, would pull the
  // focus back to the first input.
  if (page.screen === shown) return
  shown = page.screen
  const card = document.querySelector('section')
  const field = matchMedia('(pointer: fine)').matches ? card?.querySelector('input') : null
  ;(field ?? card)?.focus()
}
