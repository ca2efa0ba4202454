/** Lines that a table has sent already: how each stands in the kitchen, and what can still be done to it. */
import { html, nothing } from 'lit-html'
import { isPaid } from '../../../domain/orders/line-changes.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isOwed, quantityOf } from '../../../domain/orders/prices.ts'
import { courseOf, dishListOf, isToBeChosen, noteOf } from '../../../domain/orders/readers.ts'
import { seeLine } from '../../../domain/orders/seen-line.ts'
import { stateOf } from '../../../domain/orders/states.ts'
import { ordersHolding } from '../../shared/dining-room/dish-on-bill.ts'
import { orders, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { serveDishes } from '../../shared/dining-room/pass.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { markUrgent } from '../../shared/dining-room/urgent-line.ts'
import { icon, iconButton } from '../../shared/icon.ts'
import { stepOn } from '../../shared/take-step.ts'
import { choosePendingDessert } from '../set-menus/later-dessert.ts'
import { menuInWords } from '../set-menus/whose-dessert.ts'
import { waiterToast } from '../toast.ts'
import { askWhatToDelete } from './ask-delete.ts'
import { watchForPaper } from './paper.ts'

/**
 * The position is the index in order.items, taken before linesOf drops cancelled lines and sorts
 * by course. For items of cancelled, A, B, the row of A still carries position 1. The handlers
 * find the line by order id and this position, so it must never be replaced by the row's place on
 * screen.
 */
interface SentLine {
  order: Order
  position: number
  line: OrderLine
}

/** Course by course. */
export const linesOf = (sent: Order[]): SentLine[] =>
  sent
    .flatMap(order => order.items.map((line, position) => ({ order, position, line })))
    .filter(({ line }) => stateOf(line) !== 'cancelado')
    .sort((one, other) => courseOf(one.line) - courseOf(other.line))

// ---------------------------------------------------------------- handlers

export async function toggleItemServed(orderId: string, position: number) {
  // The order is read again at the tap, since the row on screen may have been drawn from an older
  // one. An order that is gone counts as one without items.
  const seen = seeLine(orders.get(orderId)?.items ?? [], position)
  // Only a dish that stands ready at the pass can be served. For a line in another state the tap
  // ends here without a message.
  if (!seen || stateOf(seen.line) !== 'en_pase') return
  if (await serveDishes([{ ...seen, orderId, label: '' }])) return
  waiterToast('❌ No se pudo marcar como servido. Inténtalo de nuevo.', 3000)
}

export async function _toggleItemUrgente(orderId: string, position: number) {
  const seen = seeLine(orders.get(orderId)?.items ?? [], position)
  if (!seen) return console.error('[SaleYa-waiter] item no encontrado')
  // What markUrgent resolves to is shown as it is; null or undefined stands for failure and brings
  // the error words.
  waiterToast((await markUrgent(orderId, seen)) ?? '❌ Error al marcar Sale Ya')
}

/** What else the guest's set menu has. A dessert that is still to be chosen is none: alone it would cost nothing. */
const dishesBeside = ({ id, parent_menu_id: menu }: OrderLine, sent: Order[]) =>
  sent
    .flatMap(({ items }) => items)
    .filter(
      other =>
        menu && other.parent_menu_id === menu && other.id !== id && isOwed(other) && !isToBeChosen(other),
    )

/**
 * Finds the line, asks the waiter what is to go, and then hands stepOn one entry per unit together
 * with the orders it concerns. Nothing is changed before the answer, and a dismissed question ends
 * it without a message.
 */
export async function deleteItemFromComanda(orderId: string, position: number) {
  const order = orders.get(orderId)
  if (!order) return alert('Comanda no encontrada. Recarga la mesa.')
  const seen = seeLine(order.items, position)
  if (!seen) return alert('No se pudo localizar el item. Recarga la mesa.')
  const { line } = seen
  // A function and not a list, because it is read again after the question: the orders may change
  // while the waiter decides, and whether this is the menu's last dish must be judged by the newer
  // state.
  const sent = () => unpaidOrdersOf({ id: orders.get(orderId)?.mesa_id ?? '' })
  const chosen = await askWhatToDelete(line, dishesBeside(line, sent()))
  if (!chosen) return
  // with its last dish the menu goes
  const menus_enteros = !!line.parent_menu_id && (chosen === 'menu' || !dishesBeside(line, sent()).length)
  // The dishes of one set menu may be spread over several orders, so removing the whole menu has
  // to reach each order that holds a part of it. A single dish concerns its own order only.
  const ids = menus_enteros ? ordersHolding(line, orderId, sent()) : [orderId]
  // Rounded up so that a part of a unit gets an entry too: a quantity of 3 gives three entries,
  // and 2.5 gives three as well.
  const units = Math.ceil(quantityOf(line))
  // The entries are alike, each a copy of the seen line with its order's id; their number alone
  // tells how many units are to go.
  const platos = Array.from({ length: units }, () => ({ ...seen, comanda_id: orderId }))
  const { error, done } = await stepOn(orders, ids, { que: 'quitar', platos, menus_enteros })
  if (error) {
    console.error('Error al borrar item:', error)
    return alert(`Error al borrar: ${error.message}`)
  }
  // The menu is named only when the waiter chose the whole menu. If it goes along with its last
  // dish, the message still names that dish.
  const name = chosen === 'menu' ? line.menu_nombre : line.nombre
  // No error and nothing done means that the line was no longer there to remove, so the waiter is
  // told so instead of reading that it was cancelled.
  if (!done) return waiterToast(`⚠️ ${name}: ya no está en la cuenta`)
  waiterToast(`🚫 Cancelado: ${name}`)
  watchForPaper(order.mesa_id)
}

// ---------------------------------------------------------------- one line

const looks: Record<string, [badge: string, words: string]> = {
  en_cocina: ['bg-info/15', 'COCINA'],
  en_espera: ['bg-base-300', 'ESPERA'],
  en_pase: ['badge-warning', 'EN PASE'],
  servido: ['bg-success/20', 'SERVIDO'],
}

/**
 * Draws one line in one of two forms: a dessert still to be chosen goes to pendingDessert, and the
 * others get their state, their facts and the buttons that their state allows. Both forms share
 * the same bin, which is left out once the line is paid.
 */
export function sentRow({ order, position, line }: SentLine) {
  const paid = isPaid(order, line)
  // what is paid is taken back at the till
  const bin = paid
    ? nothing
    : iconButton(
        'delete',
        `Borrar ${line.nombre}`,
        () => deleteItemFromComanda(order.id, position),
        'opacity-70',
      )
  // Decided before the state is read, since a dessert without a dish has no use for the badge or
  // the buttons below.
  if (isToBeChosen(line)) return pendingDessert(order, position, line, bin)
  const state = stateOf(line)
  const [badge, words] = looks[state] ?? ['bg-base-200', 'SERVIDO']
  const ready = state === 'en_pase'
  const served = state === 'servido'
  // Compared strictly, so a missing mark becomes false and aria-pressed always reads true or
  // false.
  const urgent = line.urgente === true
  // Built once, because the same content goes into a button when the dish is ready and into a
  // plain div otherwise.
  const facts = html`
    <span class="money w-7 shrink-0">${quantityOf(line)}x</span>
    <span class="min-w-0 flex-1 leading-tight">
      <span class="break-words ${served ? 'line-through opacity-70' : 'font-medium'}">${line.nombre}</span>
      <span class="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-xs">
        <span class="badge badge-sm border-0 ${badge}">${words}</span>
        ${paid ? html`<span class="badge badge-sm badge-soft badge-success">PAGADO</span>` : nothing}
        ${courseOf(line) ? html`<span class="opacity-70">Pase ${courseOf(line)}º</span>` : nothing}
        ${ready ? icon('pan_tool') : noteOf(line) ? icon('notes', 'opacity-70') : nothing}
      </span>
      ${noteOf(line) ? html`<small class="opacity-70">${noteOf(line)}</small>` : nothing}
      ${dishListOf(line)?.map(dishOfMenu)}
    </span>`
  // The facts are tappable only in the state that toggleItemServed accepts. The urgent button
  // stays until the dish is served, while the bin depends on payment and not on the state.
  return html`<li class="flex items-center gap-1 py-1 pr-1 pl-3 ${ready ? 'bg-warning/15' : ''}">
    ${
      ready
        ? html`<button
            class="flex min-w-0 flex-1 items-center gap-2 py-2 text-left"
            title="Marcar como servido"
            @click=${() => toggleItemServed(order.id, position)}
          >${facts}</button>`
        : html`<div class="flex min-w-0 flex-1 items-center gap-2 py-2">${facts}</div>`
    }
    ${
      served
        ? nothing
        : html`<button
            class="btn btn-square ${urgent ? 'btn-error motion-safe:animate-pulse' : 'btn-ghost'}"
            title=${urgent ? 'Quitar urgencia (Sale Ya)' : 'Marcar Sale Ya — promociona el item arriba en el KDS'}
            aria-label="Sale Ya: ${line.nombre}"
            aria-pressed=${urgent}
            @click=${() => _toggleItemUrgente(order.id, position)}
          >${icon('bolt')}</button>`
    }
    ${bin}
  </li>`
}

/** A dish of a set menu, under the line of its menu. */
export const dishOfMenu = (dish: OrderLine) => html`
  <span class="mt-1 block text-xs uppercase">
    ${dish.nombre_pase || dish.pase_nombre}: ${dish.nombre} ${noteOf(dish) ? html`<i class="normal-case">📝 ${noteOf(dish)}</i>` : nothing}
  </span>`

/**
 * The main button opens the choice of the dessert instead of marking anything as served. It passes
 * the order id and position, so the choice lands on this very line.
 */
const pendingDessert = (order: Order, position: number, line: OrderLine, bin: unknown) => html`
  <li class="flex items-center gap-1 p-2 pr-1">
    <button
      class="btn h-auto min-w-0 flex-1 justify-start gap-3 border-2 border-dashed border-secondary bg-secondary/10 py-3 text-left"
      @click=${() => choosePendingDessert(order.id, position, line.menu_id ?? '', line.menu_pase_id ?? '')}
    >
      ${icon('icecream')}
      <span class="min-w-0 leading-tight wrap-anywhere">ELEGIR POSTRE<br><small class="font-normal">${line.menu_nombre} (${line.nombre_pase})<br>${menuInWords(order.id, line)}</small></span>
    </button>
    ${bin}
  </li>`
