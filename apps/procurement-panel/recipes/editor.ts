/** The recipe that is being written: its fields, its ingredients, and its way into the recipe book. */
import { costPerRecipeUnit, proposedPrice } from '../../../domain/costing.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { storeUploads } from '../../shared/kit/form.ts'
import { agreesToLose, askAbout, newForm, numberIn, once } from '../../shared/kit/index.ts'
import { areRight } from '../../shared/kit/page-form.ts'
import { type Ingredient, page } from '../data.ts'

interface Line {
  /** The ingredient's. */
  id: string
  /**
   * Kept whole, so that name, unit and cost can be drawn without looking the row up in the
   * catalogue again.
   */
  ingredient: Ingredient
  /** The quantity as it is typed. */
  typed: string
}

const blank = {
  nombre: '',
  categoria: 'Entrantes',
  raciones: '1',
  dificultad: 'Media',
  tiempo: '25',
  pasos: '',
  imagen_url: '',
  foodCost: '30',
}

/**
 * A function rather than a constant: each call makes a new list, so lines pushed into one recipe
 * cannot turn up in the next.
 */
const emptyEditor = () => ({ form: newForm('recipe', blank), lines: [] as Line[], search: '', saved: '' })

/**
 * This object stays the same for as long as the page lives. Other modules, askAbout and once hold
 * on to it, so its content is replaced, never the object.
 */
export const editor = emptyEditor()

/**
 * Compares as text: the form's values, then id and typed quantity in the order of the lines. The
 * search is left out, so looking for an ingredient does not count as a change.
 */
const written = () => JSON.stringify([editor.form.values, editor.lines.map(({ id, typed }) => [id, typed])])
// An empty text never equals what written() gives, so without this the untouched editor would
// count as unsaved.
editor.saved = written()
const isUnsaved = () => written() !== editor.saved
askAbout(editor, isUnsaved)

export async function empty() {
  if (isUnsaved() && !(await agreesToLose())) return
  Object.assign(editor, emptyEditor())
  // Has to follow the assignment, because written() reads the new content.
  editor.saved = written()
  redraw()
}

// ---------------------------------------------------------------- ingredients

/** An ingredient that is there already is not added again. */
export function addRecipeLine(ingredient: Ingredient) {
  if (editor.lines.some(({ id }) => id === ingredient.id)) return
  // At 0 the line adds nothing to the total until a quantity is typed.
  editor.lines.push({ id: ingredient.id, ingredient, typed: '0' })
  // With a blank search the list of results is no longer drawn.
  editor.search = ''
  redraw()
}

export function updateRecipeItemAmount(place: number, typed: string) {
  // The raw text is kept, so a half-typed number is not rewritten under the cursor; quantityOf
  // makes a number of it when one is needed.
  editor.lines[place].typed = typed
  redraw()
}

export function removeRecipeItem(place: number) {
  editor.lines.splice(place, 1)
  redraw()
}

/**
 * Empty text, or text that is no number, gives 0, and so does a negative one: '-2' becomes 0.
 */
const quantityOf = ({ typed }: Line) => Math.max(0, numberIn(typed) || 0)

/**
 * Worked out anew on each call and in the order of editor.lines, so an index here is also the
 * place that the update and remove functions expect. A quantity of 3 at a unit cost of 0.5 gives a
 * subtotal of 1.5.
 */
export const costed = () =>
  editor.lines.map(line => {
    const unitCost = costPerRecipeUnit(line.ingredient)
    return { ...line, unitCost, subtotal: quantityOf(line) * unitCost }
  })

// ---------------------------------------------------------------- price

/** Decimals are dropped; nothing, and what is no number, counts as the usual. */
const wholeIn = (typed: string, usual: number) => Math.max(0, Math.trunc(numberIn(typed))) || usual

/**
 * Neither number can be 0: '4.9' servings count as 4, but '0' servings count as 1 and a food cost
 * of '0' counts as 30.
 */
export const totals = () =>
  proposedPrice(
    costed().map(({ subtotal }) => subtotal),
    wholeIn(editor.form.values.raciones, 1),
    wholeIn(editor.form.values.foodCost, 30),
  )

// ---------------------------------------------------------------- saving

/** The editor keeps its content; saved once more, it is another recipe. */
export const saveRecipe = () =>
  once(editor, async () => {
    const { form, lines } = editor
    // Looks at the typed text, because quantityOf would turn a negative quantity into 0 and it
    // would be saved without a word.
    const wrong = lines.find(({ typed }) => numberIn(typed) < 0)
    if (wrong) return alert(`Escribe una cantidad para "${wrong.ingredient.nombre}".`)
    // The order matters: pictures are stored only once the fields are right, and if either step
    // fails nothing is sent.
    if (!areRight(form) || !(await storeUploads(form))) return
    const { nombre, categoria, raciones, dificultad, tiempo, pasos, imagen_url } = form.values
    // Taken before the request, so that what is typed while it is under way still counts as
    // unsaved afterwards.
    const sent = written()
    const { error } = await backendClient.rpc('rpc_guardar_receta', {
      p_receta: {
        id: form.id,
        local_id: page.restaurantId,
        nombre: nombre.trim(),
        categoria,
        raciones_receta: wholeIn(raciones, 1),
        dificultad,
        tiempo_prep: wholeIn(tiempo, 0),
        pasos,
        imagen_url: imagen_url.startsWith('data:') ? null : imagen_url.trim() || null,
      },
      p_lineas: lines.map(line => ({ ingrediente_id: line.id, cantidad_receta: quantityOf(line) })),
    })
    if (error) return alert(`Error al guardar: ${error.message}`)
    // Reached only after success. A failed attempt keeps its id, so trying again sends the same
    // one.
    form.id = idempotencyKey()
    editor.saved = sent
    alert('Receta guardada con éxito')
  })
