/** Writes a recipe, and says what it costs and for how much it should be sold. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../../shared/currency.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, choice, isBusy, longText, numberField, text } from '../../shared/kit/index.ts'
import { heading } from '../frame.ts'
import { ingredientHandlers } from '../ingredient.ts'
import { initProcurementPage } from '../start.ts'
import {
  costed,
  editor,
  empty,
  removeRecipeItem,
  saveRecipe,
  totals,
  updateRecipeItemAmount,
} from './editor.ts'
import { ingredientLines, openNewIngredientModal } from './lines.ts'
import { pictureField } from './picture.ts'

/**
 * Runs for each drawing and keeps nothing itself: the fields, lines and prices below are all read
 * from editor, so a change shows once redraw is called.
 */
function recipeEditor() {
  // fields that are not shown are not checked
  editor.form.checks.clear()
  return html`
    ${heading('Nueva Receta y Escandallo', 'Escribe la receta y mira lo que cuesta.')}
    <div class="grid items-start gap-6 lg:grid-cols-[minmax(0,1fr)_20rem]">
      <div class="grid min-w-0 gap-6">${about()} ${ingredientLines()} ${steps()}</div>
      ${price()}
    </div>`
}

/**
 * Makes each word both key and label: same('Baja', 'Alta') gives { Baja: 'Baja', Alta: 'Alta' }.
 * The word on the screen is therefore also the one that is saved, and rewording an option changes
 * what new recipes store.
 */
const same = (...words: string[]) => Object.fromEntries(words.map(word => [word, word]))

/**
 * The field names are the keys of the blank recipe, which saveRecipe reads again by the same
 * names. The first values there, 'Entrantes' and 'Media', have to stay among the options here.
 */
const about = () => html`<section class="card gap-4 bg-base-100 p-5" aria-label="Receta">
  ${text(editor.form, 'nombre', { label: 'Nombre', required: 'Ponle un nombre a la receta', most: 150 })}
  <div class="grid grid-cols-2 gap-4 sm:grid-cols-4">
    ${choice(editor.form, 'categoria', {
      label: 'Categoría',
      options: same('Entrantes', 'Carnes', 'Pescados', 'Ensaladas', 'Postres', 'Salsas'),
    })}
    ${choice(editor.form, 'dificultad', {
      label: 'Dificultad',
      options: same('Baja', 'Media', 'Alta', 'Profesional'),
    })}
    ${numberField(editor.form, 'tiempo', { label: 'Tiempo (min)' })}
    ${numberField(editor.form, 'raciones', { label: 'Raciones' })}
  </div>
  ${pictureField()}
</section>`

/**
 * One step per line is only a hint to the writer: the text is sent as one piece, just as it was
 * typed.
 */
const steps = () => html`<section class="card bg-base-100 p-5" aria-label="Pasos">
  ${longText(editor.form, 'pasos', { label: 'Pasos de Preparación', hint: 'Uno por línea.', atOnce: false })}
</section>`

function price() {
  // Calculated from the current lines and fields at each drawing, so there is no stored price that
  // could grow stale. Inside this function, price means the amount.
  const { total, perServing, price, margin } = totals()
  const figure = (
    label: string,
    value: unknown,
    look = 'text-xl',
  ) => html`<div class="flex items-baseline justify-between gap-3">
    <dt>${label}</dt><dd class="money ${look}">${value}</dd>
  </div>`
  // The warning goes by unit cost alone, so one ingredient without a cost brings it up even at
  // quantity 0. The food cost only steers the recommended price and is not sent with the recipe,
  // yet changing it makes the editor unsaved, and 'Cancelar' will then ask first.
  return html`<section class="card gap-4 bg-base-100 p-5 lg:sticky lg:top-20" aria-label="Costes">
    <dl class="grid gap-3" aria-live="polite">
      ${figure('Coste Escandallo', formatPrice(total), 'text-2xl')} ${figure('Por ración', formatPrice(perServing))}
    </dl>
    ${
      costed().some(({ unitCost }) => unitCost === 0)
        ? html`<p class="flex items-center gap-2 rounded-field bg-warning/15 px-4 py-3 text-sm" role="note">
            ${icon('warning')} <span><b>Coste Inexacto</b>: hay ingredientes sin coste.</span>
          </p>`
        : nothing
    }
    ${numberField(editor.form, 'foodCost', { label: 'Food Cost (%)' })}
    <dl class="grid gap-3" aria-live="polite">
      ${figure('Recomendado', formatPrice(price), 'text-3xl text-primary')}
      ${figure(`Margen (${margin}%)`, `${margin.toFixed(1)}%`)}
    </dl>
    <div class="grid grid-cols-2 gap-2">
      <button class="btn btn-lg" @click=${empty}>Cancelar</button>
      <button class="btn btn-primary btn-lg" aria-busy=${isBusy(editor)} @click=${saveRecipe}>
        ${busyLabel(editor, 'Guardar', 'Guardando...')}
      </button>
    </div>
  </section>`
}

// Order counts in this object: a name in ingredientHandlers would replace openNewIngredientModal,
// while the two recipe functions after it would replace theirs.
publish({ openNewIngredientModal, ...ingredientHandlers, updateRecipeItemAmount, removeRecipeItem })
// Hands over the function, not its result. Drawing starts before the session and the restaurant
// are known, so recipeEditor has to manage with a catalogue that is still unread.
initProcurementPage(recipeEditor)
