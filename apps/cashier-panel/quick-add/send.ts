/** Sends what was picked at the till to the kitchen: one order, whatever becomes of the answers. */
import { tableLabel } from '../../../domain/tables.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { orders, tables, unpaidOrdersOf } from '../../shared/dining-room/live.ts'
import { handleAutoPrint } from '../../shared/dining-room/print-order.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import {
  askForNewGuests,
  askForSoldOut,
  guestsHaveLeft,
  settleCart,
  storeCart,
  storedUnder,
  tableOfGuests,
} from '../../shared/dining-room/store-cart.ts'
import { redraw } from '../../shared/draw.ts'
import { agreesTo } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { mostrarNotificacion } from '../notice.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { cart, carts, emptyCart, moveCart, type TableCart } from './cart.ts'
import { _resolveMesaPaxForInsert } from './diners.ts'
import { closeSheet, isSheetOpen } from './sheet.ts'

/** Sends the cart; true when the kitchen has all of it. The rest stays in the cart. */
export async function confirmQuickAdd() {
  // the cashier may serve another table before there is an answer
  const sent = cart
  const table = tables.get(sent.tableId)
  if (!sent.lines.length || !table || sent.sending || !isRegisterOpen()) return false
  sent.sending = true
  redraw()
  try {
    await send(sent, table)
  } finally {
    sent.sending = false
    redraw()
  }
  return closeWhenEmpty(sent)
}

function closeWhenEmpty(sent: TableCart) {
  if (sent.lines.length) return false
  if (sent === cart) closeSheet()
  emptyCart(sent)
  return true
}

async function send(sent: TableCart, seated: Table) {
  const tellFailure = (words: string) => mostrarNotificacion(words + whereItWaits(sent), 'error')
  if (sent.lines.every(line => line.isMenuHeader && !line.subItems.length))
    return tellFailure(
      '⚠️ No se ha podido enviar: el menú no tiene platos seleccionados. Vuelve a abrir el menú y elige los platos de cada pase.',
    )
  const table = await receiverOf(sent, seated)
  if (!table) return
  const soldOut = askForSoldOut(sent.lines)
  if (soldOut && !(await agreesTo(soldOut, '🍽️', 'Enviar'))) return
  const comensales = table.pax || sent.diners || (await _resolveMesaPaxForInsert(table))
  if (!comensales) return
  const { data, error } = await backendClient.rpc('rpc_abrir_mesa', {
    p_mesa_id: table.id,
    p_local_id: restaurant.id,
    p_pax: comensales,
    p_sesion_id: tables.get(table.id)?.sesion_actual_id,
  })
  if (!data?.sesion?.id) {
    const reason = error ? `No se pudo abrir mesa: ${error.message}` : 'rpc_abrir_mesa no devolvió sesión.'
    return tellFailure(`❌ Error al añadir: ${reason}`)
  }
  tables.take(data.mesa)
  sent.seating = data.sesion.id
  const stored = await storeCart(
    sent,
    {
      mesa_id: table.id,
      sesion_id: sent.seating,
      tipo: 'Mesa',
      datos_cliente: { comensales, creado_por: 'Caja' },
    },
    { atTill: true },
  )
  if (stored.error) {
    const hope = sent.inDoubt ? ' Puede que sí haya llegado a cocina: espera a que vuelva la conexión.' : ''
    return tellFailure(`❌ Error al añadir: ${stored.error.message}${hope}`)
  }
  handleAutoPrint(stored.order)
  if (stored.problem) alert(stored.problem)
}

/** The table for which it was picked. When its guests have moved or left, the cashier says who gets it. */
async function receiverOf(sent: TableCart, table: Table) {
  if (!sent.seating) return (await isForThoseThere(table)) ? table : undefined
  if (!(await guestsHaveLeft(sent, table))) return table
  const now = tableOfGuests(sent)
  if (!(await agreesTo(askForNewGuests(table, now), '👥', 'Enviar'))) return
  if (!now) return table
  moveCart(sent, now.id)
  return now
}

/** The table was free when the cashier began: somebody else may have been seated there meanwhile. */
async function isForThoseThere(table: Table) {
  if (!unpaidOrdersOf(table).some(({ items }) => items.length)) return true
  const question = `⚠️ En la mesa ${tableLabel(table)} ya hay clientes que han pedido.\n\n¿Añadir el pedido a su cuenta?`
  return agreesTo(question, '👥', 'Añadir')
}

/** A menu that was to go straight to the kitchen waits where the cashier may not look for it. */
function whereItWaits(sent: TableCart) {
  const table = tables.get(sent.tableId)
  if (!table || (sent === cart && isSheetOpen())) return ''
  return ` Los platos esperan en «Añadir productos» de la mesa ${tableLabel(table)}.`
}

/** Learns from the orders that a cart was stored, though no answer has said so. */
export const settleQuickAdd = oneAtATime(async () => {
  for (const sent of [...carts.values()]) await settle(sent)
})

async function settle(sent: TableCart) {
  const { key } = sent
  const isSought = () => sent.inDoubt && !sent.sending && sent.key === key
  if (!isSought()) return
  const order = orders.all().find(known => known.idempotency_key === key) ?? (await storedUnder([key]))[0]
  if (!order || !isSought()) return
  const units = unitsIn(sent.lines)
  const problem = settleCart(sent, order, { atTill: true })
  if (order.urgente) _consumeUrgenteFlag()
  handleAutoPrint(order)
  redraw()
  if (problem) alert(problem)
  else if (unitsIn(sent.lines) < units) mostrarNotificacion('✅ El pedido sí llegó a cocina', 'success')
  closeWhenEmpty(sent)
}
