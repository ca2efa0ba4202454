/** The form of a zone, new or known. */
import { html } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import type { Rows } from '../../../domain/rows.ts'
import { inField } from '../../../domain/typed-number.ts'
import { currency, formatPriceNum } from '../../shared/currency.ts'
import { type Form, newForm, numberField, numberIn, openForm, saveRow, text } from '../../shared/kit/index.ts'
import { page } from '../state.ts'

/**
 * Opens a dialog that creates or edits one delivery zone. The form works on text throughout:
 * asTyped turns a stored row into strings on the way in, and read turns them back into numbers
 * when the row is saved. The keys of blank settle which columns the form touches. fields and save
 * share the one form object, so what is typed is what gets stored, and the result tells the caller
 * whether its list is out of date.
 */
const blank = {
  nombre: '',
  km_min: '',
  km_max: '',
  coste_envio: '',
  pedido_minimo: '',
  tiempo_estimado_min: '',
  envio_gratis_desde: '',
}

/** True when the list is to be read anew: also after a refusal, as others may have changed or deleted the zone. */
export async function openZone(zone?: Rows['zonas_reparto']) {
  // Without a zone the third argument is undefined and the form starts from blank. A known zone
  // brings its id along, which save sends back as form.id.
  const form = newForm('dc-zone', blank, zone && { ...asTyped(zone), id: zone.id })
  const stored = await openForm(form, {
    title: zone ? 'Editar Zona' : 'Añadir Zona',
    fields: () => fields(form),
    save: () => saveRow('zonas_reparto', zone, { id: form.id, local_id: page.adminLocalId, ...read(form) }),
  })
  return stored || Boolean(form.refusal)
}

/**
 * Goes through the keys of blank, so other columns of the row, such as activo, do not get into the
 * typed values.
 */
const asTyped = (zone: Rows['zonas_reparto']) =>
  Object.fromEntries(
    (Object.keys(blank) as (keyof typeof blank)[]).map(name => {
      // With ?? a null turns into an empty field, while a stored 0 stays a number and still passes
      // through inField; || would empty it as well.
      const value = zone[name] ?? ''
      return [name, typeof value === 'number' ? inField(value) : value]
    }),
  ) as typeof blank

/** A field that was left empty, or at 0, has its usual value. */
const read = ({ values }: Form<typeof blank>) => ({
  nombre: values.nombre,
  km_min: numberIn(values.km_min),
  km_max: numberIn(values.km_max) || 5,
  coste_envio: numberIn(values.coste_envio),
  pedido_minimo: numberIn(values.pedido_minimo),
  tiempo_estimado_min: numberIn(values.tiempo_estimado_min) || 30,
  envio_gratis_desde: numberIn(values.envio_gratis_desde) || null,
})

/**
 * The placeholders 5 and 30 of km_max and tiempo_estimado_min repeat the values that read puts in
 * for an empty field, so they must change together. The suggested fee and least order are mere
 * examples: read does not fall back on them.
 */
function fields(form: Form<typeof blank>) {
  const { code, symbol } = currency()
  return html`
    ${text(form, 'nombre', {
      label: 'Nombre de la zona',
      required: 'Introduce un nombre de zona',
      placeholder: 'Centro, Zona Norte...',
      capitals: 'sentences',
    })}
    <div class="grid grid-cols-2 gap-4">
      ${numberField(form, 'km_min', { label: 'Km mínimo', placeholder: '0' })}
      ${numberField(form, 'km_max', { label: 'Km máximo', placeholder: '5' })}
      ${numberField(form, 'coste_envio', { label: `Envío (${symbol})`, placeholder: formatPriceNum(asMuchAs(2.5, code)) })}
      ${numberField(form, 'pedido_minimo', { label: `Mín. (${symbol})`, placeholder: String(asMuchAs(10, code)) })}
    </div>
    ${numberField(form, 'tiempo_estimado_min', { label: 'Tiempo (min)', placeholder: '30', least: 5, whole: true })}
    ${numberField(form, 'envio_gratis_desde', {
      label: `Envío gratis a partir de (${symbol})`,
      placeholder: `Opcional · ej. ${asMuchAs(30, code)}`,
      hint: `Cuando el subtotal del pedido alcance este valor, el envío en esta zona será 0${symbol}. Déjalo vacío para no aplicar nunca.`,
    })}`
}
