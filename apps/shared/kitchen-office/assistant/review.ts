/** Has the dishes looked at that earn little, with a piece of advice for each. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../../domain/fold.ts'
import { isPoor, readReview, reviewQuestion } from '../../../../domain/recipe-assistant.ts'
import { currency } from '../../currency.ts'
import { icon } from '../../icon.ts'
import { openDialog } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { figuresOf } from '../data.ts'
import { office } from '../state.ts'
import { askIA, assisted } from './ask.ts'

export function analizarCartaIA() {
  if (!office.dishes.length) return showToast('No hay platos en la carta', 'error')
  // Returning a list of one or none filters and maps in a single pass. The price from figuresOf
  // follows the spread, so it takes the place of the dish's own precio_base in the question.
  const poor = office.dishes.flatMap(dish => {
    const { lines, cost, price, margin } = figuresOf(dish)
    // A dish without lines has no cost to judge and is left out. The margin is null where the cost
    // is 0, and the question gets 0 for it.
    return lines && isPoor(cost, margin) ? [{ ...dish, precio_base: price, cost, margin: margin ?? 0 }] : []
  })
  if (!poor.length) return showToast('Todos los platos tienen margen ≥ 50%, excelente')
  return assisted('analizarCartaIA', 'Error', async () => {
    const doing = `✨ Analizando ${poor.length} platos con margen bajo...`
    const answer = await askIA(reviewQuestion(poor, currency()), { max_tokens: 1500, doing })
    const advice = readReview(answer)
    // The answer names dishes in words, not by id, so both names are folded before they are
    // compared. Of two dishes with the same folded name the first one counts, and an unknown name
    // gives undefined.
    const marginOf = (name: string) => poor.find(({ nombre }) => fold(nombre) === fold(name))?.margin
    openDialog(close => ({
      title: 'Análisis de rentabilidad',
      close,
      body: html`<p class="pb-3 text-sm opacity-75">Asistente IA</p>
        <ul class="grid gap-3 pb-5">${advice.map(one => card(one, marginOf(one.nombre)))}</ul>`,
    }))
  })
}

/**
 * The margin line is left out just for undefined, so a margin of 0 still shows as 0%, and 41.6
 * shows as 42%.
 */
const card = ({ nombre, sugerencia }: { nombre: string; sugerencia: string }, margin?: number) => html`
  <li class="flex gap-3 rounded-box bg-base-200 p-4">
    ${icon('lightbulb', 'text-warning')}
    <div class="min-w-0 wrap-break-word">
      <h3 class="font-bold">${nombre}</h3>
      ${margin === undefined ? nothing : html`<p class="text-sm opacity-75">Margen actual: ${margin.toFixed(0)}%</p>`}
      <p>${sugerencia}</p>
    </div>
  </li>`
