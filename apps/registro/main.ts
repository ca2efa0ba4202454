/**
 * Where new owners make their account. It leaves what they have typed in the browser; the sign-in page makes the restaurant
 * of it, so that every way in ends there: by e-mail, with Google, at once or later.
 */
import '../shared/no-tap-zoom.ts'
import { html, nothing } from 'lit-html'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import { _zvAuthOpts } from '../shared/backend/tab-sign-in.ts'
import { askForConsent } from '../shared/consent/index.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { isEmail } from '../shared/is-email.ts'
import { hearReturningLinks, shell, wayToGoogle } from '../shared/shell.ts'
import { countryFields, firstChoice, toldBy } from '../shared/sign-in/country-choice.ts'
import { answerLines, field, sendButton, textsOf } from '../shared/sign-in/fields.ts'
import { googleButton } from '../shared/sign-in/google-button.ts'
import { visitorFrame } from '../shared/sign-in/visitor-frame.ts'
import { keepWaitingSignUp, lastSignUp } from '../shared/sign-in/waiting-sign-up.ts'
import { strengthOf } from './password-strength.ts'

const signIn = '/admin-panel/login'

/** A sign-up that was left half-way need not be typed again. */
const remembered = lastSignUp()

const page = {
  busy: false,
  error: '',
  /** The name of the field that it speaks of. */
  wrong: '',
  /** The address has an account already, whose password is another one. */
  isKnown: false,
  password: '',
  knowsGoogle: false,
  /** Where the visitor seems to be; the new restaurant begins with it. */
  place: { geo_country: '', geo_city: '', geo_country_code: '' },
}

const choice = firstChoice(remembered)

function show(changes: Partial<typeof page>) {
  Object.assign(page, changes)
  redraw()
}

async function detectPlace() {
  try {
    const answer = await fetch(`${settings.backendUrl}/functions/v1/detect-geo`)
    const { ok, country, city, countryCode } = await answer.json()
    if (ok && country) page.place = { geo_country: country, geo_city: city, geo_country_code: countryCode }
  } catch (error) {
    console.debug('[Registro] Geo detection failed:', error)
  }
}

async function signUp(event: SubmitEvent) {
  const { restaurantName, password, ...typed } = textsOf<'restaurantName' | 'email' | 'password'>(event)
  if (page.busy) return
  const email = typed.email.trim().toLowerCase()
  if (!restaurantName.trim()) return refuse('restaurantName', 'Escribe el nombre de tu restaurante.')
  const country = toldBy(choice)
  if (!country) return refuse('pais')
  if (!isEmail(email))
    return refuse('email', 'Email inválido. Usa el formato correcto: nombre@turestaurante.com')
  if (password.length < 6) return refuse('password', 'La contraseña debe tener al menos 6 caracteres.')
  show({ busy: true, error: '', wrong: '', isKnown: false })
  keepWaitingSignUp({ restaurantName, ...country, ...page.place })
  const metadata = { nombre_restaurante: restaurantName, ...country, ...page.place }
  const { auth } = backendClient
  const made = await auth.signUp({ email, password, metadata })
  if (!made.error) return location.assign(signIn)
  if (made.error.code !== 'user_exists') return fail(made.error.message)
  // they came back, or the answer to the first try was lost
  const entered = await auth.signInWithPassword({ email, password })
  if (!entered.error) return location.assign(signIn)
  if (entered.error.code !== 'invalid_credentials') return fail(entered.error.message)
  show({ busy: false, isKnown: true })
}

const fail = (why: string) =>
  show({ busy: false, error: `Error: ${why || 'Algo ha ido mal, inténtalo de nuevo.'}` })

/** The country's fields say by themselves what is wrong. */
function refuse(wrong: string, error = '') {
  show({ error, wrong, isKnown: false })
  document.querySelector<HTMLElement>(`[name=${wrong}]`)?.focus()
}

async function signUpWithGoogle() {
  const restaurantName = document.querySelector<HTMLInputElement>('input[name=restaurantName]')?.value ?? ''
  if (!restaurantName.trim())
    return refuse('restaurantName', 'Por favor, introduce el nombre del local antes de usar Google.')
  const country = toldBy(choice)
  if (!country) return refuse('pais')
  if (page.busy) return
  show({ busy: true, error: '', wrong: '', isKnown: false })
  keepWaitingSignUp({ restaurantName, ...country, ...page.place })
  // whoever turns back there must not find the restaurant in the account that was here before
  await backendClient.auth.signOut()
  const { error } = await backendClient.auth.signInWithGoogle(wayToGoogle(signIn))
  if (error) return fail(error.message)
  // inside the app the page stays, under the one of Google
  if (shell()) show({ busy: false })
}

async function comeBackToApp(url: string) {
  if (!/code=/.test(url)) return
  const { error } = await backendClient.auth.exchangeCode(url)
  if (error) console.error('PKCE exchange error:', error)
  else location.assign(signIn)
}

const welcome = {
  title: 'Tu restaurante, en marcha hoy',
  line: 'Crea la cuenta gratis y entra directamente en tu panel.',
  points: [
    ['restaurant_menu', 'Tu carta, tus mesas y tu equipo en un solo sitio'],
    ['soup_kitchen', 'Las comandas llegan a cocina en el momento'],
    ['point_of_sale', 'La caja cobra, reparte cuentas y cuadra el día'],
    ['qr_code_2', 'Tus clientes piden desde la mesa con su móvil'],
  ] as [string, string][],
}

function view() {
  return visitorFrame(
    welcome,
    html`<form class="flex flex-col gap-4" novalidate @submit=${signUp}>
      ${
        page.isKnown
          ? html`<p class="rounded-field bg-error/10 p-3 text-sm" role="alert">
            Ya hay una cuenta con este correo y su contraseña es otra.
            <a class="link font-semibold" href=${signIn}>Inicia sesión</a> o recupérala allí: tu restaurante te espera.
          </p>`
          : answerLines(page)
      }
      ${field({
        name: 'restaurantName',
        label: 'Nombre del Local / Restaurante *',
        placeholder: 'Ej: La Trattoria',
        value: remembered.restaurantName,
        autocomplete: 'organization',
        required: true,
        isWrong: page.wrong === 'restaurantName',
      })}
      ${countryFields(choice, page.wrong === 'pais')}
      ${page.knowsGoogle ? html`${googleButton(signUpWithGoogle)} <div class="divider my-0 text-sm">O REGÍSTRATE CON TU EMAIL</div>` : nothing}
      ${field({
        name: 'email',
        label: 'Correo electrónico',
        type: 'email',
        autocomplete: 'username',
        required: true,
        isWrong: page.wrong === 'email',
      })}
      <div class="grid gap-2" @input=${weigh}>
        ${field({
          name: 'password',
          label: 'Contraseña',
          type: 'password',
          placeholder: 'Mínimo 6 caracteres',
          autocomplete: 'new-password',
          required: true,
          isWrong: page.wrong === 'password',
        })}
        ${page.password ? strengthMeter(strengthOf(page.password)) : nothing}
      </div>
      ${sendButton('Crear cuenta y Continuar', page.busy, { meanwhile: 'Creando cuenta...' })}
      <p class="-my-2 text-center text-sm">
        ¿Ya tienes cuenta? <a class="link inline-block py-3 font-semibold" href=${signIn}>Inicia sesión</a>
      </p>
    </form>`,
  )
}

const weigh = (event: Event) => show({ password: (event.target as HTMLInputElement).value })

const strengths = [
  ['Mínimo 6 caracteres', ''],
  ['Débil', 'bg-error'],
  ['Media', 'bg-warning'],
  ['Fuerte', 'bg-success'],
]

function strengthMeter(strength: number) {
  const [word, colour] = strengths[strength]
  return html`<div class="flex items-center gap-1.5" role="status">
    ${[1, 2, 3].map(bar => html`<span class="h-1.5 flex-1 rounded-full ${bar <= strength ? colour : 'bg-base-300'}"></span>`)}
    <span class="w-36 text-right text-xs opacity-75">${word}</span>
  </div>`
}

// whoever is signed in elsewhere in this browser has nothing to do with the new account
const connected = connectBackend(_zvAuthOpts({ copyShared: false }))
hearReturningLinks(connected, comeBackToApp)
startDrawing(view)
// the browser's button back shows the form as it was left, at work
addEventListener('pageshow', event => event.persisted && show({ busy: false }))
const { settings } = await connected
show({ knowsGoogle: settings.knowsGoogle === true })
detectPlace()
askForConsent()
