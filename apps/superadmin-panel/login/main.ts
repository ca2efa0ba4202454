/** Lets operators in: an account alone is not enough, the backend has to know it as one of theirs. */
import '../../shared/no-tap-zoom.ts'
import { html } from 'lit-html'
import { backendClient, connectBackend } from '../../shared/backend/index.ts'
import { redraw, startDrawing } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { answerLines, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { frame } from '../../shared/sign-in/frame.ts'
import { keptMail } from '../../shared/sign-in/kept-mail.ts'
import { remember } from '../session.ts'

/**
 * Signs operators in by password, sends them a link to set another one, and takes the new password
 * when they arrive by that link. `page` holds what is on screen; the handlers change it through
 * `tell`, which also redraws. Every way in, including a session that still stands, ends in
 * verifyOperator, which asks the backend for the operator's row, remembers it and moves on to the
 * console.
 */
const page = {
  form: 'login' as keyof typeof forms,
  email: '',
  busy: false,
  /** The link to another password is being sent. */
  mailing: false,
  error: '',
}

/**
 * page.form names one of these, and its function is called at each draw. Function declarations are
 * hoisted, so they can be listed before they appear.
 */
const forms = { login, sent, password: newPassword }

/**
 * novalidate turns off the browser's own checks, so the handlers have to make them. The link to a
 * new password has type button, or clicking it would submit the form.
 */
function login() {
  return html`<form class="flex flex-col gap-4" novalidate @submit=${loginWithPassword}>
    ${answerLines(page)}
    ${field({ name: 'email', label: 'Email', type: 'email', value: page.email, autocomplete: 'username' })}
    ${field({ name: 'password', label: 'Contraseña', type: 'password', autocomplete: 'current-password' })}
    ${sendButton('Entrar al Panel', page.busy, { meanwhile: 'Verificando...' })}
    <button class="link link-hover -my-2 self-center py-3 text-sm" type="button" ?disabled=${page.mailing} @click=${handleForgotPassword}>
      ${page.mailing ? 'Enviando...' : '¿No tienes contraseña o la has olvidado?'}
    </button>
  </form>`
}

/**
 * Where the backend sends no mail, keptMail takes the place of the sentence about a sent link.
 */
function sent() {
  const { sendsMail } = backendClient.settings
  return html`<div class="flex flex-col gap-4 text-center" role="status">
    <p class="text-5xl" aria-hidden="true">📧</p>
    <h2 class="text-xl font-bold">${sendsMail ? 'Recuperación enviada' : 'El enlace está hecho'}</h2>
    <p class="wrap-anywhere">
      ${
        sendsMail
          ? html`Te hemos enviado un enlace a <b>${page.email}</b>. Úsalo para acceder y cambiar tu contraseña.`
          : keptMail
      }
    </p>
    <button class="btn btn-ghost" @click=${goBack}>← Volver al inicio</button>
  </div>`
}

/** The link of the mail has signed in, once. */
function newPassword() {
  return html`<form class="flex flex-col gap-4" novalidate @submit=${savePassword}>
    <h2 class="text-xl font-bold">Elige tu nueva contraseña</h2>
    ${answerLines(page)}
    ${field({ name: 'password', label: 'Nueva contraseña (mínimo 8 caracteres)', type: 'password', autocomplete: 'new-password' })}
    ${field({ name: 'again', label: 'Repetir nueva contraseña', type: 'password', autocomplete: 'new-password' })}
    ${sendButton('Guardar y entrar', page.busy, { meanwhile: 'Guardando...' })}
  </form>`
}

// ---------------------------------------------------------------- what they do

function tell(news: Partial<typeof page>) {
  // Changes only the fields that are named; the email, for one, survives a change of form.
  Object.assign(page, news)
  redraw()
}
/**
 * Clears both waiting flags, so either request can fail through here and leave its button usable
 * again.
 */
const fail = (error: string) => tell({ busy: false, mailing: false, error })
const goBack = () => tell({ form: 'login', error: '' })

async function loginWithPassword(event: SubmitEvent) {
  const { email, password } = textsOf<'email' | 'password'>(event)
  // Stored before the check, so the address is still in its field when an error is drawn. The
  // password is not trimmed, as spaces may belong to it.
  page.email = email.trim()
  if (!page.email || !password) return fail('Introduce email y contraseña.')
  // Shown before waiting for the connection, so a press on a slow network is answered at once.
  tell({ busy: true, error: '' })
  await connected
  const { error } = await backendClient.auth.signInWithPassword({ email: page.email, password })
  // Wrong credentials get a Spanish sentence; other errors show the backend's own message.
  if (error)
    return fail(error.code === 'invalid_credentials' ? 'Email o contraseña incorrectos.' : error.message)
  await verifyOperator(page.email)
}

async function verifyOperator(email: string) {
  tell({ busy: true, error: '' })
  const { data, error } = await backendClient.rpc('check_superadmin')
  if (error) return fail(`Error de verificación: ${error.message}`)
  // The answer is a list. An empty one means the account exists but is no operator.
  const [row] = data
  if (!row) {
    // Without this the session would stay, and the next load of the page would find it and be
    // refused again.
    await backendClient.auth.signOut()
    // The refusal may follow the new password form, so the page goes back to the login before the
    // error is set.
    tell({ form: 'login' })
    return fail('Acceso denegado: este email no está registrado como Super Admin.')
  }
  // Has to happen before leaving: the console reads the remembered operator at its start and
  // returns here if there is none.
  remember({ id: row.id, email: row.email, nombre: row.nombre || email })
  // it may name a view
  location.replace(`./${comesByMail ? '' : location.hash}`)
}

async function handleForgotPassword(event: Event) {
  // This is a click, not a submit, so the form is reached through the button.
  const form = (event.target as HTMLButtonElement).form as HTMLFormElement
  page.email = String(new FormData(form).get('email')).trim()
  if (!page.email) return fail('Introduce tu email arriba para poder enviarte el enlace.')
  tell({ mailing: true, error: '' })
  await connected
  // Resolving against the current address drops its query and hash: from /panel/login#contratos
  // the link returns to /panel/login.
  const { error } = await backendClient.auth.resetPassword(page.email, {
    returnTo: new URL('login', location.href).href,
  })
  if (error) return fail(`Error: ${error.message}`)
  tell({ form: 'sent', mailing: false })
}

async function savePassword(event: SubmitEvent) {
  const { password, again } = textsOf<'password' | 'again'>(event)
  // Seven characters are refused, eight pass. Both checks run before the form turns busy.
  if (password.length < 8) return fail('La contraseña debe tener al menos 8 caracteres.')
  if (password !== again) return fail('Las contraseñas no coinciden.')
  tell({ busy: true, error: '' })
  const { data, error } = await backendClient.auth.updatePassword(password)
  if (error) return fail(`Error: ${error.message}`)
  // The address is taken from the answer, because page.email is still empty when the page was
  // opened from a mail.
  await verifyOperator(data.email ?? '')
}

publish({ loginWithPassword, handleForgotPassword, goBack })

// Enter submits even when no field has the focus. Inside a field the browser does so itself, hence
// the test for body. requestSubmit fires the submit event that the handlers need; the sent page
// has no form, and nothing happens.
addEventListener('keydown', ({ key, target }) => {
  if (key === 'Enter' && target === document.body) document.querySelector('form')?.requestSubmit()
})

// a newer link, opened in the same tab, differs only in its last part
addEventListener('hashchange', () => location.reload())

// ---------------------------------------------------------------- the start

const comesByMail = location.hash.includes('type=recovery')
/** On a poor network somebody may be faster than the page. */
const connected = connectBackend()
// Drawing starts before the connection is awaited, so the form is there at once.
startDrawing(() => frame(forms[page.form]()))
await connected
const { data: signIn, error: untried } = await backendClient.auth.getSession()
const address = signIn?.user?.email
// A link that gave a session leads to the new password, and one that gave none to an error. A
// session without a link goes straight to the check, and with neither the login form stays.
if (comesByMail && address) tell({ form: 'password' })
else if (comesByMail) fail(untried?.message ?? 'Este enlace ya no vale. Pide uno nuevo.')
else if (address) await verifyOperator(address)
