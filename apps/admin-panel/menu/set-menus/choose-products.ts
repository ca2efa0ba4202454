/** Asks for products of the menu: searched by name, in the order of the categories. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../../domain/fold.ts'
import { groupBy } from '../../../../domain/group-by.ts'
import { redraw } from '../../../shared/draw.ts'
import { icon } from '../../../shared/icon.ts'
import { openDialog } from '../../../shared/kit/index.ts'
import { searchBox } from '../../../shared/kit/search-box.ts'
import { categories, type Product, products } from '../../catalogue.ts'

/**
 * onlyOne changes how the dialog ends, not the shape of the answer: that is a list either way,
 * with a single product in it.
 */
interface Question {
  title: string
  /** The ids of products that are chosen already. */
  without?: string[]
  /** A tap on one is the answer. */
  onlyOne?: boolean
}

/** Nothing comes back when the person leaves. */
export function chooseProducts({ title, without = [], onlyOne }: Question) {
  // The search and the ticks live outside the callback that draws the dialog, so a redraw keeps
  // them, and each call of chooseProducts starts with none.
  let search = ''
  /** By their ids: the menu may be read anew meanwhile. */
  const ticked = new Map<string, Product>()
  return openDialog<Product[]>(close => {
    const tap = (product: Product) => {
      if (onlyOne) return close([product])
      // Map.delete tells whether the id was there, so one line both unticks and ticks. The answer
      // comes in the order of ticking: A, B, then A off and on again gives B, A.
      if (!ticked.delete(product.id)) ticked.set(product.id, product)
      redraw()
    }
    // Products that are sold out can be chosen like the others; they only carry a badge.
    const line = (product: Product) => html`<button
      class="flex min-h-11 w-full items-center gap-3 rounded-field px-2 py-1.5 text-left hover:bg-base-200"
      type="button"
      aria-pressed=${onlyOne ? nothing : ticked.has(product.id)}
      @click=${() => tap(product)}
    >
      ${onlyOne ? nothing : tick(ticked.has(product.id))}
      <span class="min-w-0 flex-1 leading-tight wrap-break-word">${product.nombre}</span>
      ${product.activo ? nothing : html`<span class="badge badge-ghost badge-sm">Agotado</span>`}
    </button>`
    // Worked out anew at each drawing, since the rows may arrive or change while the dialog is
    // open. Until then the list is empty and whyNone speaks.
    const offered = (products.rows ?? []).filter(({ id }) => !without.includes(id))
    const wanted = fold(search.trim())
    // Holds the very objects that are in offered, which is how groupList looks them up. An empty
    // search is part of every name, so it finds all of them.
    const found = new Set(offered.filter(({ nombre }) => fold(nombre).includes(wanted)))
    return {
      title,
      close,
      body: html`
        ${searchBox({
          search,
          placeholder: 'Buscar en la carta...',
          find(typed) {
            search = typed
            redraw()
          },
          look: 'sticky top-0 z-10 w-full',
          isFirst: true,
        })}
        <div class="min-h-80 pt-2">
          ${grouped(offered).map(group => groupList(group, found, line))}
          ${found.size ? nothing : html`<p class="py-10 text-center opacity-75">${whyNone(offered)}</p>`}
        </div>`,
      actions: onlyOne
        ? nothing
        : html`<button class="btn btn-primary btn-lg w-full" type="button" ?disabled=${!ticked.size} @click=${() => close([...ticked.values()])}>
            Añadir seleccionados${ticked.size ? ` (${ticked.size})` : ''}
          </button>`,
    }
  })
}

const tick = (isOn: boolean) =>
  isOn ? icon('check_box', 'text-primary') : icon('check_box_outline_blank', 'opacity-60')

/**
 * Called when nothing is found. The order matters: a list that offers something can only be empty
 * because of the search, and rows that are there but offer nothing mean that all are taken or
 * there are none. Only then is it a failure or still loading.
 */
function whyNone(offered: Product[]) {
  if (offered.length) return 'Ningún producto se llama así.'
  if (products.rows) return 'No quedan productos en la carta.'
  return products.failure ? `No se ha podido cargar la carta. ${products.failure}` : 'Cargando productos…'
}

interface Group {
  label: string
  products: Product[]
}

/** Products that are sold only in set menus come first. */
function grouped(offered: Product[]): Group[] {
  // The nameless category goes last, and its empty id is the one that products without a known
  // category are grouped under.
  const known = [...(categories.rows ?? []), { id: '', nombre: 'Sin categoría' }]
  const ids = new Set(known.map(({ id }) => id))
  // The key joins both facts, such as "true c1" or "false " for a product without a category. A
  // category that is no longer in the list counts as none; otherwise its products would match no
  // entry of known and drop out of the dialog.
  const groups = groupBy(offered, ({ solo_menus, categoria_id }) =>
    [solo_menus, categoria_id && ids.has(categoria_id) ? categoria_id : ''].join(' '),
  )
  // Goes through all categories twice, first for what is sold only in menus. One category can so
  // give two groups, and one without products gives an empty list, which flatMap drops.
  return [true, false].flatMap(inMenusOnly =>
    known.flatMap(({ id, nombre }) => {
      const group = groups.get([inMenusOnly, id].join(' '))
      return group ? { label: inMenusOnly ? `🍽 Menú · ${nombre}` : nombre, products: group } : []
    }),
  )
}

/** Products that a search leaves out are only hidden, and none out of sight is laid out: typing keeps pace with 400 of them. */
const groupList = (
  { label, products }: Group,
  found: Set<Product>,
  draw: (product: Product) => unknown,
) => html`
  <section ?hidden=${!products.some(product => found.has(product))}>
    <h3 class="pt-3 pb-1 text-sm font-semibold opacity-75">${label}</h3>
    <ul>
      ${products.map(
        product => html`<li
          class="[contain-intrinsic-size:auto_2.75rem] [content-visibility:auto]"
          ?hidden=${!found.has(product)}
        >${draw(product)}</li>`,
      )}
    </ul>
  </section>`
