/** Makes a dish's recipe one for more or fewer servings. */
import { html } from 'lit-html'
import { servingsOf } from '../../../../domain/costing.ts'
import { backendClient } from '../../backend/index.ts'
import { redraw } from '../../draw.ts'
import { newForm, numberField, numberIn, openForm } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { linesOfDish, loadRecipes } from '../data.ts'
import { openDish } from '../state.ts'
import { cardOf } from './card.ts'

export async function escalarReceta() {
  const dish = openDish()
  if (!dish) return
  if (!linesOfDish(dish.id).length) return showToast('Este plato no tiene ingredientes', 'error')
  /** For how many it is by now: a colleague may have scaled it while this one was being asked. */
  const now = () => servingsOf(openDish() ?? dish)
  const form = newForm('scaling', { servings: String(now() * 2) })
  const wanted = () => numberIn(form.values.servings)
  const factor = () => (wanted() / now()).toFixed(2)
  let done = ''
  const isDone = await openForm(form, {
    title: `Escalar receta de "${dish.nombre}"`,
    size: 'small',
    quick: true,
    button: 'Escalar',
    fields: () => html`
      <p>Raciones actuales: <b>${now()}</b></p>
      ${numberField(form, 'servings', {
        label: '¿A cuántas raciones quieres escalar?',
        required: 'Número inválido',
        whole: true,
        least: 1,
        most: 10_000,
      })}
      ${wanted() >= 1 ? html`<p>Se multiplicarán las ${linesOfDish(dish.id).length} cantidades de ingredientes por ${factor()}.</p>` : ''}`,
    save: async () => {
      done = wanted() === now() ? '' : `✨ Receta escalada a ${wanted()} raciones (×${factor()})`
      const servings = { p_desde: now(), p_hasta: wanted() }
      const answer = await backendClient.rpc('rpc_escalar_receta', { p_producto_id: dish.id, ...servings })
      // refused or not, the screen shows what is stored
      await loadRecipes()
      return answer
    },
  })
  if (!isDone || !done) return
  // a number of servings typed on the card meant the recipe as it was
  const card = cardOf(openDish() ?? dish)
  card.values.raciones = card.first.raciones
  redraw()
  showToast(done)
}
