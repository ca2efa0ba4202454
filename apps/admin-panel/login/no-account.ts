/** Shown to an account without a restaurant. */
import { html } from 'lit-html'
import { signOut } from './account.ts'
import { show } from './state.ts'

/**
 * Going on to the restaurant form keeps the account signed in; going back to the login signs it
 * out first.
 */
export const noAccountScreen = () => html`
  <div class="flex flex-col gap-4 text-center">
    <p class="text-5xl" aria-hidden="true">👋</p>
    <h2 class="text-xl font-bold">Aún no tienes una cuenta</h2>
    <p class="text-sm">El email con el que has entrado no tiene ningún restaurante asociado en Zantivo.</p>
    <p class="text-sm">¿Quieres crear uno nuevo ahora?</p>
    <button class="btn btn-primary btn-lg btn-block" @click=${() => show('restaurant-form')}>
      Crear mi restaurante →
    </button>
    <button class="btn btn-ghost btn-block" @click=${signOutAndBack}>← Volver al login</button>
  </div>`

async function signOutAndBack() {
  // Awaited because signOut first reads the session to find whose shared sign-in to forget; the
  // login form appears after that.
  await signOut()
  show('login')
}
