/**
 * Where visitors try the service out: they say who they are, and are in a restaurant of their own, in the middle of an evening.
 */
import '../shared/no-tap-zoom.ts'
import { html, nothing } from 'lit-html'
import { backendClient, connectBackend } from '../shared/backend/index.ts'
import type { User } from '../shared/backend/kept-sign-in.ts'
import { _zvAuthOpts } from '../shared/backend/tab-sign-in.ts'
import { askForConsent } from '../shared/consent/index.ts'
import { endDemo, keepToTab, markDemoTab } from '../shared/demo/tab.ts'
import { redraw, startDrawing } from '../shared/draw.ts'
import { isEmail } from '../shared/is-email.ts'
import { manager, startSession } from '../shared/session.ts'
import { hearReturningLinks, shell, wayToGoogle } from '../shared/shell.ts'
import { answerLines, field, sendButton, textsOf } from '../shared/sign-in/fields.ts'
import { googleButton } from '../shared/sign-in/google-button.ts'
import { visitorFrame } from '../shared/sign-in/visitor-frame.ts'

/**
 * The notice is taken from the address once, when the page loads. isOffered begins as true and
 * knowsGoogle as false, so until the settings arrive the form is there without the Google button.
 */
const page = {
  busy: false,
  error: '',
  notice: location.hash === '#terminada' ? 'Tu demo ha terminado. Puedes empezar otra cuando quieras.' : '',
  /** Back from Google: the name and the address are known. */
  visitor: null as User | null,
  isOffered: true,
  knowsGoogle: false,
}

/**
 * Changes to the page's state go through here, so that none of them is left undrawn.
 */
function show(changes: Partial<typeof page>) {
  Object.assign(page, changes)
  redraw()
}

/**
 * The names of the inputs in form(). A field that is renamed there must be renamed here and in
 * start().
 */
type Answers = 'nombre' | 'email' | 'restaurante' | 'localidad' | 'telefono'

/**
 * Checks the answers, has the demo made, signs this tab in to it and goes to the admin panel. Each
 * failure on the way returns with a message, and those after busy was set also release the button.
 */
async function start(event: SubmitEvent) {
  const typed = textsOf<Answers>(event)
  if (page.busy) return
  const { visitor } = page
  const known = visitor?.metadata ?? {}
  // For a visitor back from Google the form has no fields for name and email, so both come from
  // the sign-in. Without a full name there, the email stands in for it.
  const email = visitor?.email ?? typed.email.trim()
  const nombre = visitor ? String(known.full_name || email) : typed.nombre.trim()
  const [restaurante, localidad, telefono] = [typed.restaurante, typed.localidad, typed.telefono].map(text =>
    text.trim(),
  )
  // The phone number isn't checked because it is optional. The form is novalidate, so the browser
  // holds nothing back and this is where empty answers are stopped. They are trimmed by now, so
  // spaces alone count as empty.
  if (!nombre || !email || !restaurante || !localidad) {
    document.querySelector<HTMLInputElement>('input:invalid')?.focus()
    return show({ notice: '', error: 'Por favor, rellena todos los campos obligatorios.' })
  }
  if (!isEmail(email)) return show({ notice: '', error: 'Escribe una dirección de correo válida.' })
  // Set before the first await, so a second press ends at the check of page.busy above and no
  // second demo is asked for.
  show({ busy: true, error: '', notice: '' })
  // the demo has a sign-in of its own
  if (visitor) await backendClient.auth.signOut()
  // Its answer brings two things used below: `entrada`, with which the tab signs in, and
  // `restaurante`, for the session.
  const { data, error } = await backendClient.functions.invoke('create-demo-session', {
    nombre,
    email,
    restaurante,
    localidad,
    telefono,
  })
  if (error) return show({ busy: false, error: error.message })
  // one that was tried before
  endDemo()
  keepToTab()
  // Connected anew, with the options for this tab instead of the visitor's storage key used at the
  // bottom. The session is set on the auth of this connection.
  const { auth } = await connectBackend(_zvAuthOpts())
  const signedIn = await auth.setSession({ refresh_token: data.entrada })
  if (signedIn.error) return show({ busy: false, error: signedIn.error.message })
  // From here on the sign-in has worked. The marks and the till are written only now, so a failed
  // sign-in leaves the stored values below as they were.
  markDemoTab()
  localStorage.removeItem('zv_tour_done')
  // the till that is open there
  localStorage.setItem('terminal_id', 'Caja 1')
  // as restaurants here add it, which each device does for itself
  localStorage.setItem('zantivo_payment_methods', JSON.stringify(['Bizum']))
  // The given name from Google, or else what stands before the @ in the email. A typed name is
  // used whole.
  const firstName = visitor ? String(known.given_name || email.split('@')[0]) : nombre
  startSession({ ...manager, nombre: firstName }, data.restaurante)
  // busy stays true on purpose while the browser leaves. If the visitor comes back and the browser
  // shows the kept page, the pageshow listener below releases it.
  location.assign('/admin-panel/index')
}

/**
 * The way back carries step=phone, by which the end of this module knows that a visitor has
 * returned and should be greeted.
 */
async function goToGoogle() {
  if (page.busy) return
  const { error } = await backendClient.auth.signInWithGoogle(wayToGoogle('/demo?step=phone'))
  if (error) show({ error: error.message })
}

/** Inside the app Google's page lies over this one. */
async function comeBackToApp(url: string) {
  // Links without a code have nothing to exchange and are left alone.
  if (!/code=/.test(url)) return
  const { error } = await backendClient.auth.exchangeCode(url)
  if (error) console.error('PKCE exchange error:', error)
  else await greetVisitor()
}

/**
 * A session without an email is passed over, and the full form stays: start() relies on a visitor
 * having one.
 */
async function greetVisitor() {
  const { data: signIn } = await backendClient.auth.getSession()
  if (signIn?.user?.email) show({ visitor: signIn.user })
}

/**
 * Each point is a pair of an icon's name and its text. The cast keeps them pairs, where TypeScript
 * would infer arrays of any length.
 */
const welcome = {
  title: 'Prueba el software gratis',
  line: 'Un restaurante de demostración solo para ti, en plena noche de servicio.',
  points: [
    ['restaurant_menu', 'Con carta, equipo y mesas, listos para tocar'],
    ['room_service', 'Toma una comanda y mírala llegar a cocina'],
    ['explore', 'Una guía te lleva paso a paso'],
    ['delete_sweep', 'Se borra sola al cabo de un día'],
  ] as [string, string][],
}

const view = () => visitorFrame(welcome, page.isOffered ? form() : closed)

const closed = html`<div class="grid gap-4 text-center">
  <h2 class="text-xl font-bold">La demo no está abierta</h2>
  <p>Crea tu cuenta gratis y pruébalo con tu propia carta.</p>
  <a class="btn btn-primary btn-lg btn-block" href="/registro">Crear cuenta gratis</a>
</div>`

/**
 * With a visitor the form has its own heading and button text, and neither the name and email
 * fields nor the way to Google. What remains is what Google can't tell: restaurant, town and
 * phone.
 */
const form = () => html`<form class="flex flex-col gap-4" novalidate @submit=${start}>
  ${
    page.visitor
      ? html`<div>
        <h2 class="text-xl font-bold">Un último paso</h2>
        <p class="mt-1 text-sm opacity-75">Cuéntanos de qué restaurante vienes y entra en la demo.</p>
      </div>`
      : nothing
  }
  ${answerLines(page)}
  ${
    page.visitor
      ? nothing
      : html`
        ${field({ name: 'nombre', label: 'Nombre', placeholder: 'Tu nombre', autocomplete: 'given-name', required: true })}
        ${field({ name: 'email', label: 'Email', type: 'email', autocomplete: 'email', required: true })}`
  }
  ${field({
    name: 'restaurante',
    label: 'Nombre del restaurante',
    placeholder: 'Aún no tengo / nombre del local',
    autocomplete: 'organization',
    required: true,
  })}
  <div class="grid gap-4 sm:grid-cols-2 sm:gap-3">
    ${field({
      name: 'localidad',
      label: 'Localidad / Ciudad',
      placeholder: 'Madrid, Valencia...',
      autocomplete: 'address-level2',
      required: true,
    })}
    ${field({ name: 'telefono', label: 'Teléfono (opcional)', type: 'tel', autocomplete: 'tel' })}
  </div>
  <p class="text-sm opacity-75">
    Guardamos estos datos tres meses, por si podemos ayudarte. Más en <a class="link" href="/privacidad">Privacidad</a>.
  </p>
  ${sendButton(page.visitor ? 'Entrar al panel demo' : 'Empezar demo ahora', page.busy, { meanwhile: 'Cargando...' })}
  ${
    page.knowsGoogle && !page.visitor
      ? html`<div class="divider my-0 text-sm">o regístrate con</div>
        ${googleButton(goToGoogle)}`
      : nothing
  }
  <p class="-my-2 text-center text-sm">
    ¿Ya tienes cuenta? <a class="link inline-block py-3 font-semibold" href="/admin-panel/login">Acceder →</a>
  </p>
</form>`

// whoever is signed in on this device stays so
const connected = connectBackend({ storageKey: 'zantivo-visitor-token' })
// The promise is handed over without waiting for it, and the form is drawn before the connection
// stands, so a slow network doesn't leave the page empty.
hearReturningLinks(connected, comeBackToApp)
startDrawing(view)
addEventListener('pageshow', event => event.persisted && show({ busy: false }))
const { settings } = await connected
// The two settings have opposite defaults: demos are open unless the setting is false, and Google
// is offered only if it is true. A missing setting therefore leaves the form open and the Google
// button out.
show({ isOffered: settings.visitorDemos !== false, knowsGoogle: settings.knowsGoogle === true })
// Only in a browser: inside the app the return from Google goes through comeBackToApp, which has
// to exchange the code first.
if (new URLSearchParams(location.search).get('step') === 'phone' && !shell()) await greetVisitor()
askForConsent()
