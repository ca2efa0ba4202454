/** What a dish can be made of, and changes of what it is made of. */
import { costPerYield } from '../../../../domain/costing.ts'
import { fold } from '../../../../domain/fold.ts'
import { backendClient } from '../../backend/index.ts'
import type { BackendError } from '../../backend/request.ts'
import { formatPrice } from '../../currency.ts'
import { derived } from '../../derived.ts'
import { once } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { costsOfComponents, loadRecipes } from '../data.ts'
import { ingredientOption, type Option } from '../ingredient-picker.ts'
import { type Dish, office } from '../state.ts'

/** What was bought and is no ingredient yet becomes one when it is chosen. */
export const buildEscIngOptions = derived(
  () => [office.ingredients, office.catalogue, office.components, costsOfComponents()],
  (ingredients, catalogue, components, costs): Option[] => {
    const known = new Set(ingredients.map(ingredient => ingredient.producto_catalogo_id))
    return [
      ...ingredients.map(ingredient => ({ ...ingredientOption(ingredient), group: 'Mis ingredientes' })),
      ...catalogue
        .filter(({ id }) => !known.has(id))
        .map(({ id, nombre_display, unidad_base, precio_ultimo }) => ({
          value: `cat:${id}`,
          group: '📄 Desde facturas (importar)',
          label: `${nombre_display}${precio_ultimo ? ` (${formatPrice(precio_ultimo)}/${unidad_base || 'ud'})` : ''}`,
          searchable: fold(nombre_display),
          unidad: unidad_base || 'ud',
        })),
      ...components
        .filter(({ rendimiento_cantidad }) => office.host?.forCooks && (rendimiento_cantidad ?? 0) > 0)
        .map(component => {
          const unidad = component.rendimiento_unidad || 'ud'
          const cost = costPerYield({ ...component, coste_total_calculado: costs.get(component.id) ?? 0 })
          return {
            value: `rec:${component.id}`,
            group: '🧪 Recetas (componentes)',
            label: `${component.nombre} (${component.rendimiento_cantidad} ${unidad} — ${formatPrice(cost)}/${unidad})`,
            searchable: fold(`${component.nombre} ${component.categoria ?? ''}`),
            unidad,
          }
        }),
    ]
  },
)

const done = {
  rec: 'Receta añadida ✓',
  cat: 'Ingrediente importado de factura ✓',
  ing: 'Ingrediente añadido ✓',
}

/** Answers whether it is there. */
export async function addIngredienteToEscandallo(
  dish: Dish,
  id: string,
  value: string,
  cantidad_necesaria: number,
) {
  const [kind, used] = value.split(':') as [keyof typeof done, string]
  const made = kind === 'cat' ? await importIngredient(used) : used
  if (!made) return false
  const { error } = await backendClient.from('escandallos').insert({
    id,
    producto_id: dish.id,
    [kind === 'rec' ? 'receta_id' : 'ingrediente_id']: made,
    cantidad_necesaria,
  })
  await loadRecipes()
  // its answer alone may have been lost
  const isThere = !error || office.dishLines.some(line => line.id === id)
  if (isThere) showToast(done[kind])
  else tell(error)
  return isThere
}

/** It has the id of what was bought: two who import it at once make one. */
async function importIngredient(id: string) {
  const entry = office.catalogue.find(one => one.id === id)
  if (!entry) return showToast('Producto no encontrado', 'error')
  const { error } = await backendClient.from('ingredientes').insert({
    id,
    local_id: office.restaurantId,
    nombre: entry.nombre_display,
    coste_unidad: entry.precio_ultimo ?? 0,
    unidad_medida: entry.unidad_base || 'ud',
    producto_catalogo_id: id,
  })
  if (!error) return id
  await loadRecipes()
  if (office.ingredients.some(one => one.id === id)) return id
  return showToast(`Error creando ingrediente: ${error.message}`, 'error')
}

export const removeIngredienteFromEscandallo = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient.from('escandallos').delete().eq('id', id)
    if (error) tell(error)
    else showToast(office.host?.words.lineRemoved ?? '')
    await loadRecipes()
  })

const tell = (error: BackendError) => showToast(`Error: ${error.message}`, 'error')
