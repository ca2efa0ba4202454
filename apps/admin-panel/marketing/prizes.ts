/** The dishes that members take for their points. */
import { html } from 'lit-html'
import { shortDate } from '../../../domain/calendar.ts'
import { icon } from '../../shared/icon.ts'
import { listView, storedSwitch } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { _loadMenuData, categories, type Product, products } from '../catalogue.ts'
import { editProduct } from '../menu/products/form.ts'
import type { View } from '../view.ts'
import { clubRules } from './rules.ts'

/**
 * Puts together two sources: the dishes of the catalogue, narrowed to those marked as prizes, and
 * the row of club rules that the rules view also uses. Nothing is stored here for the dishes; they
 * are changed in the product form.
 */
export const prizes: View = {
  // Both are read side by side, as neither needs the other. The rules row is shared with rules.ts,
  // so a change made in one view is there in the other.
  open: () => Promise.all([_loadMenuData(), clubRules.load()]),
  // The list gets a copy of `products` with its own search and page, so whatever is set under
  // those names in the catalogue does not narrow the prizes.
  draw: () => html`
    <h2 class="mb-3 text-lg font-bold">Gestión de Premios</h2>
    ${listView(
      { ...products, search: '', page: 0, perPage: 500 },
      {
        draw: prize,
        filter: product => product.es_premio,
        look: 'grid gap-3 lg:grid-cols-2',
        empty: 'No hay platos marcados como premio aún.',
        sign: 'redeem',
        next: html`<a class="btn" href="#menu">Abrir la carta</a>`,
      },
    )}
    <p class="my-4 opacity-75">Marca platos de la carta como «Premio» para que aparezcan aquí.</p>
    ${whenRead(
      clubRules,
      row => html`<label class="card flex-row items-center gap-4 bg-base-100 p-4">
        <span class="min-w-0 flex-1">
          <b class="font-medium">Limpieza de Puntos</b>
          <span class="block text-sm opacity-75">Los puntos de un premio que caduca sin usarse se borran. Apagado, vuelven al cliente.</span>
        </span>
        ${storedSwitch(row.devolver_puntos_al_caducar ?? false, {
          turn: devolver_puntos_al_caducar => clubRules.change({ devolver_puntos_al_caducar }),
        })}
      </label>`,
    )}`,
}

/**
 * A prize without a cost is shown with 0 points. Category and validity are joined only where there
 * is text, so a dish without a category leaves no stray dot.
 */
const prize = (product: Product) => html`
  <div class="card h-full flex-row items-center gap-3 bg-base-100 p-4">
    <div class="min-w-0 flex-1">
      <p class="font-medium wrap-break-word">${product.nombre}</p>
      <p class="text-sm opacity-75">${[categoryOf(product), validity(product)].filter(Boolean).join(' · ')}</p>
    </div>
    <p class="money flex shrink-0 items-center gap-1 text-lg">
      ${icon('diamond', 'text-base text-primary')} ${product.puntos_coste ?? 0}<span class="sr-only">puntos</span>
    </p>
    <button
      class="btn btn-square"
      title="Editar"
      aria-label="Editar: ${product.nombre}"
      @click=${() => editProduct(product.id)}
    >
      ${icon('edit')}
    </button>
  </div>`

/**
 * Gives undefined while the categories are not read yet, or when none has this id; `prize` then
 * leaves it out.
 */
const categoryOf = ({ categoria_id }: Product) =>
  categories.rows?.find(({ id }) => id === categoria_id)?.nombre

/**
 * A relative validity of 0 days means no expiry, whereas a missing number counts as 30: 7 gives
 * "Caduca a los 7 días", null gives "Caduca a los 30 días". Hence the strict comparison with 0.
 */
function validity({ tipo_caducidad, dias_validez, fecha_fija_caducidad }: Product) {
  if (tipo_caducidad === 'relativa')
    return dias_validez === 0 ? 'Sin caducidad' : `Caduca a los ${dias_validez ?? 30} días`
  // Every other kind, null included, goes by the fixed date, and has no validity to show without
  // one.
  return fecha_fija_caducidad ? `Caduca el ${shortDate(fecha_fija_caducidad)}` : 'Caducidad: N/A'
}
