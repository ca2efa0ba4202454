/** Joining the club: an e-mail address, and the code that is mailed to it. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { backendClient } from '../../shared/backend/index.ts'
import { privacyPolicy } from '../../shared/club/privacy-policy.ts'
import { redraw } from '../../shared/draw.ts'
import { isEmail } from '../../shared/is-email.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/busy.ts'
import { submits } from '../../shared/kit/form.ts'
import { startWriting } from '../../shared/kit/start-writing.ts'
import { openDialog } from '../../shared/modal.ts'
import { forget, keep } from '../../shared/phone-memory.ts'
import { shell, wayToGoogle } from '../../shared/shell.ts'
import { mailNote } from '../../shared/sign-in/kept-mail.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import { page } from '../state.ts'
import { enterClub, keepConsent } from './member.ts'

/**
 * Leads a guest into the club in two steps, an e-mail address with consent and then the mailed
 * code, or by way of Google. What is typed lives in one draft, the outcome of the last step in
 * another object, and the dialog is drawn from both. sendCode moves the draft to the code step and
 * stores it for the tab; verify signs in, enters the club, empties the draft and closes the dialog
 * with true. Sending, verifying and leaving for Google share the busy key 'club code', which also
 * disables their buttons.
 */
const begun = () => ({ step: 'email' as 'email' | 'code', email: '', agreed: false, code: '' })

/**
 * The key in the tab's memory. The draft is kept there as a list of one, and an empty list means
 * that there is none, so reading falls back to begun().
 */
const place = 'club_sign_in'

/** Outlives the sheet, and the page: a tap beside it, or a look at the mail, must not cost another code. */
let typed = remembered<ReturnType<typeof begun>>(place)[0] ?? begun()

/** The outcome of the last step. */
let told: { wrong?: string; note?: string } = {}

/** True once the guest is a member at this table. */
export function openSignIn() {
  // Messages of an earlier opening are dropped, but the draft stays, so the dialog may open
  // directly at the code step.
  told = {}
  return openDialog<true>(close => ({
    title: 'TarvoClub',
    size: 'small',
    // Refuses to close while a request is under way. Closing this way gives no value; only a
    // verified code closes with true.
    close: () => isBusy('club code') || close(),
    body: html`
      <p class="pb-4">Acumula puntos y cashback en cada visita</p>
      ${told.wrong ? html`<p class="alert alert-error alert-soft mb-4" role="alert">${told.wrong}</p>` : nothing}
      ${told.note ? html`<p class="pb-4 text-success" role="status">${told.note}</p>` : nothing}
      <div class="pb-4">${typed.step === 'email' ? emailStep() : codeStep(() => close(true))}</div>`,
  }))
}

/**
 * The mail button needs a valid address and the consent, the Google button only the consent, as no
 * address is typed for it.
 */
const emailStep = () => html`
  <form class="grid gap-4" novalidate @submit=${submits(sendCode)}>
    <input
      class="input input-lg w-full"
      type="email"
      aria-label="Tu email"
      placeholder="Tu email"
      autocomplete="email"
      maxlength="254"
      autofocus
      .value=${typed.email}
      @input=${type('email', text => text)}
    >
    <label class="flex items-start gap-3 text-sm">
      <input
        class="checkbox checkbox-lg shrink-0 rounded-lg"
        type="checkbox"
        .checked=${typed.agreed}
        @change=${(event: Event) => {
          typed.agreed = (event.target as HTMLInputElement).checked
          redraw()
        }}
      >
      <span>Acepto la ${privacyPolicy()} y consiento recibir ofertas e información por email.</span>
    </label>
    <button class="btn btn-primary btn-xl text-base" ?disabled=${!isEmail(typed.email) || !typed.agreed || isBusy('club code')}>
      ${busyLabel('club code', 'Unirme al Club', 'Enviando...')}
    </button>
    ${
      backendClient.settings.knowsGoogle
        ? html`<button class="btn btn-xl text-base" type="button" ?disabled=${!typed.agreed || isBusy('club code')} @click=${leaveForGoogle}>
            Continuar con Google
          </button>`
        : nothing
    }
    <p class="text-sm opacity-75">
      Te enviaremos un código de verificación a tu email. No compartiremos tus datos con terceros.
    </p>
  </form>`

/**
 * The field keeps digits only, eight at most, and the button opens from six on. Going back to the
 * address keeps it and the consent as they were.
 */
const codeStep = (enter: () => void) => html`
  <form class="grid gap-4" novalidate @submit=${submits(() => verify(enter))}>
    <p>Hemos enviado un código de verificación a tu email <b class="wrap-anywhere">${typed.email.trim()}</b></p>
    <input
      class="input input-xl money w-full text-center text-3xl tracking-widest"
      inputmode="numeric"
      aria-label="Código"
      placeholder="00000000"
      autocomplete="one-time-code"
      autofocus
      ${ref(startWriting)}
      .value=${typed.code}
      @input=${type('code', text => text.replace(/\D/g, '').slice(0, 8))}
    >
    <button class="btn btn-primary btn-xl text-base" ?disabled=${typed.code.length < 6 || isBusy('club code')}>
      ${busyLabel('club code', 'Verificar', 'Verificando...')}
    </button>
    <div class="flex justify-between">
      <button class="btn btn-ghost" type="button" ?disabled=${isBusy('club code')} @click=${sendCode}>Reenviar código</button>
      <button
        class="btn btn-ghost"
        type="button"
        @click=${() => {
          typed.step = 'email'
          told = {}
          redraw()
        }}
      >Cambiar email</button>
    </div>
  </form>`

const type = (field: 'email' | 'code', change: (text: string) => string) => (event: Event) => {
  const input = event.target as HTMLInputElement
  // The changed text is written into the field as well as the draft. If "123" becomes "123a", the
  // draft stays "123", and lit, which compares with the value it last rendered, would leave the
  // letter standing.
  input.value = typed[field] = change(input.value)
  told.wrong = ''
  redraw()
}

const sendCode = () =>
  once('club code', async () => {
    // The submit button asks for the same, but the resend button of the code step comes here too
    // and is disabled only while busy.
    if (!isEmail(typed.email) || !typed.agreed) return
    keepConsent()
    const { data, error } = await backendClient.auth.sendCode(typed.email.trim(), page.restaurant?.id)
    told.wrong = error ? `Error al enviar el código: ${error.message}` : ''
    if (error) return
    // Must be read before the step is changed below, or the first code would already be announced
    // as another one.
    const sent = typed.step === 'code' ? 'Te hemos enviado otro código.' : ''
    told.note = mailNote(data, sent)
    // A code typed for the earlier mail is cleared. The draft is stored only now that a code has
    // been sent, so a reloaded page comes back to the code step.
    Object.assign(typed, { step: 'code', code: '' })
    remember(place, [typed])
  })

/** Leaves the page, which finds its table again by the kept address. Inside the app it stays. */
const leaveForGoogle = () =>
  once('club code', async () => {
    keepConsent()
    if (!shell()) keep('return_url', location.href)
    const { error } = await backendClient.auth.signInWithGoogle(wayToGoogle())
    if (!error) return
    // The page was not left after all, so the address kept for the way back is dropped.
    forget('return_url')
    told.wrong = 'Error al conectar con Google. Puedes seguir navegando como invitado.'
  })

const verify = (enter: () => void) =>
  once('club code', async () => {
    if (typed.code.length < 6) return
    // Trimmed and in lower case, because whyNotIn compares it exactly with the address of the
    // session.
    const wrong = await whyNotIn(typed.email.trim().toLowerCase(), typed.code)
    // Replaces the whole object, so a note about a sent code goes as well. After a failure the
    // draft stays and the same code can be submitted again.
    told = { wrong }
    if (wrong) return
    // Emptied in the page and in the tab before the dialog closes, so the next sign-in begins with
    // the address and without consent.
    typed = begun()
    remember(place, [])
    enter()
  })

/** Signs the guest in and into the club, or answers why that failed. */
async function whyNotIn(email: string, code: string) {
  // If an earlier try verified the code but enterClub failed, the session already has this
  // address. The next try then skips the used code and only enters the club.
  const { data: signIn } = await backendClient.auth.getSession()
  // a code is good for once, and the table may have failed to answer after it
  if (signIn?.user?.email !== email) {
    const { error } = await backendClient.auth.verifyCode({ email, code })
    // A network failure says nothing about the code, so its own message is shown instead of
    // calling the code wrong.
    if (error)
      return error.code === 'network' ? error.message : 'Código incorrecto o expirado. Inténtalo de nuevo.'
  }
  const failed = await enterClub()
  return failed ? `Error al acceder al club de fidelidad: ${failed}` : ''
}
