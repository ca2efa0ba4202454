/** Lets sales reps in, with an address that an operator has listed; who has no account yet makes it here. */
import '../../shared/no-tap-zoom.ts'
import { html } from 'lit-html'
import { backendClient, connectBackend } from '../../shared/backend/index.ts'
import { _zvAuthOpts } from '../../shared/backend/tab-sign-in.ts'
import { redraw, startDrawing } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { answerLines, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { frame } from '../../shared/sign-in/frame.ts'
import { keptMail, mailNote } from '../../shared/sign-in/kept-mail.ts'
import { remember } from '../session.ts'

/**
 * What all the forms share. The address is kept here and goes from one form to the next; passwords
 * are not, and are read from the form when it is sent.
 */
const page = {
  form: 'login' as keyof typeof forms,
  email: '',
  busy: false,
  error: '',
  notice: '',
}

/**
 * The keys are the values of page.form, and view calls the one that is named. The functions stand
 * further down, which works because function declarations are there from the start of the module.
 */
const forms = { login, forgot, signup, password: newPassword, unconfirmed }

const view = () =>
  frame(html`
    <p class="mb-4 flex flex-wrap items-center gap-x-3 gap-y-1">
      <span class="badge bg-primary/10 font-semibold text-primary">Panel Comercial</span>
      <span class="text-sm opacity-75">Accede con tu email de comercial</span>
    </p>
    ${forms[page.form]()}`)

/**
 * With novalidate the browser's own bubbles stay away; the handlers check the fields and answer
 * through fail, whose text answerLines shows on top.
 */
const form = (submit: (event: SubmitEvent) => unknown, inside: unknown) => html`
  <form class="flex flex-col gap-4" novalidate @submit=${submit}>${answerLines(page)} ${inside}</form>`

const email = () =>
  field({ name: 'email', label: 'Email', type: 'email', value: page.email, autocomplete: 'username' })

/**
 * The names 'password' and 'again' are what signupComercial and updatePassword read, so they must
 * change together.
 */
const newPasswords = (first: string, second: string) => [
  field({ name: 'password', label: first, type: 'password', autocomplete: 'new-password' }),
  field({ name: 'again', label: second, type: 'password', autocomplete: 'new-password' }),
]

/**
 * As type="button" it does not send the form it stands in. It still belongs to that form, and this
 * is how turnTo finds the address typed there.
 */
const link = (words: string, open: (event: Event) => unknown) =>
  html`<button class="link py-3 font-semibold" type="button" @click=${open}>${words}</button>`

// ---------------------------------------------------------------- the forms

function login() {
  return form(
    loginWithPassword,
    html`
      ${email()}
      ${field({ name: 'password', label: 'Contraseña', type: 'password', autocomplete: 'current-password' })}
      <div class="-my-4 text-right text-sm">${link('¿Olvidaste tu contraseña?', showForgotForm)}</div>
      ${sendButton('Entrar', page.busy, { meanwhile: 'Verificando...' })}
      <p class="-my-2 text-center text-sm">¿Primera vez? ${link('Crear cuenta', showSignupForm)}</p>`,
  )
}

/**
 * A notice here means that a mail was asked for, so the button then offers to send it again.
 */
function forgot() {
  return form(
    sendResetEmail,
    html`
      <p class="text-sm">Te enviaremos un enlace a tu correo para restablecer tu contraseña</p>
      ${email()}
      ${sendButton(page.notice ? 'Enviar de nuevo' : 'Enviar enlace de recuperación', page.busy, { meanwhile: 'Enviando...' })}
      <p class="-my-2 text-center text-sm">${link('← Volver al login', showLoginForm)}</p>`,
  )
}

function signup() {
  return form(
    signupComercial,
    html`
      <p class="text-sm">Introduce el email registrado por tu superadmin y elige una contraseña</p>
      ${email()} ${newPasswords('Contraseña (mínimo 6 caracteres)', 'Repetir contraseña')}
      ${sendButton('Crear cuenta y entrar', page.busy, { meanwhile: 'Creando cuenta...' })}
      <p class="-my-2 text-center text-sm">¿Ya tienes cuenta? ${link('Iniciar sesión', showLoginForm)}</p>`,
  )
}

function newPassword() {
  return form(
    updatePassword,
    html`
      <h2 class="text-xl font-bold">Establece tu nueva contraseña</h2>
      ${newPasswords('Nueva contraseña (mínimo 6 caracteres)', 'Repetir nueva contraseña')}
      ${sendButton('Guardar nueva contraseña', page.busy, { meanwhile: 'Guardando...' })}`,
  )
}

/** Anybody can type the address of a rep: only who reads its mails comes in. */
function unconfirmed() {
  return form(
    event => {
      // This form has no field to read, so the handler just keeps the browser from sending it and
      // loading the page anew.
      event.preventDefault()
      // page.form stays 'unconfirmed' during the check; that is how verifyAndRedirect knows that
      // the rep has claimed to be done.
      return verifyAndRedirect(page.email)
    },
    html`
      <h2 class="text-xl font-bold">Confirma tu correo</h2>
      <p class="text-sm wrap-break-word">
        ${backendClient.settings.sendsMail ? html`Abre el enlace que te hemos enviado a <b>${page.email}</b> y vuelve aquí.` : keptMail}
      </p>
      ${sendButton('Ya lo he confirmado', page.busy)}
      <p class="-my-2 text-center text-sm">${link('Usar otro correo', leave)}</p>`,
  )
}

// ---------------------------------------------------------------- from one to another

/** The typed address goes along to the next form. */
function turnTo(next: typeof page.form, event?: Event) {
  // leave and verifyAndRedirect pass no event, and the address in page then stays as it is.
  const typed = (event?.target as HTMLButtonElement | undefined)?.form
  if (typed) page.email = String(new FormData(typed).get('email') ?? page.email).trim()
  // Clears the error and the notice too, so whoever wants to show an error on the next form must
  // call fail after turnTo, not before.
  tell({ form: next, busy: false, error: '', notice: '' })
  // The short wait lets the next form be drawn, or the focus would go to a field of the old one.
  setTimeout(() => document.querySelector<HTMLInputElement>('input')?.focus(), 50)
}
const showLoginForm = (event?: Event) => turnTo('login', event)
const showSignupForm = (event?: Event) => turnTo('signup', event)
const showForgotForm = (event?: Event) => turnTo('forgot', event)

/**
 * Signs out first: with the session still there, loading the page again would lead straight back
 * to the same address.
 */
async function leave() {
  await backendClient.auth.signOut()
  turnTo('login')
}

/**
 * Changes just what is named in news and draws it. Handlers that set page.email directly rely on a
 * later tell to show it.
 */
function tell(news: Partial<typeof page>) {
  Object.assign(page, news)
  redraw()
}
/**
 * Ends busy as well, so the button can be used again after an error.
 */
const fail = (error: string) => tell({ busy: false, error, notice: '' })

/** On a poor network somebody may be faster than the page. */
async function work() {
  // Comes before the wait, so the press shows at once even while the connection is still being
  // made.
  tell({ busy: true, error: '', notice: '' })
  // Once connected, this costs nothing. The handlers check their fields before calling work, so a
  // blank one is answered without waiting for the backend.
  await connected
}

// ---------------------------------------------------------------- what they do

/** Mails lead back to it. */
const loginPage = new URL('login', location.href).href
const notListed = 'Este email no está registrado como comercial'

async function loginWithPassword(event: SubmitEvent) {
  const { email: typed, password } = textsOf<'email' | 'password'>(event)
  // Kept before the checks, so a refused attempt draws the form again with the address in it.
  page.email = typed.trim()
  if (!page.email || !password) return fail('Introduce email y contrasena')
  await work()
  const { error } = await backendClient.auth.signInWithPassword({
    email: page.email,
    password,
    returnTo: loginPage,
  })
  // Only wrong credentials get words of their own; other errors show the backend's message.
  if (error)
    return fail(error.code === 'invalid_credentials' ? 'Email o contrasena incorrectos' : error.message)
  // The right password is not enough: the address must also be on the list of reps.
  await verifyAndRedirect(page.email)
}

/**
 * Every way in ends here: login, sign-up, a new password, a confirmed address and a session found
 * at the start. An address that is not listed is signed out, a row without an id asks for
 * confirmation, and a row with one opens the panel.
 */
async function verifyAndRedirect(address: string) {
  tell({ busy: true, error: '' })
  const { data, error } = await backendClient.rpc('check_comercial', { p_email: address })
  if (error) return fail(`Error: ${error.message}`)
  const [row] = data
  if (!row) {
    // Without this the session would remain, and the next visit would run into the same refusal.
    await backendClient.auth.signOut()
    turnTo('login')
    return fail('Acceso denegado: este email no esta registrado como comercial.')
  }
  // it hears who it is once the address is confirmed
  if (!row.id && page.form === 'unconfirmed')
    return fail('Aún no está confirmado: abre el enlace y pulsa «Confirmar mi correo».')
  // Reached the first time, from another form; a second try from 'unconfirmed' has been answered
  // above. The address is stored because at the start of the page none has been typed.
  if (!row.id) return tell({ form: 'unconfirmed', email: address, busy: false })
  const { id, email, nombre, nivel } = row
  // Must come before the page is left, since the panel's views ask rep() for the id. Four fields
  // are picked, and the rest of the row is not kept.
  remember({ id, email, nombre, nivel })
  // Takes the place of this page in the history, so going back from the panel does not return to
  // the login.
  location.replace('./')
}

/**
 * The checks that need no backend come first. The list is asked before the account is made, so an
 * address that no operator has listed gets none.
 */
async function signupComercial(event: SubmitEvent) {
  const { email: typed, password, again } = textsOf<'email' | 'password' | 'again'>(event)
  page.email = typed.trim()
  if (!page.email || !password || !again) return fail('Rellena todos los campos')
  // Five characters are refused and six pass; updatePassword keeps the same limit.
  if (password.length < 6) return fail('La contraseña debe tener al menos 6 caracteres')
  if (password !== again) return fail('Las contraseñas no coinciden')
  await work()
  const { data: listed, error } = await backendClient.rpc('check_comercial', { p_email: page.email })
  if (error) return fail(`Error: ${error.message}`)
  if (!listed.length) return fail(`${notListed}. Contacta con el superadmin.`)
  const { error: refusal } = await backendClient.auth.signUp({
    email: page.email,
    password,
    returnTo: loginPage,
  })
  if (refusal?.code === 'user_exists')
    return fail('Ya existe una cuenta con ese email. Usa "Iniciar sesión".')
  if (refusal) return fail(refusal.message || 'Error al crear la cuenta')
  // A new account takes the same way as a login: if the row has no id yet, the form that asks for
  // confirmation opens.
  await verifyAndRedirect(page.email)
}

async function sendResetEmail(event: SubmitEvent) {
  page.email = textsOf<'email'>(event).email.trim()
  if (!page.email) return fail('Introduce tu email')
  await work()
  const { data: listed } = await backendClient.rpc('check_comercial', { p_email: page.email })
  if (!listed?.length) return fail(notListed)
  const { data, error } = await backendClient.auth.resetPassword(page.email, { returnTo: loginPage })
  if (error) return fail(`Error: ${error.message || 'no se pudo enviar'}`)
  // The form stays open with the notice, so the mail can be asked for again. mailNote gets the
  // backend's answer along with the usual words.
  tell({ busy: false, notice: mailNote(data, '✓ Email enviado. Revisa tu bandeja de entrada y spam.') })
}

async function updatePassword(event: SubmitEvent) {
  const { password, again } = textsOf<'password' | 'again'>(event)
  if (!password || !again) return fail('Rellena ambos campos')
  if (password.length < 6) return fail('Mínimo 6 caracteres')
  if (password !== again) return fail('Las contraseñas no coinciden')
  await work()
  const { data, error } = await backendClient.auth.updatePassword(password)
  if (error) return fail(`Error: ${error.message || 'no se pudo actualizar'}`)
  // This form has no field for the address, so it is taken from the answer to the change.
  await verifyAndRedirect(data.email ?? '')
}

publish({
  showLoginForm,
  showSignupForm,
  showForgotForm,
  loginWithPassword,
  signupComercial,
  sendResetEmail,
  updatePassword,
})

// ---------------------------------------------------------------- the start

const comesByMail = location.hash.includes('type=recovery')
/**
 * Not awaited yet, so the form can be drawn at once. The promise is kept for work, and must exist
 * before startDrawing, since a form that is on screen can be sent.
 */
const connected = connectBackend(_zvAuthOpts())
startDrawing(view)
await connected
/**
 * Four cases follow. A mail's link with a session asks for the new password, and one without a
 * session offers to send another mail. A session alone is checked and let in without a password,
 * and with neither the login stays as drawn.
 */
const { data: signIn, error: untried } = await backendClient.auth.getSession()
const address = signIn?.user?.email
if (comesByMail && address) tell({ form: 'password', email: address })
else if (comesByMail) {
  turnTo('forgot')
  fail(untried?.message ?? 'Este enlace ya no vale. Pide uno nuevo.')
} else if (address) await verifyAndRedirect(address)
