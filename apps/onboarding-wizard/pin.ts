/** The only step before the office: a PIN for the devices that several people share. */
import { html, nothing } from 'lit-html'
import { redraw } from '../shared/draw.ts'
import { page, showToast } from './state.ts'
import { startTour } from './tour.ts'

/**
 * The three inputs are uncontrolled: setPin reads them from the document by id, so an id changed
 * here has to change there too. With novalidate the browser stops no submit, and the message under
 * the fields comes from refusalOf through page.error.
 */
export const pinScreen = () => html`
  <main class="m-auto w-full max-w-md p-4">
    <form class="card gap-5 bg-base-100 p-6 shadow-sm" novalidate @submit=${setPin}>
      <div>
        <p class="text-sm font-semibold text-primary">Paso único · Activa tu PIN</p>
        <h1 class="mt-1 text-2xl font-bold">Configura tu restaurante</h1>
        <p class="mt-2">Elige un PIN de administrador: protege los dispositivos que comparte tu equipo.</p>
      </div>
      <label class="grid gap-2">
        <span class="text-sm font-medium">Tu nombre</span>
        <input id="pin-nombre" class="input w-full text-base" maxlength="60" autocomplete="off" />
      </label>
      <div class="grid grid-cols-2 items-end gap-3">
        ${digits('pin-codigo', 'PIN (4 dígitos)')} ${digits('pin-confirm', 'Confirma el PIN')}
      </div>
      ${page.error ? html`<p id="pin-error" class="rounded-field bg-error/10 p-3 text-sm" role="alert">${page.error}</p>` : nothing}
      <button id="btn-save-pin" class="btn btn-primary btn-lg btn-block">Guardar y empezar</button>
      <p class="text-center text-sm">Podrás cambiarlo después desde <strong>Empleados</strong></p>
    </form>
  </main>`

/**
 * The numeric keypad and the maxlength help with typing but prove nothing: letters or three digits
 * can still be submitted, so the real check is the pattern in refusalOf.
 */
const digits = (id: string, label: string) => html`
  <label class="grid gap-2">
    <span class="text-sm font-medium">${label}</span>
    <input id=${id} class="input money w-full text-center text-2xl" type="password" inputmode="numeric" maxlength="4" placeholder="••••" autocomplete="off" />
  </label>`

function setPin(event: SubmitEvent) {
  event.preventDefault()
  // The order of the ids has to match the order of the names on the left. Trimming turns a name of
  // mere spaces into an empty one, which is then refused.
  const [name, pin, again] = ['pin-nombre', 'pin-codigo', 'pin-confirm'].map(id =>
    (document.getElementById(id) as HTMLInputElement).value.trim(),
  )
  // An accepted entry sets this to an empty string, so the message of an earlier attempt goes with
  // the redraw.
  page.error = refusalOf(name, pin, again)
  redraw()
  if (page.error) return
  // Set before showToast, because that function does the redraw which brings up the office.
  page.isOpen = true
  showToast(`Hola ${name}. PIN activado. La próxima vez deberás introducirlo para entrar.`, 4500)
  setTimeout(startTour, 1200)
}

/**
 * Gives the first fault found, or an empty string, which setPin takes as accepted. The PIN stays
 * text: 0123 passes with its zero, 123 and 12a4 do not.
 */
export function refusalOf(name: string, pin: string, again: string) {
  if (!name) return 'Introduce tu nombre.'
  if (!/^[0-9]{4}$/.test(pin)) return 'El PIN debe ser de 4 dígitos.'
  return pin === again ? '' : 'Los dos PINs no coinciden.'
}
