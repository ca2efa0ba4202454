/** The login screen: the owner's e-mail and password, or a Google account. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { whomToAsk } from '../../shared/closed.ts'
import { answerLines, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { googleButton } from '../../shared/sign-in/google-button.ts'
import { signedInEmail, signIn } from './account.ts'
import { credentials } from './credentials.ts'
import { signInWithGoogle } from './google.ts'
import { enterAsOwner } from './owner.ts'
import { openPinPadOf } from './pin-pad.ts'
import { fail, page, show, whileBusy } from './state.ts'

const or = html`<div class="divider my-0 text-sm">o</div>`

/**
 * What it offers depends on the state: the PIN door comes first when page.employeesOf holds a
 * restaurant, and Google appears if the backend settings know it. Somebody invited registers on
 * this same page, because page.invitation lives in memory and would be lost on the way to
 * /registro.
 */
export const loginScreen = () => html`
  <form class="flex flex-col gap-4" novalidate @submit=${enter}>
    <h2 class="sr-only">Iniciar sesión</h2>
    ${page.employeesOf ? employeesDoor : nothing}
    ${answerLines(page)}
    ${credentials()}
    ${sendButton('Iniciar sesión', page.busy)}
    ${backendClient.settings.knowsGoogle ? [or, googleButton(signInWithGoogle)] : nothing}
    <p class="-my-2 text-center text-sm">
      ¿No tienes cuenta?
      ${
        page.invitation
          ? html`<button class="link py-3 font-semibold" type="button" @click=${() => show('register')}>Crear cuenta gratis</button>`
          : html`<a class="link inline-block py-3 font-semibold" href="/registro">Crear cuenta gratis</a>`
      }
    </p>
  </form>`

/** First of all: on a device of the restaurant it is mostly staff who come. */
const employeesDoor = html`
  <button class="btn btn-primary btn-lg btn-block" type="button" @click=${openEmployees}>🏷️ Acceso de empleados (PIN)</button>
  ${or}`

async function enter(event: SubmitEvent) {
  const { email, password } = textsOf<'email' | 'password'>(event)
  // Kept before the attempt, so that after a refusal the field still holds the address; the
  // password is not kept.
  page.email = email.trim()
  await whileBusy(async () => {
    // Null means signed in. The address of the session then goes before the typed one, which
    // serves when the session gives none.
    const refusal = await signIn(page.email, password)
    if (refusal) fail(refusal)
    else await enterAsOwner((await signedInEmail()) ?? page.email)
  })
}

export const isGone = () => `El restaurante de este dispositivo ya no está en Zantivo. ${whomToAsk()}`

async function openEmployees() {
  show('loading')
  // The cast holds because the button is drawn only while page.employeesOf is set.
  const found = await openPinPadOf(page.employeesOf as string)
  // The pad is on the screen by now, and going on would put the login form over it.
  if (found === 'open') return
  // With 'no answer' the error stays empty: openPinPadOf has already shown a toast and kept the
  // id, so the employees' button remains for another try.
  show('login', {
    error: found === 'missing' ? isGone() : '',
  })
}
