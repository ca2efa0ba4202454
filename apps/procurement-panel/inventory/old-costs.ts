/** Components cost their dishes what they cost when they were saved last: after a change of prices, this lists those that wait. */
import { html, nothing } from 'lit-html'
import { getCosteRecetaComponente, isOutdated } from '../../../domain/costing.ts'
import { groupBy } from '../../../domain/group-by.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { derived } from '../../shared/derived.ts'
import { redraw } from '../../shared/draw.ts'
import { ingredients, page } from '../data.ts'

/**
 * Replaced whole by loadComponents, together with the lines; until then the note stays away.
 */
let components: Rows['recetas_componente'][] = []
/**
 * The recipe lines by the id of their recipe, so that costing a component needs no search through
 * all of them.
 */
let lines = new Map<string, Rows['receta_ingredientes'][]>()

/** Without an answer nothing is said of them. */
export async function loadComponents() {
  // Neither query needs the other's answer, so they run side by side. The second reads the lines
  // of the whole restaurant; those of recipes that are no components stay unused in the map.
  const [made, used] = await Promise.all([
    backendClient.from('recetas_componente').select().eq('local_id', page.restaurantId).byName(),
    backendClient.from('receta_ingredientes').select().eq('local_id', page.restaurantId),
  ])
  components = made.data ?? []
  lines = groupBy(used.data ?? [], line => line.receta_id)
  redraw()
}

/**
 * Changing a price needs no new call of loadComponents: the rows of ingredients are one of the
 * three sources, so the new prices are set against the components already read.
 */
const outdated = derived(
  () => [ingredients.rows, components, lines],
  (rows, components, lines) => {
    const known = new Map(rows?.map(row => [row.id, row]))
    // A line whose ingredient is not in the catalogue keeps ingrediente undefined, and a component
    // without lines is costed from an empty list.
    const costed = (id: string) =>
      (lines.get(id) ?? []).map(line => ({ ...line, ingrediente: known.get(line.ingrediente_id) }))
    // Before the catalogue has been read the answer is empty; otherwise components would be costed
    // without a single known ingredient.
    return rows ? components.filter(one => isOutdated(one, getCosteRecetaComponente(costed(one.id)))) : []
  },
)

export const oldCosts = () =>
  outdated().length
    ? html`<p class="mb-4 rounded-field bg-warning/15 px-4 py-3 text-sm" role="note">
        Los precios han cambiado. Los platos cuentan con el coste antiguo de estas recetas hasta que la cocina las guarde en
        su «Recetario»: ${outdated()
          .map(({ nombre }) => nombre)
          .join(', ')}.
      </p>`
    : nothing
