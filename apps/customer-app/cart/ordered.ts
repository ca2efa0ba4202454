/** Dishes that the table has ordered already, below those still in its cart. */
import { html, nothing } from 'lit-html'
import type { LineState, OrderLine } from '../../../domain/orders/order-line.ts'
import { quantityOf } from '../../../domain/orders/prices.ts'
import { isDish, isToBeChosen } from '../../../domain/orders/readers.ts'
import { stateOf } from '../../../domain/orders/states.ts'
import { smallBelow } from '../../shared/dining-room/named-dishes.ts'
import { page } from '../state.ts'
import { nameOf, wantedOf } from './names.ts'
import { linePicture } from './picture.ts'

/**
 * Collects what the table has ordered and draws it crossed out, with its state, its diner and its
 * quantity. orderedLines does the collecting and orderedDishes the drawing, which gives nothing
 * when there are no lines. The Record type demands words for every LineState, so a new state does
 * not compile without them.
 */
const standing: Record<LineState, string> = {
  en_espera: 'Saldrá después',
  en_cocina: 'En cocina',
  en_pase: 'Listo, ya sale',
  listo: 'Servido',
  entregado: 'Servido',
  servido: 'Servido',
  cancelado: 'Cancelado',
}

/** With what is paid and still to come. */
export function orderedLines() {
  const { comandas, por_llegar } = page.now.cuenta ?? { comandas: [], por_llegar: [] }
  // Lines whose comanda is listed come in through its items below, and would appear twice: with
  // comandas A and B listed, a line of B is dropped here and one of C is kept. A line without a
  // comanda is left out.
  const paid = por_llegar.filter(
    ({ comanda_id }) => comanda_id && !comandas.some(({ id }) => id === comanda_id),
  )
  return [...paid.map(({ linea }) => linea), ...comandas.flatMap(({ items }) => items)].filter(isDish)
}

export function orderedDishes() {
  const lines = orderedLines()
  if (!lines.length) return nothing
  return html`<section class="mb-3 rounded-box bg-base-100 px-3 pt-3">
    <h3 class="font-bold">Platos ya pedidos (En Cocina)</h3>
    <ul class="divide-y divide-base-300">${lines.map(orderedLine)}</ul>
  </section>`
}

/**
 * Whether the dish is still to be chosen is asked first, as that outranks any state in the
 * kitchen.
 */
const orderedLine = (line: OrderLine) => html`
  <li class="flex items-center gap-3 py-2.5">
    <span class="opacity-60 grayscale">${linePicture(line)}</span>
    <div class="min-w-0 flex-1">
      <p class="leading-snug wrap-anywhere line-through opacity-70">${nameOf(line)}</p>
      ${smallBelow(wantedOf(line))}
      <p class="text-sm wrap-anywhere opacity-75">Ya pedido por ${line.comensal_nombre || 'Mesa'}</p>
      <p class="text-sm font-medium">${isToBeChosen(line) ? 'Por elegir' : standing[stateOf(line)]}</p>
    </div>
    <span class="font-semibold">x${quantityOf(line)}</span>
  </li>`
