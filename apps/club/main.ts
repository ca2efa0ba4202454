/** The club of one restaurant: its members see what they have, and new ones join. */
import { html, nothing } from 'lit-html'
import { connectBackend } from '../shared/backend/index.ts'
import { membersKey } from '../shared/backend/tab-sign-in.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { paint } from '../shared/paint.ts'
import { dashboard } from './dashboard.ts'
import { clubLoadDashboard, loadRestaurant } from './data.ts'
import {
  clubBackToEmail,
  clubCompleteSignup,
  clubEnterAgain,
  clubLogout,
  clubResendOtp,
  clubSendOtp,
  clubVerifyOtp,
  codeScreen,
  emailScreen,
  signUpScreen,
} from './entering.ts'
import { page } from './state.ts'

publish({
  clubSendOtp,
  clubVerifyOtp,
  clubResendOtp,
  clubBackToEmail,
  clubCompleteSignup,
  clubLogout,
  clubLoadDashboard,
})

const waiting = () =>
  html`<p class="waiting" role="status"><span class="loading loading-spinner loading-lg text-primary"></span>Cargando...</p>`

const fatal = () => html`
  <div class="waiting" role="alert">
    <h1 class="text-2xl font-bold">${page.fatal.title}</h1>
    <p class="max-w-sm">${page.fatal.message}</p>
    ${page.fatal.mayRetry ? html`<button class="btn btn-primary h-12" @click=${() => location.reload()}>Reintentar</button>` : nothing}
  </div>`

/**
 * The keys are the values that page.screen can take, and startDrawing below looks the screen up by
 * them, so a new screen needs its name here and in state.ts. The dashboard draws nothing while
 * page.member is null, since dashboard needs a member to draw.
 */
const screens = {
  loader: waiting,
  'fatal-screen': fatal,
  'screen-email': emailScreen,
  'screen-otp': codeScreen,
  'screen-signup': signUpScreen,
  'screen-dashboard': () => (page.member ? dashboard(page.member) : nothing),
}

async function clubStart() {
  // The two run side by side to save time, but both must be through before clubEnterAgain. Of the
  // two answers only the one about the restaurant is looked at here.
  const [isThere] = await Promise.all([loadRestaurant(), connectBackend({ storageKey: membersKey })])
  // Without a restaurant there is no title, no colour and no attempt to enter again. The redraw
  // below still runs and shows whatever screen page.screen names by then.
  if (isThere) {
    document.title = `${page.restaurant?.nombre || 'Mi Club'} — Club`
    paint(page.restaurant?.color_primario ?? null)
    await clubEnterAgain()
  }
  redraw()
}

// Drawing starts before clubStart, so the member sees the 'loader' screen, with which page begins,
// while the restaurant is on its way.
startDrawing(() => html`<main id=${page.screen}>${screens[page.screen]()}</main>`)
clubStart()
