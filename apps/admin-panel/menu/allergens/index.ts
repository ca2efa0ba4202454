/** Which of the allergens that have to be declared each product holds, as a table of switches. */
import { html } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import { ALERGENOS_EU } from '../../../../domain/allergens.ts'
import { publish } from '../../../shared/handlers.ts'
import { searchField } from '../../../shared/kit/index.ts'
import { found, type List, pageOf, pageTurner } from '../../../shared/kit/list.ts'
import { type Product, products } from '../../catalogue.ts'
import { heading } from '../../heading.ts'
import { _toggleAlergeno, switchingOf } from './switching.ts'

/** The loaded products, searched and turned apart from their own tab. */
const matrix: List<Product> = {
  read: products.read,
  load: products.load,
  // The search looks at the product's name alone.
  words: ({ nombre }) => [nombre],
  search: '',
  page: 0,
  // each has fourteen switches
  perPage: 30,
  // A getter, because `products.rows` is replaced by a new array whenever a switch has been
  // stored. A copy taken when this module starts would never show the loaded products.
  get rows() {
    return products.rows
  },
  // Read anew each time for the same reason; `whyEmpty` depends on it.
  get failure() {
    return products.failure
  },
}

publish({ initAlergenos: products.load, _toggleAlergeno })

export function allergensTab() {
  // The table and the page turner get the same found rows, so their pages agree. `keyed` builds a
  // new table when the page number changes, and with it goes the old scroll position. While
  // nothing is loaded `rows` is empty, and `whyEmpty` speaks instead.
  const rows = found(matrix)
  return html`<section class="scroll-mt-20">
    ${heading(
      'Alérgenos ⚠️',
      'Los 14 alérgenos reglamentarios de la UE asignados por producto.',
      html`<div class="flex w-full sm:w-72">${searchField(matrix, 'Buscar producto...')}</div>`,
    )}
    ${rows.length ? keyed(matrix.page, table(rows)) : html`<div class="card bg-base-100 px-6 py-12 text-center">${whyEmpty()}</div>`}
    <div class="mt-4">${pageTurner(matrix, rows)}</div>
  </section>`
}

/** Each page begins at its top. */
const table = (rows: Product[]) => html`
    <div class="card max-h-[calc(100dvh-24rem)] sm:max-h-[calc(100dvh-18rem)] min-h-72 overflow-auto overscroll-contain bg-base-100">
      <table class="w-max min-w-full border-separate border-spacing-0">
        <thead>
          <tr>
            <th class="${corner} z-20 border-b border-base-300 text-left" scope="col">Producto</th>
            ${ALERGENOS_EU.map(
              ({ icon, name }) => html`<th
                class="sticky top-0 z-10 border-b border-base-300 bg-base-100 py-1 align-top text-2xl"
                scope="col"
                title=${name}
                aria-label=${name}
              >${icon}<span class="mx-auto block w-min text-xs max-sm:px-0.5 leading-tight font-normal">${name}</span></th>`,
            )}
          </tr>
        </thead>
        <tbody>
          ${pageOf(matrix, rows).rows.map(product =>
            guard([product, switchingOf(product.id)], () => line(product)),
          )}
        </tbody>
      </table>
    </div>`

/**
 * The corner sticks to the top and to the left at once, so it needs a higher layer than the column
 * heads that slide beneath it. Its widths are repeated in the row heads of `line`; change both
 * together.
 */
const corner = 'sticky top-0 left-0 max-w-40 min-w-40 bg-base-100 px-4 sm:max-w-72'

/**
 * The order of the questions matters, as several can be true at once.
 */
function whyEmpty() {
  // Asked first: after a first load that failed there are no rows either, and the next question
  // would answer "loading" for good.
  if (matrix.failure)
    return html`<p role="alert">No se ha podido cargar la carta. ${matrix.failure}</p>
      <button class="btn mt-3" @click=${matrix.load}>🔄 Reintentar</button>`
  // No rows at all means not read yet; an empty array gets past this.
  if (!matrix.rows) return 'Cargando productos…'
  // Rows may well be loaded here, only none of them fits the search. Without a search the
  // catalogue itself is empty.
  if (matrix.search) return 'Ningún producto se llama así.'
  return 'Sin productos en la carta maestra aún. Ve a la pestaña "Carta Maestra" y crea un plato primero.'
}

/**
 * `guard` in `table` draws a row again only if the product or its list of switches under way is
 * another object than before. That is why `switching.ts` replaces both and never changes them in
 * place: a list changed in place would leave the old row standing. Whatever else a row should
 * depend on has to be added to the guard's list too. The tick shows what is stored, while the
 * pulse shows a switch still on its way.
 */
const line = (product: Product) => html`<tr class="hover:bg-base-200">
  <th class="sticky left-0 max-w-40 min-w-40 bg-base-100 px-4 py-1 text-left font-medium sm:max-w-72" scope="row">
    <span class="line-clamp-3 wrap-anywhere" title=${product.nombre}>${product.nombre}</span>
  </th>
  ${ALERGENOS_EU.map(({ id, name }) => {
    const isOn = product.alergenos.includes(id)
    const isUnderWay = switchingOf(product.id).includes(id)
    return html`<td class="p-0.5 text-center">
      <button
        class="size-11 rounded-field ${isOn ? 'bg-warning font-bold text-warning-content' : 'hover:bg-base-300'}
          ${isUnderWay ? 'animate-pulse opacity-50' : ''}"
        type="button"
        title=${name}
        aria-label="${name}: ${product.nombre}"
        aria-pressed=${isOn}
        @click=${() => _toggleAlergeno(product.id, id)}
      >${isOn ? '✓' : '–'}</button>
    </td>`
  })}
</tr>`
