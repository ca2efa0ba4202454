/** Codes in a campaign's mail, and their worth: a discount, or a dish of the club's prizes. */
import { html } from 'lit-html'
import { asMuchAs } from '../../../../domain/countries.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import type { Read } from '../../../shared/backend/rows.ts'
import { currency, formatPrice } from '../../../shared/currency.ts'
import { redraw } from '../../../shared/draw.ts'
import { choice, type Form, numberField } from '../../../shared/kit/index.ts'
import { showToast } from '../../../shared/toast.ts'
import { page } from '../../state.ts'

/** Fields of a form that offers codes. */
export interface Codes {
  /**
   * Kept as typed text, like the form's other fields; `campaignIn` turns the numbers into numbers
   * only when the campaign is stored.
   */
  discount_type: string
  discount_value: string
  discount_days: string
  /**
   * An empty string stands for no dish and is stored as null.
   */
  reward_producto_id: string
  /** As it was called when it was chosen: it may have left the prizes since. */
  reward_producto_nombre: string
}

/**
 * One constant for both the query and the `Read` type, so the type of the rows follows the columns
 * that are asked for.
 */
const prizeColumns = 'id, nombre, precio_base'
/** Null until they have been read. */
export let prizes: Read<'productos', typeof prizeColumns>[] | null = null

/**
 * Reads the dishes that are marked as prizes in this restaurant, by name. The list belongs to the
 * module, not to one dialog, so an editor opened later starts with the list read before.
 */
export async function loadPrizes() {
  const { data, error } = await backendClient
    .from('productos')
    .select(prizeColumns)
    .eq('local_id', page.adminLocalId)
    .is('es_premio', true)
    .byName()
  // A failed reading leaves the earlier list as it was.
  if (data) prizes = data
  if (error) showToast(`No se han podido leer los premios: ${error.message}`, 'error', 6000)
  redraw()
}

const box = (title: string, inside: unknown) => html`
  <fieldset class="rounded-box border border-base-300 p-4 pt-2">
    <legend class="px-1 font-medium">${title}</legend>
    ${inside}
  </fieldset>`

/**
 * The highest value depends on the type chosen at the moment: 100 for a percentage, and for a
 * fixed amount what `asMuchAs` makes of 10,000 in the restaurant's currency. The fields have to be
 * drawn again after a change of type for the limit to follow.
 */
export const discountFields = (form: Form<Codes>) =>
  box(
    '🎁 Código de descuento',
    html`<div class="grid grid-cols-2 gap-4">
      <div class="col-span-2">${choice(form, 'discount_type', {
        label: 'Tipo:',
        options: { percent: 'Porcentaje (%)', fixed: `Importe fijo (${currency().symbol})` },
      })}</div>
      ${numberField(form, 'discount_value', {
        label: 'Valor:',
        least: 0.01,
        most: form.values.discount_type === 'percent' ? 100 : asMuchAs(10_000, currency().code),
      })}
      ${numberField(form, 'discount_days', { label: 'Caduca en:', hint: 'días', least: 1, most: 3650, whole: true })}
    </div>`,
  )

/**
 * The dish that the campaign began with is offered even when it is no longer among the prizes,
 * under its stored name. `Object.fromEntries` keeps one entry for an id and the last one wins, so
 * a dish that is still a prize appears once, with its present name and price.
 */
export const giftField = (form: Form<Codes>, required?: string) => {
  const dishes = (prizes ?? []).map(({ id, nombre, precio_base }) => [
    id,
    `${nombre} (${formatPrice(precio_base)})`,
  ])
  const { reward_producto_id: chosen, reward_producto_nombre: name } = form.first
  // Three cases: null is still loading, an empty list has no prizes, and otherwise the owner is
  // asked to select. The words stand under the empty key, which means no dish.
  const first = prizes
    ? dishes.length
      ? 'Selecciona un plato...'
      : 'No tienes platos marcados como premio'
    : 'Cargando premios...'
  return box(
    '🎁 Plato de regalo',
    choice(form, 'reward_producto_id', {
      label: 'Plato',
      hint: 'Aquí salen los platos marcados como "Premio" en la carta.',
      required,
      options: Object.fromEntries([['', first], ...(chosen ? [[chosen, name]] : []), ...dishes]),
    }),
  )
}
