/** How the restaurant takes money: what this device's till offers, and the services and terminals for cards. */
import { html, nothing } from 'lit-html'
import { drivesTerminal } from '../../shared/card-terminals.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { choice, toggle } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { pageForm } from '../../shared/kit/page-form.ts'
import { methodsEditor } from '../../shared/payment-methods-editor.ts'
import { heading } from '../heading.ts'
import { ownersText } from '../owners-text.ts'
import { loadRestaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'
import {
  form,
  hasCardKey,
  hasNoticeSecret,
  noticeAddress,
  removeCardKey,
  saveIntegrations,
  storedIn,
} from './integrations.ts'

// Draws the payments page out of two sources: the restaurant's row, which says what is stored, and
// the form, which holds what is being typed. Opening the view reads the row; once it is there,
// storedIn turns it into the form's values, and the cards draw their switches and fields on that
// form. One button saves the four cards together through saveIntegrations. The payment methods of
// the till stand apart from this form and are not part of that save.
publish({ loadIntegrations: loadRestaurant })

/**
 * The same loadRestaurant serves as open and under the published name, so both ways read the same
 * row anew.
 */
export const payments: View = {
  open: loadRestaurant,
  // methods() stands outside whenRead, so it does not wait for the row. The four cards go into a
  // single form, and storedIn hands that form empty strings for both Stripe secrets, whatever the
  // row holds.
  draw: () => html`
    ${heading('Pagos e Integraciones', 'Configura tus métodos de pago, pasarelas y dispositivos TPV.')}
    <div class="grid items-start gap-4 lg:grid-cols-[minmax(0,1fr)_minmax(0,2fr)]">
      ${methods()}
      ${whenRead(restaurant, row =>
        pageForm(form, {
          stored: storedIn(row),
          save: saveIntegrations,
          button: 'Guardar Cambios',
          id: 'save-integrations-btn',
          look: 'grid gap-4',
          fields: () => [cardService(), terminal(), bank(), phone()],
        }),
      )}
    </div>`,
}

/**
 * Takes nothing from the form or the row. It has to stay outside pageForm: these choices are kept
 * at once and per device, while the button of the form writes to the restaurant.
 */
const methods = () => html`
  <section class="card gap-4 bg-base-100 p-5">
    <div>
      <h2 class="text-lg font-semibold">Métodos de Pago</h2>
      <p class="opacity-75">Apareceran como botones en caja al cobrar</p>
    </div>
    ${methodsEditor()}
    <p class="text-sm opacity-75">Se guardan al momento y solo en este dispositivo: cada caja tiene los suyos.</p>
  </section>`

// ---------------------------------------------------------------- cards

type Switch = 'stripe_enabled' | 'mypos_enabled' | 'bank_enabled' | 'nfc_enabled'

/**
 * The switch is bound to the form by its name, and Switch lets the compiler refuse a name that is
 * not among the four. The body is drawn whether the switch is on or off, so that the details can
 * be typed before it is turned on.
 */
const card = (name: Switch, label: string, hint: string, body: unknown) => html`
  <section class="card gap-4 bg-base-100 p-5">${toggle(form, name, { label, hint })} ${body}</section>`

/**
 * The key field stays empty even when a key is stored, and its placeholder is what tells. Saving
 * it empty keeps the stored key, because saveIntegrations leaves empty secrets out; that is why
 * taking a key away needs its own button. removeCardKey empties the webhook secret along with it.
 * The button is of type "button", as it would otherwise submit the form around it.
 */
const cardService = () =>
  card(
    'stripe_enabled',
    'Stripe',
    'Terminal & Online',
    html`
      ${lastRefusal()}
      <div class="flex items-start gap-2">
        <div class="min-w-0 flex-1">
          ${ownersText(form, 'stripe_key', {
            label: 'Stripe Secret Key (Test/Live)',
            secret: true,
            capitals: 'none',
            most: 300,
            atOnce: false,
            placeholder: hasCardKey() ? '•••••••• guardada' : 'sk_…',
          })}
        </div>
        ${hasCardKey() && page.isOwnersAccount ? html`<button class="btn mt-6.5" type="button" @click=${removeCardKey}>Quitar</button>` : nothing}
      </div>
      ${
        hasCardKey()
          ? html`<p class="text-sm opacity-75">
              Hay una clave guardada. No se puede volver a leer; si escribes otra, la sustituye.
            </p>`
          : nothing
      }
      <details class="text-sm">
        <summary class="flex min-h-11 cursor-pointer items-center gap-2 font-medium">
          ${icon('help')} Avisos de Stripe (opcional)
        </summary>
        <p class="mb-3">
          Los pagos se comprueban solos cada pocos segundos. Para saberlos al momento, crea en Stripe un webhook con los eventos
          «checkout.session» hacia esta dirección y pega aquí su secreto:
          <code class="mt-1 block break-all select-all">${noticeAddress()}</code>
        </p>
        ${ownersText(form, 'stripe_webhook_secret', {
          label: 'Secreto del webhook',
          secret: true,
          capitals: 'none',
          most: 300,
          atOnce: false,
          placeholder: hasNoticeSecret() ? '•••••••• guardado' : 'whsec_…',
        })}
      </details>
      <p class="text-sm">
        Info: Activar Stripe permite usar Tap to Pay directamente en el movil del camarero y aceptar pagos online en los QR
        de las mesas.
      </p>`,
  )

/** As long as guests cannot pay with the stored key. */
function lastRefusal() {
  // Read from the stored row and not from the form, so typing another key does not make the
  // message go. The row may not have been read yet, hence the optional steps.
  const reason = restaurant.row?.config_impresoras.integraciones?.stripe_fallo
  // An empty string counts as no refusal too.
  if (!reason) return nothing
  // The reason is put in as text by lit-html, so markup within it would be shown and not carried
  // out.
  return html`<p class="rounded-field bg-error/10 p-3 text-sm wrap-anywhere" role="alert">
    <b>Tus clientes no pueden pagar con tarjeta.</b> Stripe ha rechazado el último pago: «${reason}»
  </p>`
}

/**
 * The keys are what is stored as mypos_model, the words are only for the eye. 'go2' is also the
 * fallback in the form and in storedIn, so a renamed key has to change there, and rows already
 * saved keep the old one.
 */
const models = {
  go2: 'myPOS Go 2 — Datáfono Bluetooth',
  combo: 'myPOS Go Combo — Con estación de carga',
  ultra: 'myPOS Ultra — Android con impresora',
}

/**
 * Shared by the three myPOS ids. "as const" keeps 'none' a literal type instead of widening it to
 * string.
 */
const idField = { capitals: 'none', most: 100 } as const

/**
 * A row that is not there, or whose es_demo is anything but true, passes false to drivesTerminal.
 * When the notice takes the place of the fields, the switch remains, and ids stored earlier
 * survive a save, since saving starts from storedIn(row).
 */
const terminal = () =>
  card(
    'mypos_enabled',
    'myPOS',
    'Terminal de Pago',
    drivesTerminal(restaurant.row?.es_demo === true) ? terminalFields() : notDriven,
  )

/**
 * Built once, as nothing in it changes. terminalFields has to be a function, because it reads the
 * form each time it is drawn.
 */
const notDriven = html`<p class="flex items-center gap-3 rounded-field bg-base-200 px-4 py-3 text-sm" role="status">
  ${icon('info')}
  <span class="min-w-0">
    Este servicio no maneja datáfonos: marca el importe en el terminal y, cuando el cliente haya pagado, regístralo en la
    caja con «myPOS Terminal».
  </span>
</p>`

/**
 * The three ids go through ownersText, so they are fixed for anybody but the owner's account. The
 * model and the switch above do not, and stay open to everyone who gets to this page.
 */
const terminalFields = () => html`
      ${terminalStatus()}
      ${choice(form, 'mypos_model', {
        label: 'Modelo de Terminal',
        options: models,
      })}
      <div class="grid gap-4 sm:grid-cols-3">
        ${ownersText(form, 'mypos_tid', { ...idField, label: 'Terminal ID (TID)' })}
        ${ownersText(form, 'mypos_wallet', { ...idField, label: 'Store ID / Wallet ID' })}
        ${ownersText(form, 'mypos_api_user', { ...idField, label: 'API Username (CRR)' })}
      </div>
      <details class="text-sm">
        <summary class="flex min-h-11 cursor-pointer items-center gap-2 font-medium">
          ${icon('help')} ¿Dónde encuentro estos datos?
        </summary>
        <ol class="ml-5 grid list-decimal gap-1.5">
          <li>Crea tu cuenta de myPOS y activa el terminal.</li>
          <li>En el portal de myPOS, abre <b>Ajustes → Cash Register Remote</b>.</li>
          <li>Copia el Terminal ID, el Store ID y el API Username.</li>
          <li>Pégalos aquí y activa el interruptor.</li>
          <li>Desde entonces, el botón «myPOS» de la caja envía los cobros al terminal.</li>
        </ol>
      </details>`

/** Of what is typed, so that it can be followed until all is there. */
function terminalStatus() {
  // These are the form's values, so the line changes before anything is saved.
  const { mypos_enabled, mypos_tid, mypos_wallet, mypos_api_user } = form.values
  // Spaces alone count as empty. trim() needs strings, which storedIn ensures by putting '' for an
  // id that is missing.
  const ids = [mypos_tid, mypos_wallet, mypos_api_user].map(one => one.trim())
  // The complete case has to be asked first, since complete ids also satisfy some(). Switch on
  // with three ids gives green; three ids with the switch off, or the TID alone, gives the
  // warning; no ids at all gives the plain line, even with the switch on.
  const [colour, words] =
    mypos_enabled && ids.every(Boolean)
      ? ['status-success animate-pulse', '✅ myPOS configurado — listo para recibir pagos']
      : ids.some(Boolean)
        ? ['status-warning', 'Faltan datos — completa todos los campos y activa el interruptor']
        : ['', 'Completa los campos para activar myPOS']
  // The dot is hidden from screen readers, so the words have to carry the whole state by
  // themselves.
  return html`<p class="flex items-center gap-3 rounded-field bg-base-200 px-4 py-3 text-sm" role="status">
    <span class="status ${colour}" aria-hidden="true"></span><span class="min-w-0">${words}</span>
  </p>`
}

/**
 * Has a switch and no fields. storedIn takes it as on unless false is stored, so a restaurant that
 * has never saved this page finds it on.
 */
const bank = () =>
  card(
    'bank_enabled',
    'Banco Tradicional',
    'Solo Registro',
    html`<p class="text-sm">
      Habilitado por defecto. Permite marcar pedidos como pagados por tarjeta cuando se usa un datafono externo (BBVA,
      Santander, Getnet, etc.).
    </p>`,
  )

/**
 * Unlike the bank, this one is on only when true is stored, so it starts switched off.
 */
const phone = () =>
  card(
    'nfc_enabled',
    'Tap to Pay',
    'NFC en el movil',
    html`<p class="text-sm">
        Convierte cualquier Android o iPhone compatible en un datafono sin hardware adicional.
      </p>
      <p class="text-sm opacity-75">
        La tarjeta la cobra la app de tu proveedor de pagos en el móvil; aquí se registra el cobro.
      </p>`,
  )
