/** Reads the recipes, their costs and what they are made of. */
import {
  type CostLine,
  costPerServing,
  getCosteLineaEscandallo,
  getCosteRecetaComponente,
  isOutdated,
  marginOf,
  salePrice,
} from '../../../domain/costing.ts'
import { groupBy } from '../../../domain/group-by.ts'
import { backendClient } from '../backend/index.ts'
import { derived } from '../derived.ts'
import { redraw } from '../draw.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { type Component, type Dish, office } from './state.ts'

export const readIngredients = () =>
  backendClient.from('ingredientes').select().eq('local_id', office.restaurantId).byName()

/** To be called after every change of what is read here. What cannot be read stays as it was. */
export const loadRecipes = oneAtATime(async () => {
  const { restaurantId } = office
  if (!restaurantId) return
  const [dishes, ingredients, components, dishLines, componentLines, catalogue] = await Promise.all([
    backendClient
      .from('productos')
      .select(
        'id, nombre, precio_base, precio_tipo, precio_por_kg, unidad_peso, coste_estimado, categoria_id, imagen_url, receta_raciones, receta_tiempo_prep, receta_pasos, receta_notas',
      )
      .eq('local_id', restaurantId)
      .byName(),
    readIngredients(),
    backendClient.from('recetas_componente').select().eq('local_id', restaurantId).byName(),
    backendClient
      .from('escandallos')
      .select('id, producto_id, ingrediente_id, receta_id, cantidad_necesaria')
      .eq('local_id', restaurantId),
    backendClient.from('receta_ingredientes').select().eq('local_id', restaurantId),
    backendClient
      .from('productos_catalogo')
      .select('id, nombre_display, unidad_base, precio_ultimo')
      .eq('local_id', restaurantId)
      .byName('nombre_display'),
  ])
  office.dishes = dishes.data ?? office.dishes
  office.ingredients = ingredients.data ?? office.ingredients
  office.components = components.data ?? office.components
  office.dishLines = dishLines.data ?? office.dishLines
  office.componentLines = componentLines.data ?? office.componentLines
  office.catalogue = catalogue.data ?? office.catalogue
  const answers = [dishes, ingredients, components, dishLines, componentLines, catalogue]
  office.failure = answers.find(({ error }) => error)?.error?.message ?? ''
  office.isRead ||= !office.failure
  redraw()
})

// ---------------------------------------------------------------- lines with what they name, and what they cost

const byId = <Row extends { id: string }>(rows: Row[]) => new Map(rows.map(row => [row.id, row]))

const ingredientsById = derived(() => [office.ingredients], byId)
const componentsById = derived(() => [office.components], byId)

const costed = <Line extends CostLine>(lines: Line[]) =>
  lines
    .map(line => ({ ...line, cost: getCosteLineaEscandallo(line) }))
    .toSorted((one, other) => other.cost - one.cost)

/** By the dish's id, the costliest first. */
const linesOfDishes = derived(
  () => [office.dishLines, ingredientsById(), componentsById()],
  (lines, ingredients, components) =>
    groupBy(
      costed(
        lines.map(line => ({
          ...line,
          ingrediente: ingredients.get(line.ingrediente_id ?? ''),
          receta: components.get(line.receta_id ?? ''),
        })),
      ),
      line => line.producto_id,
    ),
)

export type CostedLine = ReturnType<typeof linesOfDish>[number]
export const linesOfDish = (id: string) => linesOfDishes().get(id) ?? []

/** Figures in the list of dishes, worked out once for all of them after a change. */
const figuresOfDishes = derived(
  () => [office.dishes, linesOfDishes()],
  (dishes, lines) =>
    new Map(
      dishes.map(dish => {
        const own = lines.get(dish.id) ?? []
        const cost = costPerServing(dish, own)
        const { price, weight } = salePrice(dish)
        // what nobody has reckoned yet does not earn its whole price
        const margin = cost ? marginOf(price, cost) : null
        return [dish.id, { lines: own.length, cost, price, weight, margin, outdated: outdatedIn(own) }]
      }),
    ),
)

/** Components that cost a dish still what they cost before prices moved. */
const outdatedIn = (lines: { receta?: Component }[]) =>
  lines.flatMap(({ receta }) => (receta && hasMoved(receta) ? [receta] : []))

const unknown = { lines: 0, cost: 0, price: 0, weight: '', margin: null, outdated: [] }
export const figuresOf = (dish: Dish) => figuresOfDishes().get(dish.id) ?? unknown

const linesOfComponents = derived(
  () => [office.componentLines, ingredientsById()],
  (lines, ingredients) =>
    groupBy(
      costed(lines.map(line => ({ ...line, ingrediente: ingredients.get(line.ingrediente_id) }))),
      line => line.receta_id,
    ),
)

export const linesOfComponent = (id: string) => linesOfComponents().get(id) ?? []

/** By today's prices. Dishes are reckoned with the total that was stored when the recipe was last saved. */
export const costsOfComponents = derived(
  () => [office.components, linesOfComponents()],
  (components, lines) =>
    new Map(components.map(({ id }) => [id, getCosteRecetaComponente(lines.get(id) ?? [])])),
)

export const costOfComponent = (id: string) => costsOfComponents().get(id) ?? 0

export const dishesWith = (component: Component) =>
  office.dishes.filter(({ id }) => linesOfDish(id).some(({ receta }) => receta?.id === component.id))

/** Prices have moved since it was saved: the dishes with it cost what it cost then. */
export const hasMoved = (component: Component) => isOutdated(component, costOfComponent(component.id))
