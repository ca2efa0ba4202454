/** Lines of a dish: what it can be made of, and changes of what it is made of. */
import { html } from 'lit-html'
import { costPerYield } from '../../../../domain/costing.ts'
import { fold } from '../../../../domain/fold.ts'
import { hasUnitOf, ingredientsByName, ingredientsNamed } from '../../../../domain/supplier-invoices.ts'
import { backendClient } from '../../backend/index.ts'
import type { BackendError } from '../../backend/request.ts'
import { currency, formatPrice } from '../../currency.ts'
import { derived } from '../../derived.ts'
import { newForm, once, openForm, unitPriceField, unitPriceIn, unitPriceText } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { costsOfComponents, loadRecipes } from '../data.ts'
import { ingredientOption, type Option, unitOf } from '../ingredient-picker.ts'
import { type CatalogueEntry, type Dish, type Ingredient, office } from '../state.ts'

const ingredientsBought = derived(() => [office.ingredients], ingredientsByName)

/** The ingredient that has the name of something on an invoice. */
const namedLike = ({ nombre_display, unidad_base }: CatalogueEntry): Ingredient | undefined =>
  ingredientsNamed(ingredientsBought(), nombre_display, unidad_base)[0]

/** A product that was bought becomes an ingredient when it is chosen, unless there is one of its name. */
export const buildEscIngOptions = derived(
  () => [office.ingredients, office.catalogue, office.components, costsOfComponents()],
  (ingredients, catalogue, components, costs): Option[] => {
    // Products that an ingredient is already linked to. They are left out of the invoice group, or
    // the same thing would be offered twice.
    const known = new Set(ingredients.map(ingredient => ingredient.producto_catalogo_id))
    // The order matters beyond looks: a search chooses the first match, so an ingredient the
    // restaurant has comes before a product on an invoice, and components come last.
    return [
      ...ingredients.map(ingredient => ({ ...ingredientOption(ingredient), group: 'Mis ingredientes' })),
      ...catalogue
        .filter(({ id }) => !known.has(id))
        .map(entry => {
          const { id, nombre_display, unidad_base, precio_ultimo } = entry
          // When an ingredient of that name exists, the line will be stored against it, so the
          // quantity must be asked for in its unit. A product invoiced by "caja" whose ingredient
          // is kept in "kg" shows "kg" beside the field.
          const own = namedLike(entry)
          return {
            value: `cat:${id}`,
            group: '📄 Desde facturas (importar)',
            label: `${nombre_display}${precio_ultimo ? ` (${formatPrice(precio_ultimo)}/${unidad_base || 'ud'})` : ''}`,
            searchable: fold(nombre_display),
            unidad: own ? unitOf(own) : unidad_base || 'ud',
          }
        }),
      ...components
        .filter(({ rendimiento_cantidad }) => office.host?.forCooks && (rendimiento_cantidad ?? 0) > 0)
        .map(component => {
          const unidad = component.rendimiento_unidad || 'ud'
          // The total in the component's own row is replaced by the one from costsOfComponents,
          // and by 0 if that has none, before the cost of one unit of yield is worked out.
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

/** True once the line is there. */
export async function addIngredienteToEscandallo(
  dish: Dish,
  id: string,
  value: string,
  cantidad_necesaria: number,
) {
  // Undoes the values built in the options: "cat:42" gives the kind "cat" and the id "42". The
  // kind must be a key of the messages above, and an id must not contain a colon, since what
  // follows a second one would be lost.
  const [kind, used] = value.split(':') as [keyof typeof done, string]
  // Only a product from an invoice has to become an ingredient first; for the other kinds the id
  // can be stored as it is.
  const made = kind === 'cat' ? await importIngredient(used) : used
  // Importing has failed, and has said so, or the person left the price form. False makes the form
  // keep what was typed.
  if (!made) return false
  const { error } = await backendClient.from('escandallos').insert({
    id,
    producto_id: dish.id,
    [kind === 'rec' ? 'receta_id' : 'ingrediente_id']: made,
    cantidad_necesaria,
  })
  // Runs after an error too, because the check below looks for the line's id among the lines just
  // loaded.
  await loadRecipes()
  // its answer alone may have been lost
  const isThere = !error || office.dishLines.some(line => line.id === id)
  if (isThere) showToast(done[kind])
  else tell(error)
  return isThere
}

/** A new one has the id of what was bought: two who import it at once make one. */
async function importIngredient(id: string) {
  const entry = office.catalogue.find(one => one.id === id)
  if (!entry) return showToast('Producto no encontrado', 'error')
  // Looked for before anything is made, so that a name already in use is linked and doesn't get a
  // second ingredient.
  const own = namedLike(entry)
  if (own) return linkIngredient(own, entry)
  const { error } = await backendClient.from('ingredientes').insert({
    id,
    local_id: office.restaurantId,
    nombre: entry.nombre_display,
    coste_unidad: entry.precio_ultimo ?? 0,
    unidad_medida: entry.unidad_base || 'ud',
    producto_catalogo_id: id,
  })
  if (!error) return id
  // A refused insert may mean that the ingredient is already there, made by a colleague or by an
  // earlier try whose answer was lost. So the stored ones are loaded again, and only if the id is
  // missing is it an error.
  await loadRecipes()
  if (office.ingredients.some(one => one.id === id)) return id
  return showToast(`Error creando ingrediente: ${error.message}`, 'error')
}

/** Both are one product: the ingredient that is there takes its price. That of a box is asked for by the kilo. */
async function linkIngredient(own: Ingredient, { id, unidad_base, precio_ultimo }: CatalogueEntry) {
  const hasUnit = hasUnitOf({ unit: unidad_base }, own)
  // The invoice's price can be taken over only when both count in the same unit. If there is no
  // last price there is nothing to convert, and nothing is asked.
  const price = hasUnit || !precio_ultimo ? precio_ultimo : await askPrice(own, precio_ultimo, unidad_base)
  // Undefined ends the import before anything is stored. A missing or zero price goes on: the
  // product is still linked, and the ingredient keeps its cost.
  if (price === undefined) return
  // The cost is sent only if there is one and it differs: with 4.50 stored and 4.80 on the invoice
  // it becomes 4.80, with 4.50 on both only the link is sent. A link to another product that is
  // already there is kept.
  const { error } = await backendClient
    .from('ingredientes')
    .update({
      ...(price && price !== own.coste_unidad && { coste_unidad: price }),
      producto_catalogo_id: own.producto_catalogo_id ?? id,
    })
    .eq('id', own.id)
  if (error) return tell(error)
  return own.id
}

/** Nothing when the person leaves it. */
async function askPrice(own: Ingredient, paid: number, unit: string) {
  // Begins with the ingredient's present cost, so pressing the button without typing keeps it.
  const form = newForm('unit-price', { coste: unitPriceText(own.coste_unidad) })
  const isAnswered = await openForm(form, {
    title: `Precio de "${own.nombre}"`,
    size: 'small',
    button: 'Añadir',
    fields: () => html`
      <p>La factura va por ${unit} (${formatPrice(paid)}). Escribe el precio por ${unitOf(own)}, o conserva el que tiene.</p>
      ${unitPriceField(form, 'coste', { label: `Coste por ${unitOf(own)} (${currency().symbol})` })}`,
  })
  return isAnswered && unitPriceIn(form.values.coste)
}

export const removeIngredienteFromEscandallo = (id: string) =>
  once(id, async () => {
    const { error } = await backendClient.from('escandallos').delete().eq('id', id)
    if (error) tell(error)
    else showToast(office.host?.words.lineRemoved ?? '')
    // Loads after a failure as well, so the sheet shows the lines that are stored, whatever the
    // answer was.
    await loadRecipes()
  })

/**
 * Gives no value of use, and linkIngredient relies on that: returning it counts as having no
 * ingredient id.
 */
const tell = (error: BackendError) => showToast(`Error: ${error.message}`, 'error')
