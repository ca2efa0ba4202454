/** Makes a dish's recipe one for more or fewer servings. */
import { html } from 'lit-html'
import { servingsOf } from '../../../../domain/costing.ts'
import { backendClient } from '../../backend/index.ts'
import { newForm, numberField, numberIn, openForm } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { linesOfDish, loadRecipes } from '../data.ts'
import { openDish } from '../state.ts'
import { cardOf } from './card.ts'

export async function escalarReceta() {
  const dish = openDish()
  if (!dish) return
  const now = servingsOf(dish)
  const lines = linesOfDish(dish.id).length
  if (!lines) return showToast('Este plato no tiene ingredientes', 'error')
  const form = newForm('scaling', { servings: String(now * 2) })
  const wanted = () => numberIn(form.values.servings)
  const factor = () => (wanted() / now).toFixed(2)
  const isDone = await openForm(form, {
    title: `Escalar receta de "${dish.nombre}"`,
    size: 'small',
    quick: true,
    button: 'Escalar',
    fields: () => html`
      <p>Raciones actuales: <b>${now}</b></p>
      ${numberField(form, 'servings', {
        label: '¿A cuántas raciones quieres escalar?',
        required: 'Número inválido',
        whole: true,
        least: 1,
        most: 10_000,
      })}
      ${wanted() >= 1 ? html`<p>Se multiplicarán las ${lines} cantidades de ingredientes por ${factor()}.</p>` : ''}`,
    save: () =>
      backendClient.rpc('rpc_escalar_receta', { p_producto_id: dish.id, p_desde: now, p_hasta: wanted() }),
  })
  if (!isDone || wanted() === now) return
  // a number of servings typed on the card meant the recipe as it was
  const card = cardOf(dish)
  card.values.raciones = card.first.raciones
  await loadRecipes()
  showToast(`✨ Receta escalada a ${wanted()} raciones (×${factor()})`)
}
