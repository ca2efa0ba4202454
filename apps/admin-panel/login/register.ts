/** The account of a new owner, the last step before the restaurant is made. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { isEmail } from '../../shared/is-email.ts'
import { answerLines, backButton, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { enterAsOwner } from './owner.ts'
import { fail, page, show, whileBusy } from './state.ts'

/**
 * Draws the sign-up form and makes the account from it. On submit, register puts the address into
 * the shared page state, checks both fields, and only then signs up inside whileBusy; success goes
 * on to enterAsOwner. Each refusal with a message goes through fail, which frees the button and
 * redraws. An invitation changes the wording and takes away the way back to the restaurant form.
 */
export const registerScreen = () => html`
  <form class="flex flex-col gap-4" novalidate @submit=${register}>
    ${page.invitation ? nothing : backButton(() => show('restaurant-form'))}
    <div>
      <h2 class="text-xl font-bold">${page.invitation ? 'Te esperan como encargado' : 'Último paso'}</h2>
      <p class="mt-1 text-sm opacity-75">
        ${
          page.invitation
            ? 'Crea tu cuenta con el correo al que te dieron acceso. La contraseña la eliges tú.'
            : 'Crea tus credenciales para acceder a tu cuenta.'
        }
      </p>
    </div>
    ${answerLines(page)}
    ${field({ name: 'email', label: 'Email', type: 'email', value: page.email, autocomplete: 'username' })}
    ${field({
      name: 'password',
      label: 'Contraseña (mínimo 6 caracteres)',
      type: 'password',
      autocomplete: 'new-password',
    })}
    ${sendButton('Crear cuenta gratis →', page.busy, { meanwhile: 'Creando cuenta...' })}
    <p class="-my-2 text-center text-sm">
      ¿Ya tienes cuenta?
      <button class="link py-3 font-semibold" type="button" @click=${() => show('login')}>Iniciar sesión</button>
    </p>
  </form>`

async function register(event: SubmitEvent) {
  const { email, password } = textsOf<'email' | 'password'>(event)
  page.email = email.trim().toLowerCase()
  if (!isEmail(page.email)) return fail('Email inválido. Usa formato: nombre@turestaurante.com')
  // The password is taken as typed, without trimming, so blanks count towards the six.
  if (password.length < 6) return fail('La contraseña debe tener al menos 6 caracteres.')
  // whileBusy sets the busy flag but does not clear it; on a refusal, fail has to do that, or the
  // button would stay blocked.
  await whileBusy(async () => {
    const { error } = await backendClient.auth.signUp({ email: page.email, password })
    if (!error) return enterAsOwner(page.email)
    console.error('[register] error:', error)
    if (error.code === 'user_exists') return fail('Ya hay una cuenta con este email. Inicia sesión con ella.')
    fail(`Error: ${error.message || 'No se pudo crear la cuenta'}`)
  })
}
