/** The dialog "Nuevo Producto": an ingredient, how it is bought and how recipes measure it. */
import { html } from 'lit-html'
import { purchaseUnit, recipeUnitOf } from '../../domain/supplier-invoices.ts'
import { inField } from '../../domain/typed-number.ts'
import { currency } from '../shared/currency.ts'
import {
  change,
  choice,
  closeDialogs,
  type Form,
  newForm,
  numberField,
  numberIn,
  openForm,
  saveRow,
  text,
  unitPriceField,
  unitPriceIn,
  unitPriceText,
} from '../shared/kit/index.ts'
import { type Ingredient, loadProcurementData, page } from './data.ts'

const blank = { nombre: '', unidad_compra: 'Kg', unidad_receta: 'g', factor: '1000', precio: '' }

/** The next new one is measured like the last. */
let usual = blank

/** Opens it for a new ingredient of this name, or for one that is there. Answers its id once it is stored. */
export async function openIngredient(nombre = '', row?: Ingredient) {
  const form = newForm('ingredient', { ...usual, nombre }, row && { id: row.id, ...valuesOf(row) })
  const isStored = await openForm(form, {
    title: row ? 'Editar Producto' : 'Nuevo Producto',
    fields: () => [fields(form), row && warning(form, row)],
    save: () => save(form, row),
    button: 'Guardar Producto',
  })
  if (!isStored) return
  if (!row) usual = { ...form.values, nombre: '', precio: '' }
  await loadProcurementData()
  return form.id
}

const valuesOf = (row: Ingredient) => ({
  nombre: row.nombre,
  unidad_compra: purchaseUnit(row.unidad_compra),
  unidad_receta: row.unidad_receta ?? 'Ud',
  factor: inField(row.factor_conversion),
  precio: unitPriceText(row.precio_referencia),
})

function fields(form: Form<typeof blank>) {
  /** A kilo has a thousand grams; what a box holds is for the person to say. */
  const followUnits = () => {
    const { unidad_compra, unidad_receta } = form.values
    const known = recipeUnitOf(unidad_compra)
    if (known.unidad_receta === unidad_receta) change(form, 'factor', String(known.factor_conversion))
  }
  return html`
    ${text(form, 'nombre', { label: 'Nombre', placeholder: 'Ej. Tomate Cherry', required: 'El nombre es obligatorio', most: 150 })}
    <div class="grid grid-cols-2 gap-4" @change=${followUnits}>
      ${choice(form, 'unidad_compra', {
        label: 'Ud. Compra',
        options: { Kg: 'Kg', L: 'Litros', Caja: 'Caja', Ud: 'Unidad' },
      })}
      ${choice(form, 'unidad_receta', {
        label: 'Ud. Receta',
        options: { g: 'gramos (g)', ml: 'mililitros (ml)', Ud: 'Unidad (Ud)' },
      })}
    </div>
    <div class="grid grid-cols-2 gap-4">
      ${numberField(form, 'factor', { label: 'Factor Conv.', most: 1_000_000 })}
      ${unitPriceField(form, 'precio', { label: `Precio Ref. (${currency().symbol})`, placeholder: '0' })}
    </div>
    <p class="text-sm opacity-75">Factor: Cuántas uds. de receta hay en 1 de compra (Ej: 1Kg = 1000g).</p>`
}

/** Dishes keep their quantities: 0.2 of a kilo becomes 0.2 of a box. */
function warning({ values }: Form<typeof blank>, row: Ingredient) {
  const before = valuesOf(row)
  if (values.unidad_compra === before.unidad_compra && values.unidad_receta === before.unidad_receta) return
  return html`<p class="rounded-field bg-warning/15 px-4 py-3 text-sm" role="note">
    Las recetas que lo llevan conservan sus cantidades, ahora en la unidad nueva. Revísalas después.
  </p>`
}

const save = ({ id, values }: Form<typeof blank>, row?: Ingredient) =>
  saveRow('ingredientes', row, {
    id,
    local_id: page.restaurantId,
    nombre: values.nombre,
    unidad_compra: values.unidad_compra,
    unidad_receta: values.unidad_receta,
    factor_conversion: numberIn(values.factor) || 1,
    precio_referencia: unitPriceIn(values.precio),
  })

/** The dialog's own buttons do the same. */
export const ingredientHandlers = {
  closeNewIngredientModal: closeDialogs,
  saveNewIngredient: () => document.querySelector<HTMLFormElement>('form#ingredient')?.requestSubmit(),
}
