/** A component's recipe: what it yields, how it is made, and what a batch costs. */
import { html, nothing } from 'lit-html'
import { typedQuantity } from '../../../../domain/typed-number.ts'
import { backendClient } from '../../backend/index.ts'
import { redraw } from '../../draw.ts'
import { icon } from '../../icon.ts'
import {
  busyLabel,
  confirmDelete,
  longText,
  numberField,
  numberIn,
  once,
  submits,
  text,
} from '../../kit/index.ts'
import { isTypedInto, smallForm } from '../../kit/page-form.ts'
import { showToast } from '../../toast.ts'
import { assistantButton } from '../assistant/ask.ts'
import { generateRecetaComponenteIA } from '../assistant/component.ts'
import { saveCard } from '../card-of-many.ts'
import { dishesWith, hasMoved, loadRecipes } from '../data.ts'
import { backToList } from '../panes.ts'
import { type Component, office, openComponent } from '../state.ts'
import { componentSheet } from './sheet.ts'

/** The fields as they are typed. */
export const fieldsOf = (component: Component) =>
  smallForm(`component-${component.id}`, {
    nombre: component.nombre,
    categoria: component.categoria ?? '',
    cantidad: String(component.rendimiento_cantidad || ''),
    unidad: component.rendimiento_unidad ?? '',
    tiempo: String(component.tiempo_prep_min || ''),
    pasos: component.pasos ?? '',
    notas: component.notas ?? '',
  })

type Fields = ReturnType<typeof fieldsOf>

/**
 * These words stand over the fields of the form and also over the newer texts in the dialog of
 * saveCard, which demands a label for each field of the form.
 */
const labels = {
  nombre: 'Nombre',
  categoria: 'Categoría',
  cantidad: 'Rendimiento',
  unidad: 'Unidad',
  tiempo: 'Tiempo (min)',
  pasos: 'Pasos de preparación',
  notas: 'Notas / tips (opcional)',
}

/**
 * The id is made of the key given to smallForm and the name of the field, so a change of that key
 * in fieldsOf must be made here too. It gives null as long as the field is not drawn.
 */
export const nameField = (id: string) =>
  document.getElementById(`component-${id}-nombre`) as HTMLInputElement | null

/** The dishes that use it cost from now on what it costs today. */
export function saveRecetaIndep() {
  const component = openComponent()
  if (!component) return
  return saveCard({
    // Looked up anew at each call, because loadRecipes puts fresh rows in office and saveCard
    // compares with what is stored by then. The component from the start of the save serves when
    // none is open any more.
    fields: () => fieldsOf(openComponent() ?? component),
    labels,
    // saveCard runs this over the values as read and as typed, and sends just the columns that
    // differ. Empty text becomes null, and so does a yield or time of 0, so clearing a field that
    // was already null counts as no change.
    columns: ({ nombre, categoria, cantidad, unidad, tiempo, pasos, notas }) => ({
      nombre: nombre || null,
      categoria: categoria || null,
      rendimiento_cantidad: typedQuantity(cantidad) || null,
      rendimiento_unidad: unidad || null,
      tiempo_prep_min: numberIn(tiempo) || null,
      pasos: pasos || null,
      notas: notas || null,
    }),
    // p_ficha holds the changed columns and p_vista what the person had seen in those same
    // columns. An error with the details changed_meanwhile makes saveCard ask whose words are to
    // stay.
    write: (p_ficha, p_vista) =>
      backendClient.rpc('rpc_guardar_componente', { p_receta_id: component.id, p_ficha, p_vista }),
  })
}

export async function deleteRecetaIndep() {
  const component = openComponent()
  if (!component) return
  const { id, nombre } = component
  if (!(await confirmDelete(`¿Eliminar la receta "${nombre}"? Esta acción es irreversible.`))) return
  await once(id, async () => {
    const { error } = await backendClient.from('recetas_componente').delete().eq('id', id)
    // 23503 is PostgreSQL's code for a broken foreign key: lines of dishes still point to this
    // recipe. After a failure nothing below runs, so the recipe stays open with what was typed in
    // it.
    if (error)
      return showToast(
        error.code === '23503'
          ? 'No se puede eliminar: hay platos que la usan como ingrediente. Quítala primero del escandallo de esos platos.'
          : `Error: ${error.message}`,
        'error',
        8000,
      )
    const fields = fieldsOf(component)
    // What was typed is put back to what was stored, so no unsaved words stay behind for a recipe
    // that is gone. It has to be a copy: with the same object, typing into values would change
    // first as well.
    fields.values = { ...fields.first }
    // The recipe is closed before the lists are read again, since loadRecipes redraws at its end
    // and would otherwise do so with the deleted id still open.
    Object.assign(office, { openComponentId: '', isDetailShown: false })
    await loadRecipes()
    showToast('Receta eliminada')
    redraw()
  })
}

export function componentDetail(component: Component) {
  const fields = fieldsOf(component)
  // The fields bring their checks along each time they are drawn, so those of the former drawing
  // are dropped before form() runs.
  fields.checks.clear()
  return html`
    <header class="sticky top-0 z-5 flex flex-wrap items-center gap-3 bg-base-200 pb-3">
      ${backToList('Volver a las recetas')}
      <h2 class="line-clamp-3 min-w-28 flex-1 text-lg leading-tight font-bold wrap-anywhere sm:text-2xl 2xl:text-4xl">
        ${fields.values.nombre || 'Sin nombre'}
      </h2>
      ${assistantButton('generateRecetaComponenteIA', 'Generar receta con IA', () => generateRecetaComponenteIA(component, fields))}
      <button class="btn h-12 bg-base-100" @click=${deleteRecetaIndep}>${icon('delete')} <span class="max-sm:sr-only">Eliminar</span></button>
      ${saveButton(component, fields)}
    </header>
    <div class="grid items-start gap-3 xl:grid-cols-2">${componentSheet(component)} ${form(component, fields)}</div>`
}

/**
 * The button also appears with nothing typed when prices have moved, because dishes count the
 * total stored at the last save. Saving is then the way to bring that total up to date.
 */
const saveButton = (component: Component, fields: Fields) =>
  isTypedInto(fields) || hasMoved(component)
    ? html`<button class="btn btn-primary h-12" @click=${saveRecetaIndep}>
        ${busyLabel(fields, 'Guardar', 'Guardando...')}
      </button>`
    : nothing

/** Dishes keep their quantities: 0.05 of a litre becomes 0.05 of a millilitre, which costs nothing. */
function unitWarning(component: Component, { values }: Fields) {
  const dishes = dishesWith(component).map(({ nombre }) => nombre)
  // The typed unit is trimmed and a stored null counts as empty. With 'l' stored, 'ml' brings the
  // warning and 'l ' does not. Without dishes that use the component there is nothing to warn of.
  if (!dishes.length || values.unidad.trim() === (component.rendimiento_unidad ?? '')) return nothing
  return html`<p class="rounded-field bg-warning/20 px-3 py-2" role="note">
    Los platos que la llevan conservan sus cantidades, ahora en la unidad nueva. Revísalas después: ${dishes.join(', ')}.
  </p>`
}

/**
 * Submitting runs the same save as the button in the header, which stands outside this form. With
 * novalidate the browser's own checks stay out of the way. For the yield, text that is no number
 * counts as -1 and is refused, while 0 passes and is stored as null.
 */
const form = (component: Component, fields: Fields) => html`<form
  class="grid gap-4 rounded-box bg-base-100 p-4 [&_textarea]:field-sizing-content [&_textarea]:min-h-24 2xl:[&_textarea]:text-xl"
  novalidate
  @submit=${submits(saveRecetaIndep)}
>
  ${text(fields, 'nombre', { label: labels.nombre, placeholder: 'Nombre de la receta...', most: 200, atOnce: false })}
  ${text(fields, 'categoria', { label: labels.categoria, placeholder: 'Categoría: salsa, fondo, masa...', most: 100 })}
  <div class="grid grid-cols-3 gap-3">
    ${text(fields, 'cantidad', {
      label: labels.cantidad,
      keyboard: 'decimal',
      check: typed => ((typedQuantity(typed) ?? -1) < 0 ? 'Escribe un número.' : undefined),
    })}
    ${text(fields, 'unidad', { label: labels.unidad, placeholder: 'ud', capitals: 'none', most: 30 })}
    ${numberField(fields, 'tiempo', { label: labels.tiempo, whole: true })}
  </div>
  ${unitWarning(component, fields)}
  ${longText(fields, 'pasos', { label: labels.pasos, most: 20_000 })}
  ${longText(fields, 'notas', { label: labels.notas, most: 20_000 })}
</form>`
