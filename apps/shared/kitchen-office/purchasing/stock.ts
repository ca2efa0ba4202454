/** Ingredients that run out, and have to be ordered. */
import { html, nothing } from 'lit-html'
import { belowMinimum, notYetIn, usualOrder } from '../../../../domain/purchasing.ts'
import { redraw } from '../../draw.ts'
import { icon } from '../../icon.ts'
import { idempotencyKey } from '../../idempotency-key.ts'
import { busyLabel, once } from '../../kit/index.ts'
import { oneAtATime } from '../../one-at-a-time.ts'
import { showToast } from '../../toast.ts'
import { readIngredients } from '../data.ts'
import { office } from '../state.ts'
import { addLines, buying, tell } from './order.ts'

/**
 * Reads the ingredients and warns of those that `belowMinimum` picks out. `loadStock` replaces
 * `office.ingredients` and redraws; the badge, the banner and the button's step each work out the
 * low ones from that list, so no second list has to be kept in line with it. The button adds what
 * is low and not yet ordered, in its usual quantity.
 */
export const loadStock = oneAtATime(async () => {
  const { data, error } = await readIngredients()
  if (error) return tell(error)
  office.ingredients = data
  redraw()
})

export const stockBadge = () =>
  belowMinimum(office.ingredients).length
    ? html`<span class="badge badge-error badge-sm px-1.5 font-bold" title="Bajo mínimo">!</span>`
    : nothing

/**
 * Names also what is in the order already, as it looks at the ingredients alone. Adding the lines
 * therefore does not empty the banner by itself.
 */
export function stockAlerts() {
  const low = belowMinimum(office.ingredients)
  const { words } = buying.how
  if (!low.length) return nothing
  return html`<div class="flex items-center gap-3 rounded-box bg-warning/20 p-2 pl-3 2xl:text-xl" role="status">
    ${icon('inventory_2', 'max-sm:hidden')}
    <p class="max-h-24 min-w-0 flex-1 overflow-y-auto wrap-anywhere max-sm:text-sm" tabindex="0"><b class="font-semibold">${words.low(low.length)}:</b> ${low.map(one => one.nombre).join(', ')}</p>
    <button class="btn h-12 shrink-0 bg-base-100 px-3 2xl:text-lg" @click=${addStockAlertsToPedido}>
      ${busyLabel('low', words.addLow, 'Añadiendo…')}
    </button>
  </div>`
}

export const addStockAlertsToPedido = () =>
  once('low', async () => {
    const { words } = buying.how
    // With three low ingredients, one of them in the order, two lines are sent.
    const missing = notYetIn(buying.lines, belowMinimum(office.ingredients).map(usualOrder))
    if (!missing.length) return showToast(words.lowThere, 'info')
    const { data, error } = await addLines(
      missing.map(one => ({ id: idempotencyKey(), ...one })),
      true,
    )
    if (error) return tell(error)
    // An empty answer without an error means that the lines were there by the time they arrived,
    // so the user gets the hint and not the success.
    showToast(data.length ? words.lowAdded : words.lowThere, data.length ? 'success' : 'info')
  })
