/** The fields of a product's form. */
import { html, nothing } from 'lit-html'
import { ALERGENOS_EU } from '../../../../domain/allergens.ts'
import { asMuchAs } from '../../../../domain/countries.ts'
import { currency, formatPriceNum } from '../../../shared/currency.ts'
import { icon } from '../../../shared/icon.ts'
import { choice, choices, type Form, longText, numberField, text, toggle } from '../../../shared/kit/index.ts'
import { picture } from '../../../shared/kit/picture.ts'
import { categories, modifierGroups, stations } from '../../catalogue.ts'
import { page } from '../../state.ts'
import { relatedProducts } from './related.ts'
import type { blank } from './values.ts'

type ProductForm = Form<typeof blank>

/**
 * The fields are built from `form.values` at each drawing, so another price type or the prize
 * switch exchanges the fields below it at once. The allergens are listed from `form.first`
 * instead: one beyond the usual ones stays in the list after it is unticked, and can be ticked
 * again. Stations and groups of options give way to a few words while there are none to choose
 * from.
 */
export const fields = (form: ProductForm, related: { search: string }) => html`
  <div class="grid gap-x-6 rounded-box bg-base-200 px-4 py-2 sm:grid-cols-3">
    ${toggle(form, 'activo', { label: 'Activo' })} ${toggle(form, 'destacado', { label: 'Destacado' })}
    ${toggle(form, 'solo_menus', {
      label: 'Solo menús',
      hint: 'Solo visible en el configurador de menús, no en la carta principal',
    })}
  </div>
  ${text(form, 'nombre', {
    label: 'Nombre del Plato',
    required: 'El nombre es obligatorio.',
    capitals: 'sentences',
  })}
  <div class="grid items-start gap-4 sm:grid-cols-2">
    ${choice(form, 'categoria_id', {
      label: 'Categoría',
      required: 'Elige una categoría.',
      options: categoryNames(),
    })}
    ${choice(form, 'precio_tipo', {
      label: 'Tipo de Precio',
      options: { fijo: 'Precio fijo', peso: 'Por peso' },
    })}
    ${form.values.precio_tipo === 'peso' ? priceByWeight(form) : fixedPrice(form)}
  </div>
  ${longText(form, 'descripcion', { label: 'Descripcion Corta' })}
  ${picture(form, 'imagen_url', {
    label: 'Imagen',
    bucket: 'productos',
    folder: page.adminLocalId,
    sign: 'restaurant',
    size: 800,
  })}
  ${
    stations.rows?.length
      ? choices(form, 'estaciones_ids', {
          label: 'Estación KDS / Impresora',
          options: Object.fromEntries(
            stations.rows.map(({ id, nombre, icono }) => [id, [icon(icono, 'opacity-60'), nombre]]),
          ),
        })
      : missing('Estación KDS / Impresora', 'Sin estaciones configuradas')
  }
  ${choices(form, 'alergenos', { label: 'Alergenos', options: allergens(form.first.alergenos) })}
  <div class="grid gap-x-6 sm:grid-cols-2">
    ${toggle(form, 'es_vegetariano', { label: 'Vegetariano', hint: 'Se ve en los menús de los clientes' })}
    ${toggle(form, 'es_vegano', { label: 'Vegano', hint: 'Sin nada de origen animal' })}
  </div>
  ${
    modifierGroups.rows?.length
      ? choices(form, 'modificadores_ids', {
          label: 'Grupos de Modificadores',
          hint:
            form.values.precio_tipo === 'peso'
              ? 'Un plato por peso se pide sin ellos: el camarero los escribe como nota.'
              : undefined,
          options: Object.fromEntries(
            modifierGroups.rows.map(({ id, nombre, tipo, opciones }) => [
              id,
              html`<span class="min-w-0 wrap-anywhere">${nombre}
                <small class="opacity-75">
                  ${tipo === 'radio' ? '📍 Una opción' : '☑️ Múltiple'} · ${opciones.length} opciones
                </small></span>`,
            ]),
          ),
        })
      : missing(
          'Grupos de Modificadores',
          'Sin grupos de modificadores. Créalos en la pestaña ⚙️ Modificadores.',
        )
  }
  ${relatedProducts(form, related)} ${prize(form)}`

/**
 * Keeps the place and the label of a field that has nothing to offer, so that its absence is
 * explained.
 */
const missing = (label: string, words: string) => html`<div>
  <p class="text-sm font-medium">${label}</p>
  <p class="opacity-75">${words}</p>
</div>`

/** "Bebidas › Vinos", as several may have a sub-category of one name. */
const categoryNames = () =>
  Object.fromEntries(
    (categories.rows ?? []).map(({ id, nombre, parent_id }) => {
      // Only one level up is looked for, as the tree has two. A category without a parent, or with
      // one that is not in the list, keeps its bare name.
      const root = categories.rows?.find(one => one.id === parent_id)
      return [id, root ? `${root.nombre} › ${nombre}` : nombre]
    }),
  )

/** With those that the product carries beyond the usual ones. */
function allergens(stored: string[]) {
  // `as const` keeps each entry a pair of id and sign, which the destructuring below relies on.
  const known = ALERGENOS_EU.map(({ id, icon }) => [id, `${icon} `] as const)
  // What the product carries and the usual list lacks comes last and without a sign. Leaving it
  // out would hide a stored allergen from whoever edits the product. The id stays the key as it is
  // and only the label is rewritten: "a_b" is shown as "A B".
  const others = stored.filter(id => !ALERGENOS_EU.some(one => one.id === id)).map(id => [id, ''] as const)
  return Object.fromEntries(
    [...known, ...others].map(([id, sign]) => [id, sign + id.replaceAll('_', ' ').toUpperCase()]),
  )
}

// ---------------------------------------------------------------- the price

const most = 1e7

/** Left empty by mistake, it would be given away. */
const priceless = 'Escribe el precio, o 0 si no se cobra.'

/**
 * Only a product sold in set menus alone may leave this empty. For any other, an empty price is
 * answered with the words of `priceless`, whereas a typed 0 is a deliberate answer.
 */
const fixedPrice = (form: ProductForm) =>
  numberField(form, 'precio_base', {
    label: `Precio Base (${currency().symbol})`,
    placeholder: formatPriceNum(0),
    // a set menu has a price of its own
    required: form.values.solo_menus ? undefined : priceless,
    most,
  })

/**
 * The keys are the values of `unidad_peso`; the words serve both as choices and within the label
 * of the price, where "g" makes "Precio por gramo". A unit without an entry here could not be
 * chosen, and its label would read "undefined".
 */
const units: Record<string, string> = { kg: 'por kg', '100g': 'por 100 g', g: 'por gramo' }

/**
 * The placeholder is an example only, 45 put through `asMuchAs` for the currency in use, and is
 * never taken as the value. Unlike the fixed price, this one is required for products of set menus
 * too. The label follows the chosen unit, but the number typed is not converted: 42 per kg stays
 * 42 when the unit is changed to 100 g.
 */
const priceByWeight = (form: ProductForm) => html`
  ${numberField(form, 'precio_por_kg', {
    label: `Precio ${units[form.values.unidad_peso]} (${currency().symbol})`,
    placeholder: formatPriceNum(asMuchAs(45, currency().code)),
    required: priceless,
    most,
  })}
  ${choice(form, 'unidad_peso', { label: 'Unidad', options: units })}
  <p class="text-sm opacity-75 sm:col-span-2">
    ⚖️ El camarero introducirá el peso en gramos al añadir el plato. El precio se calculará automáticamente.
  </p>`

// ---------------------------------------------------------------- the club

const prize = (form: ProductForm) => html`
  <fieldset class="grid items-start gap-4 rounded-box bg-secondary/10 p-4 sm:grid-cols-2" aria-label="Club de Fidelidad">
    <div class="sm:col-span-2">
      ${toggle(form, 'es_premio', {
        label: 'Club de Fidelidad',
        hint: 'Marca este plato como un premio canjeable.',
      })}
    </div>
    ${form.values.es_premio ? prizeFields(form) : nothing}
  </fieldset>`

/**
 * Shown only for a prize. The date appears for the type "fija" alone, while the days are shown for
 * both types. Hiding the date does not clear it here: what was typed stays in `form.values` and is
 * there again when the type is switched back. Points and days are whole numbers, and 0 days means
 * that the prize has no end, as the hint says.
 */
const prizeFields = (form: ProductForm) => html`
  ${numberField(form, 'puntos_coste', { label: 'Coste en Puntos', whole: true, most })}
  ${choice(form, 'tipo_caducidad', {
    label: 'Tipo de Caducidad',
    options: { relativa: 'Relativa (X dias)', fija: 'Fija (fecha unica)' },
  })}
  ${numberField(form, 'dias_validez', { label: 'Dias de Validez', hint: '0 = Sin fin', whole: true })}
  ${
    form.values.tipo_caducidad === 'fija'
      ? text(form, 'fecha_fija_caducidad', { label: 'Fecha Limite', type: 'date' })
      : nothing
  }`
