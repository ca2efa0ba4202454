/** The quarter's books, packed for the accountant. */
import { html, nothing } from 'lit-html'
import { outcome } from '../../../../domain/quarter-books/books.ts'
import { quarterOf, quarterRange } from '../../../../domain/quarters.ts'
import type { Functions } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { country, currency } from '../../../shared/currency.ts'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel, newForm, text } from '../../../shared/kit/index.ts'
import { restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'
import { thisYear, today } from '../../today.ts'
import { gdMoney } from '../money.ts'
import { lastYears, picker } from '../picker.ts'
import type { Tab } from '../tab.ts'
import { gdDownloadCierre } from './package.ts'

/** The quarter that is shown. */
const chosen = { anio: '', trimestre: '' }
/**
 * Kept apart from the chosen quarter, so an address typed here survives a change of year or
 * quarter.
 */
const form = newForm('cierre', { email: '' })

/**
 * Written by `gdLoadCierrePreview` and read by the drawing: it goes from "being worked out" to
 * either sums or a failure.
 */
const preview = {
  /** Null while they are worked out. */
  sums: null as Functions['resumen_iva']['answer'][number] | null,
  failure: '',
  /** How many documents have no date, and count in no quarter. */
  undated: 0,
  /** The first day of the latest question: an answer to an earlier one comes too late. */
  asked: '',
}

/**
 * Runs when the tab opens, when another quarter is picked and when the owner tries again. `||=`
 * fills only what is still empty, so the running quarter and the remembered address are starting
 * values and never replace a choice already made.
 */
async function gdLoadCierrePreview() {
  chosen.anio ||= String(thisYear())
  chosen.trimestre ||= String(quarterOf(today()))
  form.values.email ||= restaurant.row?.config_servicio.gestor_email ?? ''
  const { from, to } = chosenDays()
  // The old sums are cleared before the question goes out; otherwise they would stand under the
  // newly chosen quarter until the answer arrives.
  Object.assign(preview, { asked: from, sums: null, failure: '' })
  redraw()
  // The two questions do not depend on each other and run side by side. The second has no range of
  // days, because documents without a date belong to no quarter, and it reads only ids since just
  // their number is shown.
  const [{ data, error }, undated] = await Promise.all([
    backendClient.rpc('resumen_iva', { p_local_id: page.adminLocalId, p_desde: from, p_hasta: to }),
    backendClient
      .from('facturas_gastos')
      .select('id')
      .eq('local_id', page.adminLocalId)
      .is('fecha_factura', null),
  ])
  // Say the owner moves from the first quarter to the second and the answer for the first arrives
  // last: its `from` is the first day of January while `asked` is already the first of April, so
  // it is dropped. The first day is enough to tell two quarters apart, whatever the year.
  if (preview.asked !== from) return
  preview.undated = undated.data?.length ?? 0
  preview.sums = data?.[0] ?? null
  preview.failure = error?.message ?? ''
  redraw()
}

/**
 * Takes only the half that was picked; the other half of `chosen` stays as it is.
 */
function choose(quarter: Partial<typeof chosen>) {
  Object.assign(chosen, quarter)
  return gdLoadCierrePreview()
}

/**
 * Needs `chosen` to be filled, as an empty string would become the number 0. `gdLoadCierrePreview`
 * sets both halves before it calls this.
 */
const chosenDays = () => quarterRange(Number(chosen.anio), Number(chosen.trimestre))

/**
 * Reads the quarter and the address at the moment of the call. It is also what is published under
 * the name `gdDownloadCierre`, so callers by that name give at most the mode.
 */
const pack = (mode: 'download' | 'email' = 'download') =>
  gdDownloadCierre(
    mode,
    { anio: Number(chosen.anio), trimestre: Number(chosen.trimestre) },
    form.values.email,
  )

publish({ gdLoadCierrePreview, gdDownloadCierre: pack })

export const closingTab: Tab = {
  open: gdLoadCierrePreview,
  // Only an explicit false takes the mail button away; a setting that is not there still offers
  // it.
  draw: () => html`
    <section class="card max-w-3xl gap-5 bg-base-100 p-5">
      <div>
        <h2 class="text-lg font-semibold">Cierre de trimestre para tu gestor</h2>
        <p class="opacity-75">
          Genera automáticamente los Libros Registro ${country().isVerifactu ? 'oficiales AEAT ' : ''}(Facturas Recibidas y
          Emitidas), resumen de ${currency().taxName} y ZIP con los originales. Todo listo para enviar al gestor.
        </p>
      </div>
      <div class="grid gap-4 sm:grid-cols-2">
        ${picker({ label: 'Año', value: chosen.anio, options: lastYears(thisYear(), 4), pick: anio => choose({ anio }) })}
        ${picker({ label: 'Trimestre', value: chosen.trimestre, options: quarters, pick: trimestre => choose({ trimestre }) })}
      </div>
      <div class="rounded-box border border-base-300 px-4 py-2" aria-live="polite">${figures()}</div>
      ${preview.undated ? undatedNote(preview.undated) : nothing}
      ${backendClient.settings.sendsMail === false ? withoutMail() : withMail()}
    </section>`,
}

/**
 * The keys are strings because `chosen.trimestre` holds them as picked; they become numbers in
 * `chosenDays` and `pack`.
 */
const quarters: [string, string][] = [
  ['1', 'Q1 (Enero–Marzo)'],
  ['2', 'Q2 (Abril–Junio)'],
  ['3', 'Q3 (Julio–Septiembre)'],
  ['4', 'Q4 (Octubre–Diciembre)'],
]

/**
 * The failure is tested before the sums, because after a failed question the sums are null as well
 * and the text would stay at "Calculando...".
 */
function figures() {
  const { sums, failure } = preview
  if (failure)
    return html`<div class="flex flex-wrap items-center justify-between gap-3 py-2">
      <p class="text-error">${failure}</p>
      <button class="btn btn-sm" @click=${gdLoadCierrePreview}>Reintentar</button>
    </div>`
  if (!sums) return html`<p class="py-2 opacity-75">Calculando...</p>`
  const { from, to } = chosenDays()
  // The deductible line appears only when it says something new: 210 and 210 give one line, 210
  // and 180 give two.
  const notDeductible = sums.soportado !== sums.deducible
  return html`<dl class="divide-y divide-base-300">
    ${line('Periodo', `${from} → ${to}`)}
    ${line('Facturas recibidas', `${sums.facturas} · ${gdMoney(sums.gastos)}`)}
    ${line('Ventas (comandas pagadas)', `${sums.cobros} · ${gdMoney(sums.ventas)}`)}
    ${line(`${currency().taxName} soportado`, gdMoney(sums.soportado), 'text-success')}
    ${notDeductible ? line(`${currency().taxName} soportado deducible`, gdMoney(sums.deducible), 'text-success') : nothing}
    ${line(`${currency().taxName} repercutido${sums.tipo === null ? '' : ` (${sums.tipo}%)`}`, gdMoney(sums.repercutido), 'text-error')}
    ${line(
      'Resultado',
      `${gdMoney(sums.resultado)} ${outcome(sums.resultado)}`,
      `font-semibold ${sums.resultado > 0 ? 'text-error' : 'text-success'}`,
    )}
  </dl>`
}

const undatedNote = (count: number) => html`<p class="alert alert-warning alert-soft" role="note">
  ${icon('event_busy')}
  <span>
    ${count === 1 ? 'Una factura no tiene fecha y no está' : `${count} facturas no tienen fecha y no están`} en ningún
    trimestre. Se les pone en el «Libro de gastos»: Año, «Sin fecha».
  </span>
</p>`

const line = (label: string, value: string, look = '') => html`
  <div class="flex flex-wrap justify-between gap-x-4 py-2">
    <dt>${label}</dt>
    <dd class="money ml-auto text-right ${look}">${value}</dd>
  </div>`

/**
 * `pack` is wrapped in an arrow so that the click event is not taken for its `mode`. The key
 * "closing download" must be the one `gdDownloadCierre` passes to `once`, or the button would not
 * show that it is busy.
 */
const downloadButton = () => html`
  <button class="btn btn-primary" type="button" @click=${() => pack()}>
    ${busyLabel('closing download', html`${icon('download')} Descargar ZIP completo`, 'Generando...')}
  </button>`

/**
 * The field may stay empty: the address is then looked up or asked for when the mail is sent. Its
 * button has a busy key of its own, "closing email".
 */
const withMail = () => html`
  ${text(form, 'email', {
    label: 'Email del gestor (opcional, se recuerda)',
    type: 'email',
    capitals: 'none',
    placeholder: 'gestor@tugestoria.es',
    most: 200,
    atOnce: false,
  })}
  <div class="grid gap-3 sm:flex">
    ${downloadButton()}
    <button class="btn" type="button" @click=${() => pack('email')}>
      ${busyLabel('closing email', html`${icon('send')} Enviar al gestor`, 'Generando...')}
    </button>
  </div>`

const withoutMail = () => html`
  <p class="alert alert-soft">
    ${icon('info')} Aquí no hay un servidor de correo configurado: descarga el ZIP y envíaselo tú a tu gestor.
  </p>
  <div class="grid gap-3 sm:flex">${downloadButton()}</div>`
