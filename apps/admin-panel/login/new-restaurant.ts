/** While a restaurant is being made, and its master PIN, which is shown this once. */
import { html } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { manager } from '../../shared/session.ts'
import { enterAs } from './pin-pad.ts'
import { page } from './state.ts'

/**
 * Takes no arguments and reads no state, so it looks the same at every redraw until another screen
 * is shown.
 */
export const creatingScreen = () => html`
  <div class="flex flex-col items-center gap-3 py-10 text-center" role="status">
    <span class="loading loading-spinner loading-lg text-primary"></span>
    <h2 class="text-xl font-bold">Configurando tu restaurante...</h2>
    <p class="text-sm opacity-75">Esto solo tarda un segundo.</p>
  </div>`

/**
 * Needs page.restaurant and page.masterPin to be filled before it is drawn. Unless mailed is true,
 * the person is told to write the PIN down. The indent of .3em balances the letter spacing that
 * follows the last digit, which keeps the digits centred. The button starts a manager session
 * straight away through enterAs, without asking for the PIN just shown.
 */
export const masterPinScreen = () => html`
  <div class="flex flex-col items-center gap-4 text-center">
    <h2 class="text-xl font-bold">${page.restaurant?.nombre} ya está en marcha</h2>
    <p class="text-sm">Este es tu PIN maestro. Con él entras como encargado en los dispositivos del restaurante.</p>
    <p class="money rounded-box bg-base-200 px-8 py-4 text-5xl tracking-[.3em] indent-[.3em]">
      ${page.masterPin.digits}
    </p>
    <p class="flex items-center gap-2 text-left text-sm">
      ${
        page.masterPin.mailed
          ? html`${icon('mail', 'text-success')}<span>Te lo hemos enviado también a tu correo.</span>`
          : html`${icon('edit_note', 'text-warning')}
              <span>Anótalo ahora: no hemos podido enviártelo por correo y no se vuelve a mostrar.</span>`
      }
    </p>
    <button class="btn btn-primary btn-lg btn-block" @click=${() => enterAs(manager)}>Entrar</button>
  </div>`
