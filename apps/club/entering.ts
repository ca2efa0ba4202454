/** The way in: an e-mail address, the code that is mailed to it, and a name for whoever is new here. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { backendClient } from '../shared/backend/index.ts'
import { privacyPolicy } from '../shared/club/privacy-policy.ts'
import { redraw } from '../shared/draw.ts'
import { isEmail } from '../shared/is-email.ts'
import { busyLabel, isBusy, once } from '../shared/kit/busy.ts'
import { startWriting } from '../shared/kit/start-writing.ts'
import { forget, keep, kept } from '../shared/phone-memory.ts'
import { mailNote } from '../shared/sign-in/kept-mail.ts'
import { remember, remembered } from '../shared/tab-memory.ts'
import { clubLoadDashboard } from './data.ts'
import { page } from './state.ts'

/** With which address this phone has entered this club. */
const emailKey = () => `club_email_${page.localId}`

/** To which address a code is on its way: many phones have dropped the page by the time its guest comes back from the mail. */
const codeSentTo = 'club_code'

/** Members who entered here before and are still signed in go straight to the card. */
export async function clubEnterAgain() {
  // The key contains the restaurant's id, so having entered one club does not count as having
  // entered another.
  const email = kept(emailKey())
  const { data } = await backendClient.auth.getSession()
  // Both must hold: an address kept for this club, and a session of that very address. A session
  // alone, perhaps from another club or another address, does not open the card.
  if (!email || data?.user?.email !== email) {
    // An empty list gives undefined here, which means that no code is awaited and the guest starts
    // with the address.
    const [waiting] = remembered<string>(codeSentTo)
    return tell(waiting ? { email: waiting, screen: 'screen-otp' } : { screen: 'screen-email' })
  }
  page.email = email
  await clubLoadDashboard()
}

/**
 * Clears the last error and note before the news is applied, so a message never outlives the step
 * it belonged to, and news may bring its own. Called with an empty object, it only clears and
 * redraws.
 */
function tell(news: Partial<typeof page>) {
  Object.assign(page, { wrong: '', note: '' }, news)
  redraw()
}

/**
 * Shares the name 'send' with clubResendOtp, so both count as the same work, and the buttons of
 * both screens look at that one name to see whether it is busy.
 */
export const clubSendOtp = () =>
  once('send', async () => {
    // Brought to one form because clubEnterAgain later compares it exactly with the address of the
    // session, where a capital letter or a space would make a difference.
    const email = page.email.trim().toLowerCase()
    if (!isEmail(email)) return tell({ wrong: 'Email no válido' })
    const { data, error } = await backendClient.auth.sendCode(email, page.restaurant?.id)
    if (error) return tell({ wrong: `No se pudo enviar el código: ${error.message}` })
    // Remembered only once the sending has succeeded. After a failure the guest is still at the
    // address, and a reload must not lead to the code screen.
    remember(codeSentTo, [email])
    tell({ email, code: '', screen: 'screen-otp', note: mailNote(data, '') })
  })

/**
 * Uses page.email as it stands, since the code screen is reached only after clubSendOtp has tidied
 * it or clubEnterAgain has read it back. The code typed so far is emptied only if the new one was
 * sent.
 */
export const clubResendOtp = () =>
  once('send', async () => {
    const { data, error } = await backendClient.auth.sendCode(page.email, page.restaurant?.id)
    if (error) return tell({ wrong: `Error al reenviar: ${error.message}` })
    tell({ code: '', note: mailNote(data, `Código reenviado a ${page.email}`) })
  })

export const clubVerifyOtp = () =>
  once('verify', async () => {
    const code = page.code.trim()
    // Anything under six characters is turned down without a request: '12345' stops here, '123456'
    // goes on to be checked.
    if (code.length < 6) return tell({ wrong: 'Introduce el código de tu email' })
    const { error } = await backendClient.auth.verifyCode({ email: page.email, code })
    // a code that could not be tried may still be right
    if (error)
      return tell({ wrong: error.code === 'network' ? error.message : 'Código incorrecto o expirado' })
    // Kept only after the code was accepted, as clubEnterAgain takes this as the sign that this
    // phone has entered the club before.
    keep(emailKey(), page.email)
    // The code is used up. If the address stayed remembered, a later visit without a session would
    // open the code screen instead of asking for the address.
    remember(codeSentTo, [])
    // Decides what comes next: the card for a member, the sign-up for an address that has none
    // here.
    await clubLoadDashboard()
  })

export function clubBackToEmail() {
  // Without this a reload would lead straight back to the code screen. page.email is left alone,
  // so the address can be corrected instead of typed anew.
  remember(codeSentTo, [])
  tell({ code: '', screen: 'screen-email' })
}

export const clubCompleteSignup = () =>
  once('join', async () => {
    const nombre = page.nombre.trim()
    if (!nombre) return tell({ wrong: 'Introduce tu nombre para completar el alta' })
    const { data, error } = await backendClient.rpc('claim_cliente_row', {
      p_local_id: page.localId,
      p_nombre: nombre,
      p_acepta_marketing: page.acepta_marketing,
    })
    // An answer without rows is a failure too, even if no error came with it; the guest is then
    // told to enter again. The error is tested first, so the length is read only when there is
    // none.
    if (error || !data.length)
      return tell({
        wrong: `No se pudo crear tu cuenta: ${error?.message ?? 'vuelve a entrar con tu email.'}`,
      })
    // The card is loaded from the backend as after any sign-in, so the new member sees what is
    // stored there.
    await clubLoadDashboard()
  })

export async function clubLogout() {
  // Forgotten before anything else: without this address clubEnterAgain will not go to the card,
  // even if the sign-out below should fail.
  forget(emailKey())
  // Card, purchases and typed fields are emptied along with the change of screen, so that nothing
  // of this member is left for whoever uses the phone next. The screen changes without waiting for
  // the backend.
  tell({
    screen: 'screen-email',
    email: '',
    code: '',
    nombre: '',
    member: null,
    history: [],
    historyTotal: 0,
  })
  await backendClient.auth.signOut()
}

// ---------------------------------------------------------------- screens

const screen = (send: () => void, content: unknown) => html`
  <form
    class="mx-auto grid min-h-dvh max-w-md content-center gap-4 p-5 text-center"
    novalidate
    @submit=${(event: Event) => {
      event.preventDefault()
      send()
    }}
  >${content}</form>`

/**
 * The name is also the key in the page state, so what is typed is stored there at once, without a
 * redraw. Only when an error is showing does the first keystroke redraw, to take it away.
 * Attributes that are not given are left out altogether, apart from type and placeholder, which
 * have defaults.
 */
const field = (
  name: 'email' | 'code' | 'nombre',
  label: string,
  look: string,
  more: Partial<HTMLInputElement>,
) => html`
  <label class="grid gap-1.5 text-left text-sm font-medium">
    ${label}
    <input
      class="input h-12 w-full ${look}"
      ${ref(startWriting)}
      type=${more.type ?? 'text'}
      inputmode=${more.inputMode ?? nothing}
      autocomplete=${more.autocomplete ?? nothing}
      placeholder=${more.placeholder ?? ''}
      maxlength=${more.maxLength ?? nothing}
      .value=${page[name]}
      @input=${({ target }: Event) => {
        page[name] = (target as HTMLInputElement).value
        if (page.wrong) tell({})
      }}
    >
  </label>`

/**
 * Each message has its own role, so a screen reader announces an error more urgently than a note.
 */
const answer = () => html`
  ${page.wrong ? html`<p class="alert alert-error alert-soft text-left" role="alert">${page.wrong}</p>` : nothing}
  ${page.note ? html`<p class="text-success wrap-anywhere" role="status">${page.note}</p>` : nothing}`

/**
 * The first argument must be the name that the action passes to once; with another one the button
 * would not show that it is busy. Having no type, the button submits the form around it, so a
 * click and the Enter key take the same way.
 */
const button = (what: string, words: string, doing: string) => html`
  <button class="btn btn-primary h-12 text-base" ?disabled=${isBusy(what)}>${busyLabel(what, words, doing)}</button>`

/**
 * The general logo stands in when the restaurant has none or is not loaded. The alt text is empty
 * because the picture is decoration only.
 */
export const logo = (look: string) =>
  html`<img class="${look} rounded-field object-contain" src=${page.restaurant?.logo_url || '/shared/logo.svg'} alt="">`

/**
 * The heading has a fallback of its own, so the screen can be drawn without a restaurant.
 */
export const emailScreen = () =>
  screen(
    clubSendOtp,
    html`
      ${logo('mx-auto size-20')}
      <div>
        <h1 class="text-2xl font-bold wrap-anywhere">${page.restaurant?.nombre || 'Mi Club'}</h1>
        <p class="mt-1 opacity-75">Consulta tus puntos, cashback y recompensas</p>
      </div>
      ${field('email', 'Tu email', 'text-base', { type: 'email', autocomplete: 'email', placeholder: 'nombre@ejemplo.com', maxLength: 254 })}
      ${answer()} ${button('send', 'Recibir código', 'Enviando...')}
      <section class="rounded-box bg-base-100 p-4 text-left text-sm">
        <h2 class="font-semibold">¿Aún no eres del club?</h2>
        <p class="mt-1">
          Introduce tu email y <b>te damos de alta gratis al instante</b>. Empezarás a sumar puntos, cashback y sellos con cada
          visita.
        </p>
      </section>
      <p class="text-sm opacity-75">Te enviaremos un código de 6 dígitos para identificarte.</p>`,
  )

/**
 * Both lesser buttons are of type button, as they would otherwise submit the form and have the
 * code verified.
 */
export const codeScreen = () =>
  screen(
    clubVerifyOtp,
    html`
      <p class="text-5xl" aria-hidden="true">📬</p>
      <div>
        <h1 class="text-2xl font-bold">Revisa tu email</h1>
        <p class="mt-1">Enviamos un código a <b class="wrap-anywhere">${page.email}</b></p>
      </div>
      ${field('code', 'Código', 'text-center text-2xl tracking-widest', { inputMode: 'numeric', autocomplete: 'one-time-code', placeholder: '••••••', maxLength: 8 })}
      ${answer()} ${button('verify', 'Verificar', 'Verificando...')}
      <div class="flex flex-wrap justify-between">
        <button class="btn btn-ghost h-11 px-2" type="button" @click=${clubBackToEmail}>← Cambiar email</button>
        <button class="btn btn-ghost h-11 px-2" type="button" ?disabled=${isBusy('send')} @click=${clubResendOtp}>
          ${busyLabel('send', 'Reenviar código', 'Enviando...')}
        </button>
      </div>`,
  )

/**
 * Whoever gets here is already signed in but has no card in this club. Changing the address
 * therefore goes through clubLogout, which ends the session, and not through clubBackToEmail. The
 * consent is written to the page state when the box changes and is sent along with the name.
 */
export const signUpScreen = () =>
  screen(
    clubCompleteSignup,
    html`
      <p class="text-5xl" aria-hidden="true">🎁</p>
      <div>
        <h1 class="text-2xl font-bold">¡Aún no eres del club!</h1>
        <p class="mt-1 font-medium wrap-anywhere">${page.email}</p>
        <p class="mt-2">Regístrate gratis y empieza a acumular puntos, cashback y sellos con cada visita.</p>
      </div>
      ${field('nombre', 'Tu nombre', 'text-base', { autocomplete: 'name', placeholder: 'Ana García', maxLength: 60 })}
      <label class="flex items-start gap-3 text-left text-sm">
        <input
          class="checkbox checkbox-lg shrink-0 rounded-lg"
          type="checkbox"
          .checked=${page.acepta_marketing}
          @change=${({ target }: Event) => {
            page.acepta_marketing = (target as HTMLInputElement).checked
          }}
        >
        <span>Acepto recibir ofertas y novedades del restaurante por email. Puedo darme de baja cuando quiera.</span>
      </label>
      ${answer()} ${button('join', 'Unirme al club', 'Creando tu cuenta...')}
      <p class="text-sm opacity-75">Al registrarte aceptas la ${privacyPolicy()}</p>
      <button class="btn btn-ghost h-11" type="button" @click=${clubLogout}>← Cambiar email</button>`,
  )
