/** The way into the club: signing in with a password, making an account, and a mail for who has forgotten the password. */
import { html, nothing } from 'lit-html'
import { type Place, withHouse } from '../../../domain/delivery.ts'
import { addressField } from '../../shared/addresses/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { User } from '../../shared/backend/kept-sign-in.ts'
import { country } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/busy.ts'
import { text } from '../../shared/kit/fields.ts'
import { check, newForm, submits } from '../../shared/kit/form.ts'
import { modal } from '../../shared/modal.ts'
import { mailNote } from '../../shared/sign-in/kept-mail.ts'
import { houseNumber, lacksHouse } from '../house-number.ts'
import { form as guest, page, pageAddress, restaurant } from '../state.ts'
import { type About, claimCard, deliverTo, keepCart } from './card.ts'

/**
 * Each mode is a key of `forms`, where it needs a draw() and a send().
 */
type Mode = 'login' | 'signup' | 'forgot'

/** Each form begins with what the guest has told the page already, and with the address that was `sent` with another form. */
function open(mode: Mode, sent = '') {
  // The values go into a form of their own, so typing in the club does not alter the order's form.
  // An address sent before wins over the guest's email; house number and password start empty.
  const { nombre, email, telefono, direccion } = guest.values
  return {
    mode,
    sent,
    form: newForm('club', { nombre, email: sent || email, telefono, direccion, numero: '', password: '' }),
    picked: null as Place | null,
    wrong: '',
    note: '',
  }
}

/**
 * Lives outside the sheet, so what was typed is still there when the sheet is closed and opened
 * again. A successful entry sets it back to null.
 */
let shown: ReturnType<typeof open> | null = null

function show(mode: Mode) {
  // Changing the form starts a new entry: password, picked place and messages are dropped. The
  // email last submitted is carried over, so whoever fails to sign in finds it filled in under
  // «¿Olvidaste tu contraseña?».
  shown = open(mode, shown?.sent)
  redraw()
}

/**
 * Submitting first notes the email as sent, then runs the current form's send() under the key
 * 'club', which the buttons read to show that they are busy.
 */
export function signIn(close: () => void) {
  // This runs at each draw, so an entry is opened only if there is none; a plain assignment would
  // wipe what is being typed.
  shown ??= open('login')
  return modal({
    title: `Club ${restaurant().nombre}`,
    close,
    body: html`<form class="grid gap-4 pb-5" novalidate @submit=${submits(() => {
      entry().sent = typed().email
      return once('club', forms[mode()].send)
    })}>
      ${forms[mode()].draw()}
    </form>`,
  })
}

/**
 * Holds only between signIn(), which fills `shown`, and the end of enter(), which clears it.
 * Nothing here may call it outside that span.
 */
const entry = () => shown as ReturnType<typeof open>
const mode = () => entry().mode

/** Says what is wrong, on the form that it was typed into. */
function fail(words: string) {
  // An error takes away an earlier success note, so the two do not stand together.
  Object.assign(entry(), { wrong: words, note: '' })
  redraw()
}

async function enter(user: User) {
  // The card comes first, because it fills in the member and the guest's empty fields, which
  // keepCart() then saves. The entry is cleared last: a redraw during the wait would otherwise
  // open an empty login form in place of the busy one.
  await claimCard(user)
  keepCart()
  shown = null
}

// ---------------------------------------------------------------- what the forms have in common

const email = () =>
  text(entry().form, 'email', {
    label: 'Email',
    type: 'email',
    autocomplete: 'email',
    placeholder: 'nombre@ejemplo.com',
    most: 254,
  })

const password = (label: string, autocomplete: 'current-password' | 'new-password') =>
  text(entry().form, 'password', { label, type: 'password', autocomplete, most: 200 })

const answer = () => html`
  ${entry().wrong ? html`<p class="alert alert-error alert-soft" role="alert">${entry().wrong}</p>` : nothing}
  ${entry().note ? html`<p class="text-success" role="status">${entry().note}</p>` : nothing}`

const send = (words: string, doing: string) => html`
  ${answer()}
  <button class="btn btn-primary h-12 text-base" aria-busy=${isBusy('club')}>${busyLabel('club', words, doing)}</button>`

/**
 * A plain button, so that it does not submit the form. It is closed while a request runs, because
 * fail() writes to whichever entry is shown when the answer arrives, and that has to be the form
 * that was sent.
 */
const leadTo = (to: Mode, words: string) => html`
  <button class="btn btn-ghost h-11" type="button" ?disabled=${isBusy('club')} @click=${() => show(to)}>${words}</button>`

/**
 * Spaces around the text are dropped, except in the password, where they are part of what was
 * chosen.
 */
const typed = () => {
  const { nombre, email, telefono, direccion, password } = entry().form.values
  return {
    nombre: nombre.trim(),
    email: email.trim(),
    telefono: telefono.trim(),
    direccion: direccion.trim(),
    password,
  }
}

// ---------------------------------------------------------------- the three forms

const forms = {
  login: {
    draw: () => html`
      <p>Inicia sesión para ver tus puntos y canjear platos gratis.</p>
      ${email()} ${password('Contraseña', 'current-password')} ${send('Iniciar sesión', 'Entrando…')}
      ${leadTo('forgot', '¿Olvidaste tu contraseña?')}
      <p class="border-t border-base-300 pt-4 text-center">¿Aún no tienes cuenta?</p>
      <button class="btn h-12 text-base" type="button" ?disabled=${isBusy('club')} @click=${() => show('signup')}>Crear cuenta del Club</button>`,
    async send() {
      const { email, password } = typed()
      if (!email || !password) return fail('Email y contraseña son obligatorios')
      const { data, error } = await backendClient.auth.signInWithPassword({
        email,
        password,
        returnTo: pageAddress(),
      })
      // Wrong credentials get words of their own, which do not say whether the email or the
      // password failed. Other errors show the backend's message.
      if (error)
        return fail(error.code === 'invalid_credentials' ? 'Email o contraseña incorrectos' : error.message)
      if (data.user) await enter(data.user)
    },
  },

  signup: {
    // Picking a place empties the house number, since it belonged to the street before. When the
    // place is cleared, the typed address stays as text.
    draw: () => html`
      <p>Crea tu cuenta del Club para acumular puntos y canjearlos por productos gratis.</p>
      ${text(entry().form, 'nombre', { label: 'Nombre', autocomplete: 'name', capitals: 'words', placeholder: 'Tu nombre', most: 60 })}
      ${email()}
      ${text(entry().form, 'telefono', { label: 'Teléfono', type: 'tel', autocomplete: 'tel', placeholder: country().phone.sample, most: 40 })}
      ${addressField(entry().form, 'direccion', {
        label: 'Dirección (opcional, para pedidos a domicilio)',
        placeholder: 'Empieza a escribir y elige del desplegable…',
        hint: 'Si la guardas, no tendrás que volver a escribirla.',
        place: entry().picked,
        picked(place) {
          entry().picked = place
          entry().form.values.numero = ''
          if (place) entry().form.values.direccion = place.formatted
          redraw()
        },
        most: 300,
      })}
      ${houseNumber(entry().form, entry().picked)}
      ${password('Contraseña (mín. 6)', 'new-password')} ${send('Crear cuenta', 'Creando tu cuenta…')}
      ${leadTo('login', '¿Ya tienes cuenta? Iniciar sesión')}`,
    async send() {
      const { nombre, email, telefono, direccion, password } = typed()
      if (!nombre || !email || !password) return fail('Nombre, email y contraseña son obligatorios')
      // Counted on the password as typed, so spaces count towards the 6.
      if (password.length < 6) return fail('La contraseña debe tener al menos 6 caracteres')
      const { form, picked: street } = entry()
      // The house number is demanded only when a picked street lacks one. Stopping here keeps an
      // incomplete address out of the account.
      if (lacksHouse(street) && !check(form, 'numero')) return
      // Stays null when no place was picked; the street in the entry is not changed, so a second
      // try does not add the number twice.
      const picked = street && { ...street, formatted: withHouse(street.formatted, form.values.numero) }
      const about: About = { nombre, telefono }
      // The order of the spread matters: a picked place, house number included, overrides the
      // typed text, and without one the text stands alone. `local_id` ties the address to this
      // restaurant, as claimCard() ignores it at any other. An empty field saves no address.
      if (direccion) about.direccion = { formatted: direccion, ...picked, local_id: page.localId }
      const metadata = { ...about }
      const { data, error } = await backendClient.auth.signUp({
        email,
        password,
        metadata,
        returnTo: pageAddress(),
      })
      // an account that joined with a mailed code has no password yet
      if (error?.code === 'user_exists')
        return fail(
          'Ya hay una cuenta con este email. Inicia sesión con ella. Si no tienes contraseña o no la recuerdas, pide una nueva en «¿Olvidaste tu contraseña?».',
        )
      if (error) return fail(error.message)
      if (!data.user) return fail('No se pudo crear la cuenta. Intenta más tarde.')
      // Comes before enter(), because claimCard() may bring home a saved address. It then finds
      // this place already chosen or, without a map, the address field already filled.
      if (picked) deliverTo(picked)
      await enter(data.user)
    },
  },

  forgot: {
    draw: () => html`
      <p>Te enviaremos un correo con un enlace para restablecer tu contraseña.</p>
      ${email()} ${send('Enviarme enlace', 'Enviando…')} ${leadTo('login', 'Volver')}`,
    async send() {
      const { email } = typed()
      if (!email) return fail('Introduce tu email')
      // The page to come back to is itself an address, so URLSearchParams escapes it; pasted in
      // raw, its own `?` and `&` could break the link.
      const returnTo = `${location.origin}/admin-panel/reset-password?${new URLSearchParams({ volver: pageAddress() })}`
      const { data, error } = await backendClient.auth.resetPassword(email, { returnTo })
      if (error) return fail(error.message)
      const sent = '✓ Te enviamos un correo. Revisa tu bandeja (y spam).'
      // The guest stays on this form and reads the note there. An earlier error is cleared in the
      // same step.
      Object.assign(entry(), { wrong: '', note: mailNote(data, sent) })
    },
  },
}
