/** The issuer of the restaurant's tickets, and the rules for them: the card in the fiscal tab, and the dialog behind it. */
import { html, nothing } from 'lit-html'
import { taxIdIn } from '../../../../domain/countries.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { Read } from '../../../shared/backend/rows.ts'
import { country, currency, takeCurrency } from '../../../shared/currency.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import {
  busyLabel,
  type Form,
  longText,
  newForm,
  numberField,
  once,
  openForm,
  text,
} from '../../../shared/kit/index.ts'
import { showStored, storeTyped } from '../../../shared/kit/page-form.ts'
import { showToast } from '../../../shared/toast.ts'
import { ownersText } from '../../owners-text.ts'
import { changeRestaurant, loadRestaurant, type Restaurant, restaurant } from '../../restaurant.ts'
import { page } from '../../state.ts'
import { chainCheck, forgetCheck } from './chain.ts'
import { declarationPart } from './declaration.ts'
import { type Issuer, issuerOf, withIssuer } from './issuer.ts'
import { modeChoice, modesTitle } from './modes.ts'

/**
 * Draws the fiscal card, in a Spanish or a plain wording, and runs the dialog behind it. Opening
 * first reads the restaurant and its active series, then fills a form from the row; the parts for
 * the mode, the declaration and the chain are drawn in that same dialog. Saving goes through
 * `saveIssuer`, where `withIssuer` turns the typed values into columns and the new tax is taken
 * over into the currency settings. The caller learns as a boolean whether the data were stored.
 */
const seriesColumns = 'codigo_serie, ejercicio, ultimo_numero'
/**
 * The type is derived from the text of the select, so a column added there appears here too; the
 * text must stay a literal constant for that.
 */
type Series = Read<'series_fiscales', typeof seriesColumns>

export const complianceCard = () => (country().isVerifactu ? spanishCard() : plainCard())

/**
 * The handler is wrapped because the function's first parameter is `nif`: passed directly, it
 * would receive the click event, which has no `trim`. The label changes while `once` runs the
 * reading under the same key.
 */
const openButton = () => html`
  <button class="btn sm:self-start" type="button" @click=${() => openVerifactuConfigModal()}>
    ${busyLabel(openVerifactuConfigModal, 'Configurar datos fiscales', 'Abriendo…')}
  </button>`

const plainCard = () => html`
  <section class="card mt-4 gap-4 bg-base-100 p-5">
    <h2 class="text-lg font-semibold">Datos fiscales</h2>
    <p class="max-w-prose opacity-75">
      Quién emite los tickets, con qué número y con qué impuesto. Configura aquí tu ${country().taxId} y tu razón social.
    </p>
    ${openButton()}
  </section>`

const spanishCard = () => html`
  <section class="card mt-4 gap-4 bg-base-100 p-5">
    <div class="flex items-start gap-3">
      <div class="min-w-0 flex-1">
        <h2 class="text-lg font-semibold">Verifactu · RD 1007/2023</h2>
        <p class="opacity-75">
          Numeración correlativa certificada, cadena de hash, QR AEAT y declaración responsable.
        </p>
      </div>
      <span class="badge bg-warning/20 max-lg:hidden">Obligatorio 2027</span>
    </div>
    <p class="max-w-prose text-sm">
      Los sistemas de facturación deben cumplir el RD 1007/2023 desde el 1 de enero de 2027 en las sociedades y desde el 1
      de julio en los autónomos: numeración sin huecos, inmutabilidad y trazabilidad por hash encadenado, con cada registro
      firmado o enviado a AEAT. Aquí los tickets se numeran y se encadenan, pero todavía no se firman ni se envían: consulta
      con tu asesor. Configura aquí tu NIF, razón social y modo de funcionamiento.
    </p>
    ${openButton()}
  </section>`

/** `nif` is what has been typed elsewhere, and is in force once it is saved here. Answers whether it is. */
export async function openVerifactuConfigModal(nif = '') {
  // An empty list is truthy, so a restaurant without series goes on; only undefined, the answer
  // after a failed load, ends here with false.
  const series = await once(openVerifactuConfigModal, readAll)
  if (!series) return false
  // Without this the dialog would open with the result of a check made in an earlier one.
  forgetCheck()
  const form = newForm<Issuer>('issuer', issuerOf(restaurant.row as Restaurant))
  // A blank argument leaves the number that `issuerOf` proposes. A given one goes in as typed,
  // since `withIssuer` trims it and sets it in capitals on saving.
  if (nif.trim()) form.values.nif = nif
  const isStored = await openForm(form, {
    title: 'Datos fiscales del local',
    size: 'large',
    button: 'Guardar datos',
    leave: 'Cerrar',
    // `series` is the list read on opening, so the numbers shown do not move while the dialog is
    // open.
    fields: () => fields(form, series),
    // Turns the boolean of `saveIssuer` into the answer used here for the dialog: an object
    // without error when stored, null when not.
    save: async () => ((await saveIssuer(form)) ? { error: null } : null),
  })
  if (isStored) showToast('Datos fiscales guardados')
  return Boolean(isStored)
}

publish({ openVerifactuConfigModal })

/** The restaurant as it is stored by now, and its series. Without them the rest can still be set. */
async function readAll(): Promise<Series[] | undefined> {
  // Both reads run side by side. An error of the first is dropped and its missing data become an
  // empty list; the second reports through `restaurant.failure`. The newest year comes first, and
  // within it the codes in order.
  const [{ data }] = await Promise.all([
    backendClient
      .from('series_fiscales')
      .select(seriesColumns)
      .eq('local_id', page.adminLocalId)
      .eq('activa', true)
      .order('ejercicio', { ascending: false })
      .order('codigo_serie'),
    loadRestaurant(),
  ])
  // Only the restaurant's own failure stops the dialog, because its form is filled from that row.
  // The path after the toast answers undefined, which the caller takes as a reason not to open.
  if (!restaurant.failure) return data ?? []
  showToast(`Error cargando datos del local: ${restaurant.failure}`, 'error', 6000)
}

/** The new tax is taken at once: the person who changes it is not told of it once more. */
async function saveIssuer(form: Form<Issuer>) {
  // The columns are worked out in the callback, from the row it is given, so the other keys of
  // `config_fiscal` and `datos_fiscales` are carried over from that row.
  const isStored = await storeTyped(form, typed =>
    changeRestaurant(row => {
      const changes = withIssuer(row, typed)
      // Taken before the change is stored, so the tax is already known here when the change comes
      // back.
      takeCurrency(changes.config_fiscal)
      return changes
    }),
  )
  // Sets the tax once more from the row as it now stands. If 21 was typed over 10 and refused, the
  // line above has already taken 21, and this one goes back to the row's 10.
  takeCurrency(restaurant.row?.config_fiscal)
  return isStored
}

// ---------------------------------------------------------------- the dialog

function fields(form: Form<Issuer>, series: Series[]) {
  // The cast relies on `readAll`, which lets the dialog open only after a load without failure.
  const row = restaurant.row as Restaurant
  const { taxName } = currency()
  const { isVerifactu } = country()
  // Used as the label and, without its spaces, in the message: 'NIF / CIF' becomes 'NIF/CIF'.
  const taxId = taxIdIn(country(), 'NIF / CIF')
  // Comes before the template, whose fields read the form's values.
  showStored(form, issuerOf(row))
  // Two parts look at different states. The warning about a missing tax number goes by the stored
  // `nif_fiscal`, so typing one does not remove it. The chain check goes by the typed series,
  // saved or not, and an empty code means '001', as it does in `withIssuer`.
  return html`
    ${isVerifactu ? html`<p class="text-sm opacity-75">Verifactu · RD 1007/2023</p>` : nothing}
    ${part(
      'Emisor',
      html`${row.nif_fiscal ? nothing : withoutTaxId()}
        <div class="grid gap-4 sm:grid-cols-2">
          ${ownersText(form, 'nif', {
            label: taxId,
            required: `El ${taxId.replaceAll(' ', '')} es obligatorio`,
            placeholder: isVerifactu ? 'B12345678' : '',
            capitals: 'characters',
            most: 20,
          })}
          ${text(form, 'razon_social', {
            label: 'Razón social',
            required: 'La razón social es obligatoria',
            most: 120,
          })}
        </div>
        ${longText(form, 'direccion', {
          label: 'Dirección fiscal',
          most: 250,
          hint: 'Sale en las facturas de tus clientes, que sin ella no están completas.',
        })}`,
    )}
    ${part(
      `Numeración y ${taxName}`,
      html`<div class="grid gap-4 sm:grid-cols-2">
          ${text(form, 'serie', {
            label: 'Código de serie',
            placeholder: '001',
            capitals: 'characters',
            most: 20,
            hint: 'Vale desde el próximo ticket; los emitidos no cambian.',
          })}
          ${numberField(form, 'iva', { label: `${taxName} por defecto (%)`, most: 100, placeholder: String(country().money.taxPct) })}
        </div>
        ${series.length ? seriesInUse(series) : nothing}`,
    )}
    ${part(modesTitle(), modeChoice(form))}
    ${isVerifactu ? part('Declaración responsable', declarationPart(form)) : nothing}
    ${part('Auditoría · Integridad de la cadena', chainCheck(form.values.serie.trim() || '001'))}`
}

/**
 * `content` may be text, a template or `nothing`, since lit takes each of them in that place.
 */
const part = (title: string, content: unknown) => html`
  <section class="grid gap-3 border-t border-base-300 pt-4">
    <h3 class="font-semibold">${title}</h3>
    ${content}
  </section>`

const withoutTaxId = () => html`
  <p class="flex gap-2 rounded-field bg-warning/10 p-3 text-sm">
    ${icon('warning', 'text-warning')}
    <span class="min-w-0">
      Sin un ${country().taxId} guardado no se emiten tickets fiscales: los cobros llevan un número de recibo («RECIBO-…»).
    </span>
  </p>`

/**
 * Drawn only for a list with entries, so the heading never stands alone. It is for reading: the
 * series for coming tickets is set in the field above it.
 */
const seriesInUse = (series: Series[]) => html`
  <div class="rounded-field bg-base-200 p-3 text-sm">
    <p class="mb-1">Series activas:</p>
    <ul>
      ${series.map(
        ({ codigo_serie, ejercicio, ultimo_numero }) => html`<li class="flex justify-between gap-3">
          <span class="min-w-0 wrap-break-word">Serie <b>${codigo_serie}</b> · Ejercicio ${ejercicio}</span>
          <span class="shrink-0">Nº ${ultimo_numero}</span>
        </li>`,
      )}
    </ul>
  </div>`
