/** The recipe book: the recipes, and one of them with what goes into it and how it is made. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { followAddress } from '../../shared/kit/address.ts'
import { listView, newList, photo, searchField } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { page } from '../data.ts'
import { heading } from '../frame.ts'
import { initProcurementPage } from '../start.ts'

type Recipe = Rows['recetas']

/**
 * A recipe line as the query in openRecipe returns it, with name and unit embedded from the
 * ingredient it points to.
 */
interface Line {
  cantidad_receta: number | null
  ingredientes: { nombre: string; unidad_receta: string | null }
}

/**
 * The query is built when the list is loaded, not here: page.restaurantId is read at that moment.
 * The search looks at name and category.
 */
const recipes = newList({
  read: () => backendClient.from('recetas').select().eq('local_id', page.restaurantId).byName(),
  words: ({ nombre, categoria }) => [nombre, categoria],
})

/**
 * The starting point of each opening. openRecipe spreads it into a new object and writes to that
 * copy, so this one must stay unchanged.
 */
const nothingOpen = {
  id: '',
  /** Undefined until it has been read; null when it is not there. */
  recipe: undefined as Recipe | null | undefined,
  lines: [] as Line[],
  failure: '',
}
/**
 * What the right-hand side shows. Each opening puts a new object here, and its id also decides
 * which half a phone displays.
 */
let detail = nothingOpen

/**
 * Changes only the address; the opening follows from it through followAddress. The cards do the
 * same with their links, so the browser's back button leads from recipe to list.
 */
function showRecipeBookDetail(id: string) {
  location.hash = id
}

/**
 * Called with the id from the address, and again by the retry buttons. Without an id it closes the
 * recipe and reads nothing.
 */
async function openRecipe(id: string) {
  // Each opening has its own object. If A is opened and then B before A has answered, A's answer
  // lands in an object nobody shows any more, and B stays on screen.
  const mine = { ...nothingOpen, id }
  detail = mine
  // Drawn before the reading starts, so the spinner, or the list when the recipe was closed,
  // appears at once.
  redraw()
  if (!id) return
  // on a phone it takes the place of the list
  scrollTo(0, 0)
  // Read side by side, as the lines need only the id and not the recipe. maybeSingle answers null
  // instead of an error when there is no such recipe.
  const [recipe, lines] = await Promise.all([
    backendClient.from('recetas').select().eq('id', id).maybeSingle(),
    backendClient
      .from('receta_ingredientes')
      .embedding<{ ingredientes: { nombre: string; unidad_receta: string | null } }>()
      .select('cantidad_receta, ingredientes(nombre, unidad_receta)')
      .eq('receta_id', id),
  ])
  // One text stands for both queries, the recipe's error first. Which of them failed shows in
  // whether recipe is there.
  const failure = recipe.error?.message ?? lines.error?.message ?? ''
  // Filled in together, so no drawing sees the recipe without its lines or its failure.
  Object.assign(mine, { recipe: recipe.data, lines: lines.data ?? [], failure })
  redraw()
}

// ---------------------------------------------------------------- the list

function book() {
  // On a wide screen list and recipe stand side by side. Below lg they take turns: with an id the
  // heading and the list are hidden, without one the recipe is.
  return html`
    <div class=${detail.id ? 'max-lg:hidden' : ''}>
      ${heading(
        'Recetario Digital',
        'Las recetas de la casa, paso a paso.',
        html`<a class="btn btn-primary" href="/procurement-panel/recipes">+ Nueva Receta</a>`,
      )}
    </div>
    <div class="grid items-start gap-6 lg:grid-cols-[22rem_minmax(0,1fr)]">
      <section class="grid gap-4 ${detail.id ? 'max-lg:hidden' : ''}" aria-label="Recetas">
        ${searchField(recipes, 'Buscar receta...', { look: 'w-full' })}
        <div id="recipe-list">
          ${listView(recipes, {
            draw: card,
            look: 'grid gap-3',
            empty: 'No se encontraron recetas',
            sign: 'menu_book',
          })}
        </div>
      </section>
      <section class="card min-w-0 overflow-hidden bg-base-100 ${detail.id ? '' : 'max-lg:hidden'}" aria-label="Receta">
        ${shown()}
      </section>
    </div>`
}

/**
 * A plain link to the recipe's hash, so it also opens in a new tab. The icon lies beneath the
 * photo and is what remains when the recipe has none.
 */
const card = (recipe: Recipe) => html`<a
  class="card flex-row gap-3 bg-base-100 p-3 hover:bg-base-300/40 ${recipe.id === detail.id ? 'outline-2 outline-primary' : ''}"
  href="#${recipe.id}"
  aria-current=${recipe.id === detail.id ? 'true' : nothing}
>
  <span class="relative grid size-20 shrink-0 place-items-center rounded-box bg-base-200">
    ${icon('restaurant', 'text-3xl opacity-50')} ${recipe.imagen_url ? photo(recipe.imagen_url) : nothing}
  </span>
  <span class="grid min-w-0 flex-1 content-start gap-1">
    <span class="flex items-start gap-2">
      <b class="min-w-0 flex-1 font-medium wrap-anywhere">${recipe.nombre}</b>
      <span class="badge badge-sm badge-primary badge-soft">${recipe.categoria || 'DIETA'}</span>
    </span>
    <span class="line-clamp-2 text-sm opacity-75">
      ${recipe.descripcion || 'Manual de preparación profesional para el equipo de cocina.'}
    </span>
    <span class="text-xs opacity-75">${recipe.tiempo_prep ?? 15} MIN · ${recipe.categoria || 'Plato'}</span>
  </span>
</a>`

// ---------------------------------------------------------------- one recipe

function shown() {
  // The order of the tests matters. A recipe that was read is shown even if its lines failed, and
  // whole then tells of that. The failure comes before the test for null, because a failed query
  // leaves null too and would pass for a deleted recipe.
  const { id, recipe, failure } = detail
  if (!id) return message('Selecciona una receta para ver sus detalles')
  const back = html`<a class="btn btn-ghost m-2 w-fit lg:hidden" href="#">${icon('arrow_back')} Recetario</a>`
  if (recipe) return [back, whole(recipe)]
  if (failure)
    return [
      back,
      notRead('No se ha podido abrir la receta.', failure, () => openRecipe(id), { isThere: false }),
    ]
  if (recipe === null) return [back, message('Esta receta ya no existe.')]
  // Reached while recipe is still undefined, that is, before the answer has come.
  return html`<span class="loading loading-spinner loading-xl m-24 justify-self-center self-center" role="status" aria-label="Cargando"></span>`
}

const message = (words: string) => html`<div class="grid justify-items-center gap-3 px-6 py-24 text-center">
  ${icon('menu_book', 'text-5xl opacity-50')}
  <p>${words}</p>
</div>`

/**
 * Draws a recipe that is there. If only its lines could not be read, the notice stands above the
 * ingredients and its retry opens the whole recipe anew.
 */
function whole(recipe: Recipe) {
  // The recipe's own photo comes first, then the general one from the settings; with neither, the
  // space for it is left out.
  const picture = recipe.imagen_url || backendClient.settings.recipePhotoUrl
  // One step for each line of text. Blank lines go before the numbering, so 'Cortar', an empty
  // line and 'Hornear' become Paso 1 and Paso 2 with no gap.
  const steps = (recipe.pasos ?? '').split('\n').filter(step => step.trim())
  return html`<article>
    ${picture ? html`<div class="relative h-48 bg-base-200 sm:h-64">${photo(picture)}</div>` : nothing}
    <div class="grid gap-6 p-5 sm:p-8">
      <header>
        <h2 class="text-3xl font-bold wrap-anywhere">${recipe.nombre}</h2>
        <p class="mt-2 flex flex-wrap gap-2">
          <span class="badge">${recipe.tiempo_prep ?? 25} MIN PREP.</span>
          <span class="badge">${recipe.dificultad || 'NIVEL PRO'}</span>
        </p>
      </header>
      <section>
        <h3 class="mb-3 text-xl font-bold">Mise-en-place</h3>
        ${notRead('No se han podido leer los ingredientes.', detail.failure, () => openRecipe(recipe.id))}
        <ul class="grid gap-2 sm:grid-cols-2">
          ${detail.lines.map(
            ({ cantidad_receta, ingredientes: { nombre, unidad_receta } }) => html`<li
              class="rounded-field bg-base-200 px-4 py-3 wrap-anywhere"
            >
              <b class="block font-medium">${cantidad_receta ?? 0} ${unidad_receta || 'un'} de ${nombre}</b>
              <span class="text-sm opacity-75">Preparación inmediata</span>
            </li>`,
          )}
        </ul>
      </section>
      <section>
        <h3 class="mb-3 text-xl font-bold">Pasos de Preparación</h3>
        ${
          steps.length
            ? html`<ol class="grid gap-4">
                ${steps.map(
                  (step, nth) =>
                    html`<li class="wrap-anywhere"><b class="block text-primary">Paso ${nth + 1}</b>${step}</li>`,
                )}
              </ol>`
            : html`<p class="opacity-75">
                No hay instrucciones detalladas para esta receta. El sistema usa los ingredientes base para el cálculo de costes.
              </p>`
        }
      </section>
    </div>
  </article>`
}

publish({ showRecipeBookDetail })
// What follows waits for this, because both the list and the recipe are read from the backend once
// the page is set up.
await initProcurementPage(book)
// Not awaited: a recipe named in the address can open while the list is still being read.
recipes.load()
// Connects the address to openRecipe; the cards, the way back and showRecipeBookDetail all rely on
// it, since they change nothing but the hash.
followAddress(openRecipe)
