/** The screens of the page, one at a time: the start, the welcome, the menu, and how the visit ended. */
import { html, nothing } from 'lit-html'
import { cancelledScreen, paidScreen } from './closing/index.ts'
import { menuScreen } from './menu/index.ts'
import { page, tableNumber } from './state.ts'
import { enter } from './visit.ts'

/**
 * Looks the screen up at each drawing, so a new value of `page.screen` takes effect with the next
 * one. `screens` stands further down, which works because this arrow reads it when called, after
 * the whole module has run.
 */
export const view = () => screens[page.screen]()

/**
 * The `Record` type asks for an entry for each value that `page.screen` can have: a screen added
 * to the state without one here fails the type check.
 */
const screens: Record<typeof page.screen, () => unknown> = {
  starting: () => html`<p class="waiting" role="status">
    <span class="loading loading-spinner loading-lg text-primary"></span>${page.words}
  </p>`,
  'no-table': () => html`<div class="waiting">
    <h1 class="text-2xl font-bold">No se ha detectado la mesa</h1>
    <p>Escanea el código QR de tu mesa para acceder al menú.</p>
  </div>`,
  // Trying again reloads the whole page, because `start` in main.ts runs once per load and has no
  // other way back in.
  failed: () => html`<div class="waiting">
    <h1 class="text-2xl font-bold">Error</h1>
    <p role="alert">${page.words}</p>
    <button class="btn btn-primary btn-lg" @click=${() => location.reload()}>Reintentar</button>
  </div>`,
  welcome: () => html`<div id="welcome-screen" class="waiting">
    ${
      page.restaurant?.logo_url
        ? html`<img id="welcome-logo" class="size-32 rounded-box object-contain" src=${page.restaurant.logo_url} alt="">`
        : nothing
    }
    <h1 id="welcome-title" class="text-3xl font-bold wrap-anywhere">${page.restaurant?.nombre || 'Bienvenido'}</h1>
    <p id="welcome-subtitle" class="text-xl opacity-75">Mesa ${tableNumber()}</p>
    <button id="welcome-enter-btn" class="btn btn-primary btn-xl w-full max-w-sm" @click=${enter}>VER LA CARTA</button>
  </div>`,
  open: menuScreen,
  cancelled: cancelledScreen,
  paid: paidScreen,
}
