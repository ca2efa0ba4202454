/** Takes on a sales rep, and hands out the way into the reps' own panel. */
import { html } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { copyFrom } from '../../shared/copy-field.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, newForm, once, submits, text } from '../../shared/kit/index.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { showToast } from '../../shared/toast.ts'
import { writeOnWhatsApp } from '../../shared/whatsapp.ts'
import { loadContratos } from '../contracts/index.ts'
import { loadComerciales } from './data.ts'

/**
 * Never handed out itself: the form gets a copy when it is emptied, so typing cannot change these
 * values.
 */
const blank = { nombre: '', email: '', telefono: '' }
/**
 * Made once for the whole module, so what was typed outlives a redraw. The WhatsApp message takes
 * the name and phone from here as well.
 */
const form = newForm('new-rep', blank)

/**
 * Stores the rep, empties the form, then reads the reps and the contracts again. Whatever ends it
 * early leaves the form filled in.
 */
const createComercial = () =>
  once(form, async () => {
    const { nombre, email, telefono } = form.values
    // Tested after trimming, so spaces alone do not count. The phone may be missing and is then
    // sent as null.
    if (!nombre.trim() || !email.trim()) return showToast('Nombre y email obligatorios', 'error')
    const { error } = await backendClient.rpc('superadmin_create_comercial', {
      p_email: email.trim(),
      p_nombre: nombre.trim(),
      p_telefono: telefono.trim() || null,
    })
    // `inDoubt` separates a plain refusal, where the list needs no new read, from a call whose
    // outcome is not known.
    if (error) {
      showToast(`Error: ${error.message}`, 'error')
      // the rep may be there all the same
      return error.inDoubt && loadComerciales()
    }
    // Only after success, so a failed attempt can be corrected and sent again.
    form.values = { ...blank }
    showToast('Comercial creado ✓')
    // the new rep has a contract to sign
    await Promise.all([loadComerciales(), loadContratos()])
  })

/**
 * The same for every rep: it carries nothing of the person, who signs up there with the registered
 * email.
 */
const accessLink = () => `${siteAddress()}/comercial-panel/login`

/**
 * Finds the field by the id given in `newRep`, so the two must be changed together. The toast
 * comes only if the copying worked.
 */
async function copyComercialLink() {
  const field = document.getElementById('comercial-link') as HTMLInputElement
  if (await copyFrom(field)) showToast('Link copiado ✓')
}

/**
 * Uses what stands in the form at that moment. Once a rep was created the form is empty, and the
 * message goes without a name.
 */
function shareComercialLinkWhatsApp() {
  const { nombre, telefono } = form.values
  // The space belongs to the name: "Ana" gives "¡Hola Ana!", while an empty name gives "¡Hola!"
  // with no gap.
  const message = [
    `¡Hola${nombre.trim() && ` ${nombre.trim()}`}! Te damos acceso al panel de comercial de Zantivo.`,
    '',
    '🔗 Tu enlace de acceso:',
    accessLink(),
    '',
    '📝 Al entrar por primera vez, pulsa "Crear cuenta", introduce tu email y elige una contraseña.',
    '',
    '¡Bienvenido al equipo! 🚀',
  ]
  writeOnWhatsApp(telefono, message.join('\n'))
}

publish({ createComercial, copyComercialLink, shareComercialLinkWhatsApp })

/**
 * Above the form, below it the link, whose buttons stand outside the form and so do not submit it.
 * `novalidate` keeps the browser's own checks out of the way, which leaves the check of name and
 * email to `createComercial`. The link is read-only and is selected as a whole on focus, for
 * copying by hand.
 */
export const newRep = () => html`
  <section class="card gap-4 bg-base-100 p-5">
    <h2 class="text-lg font-bold">Nuevo Comercial</h2>
    <form
      class="grid items-end gap-4 md:grid-cols-[1fr_1fr_12rem_auto]"
      novalidate
      @submit=${submits(createComercial)}
    >
      ${text(form, 'nombre', { label: 'Nombre', capitals: 'words', most: 120, atOnce: false })}
      ${text(form, 'email', { label: 'Email', type: 'email', atOnce: false })}
      ${text(form, 'telefono', { label: 'Teléfono', type: 'tel', atOnce: false })}
      <button class="btn btn-primary">${busyLabel(form, 'Crear', 'Creando…')}</button>
    </form>
    <div class="grid gap-1.5 border-t border-base-300 pt-4">
      <label class="text-sm font-medium" for="comercial-link">Link de acceso para el comercial</label>
      <div class="flex flex-wrap gap-2">
        <input
          id="comercial-link"
          class="input min-w-0 flex-1 basis-64 bg-base-200 text-base"
          readonly
          .value=${accessLink()}
          @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
        />
        <button class="btn max-sm:flex-1" type="button" @click=${copyComercialLink}>${icon('content_copy')} Copiar</button>
        <button class="btn max-sm:flex-1" type="button" @click=${shareComercialLinkWhatsApp}>${icon('send')} WhatsApp</button>
      </div>
      <p class="text-sm opacity-75">
        Envía este enlace al comercial. Al entrar por primera vez pulsará "Crear cuenta", introducirá el email que
        registraste arriba y elegirá su contraseña.
      </p>
    </div>
  </section>`
