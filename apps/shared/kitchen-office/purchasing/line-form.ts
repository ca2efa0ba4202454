/** Adds a product to the order. */
import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { inField, typedQuantity } from '../../../../domain/typed-number.ts'
import { backendClient } from '../../backend/index.ts'
import { currency } from '../../currency.ts'
import { redraw } from '../../draw.ts'
import { amountIn, choice, type Form, newForm, numberField, openForm, text, toggle } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { type Ingredient, office } from '../state.ts'
import { addLines, buying } from './order.ts'
import { loadStock } from './stock.ts'
import { loadProveedores } from './suppliers.ts'

/**
 * The fields hold text, numbers included; `store` turns them into what the order takes. An empty
 * `ingrediente_id` or `proveedor_id` is also the key of the option for none.
 */
const blank = {
  producto: '',
  ingrediente_id: '',
  cantidad: '',
  unidad: '',
  proveedor_id: '',
  precio_estimado: '',
  notas: '',
  es_recurrente: false,
}
type LineForm = Form<typeof blank>

export async function openAddLineaPedido() {
  const { words, typesNames } = buying.how
  // The choices are drawn from these lists, so they are awaited before the form opens. The kitchen
  // reads the suppliers only if it has none yet, the desk at each opening; ingredients already
  // there are used as they are.
  await Promise.all([
    (typesNames && buying.suppliers.length) || loadProveedores(),
    office.ingredients.length || loadStock(),
  ])
  const form = newForm('order-line', blank)
  const isStored = await openForm(form, {
    title: 'Añadir al pedido',
    button: 'Añadir',
    doing: 'Añadiendo…',
    // A function, since the fields depend on what is filled in: at the desk, free text is no
    // longer required once an ingredient is chosen.
    fields: () => [
      typesNames ? typedProduct(form) : chosenProduct(form),
      html`<div class="grid grid-cols-2 gap-3">
        ${text(form, 'cantidad', {
          label: 'Cantidad',
          keyboard: 'decimal',
          required: words.lineNeeds,
          check: () => (quantityIn(form) > 0 ? undefined : words.lineNeeds),
        })}
        ${text(form, 'unidad', { label: 'Unidad', placeholder: 'kg, l, caja…', capitals: 'none' })}
      </div>`,
      choice(form, 'proveedor_id', {
        label: 'Proveedor',
        options: {
          '': 'Sin proveedor',
          ...Object.fromEntries(buying.suppliers.map(({ id, nombre }) => [id, nombre])),
        },
      }),
      numberField(form, 'precio_estimado', { label: `Precio estimado (${currency().symbol})` }),
      text(form, 'notas', { label: 'Notas', capitals: 'sentences' }),
      toggle(form, 'es_recurrente', { label: typesNames ? 'Pedido recurrente' : 'Recurrente' }),
    ],
    save: () => store(form),
  })
  if (isStored) showToast(words.lineAdded)
}

/**
 * What can't be read as a number counts as 0, so the one check for more than 0 refuses it along
 * with an empty field. `store` uses the same function, so what was checked is what is stored.
 */
const quantityIn = ({ values }: LineForm) => typedQuantity(values.cantidad) ?? 0

// ---------------------------------------------------------------- what is ordered

const typedProduct = (form: LineForm) => html`
  <div @input=${() => prefill(form, ingredientLike(form.values.producto))}>
    ${text(form, 'producto', {
      label: 'Producto',
      placeholder: 'Buscar o escribir nombre libre...',
      required: buying.how.words.lineNeeds,
      capitals: 'sentences',
      held: ref(input => input?.setAttribute('list', 'order-products')),
    })}
    <datalist id="order-products">${office.ingredients.map(({ nombre }) => html`<option value=${nombre}></option>`)}</datalist>
  </div>`

/**
 * The change bubbles up from the select to the wrapper, which then fills in the rest. If both an
 * ingredient and free text are given, the ingredient wins in `store`.
 */
const chosenProduct = (form: LineForm) => html`
  <div @change=${() => prefill(form, ingredientOf(form))}>
    ${choice(form, 'ingrediente_id', {
      label: 'Ingrediente',
      options: {
        '': 'Seleccionar...',
        ...Object.fromEntries(office.ingredients.map(({ id, nombre }) => [id, nombre])),
      },
    })}
  </div>
  ${text(form, 'producto', {
    label: 'O texto libre',
    required: form.values.ingrediente_id ? undefined : buying.how.words.lineNeeds,
    capitals: 'sentences',
  })}`

const ingredientLike = (name: string) =>
  office.ingredients.find(({ nombre }) => nombre.toLowerCase() === name.trim().toLowerCase())

/** A product written otherwise than the ingredient is something else, such as another quality of it. */
const ingredientOf = ({ values }: LineForm) =>
  office.ingredients.find(({ id, nombre }) =>
    buying.how.typesNames ? nombre === values.producto.trim() : id === values.ingrediente_id,
  )

/** As it is usually ordered. What it says nothing about stays as it was typed. */
function prefill({ values }: LineForm, ingredient?: Ingredient) {
  // Without a match nothing is reset: what "Tomate" filled in stays when the name goes on to
  // "Tomate pera".
  if (!ingredient) return
  const { cantidad_habitual, unidad_medida, proveedor_id, es_recurrente } = ingredient
  // A usual quantity of 0 or none leaves the typed one alone.
  if (cantidad_habitual) values.cantidad = inField(cantidad_habitual)
  values.unidad = unidad_medida || values.unidad
  values.proveedor_id = proveedor_id || values.proveedor_id
  // Can only set the mark: one that the person has ticked survives an ingredient that isn't
  // recurring.
  values.es_recurrente ||= es_recurrente
  // The values were changed here and not by typing, so the fields must be drawn again to show
  // them.
  redraw()
}

// ---------------------------------------------------------------- storing

async function store(form: LineForm) {
  const { producto, unidad, proveedor_id, precio_estimado, notas, es_recurrente } = form.values
  // Stricter than the prefilling: in the kitchen, "tomate" fills in the fields from the ingredient
  // "Tomate", but the line is stored as free text, because the capitals differ.
  const ingredient = ingredientOf(form)
  // Either `ingrediente_id` or `producto_manual` is set and the other is null. An empty supplier
  // becomes null as well.
  const answer = await addLines([
    {
      id: form.id,
      ingrediente_id: ingredient?.id ?? null,
      producto_manual: ingredient ? null : producto,
      proveedor_id: proveedor_id || null,
      cantidad: quantityIn(form),
      unidad,
      precio_estimado: amountIn(precio_estimado),
      notas,
      es_recurrente,
    },
  ])
  // at the desk the mark is that of the line alone
  const marksIngredient = buying.how.typesNames && ingredient?.es_recurrente !== es_recurrente
  // Only once the line is stored. The check for `ingredient` is needed, as `marksIngredient` is
  // also true for free text: undefined differs from false. Unticking counts too, and takes the
  // mark off the ingredient.
  if (!answer.error && ingredient && marksIngredient) await markRecurring(ingredient, es_recurrente)
  return answer
}

/** The line is in the order, whatever becomes of this. */
async function markRecurring({ id }: Ingredient, es_recurrente: boolean) {
  // A failure is only logged and never reaches the form, which would otherwise report a stored
  // line as failed.
  const { error } = await backendClient.from('ingredientes').update({ es_recurrente }).eq('id', id)
  if (error)
    return console.warn('[Pedidos] No se pudo sincronizar es_recurrente en ingredientes:', error.message)
  // Keeps the list in step with what was stored, so the next prefilling knows the new mark without
  // another reading.
  office.ingredients = office.ingredients.map(one => (one.id === id ? { ...one, es_recurrente } : one))
}
