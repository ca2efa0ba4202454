/**
 * Closes the register in four steps: the drawer is counted, then the card terminal's total is typed, and only then is
 * shown what should be there. From there on nobody goes back to the count.
 */
import { html } from 'lit-html'
import { otherWays, samplePhone } from '../../../domain/countries.ts'
import { sumMoney } from '../../../domain/money.ts'
import type { TillSummary } from '../../../domain/till.ts'
import { ownTimeZone } from '../../../domain/wall-clock.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { serviceTime } from '../../shared/clock.ts'
import { country, currency, formatPriceNum } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import {
  amountIn,
  busyLabel,
  type Form,
  isBusy,
  longText,
  newForm,
  numberIn,
  once,
  openDialog,
  text,
} from '../../shared/kit/index.ts'
import { showClosing, whatsAppLink } from '../../shared/sales/closing.ts'
import { mostrarNotificacion } from '../notice.ts'
import { counted, countPanel, newCount, pieces } from './count.ts'
import { abrirCajonMonedero } from './drawer.ts'
import { agreesToLeave, laterOrders } from './later-orders.ts'
import { printClosing, printTakings } from './reports.ts'
import { resultOfCount } from './result.ts'
import { cashSession, checkAperturaCaja } from './session.ts'
import { _showCajaBlockedModal, isUnpaid } from './unpaid.ts'

/**
 * The amounts stay as they were typed; amountOf turns them into numbers only where they are
 * compared or sent.
 */
interface Entries {
  tarjeta: string
  otros: string
  notas: string
  telefono: string
}

/**
 * One object lives as long as the dialog and is changed in place. The dialog is drawn from it, so
 * a change shows only after redraw().
 */
interface Closing {
  /** Of the closing that is to be stored: pressed twice, it is one. */
  id: string
  step: 1 | 2 | 3 | 4
  /**
   * Read when the closing begins, and replaced by reveal() and by explain(). Its totals are the
   * ones sent along when the closing is stored.
   */
  till: TillSummary
  form: Form<Entries>
  /**
   * Shown above whichever step is open. Only explain() fills it, and go() empties it.
   */
  refusal: string
}

const phoneKey = 'wx_chief_phone'
/**
 * The dashes are no digits, so press() starts from nothing when a key follows them. The pieces
 * themselves are not in here: they are shared with the opening of the register.
 */
const count = newCount('--')

export const openCierreCajaModal = () => once('reading-till', begin)

/**
 * Unpaid orders come first, then the orders for later; either can end it before a dialog opens.
 * The id is made here and not on saving, so each new try from the same dialog carries the same
 * one. clearUnpaid() is not awaited, so this reading is over before the closing is begun again
 * from there.
 */
async function begin() {
  const till = await readTill()
  if (!till) return
  if (isUnpaid(till.pendientes)) return void clearUnpaid(till)
  if (!(await agreesToLeave(till))) return
  const entries = { tarjeta: '', otros: '', notas: '', telefono: localStorage.getItem(phoneKey) ?? '' }
  const closing: Closing = {
    id: idempotencyKey(),
    step: 1,
    till,
    form: newForm('cierre', entries),
    refusal: '',
  }
  void openDialog(close => dialog(closing, close))
}

/** The closing begins anew once nothing is left to be paid. */
async function clearUnpaid({ apertura_id, pendientes }: TillSummary) {
  // Starts from the beginning and so reads the till again: if something is still unpaid, the same
  // question returns.
  if (await _showCajaBlockedModal(apertura_id, pendientes)) openCierreCajaModal()
}

/**
 * Gives undefined when no register is open or there is no summary. The user has already been told
 * of a missing register or an error, so callers just stop.
 */
async function readTill() {
  const { opening } = cashSession
  if (!opening) return void alert('No hay caja abierta para cerrar.')
  const { data, error } = await backendClient.rpc('rpc_resumen_caja', { p_apertura_id: opening.id })
  if (error) {
    alert(`Error leyendo resumen de caja: ${error.message}`)
    // another till may have closed it
    void checkAperturaCaja()
  }
  return data ?? undefined
}

// ---------------------------------------------------------------- the dialog

const names = ['Contar', 'Tarjetas', 'Resultado', 'Confirmar']

/**
 * Called for every drawing, so title bar, body and buttons follow closing.step. Places count from
 * 0 and steps from 1: in step 2 the places 0 and 1 are coloured, and only place 1 is marked as
 * current.
 */
const dialog = (closing: Closing, close: () => void) => ({
  title: 'Cierre de Caja',
  size: 'full' as const,
  // what should be there has been seen: the count stands until it is stored
  close: closing.step < 3 ? close : undefined,
  body: html`
    <div class="mb-4 flex flex-wrap items-center justify-end gap-2">
      <ol class="flex flex-1 flex-wrap gap-2 max-sm:gap-1 sm:basis-80">
        ${names.map(
          (name, place) => html`<li
            class="rounded-full px-4 py-1.5 text-sm font-medium max-sm:px-2.5 ${place < closing.step ? 'bg-primary text-primary-content' : 'bg-base-200'}"
            aria-current=${place + 1 === closing.step ? 'step' : 'false'}
          >${place + 1}<span class=${place + 1 === closing.step ? '' : 'max-sm:sr-only'}>. ${name}</span></li>`,
        )}
      </ol>
      <p class="text-sm max-sm:hidden">${today()}</p>
      <button
        class="btn h-14"
        type="button"
        title="Sacar resumen X (informe parcial sin cerrar caja)"
        @click=${() => once('printing-x', imprimirResumenX)}
      >Resumen X</button>
    </div>
    ${closing.refusal ? html`<p class="mb-4 rounded-field bg-error/10 p-3" role="alert">${closing.refusal}</p>` : ''}
    ${steps[closing.step].body(closing)}`,
  actions: steps[closing.step].actions(closing, close),
})

/** "viernes, 1 de enero, 23:45" */
const today = () =>
  new Date(serviceTime()).toLocaleString('es-ES', {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    hour: '2-digit',
    minute: '2-digit',
    timeZone: ownTimeZone(),
  })

/**
 * Keyed by the step's number. Buttons lead 1 → 2 → 3 → 4, and only step 2 has a way back. Step 3
 * is entered through reveal(), or from step 4 when explain() finds other totals.
 */
const steps = {
  1: {
    // Needs nothing of the closing, as the pieces are kept by the module that counts them.
    body: () => html`
      ${headingOf('Paso 1 — Cuenta el Efectivo en Caja', 'Selecciona una denominación y usa el teclado para introducir cuantas tienes. El resultado se revela al confirmar.', 'short:max-md:hidden')}
      ${countPanel(count)}`,
    actions: (closing: Closing) => html`
      <button class="btn btn-xl mr-auto" type="button" @click=${abrirCajonMonedero}>Abrir Cajón</button>
      ${next('Confirmar Conteo', () => go(closing, 2))}`,
  },
  2: {
    body: ({ form }: Closing) => html`
      ${headingOf('Paso 2 — Cierre de Tarjetas y Otros', 'Introduce el total del datáfono y demás métodos según el ticket de tu terminal.')}
      <div class="grid max-w-md gap-4">
        ${declared(form, 'tarjeta', 'Total Tarjeta (TPV)')} ${declared(form, 'otros', `Total ${otherWays(country())}`)}
      </div>`,
    // The till is read only once the amounts pass. The closing itself is the key for once(), here
    // as well as for saving.
    actions: (closing: Closing) => html`
      <button class="btn btn-xl" type="button" @click=${() => go(closing, 1)}>Atrás</button>
      ${next('Siguiente', () => areAmounts(closing.form) && once(closing, () => reveal(closing)))}`,
  },
  3: {
    // Worked out anew at each drawing from the pieces and the typed amounts; no result is stored
    // in the closing.
    body: ({ till, form }: Closing) => html`
      ${headingOf('Paso 3 — Resultado del Cierre')}
      ${resultOfCount(till, { contado: counted(), tarjeta: amountOf(form, 'tarjeta'), otros: amountOf(form, 'otros') })}`,
    actions: (closing: Closing) => next('Continuar', () => go(closing, 4)),
  },
  4: {
    // This till was read after the count, so orders that came in meanwhile are listed too.
    body: ({ till, form }: Closing) => html`
      ${headingOf('Paso 4 — Notas y Confirmación')} ${laterOrders(till)}
      <div class="grid max-w-xl gap-4">
        ${longText(form, 'notas', { label: 'Notas del turno', placeholder: 'Incidencias, observaciones...', most: 2000 })}
        ${text(form, 'telefono', { label: 'Teléfono del Jefe (WhatsApp)', type: 'tel', placeholder: samplePhone(country()), most: 30 })}
      </div>`,
    actions: (closing: Closing, close: () => void) => html`
      <button
        class="btn btn-primary btn-xl"
        type="button"
        aria-busy=${isBusy(closing)}
        @click=${() => once(closing, () => guardarCierreCaja(closing, close))}
      >
        ${busyLabel(closing, 'Guardar, Imprimir y Enviar', 'Guardando…')}
      </button>`,
  },
}

const headingOf = (title: string, words = '', look = '') => html`
  <h3 class="text-lg font-bold">${title}</h3>
  <p class="mb-4 ${look}">${words}</p>`

const next = (label: string, use: () => unknown) =>
  html`<button class="btn btn-primary btn-xl" type="button" @click=${use}>${label}</button>`

/**
 * Also clears the refusal, which belongs to the step being left. explain() sets the step itself,
 * because its message has to stay.
 */
function go(closing: Closing, step: Closing['step']) {
  closing.step = step
  closing.refusal = ''
  redraw()
}

const declared = (form: Form<Entries>, name: 'tarjeta' | 'otros', label: string) =>
  text(form, name, {
    label: `${label} (${currency().symbol})`,
    keyboard: 'decimal',
    placeholder: formatPriceNum(0),
    // Asked as ">= 0" and not as "< 0", so that NaN is refused as well: every comparison with it
    // is false.
    check: value => (numberIn(value) >= 0 ? undefined : 'El importe no es válido.'),
  })

const amountOf = ({ values }: Form<Entries>, name: 'tarjeta' | 'otros') => amountIn(values[name])

/**
 * Runs every check the form holds instead of stopping at the first failure, so all messages appear
 * together. If only "tarjeta" fails, wrong is ['tarjeta'] and the answer is false.
 */
function areAmounts(form: Form<Entries>) {
  const wrong = [...form.checks].flatMap(([name, check]) => {
    form.wrong[name] = check()
    return form.wrong[name] ? name : []
  })
  redraw()
  return wrong.length === 0
}

/** The count is compared with what is in the till now, not with what was there when it began. */
async function reveal(closing: Closing) {
  // Without an answer the dialog stays on step 2 with the typed amounts, and the result is not
  // shown.
  const till = await readTill()
  if (!till) return
  closing.till = till
  go(closing, 3)
}

/**
 * Takes its own fresh reading and leaves the closing in progress as it is, whichever step is open.
 */
async function imprimirResumenX() {
  const till = await readTill()
  if (till) await printTakings(till)
}

// ---------------------------------------------------------------- the closing

async function guardarCierreCaja(closing: Closing, close: () => void) {
  // The till is the one last shown, so its totals go along with the pieces. The pieces are sent by
  // denomination, not as a sum.
  const { till, form, id } = closing
  const phone = form.values.telefono.trim()
  // Kept before the request, so it is remembered even after a refusal. An empty field leaves the
  // earlier number stored.
  if (phone) localStorage.setItem(phoneKey, phone)
  const { data, error } = await backendClient.rpc('rpc_cerrar_caja', {
    p_id: id,
    p_apertura_id: till.apertura_id,
    p_conteo: pieces,
    p_tarjeta: amountOf(form, 'tarjeta'),
    p_otros: amountOf(form, 'otros'),
    p_ventas: till.total_ventas,
    p_efectivo: till.efectivo_teorico,
    p_notas: form.values.notas,
    p_telefono: phone,
  })
  // The dialog stays open with everything typed.
  if (error) return explain(closing, error.message, close)
  close()
  void checkAperturaCaja()
  // The answer can be a closing with another id, stored by somebody else. That one is only shown,
  // neither printed nor sent by itself.
  if (data.id === id) {
    void printClosing(data)
    const link = whatsAppLink(data)
    if (link) setTimeout(() => open(link, '_blank', 'noopener'), 800)
  } else mostrarNotificacion('Otra persona ya había cerrado esta caja. Este es su cierre.', 'warning', 8000)
  void showClosing(data, () => printClosing(data))
}

/** After a refusal the till is read again, for late sales; guests who have sat down are served first. */
async function explain(closing: Closing, reason: string, close: () => void) {
  closing.refusal = `Error al guardar el cierre: ${reason}`
  // Asks by the id of this closing, not through readTill(), which depends on the current session
  // and reports its own errors by an alert.
  const { data: till } = await backendClient.rpc('rpc_resumen_caja', {
    p_apertura_id: closing.till.apertura_id,
  })
  // Without a new reading the old till and step stay, and only the refusal is shown.
  if (!till) return redraw()
  if (isUnpaid(till.pendientes)) {
    close()
    return void clearUnpaid(till)
  }
  const isOther =
    sumMoney([till.efectivo_teorico, till.total_ventas]) !==
    sumMoney([closing.till.efectivo_teorico, closing.till.total_ventas])
  closing.till = till
  // Totals that have changed must be seen before they are sent, so it goes back to the result.
  // Otherwise step 4 stays open for another try.
  if (isOther) closing.step = 3
  redraw()
}
