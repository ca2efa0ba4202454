/** How a dish is made: servings, time, ingredients, steps and notes. What is typed stays there until it is saved. */
import { html, nothing } from 'lit-html'
import { servingsOf } from '../../../../domain/costing.ts'
import { backendClient } from '../../backend/index.ts'
import { busyLabel, type Form, longText, numberField, numberIn, submits } from '../../kit/index.ts'
import { isTypedInto, smallForm } from '../../kit/page-form.ts'
import { saveCard } from '../card-of-many.ts'
import { linesOfDish } from '../data.ts'
import { type Dish, openDish } from '../state.ts'

/** The fields as they are typed. */
export const cardOf = (dish: Dish) =>
  smallForm(`dish-${dish.id}`, {
    raciones: String(servingsOf(dish)),
    tiempo: String(dish.receta_tiempo_prep || ''),
    pasos: dish.receta_pasos ?? '',
    notas: dish.receta_notas ?? '',
  })

type Card = ReturnType<typeof cardOf>

/**
 * Shared by the form and by the dialog of saveCard, which shows the newer texts under the same
 * words.
 */
const labels = {
  raciones: 'Raciones',
  tiempo: 'Tiempo (min)',
  pasos: 'Pasos de preparación',
  notas: 'Notas / tips (opcional)',
}

export function saveRecetaChanges() {
  const dish = openDish()
  if (!dish) return
  return saveCard({
    // The open dish is looked up at each call, since loadRecipes replaces the rows during a save
    // and saveCard needs the values stored by then. The dish from the start is the fallback when
    // none is open.
    fields: () => cardOf(openDish() ?? dish),
    labels,
    // Servings fall back to 1 and are never null, while the other columns become null when empty.
    // saveCard compares columns and not texts, so clearing servings of 1 gives 1 on both sides and
    // no change to write.
    columns: ({ raciones, tiempo, pasos, notas }) => ({
      receta_raciones: numberIn(raciones) || 1,
      receta_tiempo_prep: numberIn(tiempo) || null,
      receta_pasos: pasos || null,
      receta_notas: notas || null,
    }),
    // The dish's id is fixed when the save begins, so a second try after the dialog still writes
    // to the same dish.
    write: (p_ficha, p_vista) =>
      backendClient.rpc('rpc_guardar_ficha_receta', { p_producto_id: dish.id, p_ficha, p_vista }),
  })
}

/**
 * Works on the same form as recipeCard, so it can be drawn outside the card. It is there just
 * while something typed is unsaved.
 */
export const saveCardButton = (card: Card) =>
  isTypedInto(card)
    ? html`<button class="btn btn-primary h-12" @click=${saveRecetaChanges}>
        ${busyLabel(card, 'Guardar', 'Guardando...')}
      </button>`
    : nothing

export function recipeCard(dish: Dish, card: Card) {
  // Has to come before the fields below, which bring their checks again at each drawing.
  card.checks.clear()
  return html`<form
    class="grid gap-4 rounded-box bg-base-100 p-4"
    novalidate
    @submit=${submits(saveRecetaChanges)}
  >
    <h3 class="text-lg font-bold 2xl:text-2xl">Receta</h3>
    <div class="grid grid-cols-2 gap-3">
      ${numberField(card, 'raciones', { label: labels.raciones, whole: true, least: 1, most: 10_000, atOnce: false })}
      ${numberField(card, 'tiempo', { label: labels.tiempo, whole: true, atOnce: false })}
    </div>
    <div>
      <h4 class="mb-1 font-medium">Ingredientes</h4>
      ${ingredients(dish)}
    </div>
    ${writing(card)}
  </form>`
}

function ingredients({ id }: Dish) {
  // The lines come costliest first, as linesOfDish sorts them, and not in the order in which they
  // were added.
  const lines = linesOfDish(id)
  if (!lines.length)
    return html`<p class="opacity-80">Aún sin ingredientes — añádelos desde la columna Escandallo</p>`
  // Rounding to four decimals and back to a number drops float tails and idle zeros:
  // 0.30000000000000004 shows as 0.3 and 1.5 stays 1.5, while 0.00004 shows as 0. A line that
  // names a component takes its name and yield unit from there, otherwise from the ingredient. If
  // neither is found, the name is a dash.
  return html`<ul class="grid gap-x-6 2xl:text-xl">
    ${lines.map(
      ({ cantidad_necesaria, ingrediente, receta }) => html`<li>
        <b class="money">${Number(cantidad_necesaria.toFixed(4))} ${receta ? receta.rendimiento_unidad : ingrediente?.unidad_medida}</b>
        ${(receta ?? ingrediente)?.nombre ?? '—'}
      </li>`,
    )}
  </ul>`
}

/** Long steps are read whole. */
const writing = (card: Form<{ pasos: string; notas: string }>) => html`
  <div class="grid gap-4 [&_textarea]:field-sizing-content [&_textarea]:min-h-24 2xl:[&_textarea]:text-xl">
    ${longText(card, 'pasos', { label: labels.pasos, most: 20_000 })}
    ${longText(card, 'notas', { label: labels.notas, most: 20_000 })}
  </div>`
