/** Has a dish's recipe written. It fills the card, where the person reads and saves it. */
import { servingsOf } from '../../../../domain/costing.ts'
import { inServings, readRecipe, recipeQuestion } from '../../../../domain/recipe-assistant.ts'
import { redraw } from '../../draw.ts'
import { agreesTo } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { linesOfDish } from '../data.ts'
import { cardOf } from '../dishes/card.ts'
import { type Dish, openDish } from '../state.ts'
import { askIA, assisted } from './ask.ts'

/**
 * The answer is written into the values of the dish's card form, not into the database. It is
 * stored when the person saves the card with saveRecetaChanges, so an unwanted recipe can still be
 * changed or left.
 */
export async function generateRecetaIA(dish: Dish) {
  // other servings would change what the dish costs, with the ingredients that it has already
  const servings = linesOfDish(dish.id).length ? servingsOf(dish) : undefined
  const filled = servings ? `los pasos y el tiempo, para ${inServings(servings)}` : 'pasos, raciones y tiempo'
  const isAgreed = await agreesTo(
    `¿Generar receta completa de "${dish.nombre}" con IA?

Se rellenarán ${filled}. Los ingredientes sugeridos aparecerán en las notas para que los añadas manualmente.`,
    '✨',
    'Generar',
  )
  if (!isAgreed) return
  await assisted('generateRecetaIA', 'Error IA', async () => {
    const doing = '✨ Generando receta con IA...'
    const answer = await askIA(recipeQuestion(dish.nombre, servings), { max_tokens: 1500, doing })
    const { raciones, tiempo, pasos, notas, steps, suggested } = readRecipe(answer)
    // The person may have opened another dish while the answer was on its way. It is then dropped
    // with a message, and neither card is changed.
    if (openDish()?.id !== dish.id)
      return showToast(`La receta de "${dish.nombre}" ha llegado cuando ya habías salido del plato.`, 'info')
    const { values } = cardOf(dish)
    // Servings are taken over just for a dish without lines. With lines, the question was asked
    // for the servings that the dish already has.
    if (raciones && !servings) values.raciones = raciones
    if (tiempo) values.tiempo = tiempo
    if (pasos) values.pasos = pasos
    // The suggested ingredients arrive in the notes, so these are set in any case, while an empty
    // time or empty steps leave what stood there.
    values.notas = notas
    redraw()
    showToast(`✨ Receta generada: ${steps} pasos · ${suggested} ingredientes sugeridos`)
  })
}
