/** Shown to somebody who has been invited as a manager, until the address to which the right was given is confirmed. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { answerLines } from '../../shared/sign-in/fields.ts'
import { signOut } from './account.ts'
import { enterAsOwner } from './owner.ts'
import { page, show, whileBusy } from './state.ts'

/**
 * Asks for the address in page.email to be confirmed, and offers two ways on. The main button
 * tries enterAsOwner again under whileBusy, so a second click during a running attempt does
 * nothing. The other one leaves the account and returns to the login screen. Whether the backend
 * sends mail decides which explanation is given.
 */
export const unconfirmedScreen = () => html`
  <div class="flex flex-col gap-4 text-center">
    <p class="text-5xl" aria-hidden="true">📬</p>
    <h2 class="text-xl font-bold">Confirma tu correo</h2>
    <p class="text-sm wrap-break-word">
      ${
        backendClient.settings.sendsMail
          ? html`Abre el enlace que te hemos enviado a <b>${page.email}</b> y vuelve aquí. Si ya lo habías confirmado, el acceso
              se dio a otro correo.`
          : 'Este servicio todavía no envía correos: el enlace para confirmar el tuyo se ha quedado en su servidor. Pídeselo a quien lo administra, está en la carpeta «mail» de los datos.'
      }
    </p>
    ${answerLines(page)}
    <button class="btn btn-primary btn-lg btn-block" aria-busy=${page.busy} @click=${() => whileBusy(() => enterAsOwner(page.email))}>
      ${page.busy ? html`<span class="loading loading-spinner"></span>` : 'Ya lo he confirmado'}
    </button>
    <button class="btn btn-ghost btn-block" @click=${useAnotherAddress}>Usar otro correo</button>
  </div>`

/**
 * Signs out before the login screen appears, and empties the address because the forms would
 * otherwise offer the old one again.
 */
async function useAnotherAddress() {
  await signOut()
  page.email = ''
  show('login')
}
