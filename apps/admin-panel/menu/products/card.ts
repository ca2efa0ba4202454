/** A product in the list. A tap anywhere beside its buttons selects it. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../../shared/currency.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel, photo } from '../../../shared/kit/index.ts'
import { grip } from '../../../shared/kit/sortable.ts'
import logo from '../../../shared/logo.svg'
import { type Product, stations } from '../../catalogue.ts'
import { editProduct } from './form.ts'
import { inOwnOrder, isSelected, select } from './shown.ts'
import { deleteProduct, toggleProductActive } from './steps.ts'

/** Off the screen a card costs neither layout nor painting. */
const lazily = '[contain-intrinsic-height:auto_10.75rem] [content-visibility:auto]'

/**
 * The label of the checkbox spreads an invisible layer over the whole article, which is the
 * nearest positioned element around it; that is what makes a tap anywhere select the product. The
 * grip, the switch and the buttons are `relative` and come later, so they lie above that layer and
 * keep their own taps. A new control in the card needs `relative` too, or a tap on it would select
 * the product. The grip is drawn only while the list stands in its own order. Without a picture
 * the logo alone is left in the frame.
 */
export const productCard = (product: Product) => html`
  <article class="card ${lazily} relative h-full gap-2 bg-base-100 p-3 pb-1.5 ${isSelected(product) ? 'outline-primary' : ''}">
    <div class="flex flex-1 gap-3">
      <span class="relative size-24 shrink-0 overflow-hidden rounded-field bg-base-200">
        <img class="absolute inset-0 m-auto size-10 opacity-30" src=${logo} alt="" />
        ${product.imagen_url ? photo(product.imagen_url) : nothing}
        ${
          product.activo
            ? nothing
            : html`<span class="absolute inset-0 grid place-items-center bg-neutral/70 text-sm font-semibold text-neutral-content">
                Agotado
              </span>`
        }
      </span>
      <div class="min-w-0 flex-1 ${product.activo ? '' : 'opacity-80'}">
        <div class="flex items-start gap-2">
          <h2 class="line-clamp-2 min-w-0 flex-1 leading-snug font-semibold wrap-anywhere" title=${product.nombre}>
            ${product.nombre}
          </h2>
          <label class="after:absolute after:inset-0 after:rounded-box">
            <input
              class="checkbox checkbox-primary rounded-full"
              type="checkbox"
              aria-label="Seleccionar ${product.nombre}"
              .checked=${isSelected(product)}
              @change=${({ target }: Event) => select(product, (target as HTMLInputElement).checked)}
            />
          </label>
        </div>
        <p class="money text-lg">${priceOf(product)}</p>
        <p class="line-clamp-2 text-sm wrap-anywhere opacity-75">${product.descripcion || 'Sin descripción'}</p>
      </div>
    </div>
    <footer class="flex items-center gap-1">
      ${inOwnOrder() ? html`<span class="relative -ml-1">${grip(product.nombre)}</span>` : nothing}
      <span class="flex min-w-0 flex-1 flex-wrap gap-1">
        ${station(product)}
        ${product.solo_menus ? html`<span class="badge badge-sm badge-soft badge-secondary">Solo menús</span>` : nothing}
      </span>
      <label class="relative grid size-11 place-items-center" title="Disponible">
        <input
          class="toggle toggle-success"
          type="checkbox"
          role="switch"
          aria-label="Disponible: ${product.nombre}"
          .checked=${product.activo}
          @change=${({ target }: Event) => toggleProductActive(product.id, (target as HTMLInputElement).checked)}
        />
      </label>
      ${button('edit', `Editar: ${product.nombre}`, () => editProduct(product.id))}
      ${button('delete', `Eliminar: ${product.nombre}`, () => deleteProduct(product.id), product.id)}
    </footer>
  </article>`

/** "9.50€", or "42.00€/kg" */
const priceOf = ({ precio_tipo, precio_base, precio_por_kg, unidad_peso }: Product) =>
  precio_tipo === 'peso' ? `${formatPrice(precio_por_kg)}/${unidad_peso ?? 'kg'}` : formatPrice(precio_base)

/**
 * `relative` lifts the button above the layer that selects the card. `work` is the key under which
 * `busyLabel` looks for running work: the delete button passes the id of its product, so that one
 * card can be told from another, and the edit button passes none. The visible content is an icon
 * alone, so the words serve both as tooltip and as accessible name.
 */
const button = (sign: string, words: string, press: () => void, work?: string) => html`<button
  class="btn btn-ghost btn-square relative"
  title=${words}
  aria-label=${words}
  @click=${press}
>${busyLabel(work, icon(sign), '')}</button>`

/**
 * Shows the main station only, the one in `estacion_id`, even if the product goes to several.
 * "GRAL" without an icon stands for a product that has no station, and also for an id that is not
 * in the list or a list that has not been loaded yet.
 */
function station({ estacion_id }: Product) {
  const known = stations.rows?.find(({ id }) => id === estacion_id)
  return html`<span class="badge badge-sm max-w-full border-0 bg-base-200">
    ${known ? icon(known.icono, 'text-sm!') : nothing} <span class="truncate">${known?.nombre ?? 'GRAL'}</span>
  </span>`
}
