/** What the cashier changes in the lines of a bill. A line is found again by what it is: other devices change it too. */
import { html } from 'lit-html'
import { deleteUnits, inviteUnit } from '../../../domain/orders/line-changes.ts'
import type { OrderLine } from '../../../domain/orders/order-line.ts'
import { isDish } from '../../../domain/orders/readers.ts'
import { type SeenLine, seeLine } from '../../../domain/orders/seen-line.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { orders, tables } from '../../shared/dining-room/live.ts'
import { markUrgent } from '../../shared/dining-room/urgent-line.ts'
import { confirmDelete } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { _printCancelTicket } from '../printing/cancel-ticket.ts'
import { ask } from '../question.ts'
import { readBillAgain, visit } from './bill.ts'
import { clearPicks, pickedLines } from './picks.ts'

/** The line of an order as it stands on the bill. */
function seeOnBill(orderId: string, position: number) {
  const order = visit?.bill?.comandas.find(({ id }) => id === orderId)
  return order ? seeLine(order.items, position) : null
}

/** The dishes of a set menu may have been sent in several orders. */
function ordersHolding(orderId: string, { line }: SeenLine) {
  const menu = line.parent_menu_id
  if (!menu) return [orderId]
  return (visit?.bill?.comandas ?? [])
    .filter(({ items }) => items.some(other => other.parent_menu_id === menu))
    .map(({ id }) => id)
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
  const held = ordersHolding(orderId, seen)
  const name = seen.line.parent_menu_id ? seen.line.menu_nombre : seen.line.nombre
  const question = html`¿Invitar a <b>${name}</b>? Se queda en la cuenta sin precio.`
  if (!(await ask('Invitar Producto', question, 'Invitar'))) return
  const results = await Promise.all(held.map(id => orders.change(id, order => inviteUnit(order, seen))))
  const error = results.find(result => result.error)?.error
  if (error) mostrarNotificacion(`❌ Error al invitar: ${error.message}`, 'error')
  else if (results.some(result => result.done))
    mostrarNotificacion(`🎁 ${name}: invitación de la casa`, 'success')
  else mostrarNotificacion(`⚠️ ${name}: ya no está en la cuenta`, 'warning')
}

// ---------------------------------------------------------------- off the bill

export async function deleteFromSummary(orderId: string, position: number) {
  const seen = seeOnBill(orderId, position)
  if (!seen) return
  const byOrder = new Map(ordersHolding(orderId, seen).map(id => [id, [seen]]))
  const question = isDish(seen.line)
    ? '¿Borrar este producto de la comanda?'
    : '¿Quitar este beneficio del Club? El cliente lo recupera.'
  if (await confirmDelete(question, '🗑️', 'Borrar')) await remove(byOrder, '❌ Error al borrar')
}

export async function deleteSelectedItems() {
  const lines = pickedLines()
  const products = lines.length === 1 ? 'producto seleccionado' : 'productos seleccionados'
  if (!lines.length) return
  if (!(await confirmDelete(`¿Borrar ${lines.length} ${products}?`, '🗑️', 'Borrar seleccionados'))) return
  const byOrder = new Map<string, SeenLine[]>()
  for (const { seen, orderIds } of lines)
    for (const id of seen ? orderIds : []) byOrder.set(id, [...(byOrder.get(id) ?? []), seen as SeenLine])
  clearPicks()
  await remove(byOrder, '❌ Error al borrar seleccionados')
}

/** The kitchen gets a ticket of what has really been taken off. */
async function remove(byOrder: Map<string, SeenLine[]>, failure: string) {
  const results = await Promise.all([...byOrder].map(([id, seen]) => removeFrom(id, seen)))
  const removed = results.flatMap(result => result.removed)
  const error = results.find(result => result.error)?.error
  if (error) {
    console.error(failure, error)
    mostrarNotificacion(`${failure}: ${error.message}`, 'error')
  } else if (!removed.length) mostrarNotificacion('⚠️ Ya no está en la cuenta', 'warning')
  const [order] = byOrder.keys()
  const table = tables.get(orders.get(order)?.mesa_id ?? null)
  if (removed.length) _printCancelTicket(table ? tableLabel(table) : '--', removed)
  await readBillAgain()
}

async function removeFrom(orderId: string, seen: SeenLine[]) {
  let removed: OrderLine[] = []
  const { done, error } = await orders.change(orderId, order => {
    const deleted = deleteUnits(order, seen)
    if (deleted) removed = deleted.removed
    return deleted?.changes ?? null
  })
  return { removed: done ? removed : [], error }
}
