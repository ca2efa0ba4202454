/** The account that is signed in: its password, the restaurant's master PIN, and the way out. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { isDemoTab } from '../../shared/demo/tab.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { session } from '../../shared/session.ts'
import { answerLines, field, textsOf } from '../../shared/sign-in/fields.ts'
import { showToast } from '../../shared/toast.ts'
import { signedInEmail } from '../login/account.ts'
import { adminLogout, leaveDevice } from '../logout.ts'
import { signInLink } from '../restaurants/with-account.ts'
import { page } from '../state.ts'

/**
 * Holds what is known of the signed-in account and draws the tab for it, with the password form as
 * its main part. `loadCuentaTab` fills the shared `account`, which the access tab reads too, and
 * redraws. `changePassword` writes its refusals into the same object, where `answerLines` picks
 * them up. After a successful change it leaves the device and goes to the login page.
 */
export const account = {
  /** Undefined until it is known; null for whoever came in with a PIN alone. */
  email: undefined as string | null | undefined,
  /** Why the password was not changed. */
  error: '',
}

export async function loadCuentaTab() {
  Object.assign(account, { email: await signedInEmail(), error: '' })
  // Reloading the tab empties passwords that were typed but not sent. The form exists only once it
  // has been drawn for an account with an email, hence the optional call.
  document.querySelector<HTMLFormElement>('form#account-password')?.reset()
  redraw()
}

/** Blanks around a password belong to it: the login sends it as it is typed. */
async function changePassword(event: SubmitEvent) {
  const { password, again } = textsOf<'password' | 'again'>(event)
  // `account` itself is the key of the running work. `busyLabel` in the form gets the same object,
  // which ties the button to this work.
  await once(account, async () => {
    // Assigned even when it is empty, so a message from an earlier try is gone before the new
    // password is sent.
    account.error = refusalOf(password, again)
    if (account.error) return
    const { error } = await backendClient.auth.updatePassword(password)
    if (error) {
      account.error = `Error al actualizar: ${error.message}`
      return
    }
    showToast('Contraseña actualizada. Inicia sesión de nuevo.')
    // Only after the new password is stored: a refused update returns above and leaves the person
    // signed in, with the reason in the form.
    await leaveDevice()
    localStorage.removeItem('current_local_id')
    // Gives the toast 1.2 seconds on screen before the page is replaced.
    await new Promise(resolve => setTimeout(resolve, 1200))
    // `replace` takes this page's place in the history, so the back button does not lead to it
    // again.
    location.replace('/admin-panel/login')
  })
}

/**
 * Answers the first reason against the change, or an empty string, which the caller takes as leave
 * to go on. The length comes first: `abc` and `abd` are refused as too short, not as different.
 */
function refusalOf(password: string, again: string) {
  if (password.length < 8) return 'La contraseña debe tener al menos 8 caracteres.'
  if (password !== again) return 'Las contraseñas no coinciden.'
  return session()?.impersonating ? 'No puedes cambiar contraseña en modo impersonación.' : ''
}

publish({
  loadCuentaTab,
  // `requestSubmit` fires the form's submit event, so this way runs through `changePassword` like
  // the button does; a plain `submit()` would skip that handler.
  _cuentaChangePassword: () =>
    document.querySelector<HTMLFormElement>('form#account-password')?.requestSubmit(),
  _cuentaLogout: adminLogout,
})

export const accountTab = () => html`
  <div class="grid items-start gap-4 lg:grid-cols-2">
    <div class="grid gap-4">
      <section class="card gap-4 bg-base-100 p-5">
        <div>
          <h2 class="text-lg font-semibold">Sesión</h2>
          <p class="text-sm opacity-75">Datos de tu cuenta de administrador.</p>
        </div>
        <dl class="grid gap-3">
          ${fact('Email', account.email)} ${fact('Local activo', page.restaurantName)}
        </dl>
        <button class="btn self-start" @click=${adminLogout}>${icon('logout')} Cerrar sesión</button>
      </section>
      ${session()?.impersonating || isDemoTab() ? '' : masterPin()}
    </div>
    <section class="card gap-4 bg-base-100 p-5">${account.email ? passwordForm(account.email) : noPassword()}</section>
  </div>`

/**
 * The dash stands for null, undefined and an empty string alike, so the email shows it both before
 * the account is read and for a sign-in by PIN.
 */
const fact = (label: string, value?: string | null) => html`<div>
  <dt class="text-sm opacity-75">${label}</dt>
  <dd class="font-medium wrap-anywhere">${value || '—'}</dd>
</div>`

/**
 * The hidden email is not read by `changePassword`. Marked as `username`, it tells a password
 * manager which account the new password belongs to.
 */
const passwordForm = (email: string) => html`
  <div>
    <h2 class="text-lg font-semibold">Cambiar contraseña</h2>
    <p class="text-sm opacity-75">Mínimo 8 caracteres. Tras cambiarla deberás volver a iniciar sesión.</p>
  </div>
  <form id="account-password" class="grid gap-4" novalidate @submit=${changePassword}>
    <input name="email" autocomplete="username" readonly hidden .value=${email} />
    ${field({ name: 'password', label: 'Nueva contraseña', type: 'password', autocomplete: 'new-password' })}
    ${field({ name: 'again', label: 'Repetir nueva contraseña', type: 'password', autocomplete: 'new-password' })}
    ${answerLines(account)}
    <button class="btn btn-primary btn-lg">${busyLabel(account, 'Actualizar contraseña', 'Guardando…')}</button>
  </form>`

const noPassword = () => html`
  <h2 class="text-lg font-semibold">Cambiar contraseña</h2>
  <p class="opacity-75">
    ${isDemoTab() ? 'En la demo no hace falta ninguna.' : 'Has entrado solo con el PIN. Para cambiar tu contraseña, entra con tu correo.'}
  </p>
  ${signInLink('self-start')}`

/**
 * No PIN is made here: the link hands the restaurant's id to the login page. `accountTab` leaves
 * this section out for an impersonating operator and in the demo.
 */
const masterPin = () => html`
  <section class="card gap-4 bg-base-100 p-5">
    <div>
      <h2 class="text-lg font-semibold">PIN maestro</h2>
      <p class="text-sm opacity-75">Con él se entra como encargado en los dispositivos del restaurante.</p>
    </div>
    <a class="btn self-start" href="login?pin_maestro=${page.adminLocalId}">${icon('pin')} Crear otro PIN maestro</a>
  </section>`
