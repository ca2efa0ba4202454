/** The menu: featured dishes, a bar of categories, and their dishes. */
import { html, nothing } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, once } from '../../shared/kit/busy.ts'
import logo from '../../shared/logo.svg'
import { loadMenu, menusOfferedNow } from '../data.ts'
import { closedNotice } from '../join.ts'
import { bottomNav } from '../nav.ts'
import { openDynamicMenu } from '../set-menus/index.ts'
import { type Product, page, tableNumber } from '../state.ts'
import { addedByOthers, dishCard, dishToCome, featuredCard } from './card.ts'
import { categoryPills, follow } from './categories.ts'
import { languageButton } from './language.ts'
import { clearSearch, search, searchField } from './search.ts'
import { finder, type ShownCategory, shownCategories } from './shown.ts'

/**
 * Runs at each drawing while the menu is open. What is cheap is built anew each time; the long
 * list of dishes is guarded in `dishes`.
 */
export function menuScreen() {
  // The bar and the list get the same array, so pills and sections agree in order. `dishes` also
  // counts on that order to decide which categories are drawn first. When it is empty, the
  // featured row and the bar go as well, and `emptyMenu` takes the place of all three.
  const shown = shownCategories(page.categories, page.products)
  return html`
    <div class="mx-auto max-w-5xl pb-28">
      ${header()}
      ${page.now.cerrado ? html`<p class="mx-4 mb-3 rounded-box bg-info/15 px-4 py-3" role="status">${closedNotice}</p>` : nothing}
      <main>
        ${shown.length ? [featured(), bar(shown), dishes(shown)] : emptyMenu()}
      </main>
      ${footer()}
    </div>
    ${bottomNav()}`
}

/**
 * A table's number is text and may be long: beyond five characters, as in "Terraza", it is set
 * smaller so that it fits its narrow box.
 */
const header = () => html`
  <header class="flex items-center gap-2.5 px-4 py-3">
    <img class="size-11 shrink-0 rounded-field object-contain" src=${page.restaurant?.logo_url || logo} alt="">
    <h1 class="line-clamp-2 min-w-0 flex-1 leading-tight font-bold wrap-break-word hyphens-auto">${page.restaurant?.nombre}</h1>
    ${languageButton()}
    <p class="max-w-22 rounded-field bg-neutral px-2.5 py-1.5 text-center leading-tight text-neutral-content">
      <span class="block text-xs">Mesa</span><strong class="line-clamp-2 wrap-break-word ${tableNumber().length > 5 ? 'text-xs' : ''}">${tableNumber()}</strong>
    </p>
  </header>`

function featured() {
  // A dish served only within set menus stays out even if it is marked as featured. The row is
  // taken from all products and not from what a search has found, so typing does not change it.
  const products = page.products.filter(({ destacado, solo_menus }) => destacado && !solo_menus)
  return products.length
    ? html`<section aria-labelledby="featured">
        <h2 id="featured" class="px-4 pb-2 text-xl font-bold">Platos destacados</h2>
        <ul class="flex snap-x scroll-px-4 gap-3 overflow-x-auto px-4 pb-3 [scrollbar-width:none]">
          ${products.map(featuredCard)}
        </ul>
      </section>`
    : nothing
}

/**
 * An open search field takes the room of the pills. The sections stay in the page meanwhile, and
 * `dishes` hides those without a match.
 */
const bar = (shown: ShownCategory[]) => html`
  <nav class="sticky top-0 z-5 flex h-14 items-center gap-1 bg-base-200 pl-2 shadow-sm" aria-label="Categorías">
    ${searchField()} ${search.isOpen ? nothing : categoryPills(shown)}
  </nav>`

/**
 * Hundreds of dishes take a slow phone more than a second. Those of the first category are there at once, the others follow
 * category by category; until then their places are kept.
 */
let drawn = 1

/**
 * Called by a timer that `dishes` sets, so the browser can paint and answer taps between two
 * categories. `drawn` is among the values that `guard` compares: raising it makes the next drawing
 * build the list again and set the next timer. With four categories it goes 1, 2, 3, 4 and then
 * stops.
 */
function drawMore() {
  // If the list is rebuilt for another reason while a timer is waiting, a second timer is set and
  // `drawn` may end above the number of categories. That does no harm, as it is just compared with
  // `place`. It is not lowered again, so later drawings have the dishes at once.
  drawn++
  redraw()
}

/**
 * Drawn anew only when something in it has changed: the table is heard of every few seconds. What a search does not find
 * is hidden and not taken away, or a slow phone would fall behind the typing.
 */
function dishes(shown: ShownCategory[]) {
  // Worked out before the guard because it is part of what the guard compares. The map is a new
  // object at each drawing and would count as a change every time, so its entries are joined to
  // text, such as "p1,Ana,p2,Luis". The products, categories and modifier groups are compared by
  // identity: changing one of these arrays in place would not redraw the list.
  const added = addedByOthers()
  return html`<div id="products-list" class="px-3 ${search.isOpen ? 'min-h-dvh' : ''}">
    ${guard(
      [page.products, page.categories, page.modifierGroups, search.text, [...added].join(), drawn],
      () => {
        if (drawn < shown.length) setTimeout(drawMore)
        const found = new Set(page.products.filter(finder(search.text)))
        const sections = shown.map((category, place) => section(category, place < drawn, found, added))
        return [shown.some(category => hasAny(category, found)) ? nothing : nothingFound(), sections]
      },
    )}
  </div>`
}

/**
 * Compares the objects themselves, not their ids: the groups have to hold the same product objects
 * as `page.products`, for a copy would not be found. It asks for nothing but `groups`, so that
 * `section` can also test a single group.
 */
const hasAny = ({ groups }: Pick<ShownCategory, 'groups'>, found: Set<Product>) =>
  groups.some(({ products }) => products.some(product => found.has(product)))

/**
 * Each section is there from the first drawing, if need be with empty places as high as the cards,
 * so that a pill can scroll to it. Its id is what `goTo` looks for and what the scroll tracker
 * turns back into a category id. `follow` is passed as it is: an arrow written in its place would
 * be a new function at each drawing, and `ref` would call it again each time.
 */
const section = (
  category: ShownCategory,
  isDrawn: boolean,
  found: Set<Product>,
  added: Map<string, string>,
) => html`
  <section
    id="cat-section-${category.id}"
    class="scroll-mt-2 pt-4"
    aria-labelledby="name-${category.id}"
    ?hidden=${!hasAny(category, found)}
    ${ref(follow)}
  >
    <h2 id="name-${category.id}" class="px-1 pb-2 text-2xl font-bold wrap-break-word hyphens-auto" dir="auto">${category.nombre}</h2>
    ${category.groups.map(
      group => html`<div ?hidden=${!hasAny({ groups: [group] }, found)}>
        ${
          group.nombre === null
            ? nothing
            : html`<h3 class="px-1 pt-2 pb-2 text-lg font-semibold wrap-break-word hyphens-auto" dir="auto">${group.nombre}</h3>`
        }
        <ul class="grid gap-2.5 pb-2.5 sm:grid-cols-2">
          ${group.products.map(product =>
            isDrawn ? dishCard(product, found.has(product), added.get(product.id)) : dishToCome,
          )}
        </ul>
      </div>`,
    )}
  </section>`

/**
 * Stands above the sections when all of them are hidden. It quotes the search text from inside the
 * guard, which works because that text is one of the compared values.
 */
const nothingFound = () => html`
  <div class="grid justify-items-center gap-4 px-4 py-12 text-center" role="status">
    <p class="wrap-anywhere">No hay ningún plato con «${search.text.trim()}».</p>
    <button class="btn btn-lg border-base-300 bg-base-100" @click=${clearSearch}>Ver toda la carta</button>
  </div>`

/** Some restaurants serve set menus only. */
const emptyMenu = () => html`
  <div class="grid justify-items-center gap-4 px-6 py-24 text-center">
    ${
      menusOfferedNow().length
        ? html`<button class="btn btn-primary btn-xl" @click=${() => openDynamicMenu()}>Elige tu menú</button>`
        : html`<p class="text-lg">Ahora mismo no hay platos en la carta.</p>
            <button class="btn btn-lg border-base-300 bg-base-100" @click=${() => once('menu', loadMenu)}>
              ${busyLabel('menu', 'Volver a cargar', 'Cargando Menú...')}
            </button>`
    }
  </div>`

/**
 * Shows a logo only if the restaurant has one, unlike the header, which falls back on the shared
 * one.
 */
const footer = () => html`
  <footer class="grid justify-items-center gap-2 px-4 pt-10 pb-6 text-center text-sm">
    ${page.restaurant?.logo_url ? html`<img class="size-12 object-contain" src=${page.restaurant.logo_url} alt="" loading="lazy">` : nothing}
    <p class="font-semibold wrap-anywhere">${page.restaurant?.nombre}</p>
    <nav class="flex flex-wrap justify-center gap-x-5" aria-label="Legal">
      ${aside('/terminos', 'Términos')}
      ${aside(backendClient.settings.privacyUrl ?? '', 'Privacidad')} ${aside('/cookies', 'Política de Cookies')}
    </nav>
    <p class="opacity-75">Impulsado por ${aside('/', 'Zantivo')}</p>
  </footer>`

/** The table's own page stays open. */
const aside = (address: string, words: string) =>
  html`<a class="py-2 underline-offset-2 hover:underline" href=${address} target="_blank" rel="noopener">${words}</a>`
