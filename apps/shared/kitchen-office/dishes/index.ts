/** The recipe book of the menu: every dish with what it costs and earns, and the one that is open. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../../domain/fold.ts'
import { formatPrice } from '../../currency.ts'
import { derived } from '../../derived.ts'
import { redraw } from '../../draw.ts'
import { iconButton } from '../../icon.ts'
import { searchField } from '../../kit/index.ts'
import { panel } from '../../kit/notice.ts'
import { mayLeaveForm } from '../../kit/page-form.ts'
import { assistantButton } from '../assistant/ask.ts'
import { analizarCartaIA } from '../assistant/review.ts'
import { figuresOf, loadRecipes } from '../data.ts'
import { longList, newLongList } from '../long-list.ts'
import { openAddIngredienteGlobal } from '../new-ingredient.ts'
import { entry, nothingChosen, oldCost, panes, showDetail } from '../panes.ts'
import { type Dish, office, openDish, type Tab } from '../state.ts'
import { cardOf } from './card.ts'
import { colourOf } from './colours.ts'
import { dishDetail } from './detail.ts'

/**
 * One object for as long as the module lives, so the search and the scroll position are still
 * there when the tab is left and opened again.
 */
const list = newLongList()

/**
 * The frame calls the first of these two when somebody turns to the tab, and the second each time
 * the office is drawn.
 */
export const dishes: Omit<Tab, 'label'> = {
  open: loadLibro,
  draw: () => {
    const dish = openDish()
    return panes(
      dishList(),
      dish ? dishDetail(dish) : nothingChosen('skillet', office.host?.words.noDishOpen ?? ''),
    )
  },
}

/** The first dish is open until somebody chooses another one. */
async function loadLibro() {
  // Has to finish first: the next line looks for the open dish among what was loaded.
  await loadRecipes()
  // An open dish that is still found stays open. With an empty menu the id becomes an empty text,
  // and the pane says that nothing is chosen.
  if (!openDish()) office.openDishId = office.dishes[0]?.id ?? ''
  redraw()
}

/** Unsaved text on the open dish's card is asked about. */
async function mayLeaveDish() {
  const dish = openDish()
  // With no dish open there is nothing to lose, so the answer is yes without a question.
  return !dish || mayLeaveForm(cardOf(dish))
}

export async function openEscandalloModal(id: string) {
  // Choosing the dish that is already open asks nothing and only brings its detail forward. If the
  // person decides to stay, the id is left alone, so the form with the unsaved text remains on
  // screen.
  if (id !== office.openDishId && !(await mayLeaveDish())) return
  office.openDishId = id
  showDetail(true)
}

export async function closeEscandalloModal() {
  if (!(await mayLeaveDish())) return
  // Both change together: otherwise the detail pane would stay in front with no dish in it. The
  // first dish is not opened in its place until the tab is loaded again.
  Object.assign(office, { openDishId: '', isDetailShown: false })
  redraw()
}

export function filterLibro(search: string) {
  list.search = search
  redraw()
}

const foundDishes = derived(
  () => [office.dishes, list.search],
  (all, search) => {
    const wanted = fold(search.trim())
    // Both the name and the search go through fold, so they are compared in the same form, and the
    // search may stand anywhere in the name.
    return all.filter(({ nombre }) => fold(nombre).includes(wanted))
  },
)

function dishList() {
  // An empty result has two meanings below: if there are dishes, the search has missed them; if
  // there are none, the host's own words for an empty menu are shown.
  const found = foundDishes()
  return html`
    <div class="flex items-center gap-2 px-3 pb-2">
      ${searchField(list, 'Buscar plato...', { look: 'h-12 flex-1' })}
      ${
        office.host?.forCooks
          ? assistantButton('analizarCartaIA', 'Analizar rentabilidad de la carta con IA', analizarCartaIA)
          : nothing
      }
      ${iconButton('add', 'Añadir ingrediente al catálogo', openAddIngredienteGlobal, 'size-12 bg-base-100')}
    </div>
    ${
      found.length
        ? longList(list, found, dishEntry)
        : html`<div class="px-3">
            ${panel('skillet', office.dishes.length ? 'Sin coincidencias' : (office.host?.words.noDishes ?? ''))}
          </div>`
    }`
}

/**
 * The list draws this only for rows near what is in sight, and gives each row a fixed height, so
 * an entry that grows taller would be cut off.
 */
const dishEntry = (dish: Dish) => {
  const { lines, cost, price, weight, margin, outdated } = figuresOf(dish)
  // No colour to fall back on here, unlike in the detail: the dot of a dish without a margin stays
  // plain instead of turning red.
  const colour = colourOf(margin)
  return entry({
    isOpen: dish.id === office.openDishId,
    // Goes by way of the question about unsaved text; setting the id directly would skip it.
    open: () => openEscandalloModal(dish.id),
    picture: dish.imagen_url,
    sign: 'skillet',
    name: dish.nombre,
    line: html`${outdated.length ? oldCost : nothing}
      <span class=${colour}>●</span> ${lines} ing · ${cost ? formatPrice(cost) : 'Sin escandallo'}${
        price > 0 ? html` / ${formatPrice(price)}${weight && `/${weight}`}` : nothing
      }`,
    figure: html`<b class="money text-xl 2xl:text-3xl ${colour}">${margin === null ? '—' : `${Math.round(margin)}%`}</b>`,
  })
}
