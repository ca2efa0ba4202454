/** Has a price suggested for a dish: from its cost, the cook's time, the menu and what others nearby ask for it. */
import { costPerServing, labourPerMinute, labourPerServing, servingsOf } from '../../../../domain/costing.ts'
import { asMuchAs } from '../../../../domain/countries.ts'
import { priceQuestion, readPrice } from '../../../../domain/recipe-assistant.ts'
import { backendClient } from '../../backend/index.ts'
import { country, currency, formatPrice } from '../../currency.ts'
import { agreesTo, newForm, openForm, text } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { type CostedLine, linesOfDish, loadRecipes } from '../data.ts'
import { type Dish, office } from '../state.ts'
import { askIA, assisted } from './ask.ts'

/**
 * Runs in steps that can each end it: a dish without lines, a form left unanswered, a failed
 * request, a price not agreed to. Nothing is written before the last step, `apply`. What is thrown
 * inside `assisted` ends as a toast that begins with 'Error'.
 */
export async function suggestPrecioIA(dish: Dish) {
  const lines = linesOfDish(dish.id)
  if (!lines.length) return showToast('Añade ingredientes primero', 'error')
  const competitors = await askCompetitors(dish)
  // Compare with undefined, not for falsiness: '' means that the optional field was left empty,
  // and the work goes on without competitors.
  if (competitors === undefined) return
  await assisted('suggestPrecioIA', 'Error', async () => {
    const known = await caseOf(dish, lines, competitors)
    const doing = '✨ Calculando precio óptimo con contexto...'
    // The same `known` makes the question and reads the answer, so both rest on the same costs.
    const suggested = readPrice(await askIA(priceQuestion(known), { max_tokens: 500, doing }), known)
    const isAgreed = await agreesTo(
      `✨ IA sugiere: ${formatPrice(suggested.price)}

📊 Margen materias: ${suggested.margin.toFixed(1)}%
📊 Margen post-mano obra: ${suggested.marginAfterLabour.toFixed(1)}%

💡 ${suggested.reason}

¿Aplicar este precio?`,
      '🏷️',
      'Aplicar',
    )
    if (isAgreed) await apply(dish, suggested.price)
  })
}

/** A dish's price that nobody would wonder at. */
const example = (euros: number) => `${asMuchAs(euros, currency().code)}${currency().symbol}`

async function askCompetitors({ nombre }: Dish) {
  const form = newForm('competitors', { prices: '' })
  const isAnswered = await openForm(form, {
    title: `✨ Sugerir precio para "${nombre}"`,
    button: 'Sugerir',
    fields: () =>
      text(form, 'prices', {
        label: 'Precios de la competencia cercana (opcional)',
        placeholder: `Bar Pepe ${example(12)}, La Terraza ${example(14)}`,
        hint: 'De uno a tres. Si lo dejas vacío, la IA usa lo que sabe de la zona.',
        most: 300,
      }),
  })
  // Gives undefined when the form is left, else the text, which may be ''.
  return isAnswered && form.values.prices
}

async function caseOf(dish: Dish, lines: CostedLine[], competitors: string) {
  const { data, error } = await backendClient
    .from('locales')
    .select('nombre, datos_fiscales')
    .eq('id', office.restaurantId)
    .maybeSingle()
  if (error) throw error
  // The place is the first of these three that is not empty, else the country's name: with address
  // '' and ciudad 'Soria' it is 'Soria'. The other fields go on to `labourPerMinute`. Without a
  // row, `maybeSingle` gives null and no error, hence the fallbacks.
  const { address, direccion, ciudad, ...business } = data?.datos_fiscales ?? {}
  const perMinute = labourPerMinute(business, currency().code)
  return {
    restaurant: data?.nombre || 'Restaurante',
    place: address || direccion || ciudad || country().name,
    currency: currency(),
    dish,
    cost: costPerServing(dish, lines),
    labour: labourPerServing(dish, perMinute),
    perMinute,
    minutes: dish.receta_tiempo_prep ?? 0,
    servings: servingsOf(dish),
    others: office.dishes.filter(({ id }) => id !== dish.id),
    competitors,
  }
}

/**
 * `p_visto` carries the price that `dish` held when the suggestion was asked for, beside the new
 * one.
 */
async function apply(dish: Dish, price: number) {
  const { error } = await backendClient.rpc('rpc_aplicar_precio_sugerido', {
    p_producto_id: dish.id,
    p_precio: price,
    p_visto: dish.precio_base,
  })
  // Loaded before the error is looked at, so that the screen gets the stored prices after a
  // refusal too. The throw then skips the toast of success.
  await loadRecipes()
  if (error) throw error
  showToast(`Precio actualizado a ${formatPrice(price)}`)
}
