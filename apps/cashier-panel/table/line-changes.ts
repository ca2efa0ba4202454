/** Changes that the cashier makes to the lines of a bill. A line is found again by what it is: other devices change it too. */
import { html } from 'lit-html'
import type { BillLine } from '../../../domain/orders/bill-lines.ts'
import { together } from '../../../domain/orders/named-dishes.ts'
import { isDish, wantedAs } from '../../../domain/orders/readers.ts'
import { type SeenLine, seeLine } from '../../../domain/orders/seen-line.ts'
import type { SeenDish } from '../../../domain/orders/steps.ts'
import { ordersHolding } from '../../shared/dining-room/dish-on-bill.ts'
import { orders } from '../../shared/dining-room/live.ts'
import { dishList, smallBelow } from '../../shared/dining-room/named-dishes.ts'
import { markUrgent } from '../../shared/dining-room/urgent-line.ts'
import { confirmDelete } from '../../shared/kit/index.ts'
import { stepOn } from '../../shared/take-step.ts'
import { mostrarNotificacion } from '../notice.ts'
import { ask } from '../question.ts'
import { readBillAgain, visit } from './bill.ts'
import { billRows, clearPicks, pickedLines } from './picks.ts'

/** The line of an order as it stands on the bill. */
function seeOnBill(orderId: string, position: number) {
  const order = visit?.bill?.comandas.find(({ id }) => id === orderId)
  return order ? seeLine(order.items, position) : null
}

/** Colleagues may have sent more of a set menu while the cashier was asked. */
const holding = (orderId: string, { line }: SeenLine) =>
  ordersHolding(line, orderId, visit?.bill?.comandas ?? [])

const nameOnBill = ({ line }: SeenLine) => (line.parent_menu_id ? line.menu_nombre : line.nombre)

/** The unit that a question is about, and not all that are equal to it. */
const linesAt = (orderId: string, position: number) =>
  billRows()
    .flatMap(({ units }) => units)
    .filter(({ orderIds, seen }) => orderIds[0] === orderId && seen?.position === position)
    .slice(0, 1)

/** Of a set menu its dishes. */
const wantedOf = ({ dishes, seen }: BillLine) => dishes.join(', ') || (seen ? wantedAs(seen.line) : '')

/** A question with the dishes that it is about. */
function about(question: string, lines: BillLine[]) {
  const dishes = lines.map(line => ({
    ...{ name: line.name, units: line.units },
    ...{ wanted: wantedOf(line), standing: '' },
  }))
  return html`${question}<span class="mt-2 block max-h-[40dvh] overflow-y-auto whitespace-normal">${dishList(together(dishes))}</span>`
}

// ---------------------------------------------------------------- "Sale Ya"

export async function _toggleItemUrgente(orderId: string, position: number) {
  const seen = seeOnBill(orderId, position)
  if (!seen) return console.error('[SaleYa-cashier] item no encontrado')
  const done = await markUrgent(orderId, seen)
  if (done) mostrarNotificacion(done, 'success')
  else mostrarNotificacion('❌ Error al marcar Sale Ya', 'error')
}

// ---------------------------------------------------------------- on the house

export async function inviteItem(orderId: string, position: number) {
  const seen = seeOnBill(orderId, position)
  if (!seen) return
  const name = nameOnBill(seen)
  const question = html`¿Invitar a <b>${name}</b>? Se queda en la cuenta sin precio. ${linesAt(orderId, position).map(line => smallBelow(wantedOf(line)))}`
  if (!(await ask('Invitar Producto', question, 'Invitar'))) return
  const plato = { ...seen, comanda_id: orderId }
  const { error, done } = await stepOn(orders, holding(orderId, seen), { que: 'invitar', plato })
  if (error) mostrarNotificacion(`❌ Error al invitar: ${error.message}`, 'error')
  else if (done) mostrarNotificacion(`🎁 ${name}: invitación de la casa`, 'success')
  else mostrarNotificacion(`⚠️ ${name}: ya no está en la cuenta`, 'warning')
}

// ---------------------------------------------------------------- off the bill

export async function deleteFromSummary(orderId: string, position: number) {
  const seen = seeOnBill(orderId, position)
  if (!seen) return
  const question = isDish(seen.line)
    ? about('¿Borrar este producto de la comanda?', linesAt(orderId, position))
    : '¿Quitar este beneficio del Club? El cliente lo recupera.'
  if (await confirmDelete(question, '🗑️', 'Borrar'))
    await remove(holding(orderId, seen), [{ ...seen, comanda_id: orderId }], '❌ Error al borrar')
}

export async function deleteSelectedItems() {
  const lines = pickedLines()
  const products = lines.length === 1 ? 'producto seleccionado' : 'productos seleccionados'
  if (!lines.length) return
  const question = about(`¿Borrar ${lines.length} ${products}?`, lines)
  if (!(await confirmDelete(question, '🗑️', 'Borrar seleccionados'))) return
  const platos = lines.flatMap(({ seen, orderIds }) => (seen ? { ...seen, comanda_id: orderIds[0] } : []))
  const held = [...new Set(lines.flatMap(({ orderIds }) => orderIds))]
  clearPicks()
  await remove(held, platos, '❌ Error al borrar seleccionados')
}

/** The kitchen hears of it by the dishes themselves. */
async function remove(orderIds: string[], platos: SeenDish[], failure: string) {
  const { error, done } = await stepOn(orders, orderIds, { que: 'quitar', platos, menus_enteros: true })
  if (error) {
    console.error(failure, error)
    mostrarNotificacion(`${failure}: ${error.message}`, 'error')
  } else if (!done) mostrarNotificacion('⚠️ Ya no está en la cuenta', 'warning')
  await readBillAgain()
}
