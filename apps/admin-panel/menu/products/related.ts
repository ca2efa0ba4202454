/** The products that go well with one, chosen among all others. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { fold } from '../../../../domain/fold.ts'
import { formatPrice } from '../../../shared/currency.ts'
import { change, type Form, searchField } from '../../../shared/kit/index.ts'
import { type Product, products } from '../../catalogue.ts'
import type { blank } from './values.ts'

/** Products that the search hides stay chosen. */
export function relatedProducts(form: Form<typeof blank>, related: { search: string }) {
  // With "a" and "b" chosen and "b" deleted since, the badge says 1, while both ids stay in the
  // form.
  const { productos_relacionados: chosen } = form.values
  // deleted ones may still be named there
  const count = products.rows?.filter(({ id }) => chosen.includes(id)).length
  // guard compares by identity. A tick puts a new array into the form and so has the list drawn
  // again; pushing into the old array would change nothing on the screen.
  return html`<fieldset class="grid gap-2">
    <legend class="text-sm font-medium">
      Productos que combinan bien ${count ? html`<span class="badge badge-sm">${count}</span>` : nothing}
    </legend>
    <p class="text-sm opacity-75">El TarvoBot sugerirá estos productos cuando recomiende este plato.</p>
    ${searchField(related, 'Buscar productos...', { look: 'w-full' })}
    ${guard([products.rows, related.search, chosen], () => list(form, related.search))}
  </fieldset>`
}

function list(form: Form<typeof blank>, search: string) {
  const wanted = fold(search.trim())
  // The product itself is left out by form.id, so it is not offered as its own companion.
  const offered = (products.rows ?? []).filter(
    ({ id, nombre }) => id !== form.id && fold(nombre).includes(wanted),
  )
  if (!offered.length) return html`<p class="opacity-75">Sin productos disponibles.</p>`
  // Rows are keyed by id, so that a narrower search moves or removes them with their products
  // instead of filling old checkboxes with other ones.
  return html`<ul class="max-h-64 overflow-y-auto rounded-field border border-base-300 contain-content">${repeat(
    offered,
    ({ id }) => id,
    product => line(form, product),
  )}</ul>`
}

/**
 * `chosen` is a function so that each tick starts from the form as it is at that moment: "b" and
 * then "c" ticked before a drawing give both, where a list kept from the last drawing would lose
 * "b".
 */
const line = (form: Form<typeof blank>, { id, nombre, precio_base }: Product) => {
  // a slow device hears several ticks before it draws again
  const chosen = () => form.values.productos_relacionados
  // The browser skips layout and painting of rows out of view; 2.75rem, the same as min-h-11,
  // stands for their height until they have been laid out once.
  return html`<li class="[contain-intrinsic-height:auto_2.75rem] [content-visibility:auto]">
    <label class="flex min-h-11 items-center gap-3 px-3 py-1.5 leading-snug hover:bg-base-200">
      <input
        class="checkbox checkbox-primary"
        type="checkbox"
        .checked=${chosen().includes(id)}
        @change=${({ target }: Event) =>
          change(
            form,
            'productos_relacionados',
            (target as HTMLInputElement).checked ? [...chosen(), id] : chosen().filter(one => one !== id),
          )}
      />
      <span class="min-w-0 flex-1 wrap-anywhere">${nombre}</span>
      <span class="money">${formatPrice(precio_base)}</span>
    </label>
  </li>`
}
