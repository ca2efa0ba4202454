/**
 * Stands where the restaurants of an account would be, for people who are in without one: with a PIN, which is good for this
 * restaurant alone, or as visitors of a demo.
 */
import { html, nothing } from 'lit-html'
import { isDemoTab } from '../../shared/demo/tab.ts'
import { page } from '../state.ts'

/** `purpose` says what the place is for. */
export const needsAccount = (purpose: string) => html`
  <p class="max-w-prose">
    ${purpose}
    ${
      isDemoTab()
        ? 'En esta demo solo hay uno.'
        : html`Has entrado con un PIN, que vale solo para ${page.restaurantName}. Entra con tu email y tu contraseña para
            verlos todos; este dispositivo sigue con su PIN.`
    }
  </p>`

/** The device stays with its restaurant, and the sign-in leads back here. */
export const signInLink = (look: string) =>
  isDemoTab()
    ? nothing
    : html`<a
        class="btn ${look}"
        href="/admin-panel/login?cuenta=1"
        @click=${() => sessionStorage.setItem('zv_link', location.pathname + location.hash)}
      >Iniciar sesión</a>`
