/** Sends what was picked at the till to the kitchen: one order, whatever becomes of the answers. */
import { backendClient } from '../../shared/backend/index.ts'
import { unitsIn } from '../../shared/dining-room/cart-lines.ts'
import { orders, tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import {
  askForNewGuests,
  guestsHaveLeft,
  settleCart,
  storeCart,
  storedUnder,
} from '../../shared/dining-room/store-cart.ts'
import { redraw } from '../../shared/draw.ts'
import { confirmDelete } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { mostrarNotificacion } from '../notice.ts'
import { handleAutoPrint } from '../printing/auto-print.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { cart, emptyCart } from './cart.ts'
import { _resolveMesaPaxForInsert } from './diners.ts'
import { closeSheet, isSheetOpen } from './sheet.ts'

/** Answers whether the kitchen has all of it. What it has not stays in the cart. */
export async function confirmQuickAdd() {
  const table = tables.get(cart.tableId)
  if (!cart.lines.length || !table || cart.sending || !isRegisterOpen()) return false
  cart.sending = true
  redraw()
  try {
    await send(table)
  } finally {
    cart.sending = false
    redraw()
  }
  if (cart.lines.length) return false
  emptyCart()
  closeSheet()
  return true
}

async function send(table: Table) {
  if (cart.lines.every(line => line.isMenuHeader && !line.subItems.length))
    return tellFailure(
      '⚠️ No se ha podido enviar: el menú no tiene platos seleccionados. Vuelve a abrir el menú y elige los platos de cada pase.',
    )
  if ((await guestsHaveLeft(cart, table)) && !(await confirmDelete(askForNewGuests(table), '👥', 'Enviar')))
    return
  const comensales = table.pax || cart.diners || (await _resolveMesaPaxForInsert(table))
  if (!comensales) return
  const seating = await openTable(table, comensales)
  if (!seating) return
  const stored = await storeCart(
    cart,
    {
      mesa_id: table.id,
      sesion_id: seating,
      tipo: 'Mesa',
      pagado: false,
      datos_cliente: { comensales, creado_por: 'Caja' },
    },
    { atTill: true },
  )
  if (stored.error) {
    const hope = cart.inDoubt ? '. Puede que sí haya llegado a cocina: espera a que vuelva la conexión.' : ''
    return tellFailure(`❌ Error al añadir: ${stored.error.message}${hope}`)
  }
  handleAutoPrint(stored.order)
  if (stored.problem) alert(stored.problem)
}

/** A menu that was to go straight to the kitchen waits where the cashier may not look for it. */
const tellFailure = (words: string) =>
  mostrarNotificacion(words + (isSheetOpen() ? '' : '. Los platos esperan en «Añadir productos».'), 'error')

/** Gives the seating of the guests. */
async function openTable({ id }: Table, diners: number) {
  const { data, error } = await backendClient.rpc('rpc_abrir_mesa', {
    p_mesa_id: id,
    p_local_id: restaurant.id,
    p_pax: diners,
  })
  if (!data?.sesion?.id) {
    const reason = error ? `No se pudo abrir mesa: ${error.message}` : 'rpc_abrir_mesa no devolvió sesión'
    return tellFailure(`❌ Error al añadir: ${reason}`)
  }
  tables.take(data.mesa)
  cart.seating = data.sesion.id
  return data.sesion.id
}

/** Learns from the orders that the cart was stored, though no answer has said so. */
export const settleQuickAdd = oneAtATime(async () => {
  const { key } = cart
  const isSought = () => cart.inDoubt && !cart.sending && cart.key === key
  if (!isSought()) return
  const order = orders.all().find(known => known.idempotency_key === key) ?? (await storedUnder([key]))[0]
  if (!order || !isSought()) return
  const units = unitsIn(cart.lines)
  const problem = settleCart(cart, order, { atTill: true })
  if (order.urgente) _consumeUrgenteFlag()
  handleAutoPrint(order)
  redraw()
  if (problem) alert(problem)
  else if (unitsIn(cart.lines) < units) mostrarNotificacion('✅ El pedido sí llegó a cocina', 'success')
  if (cart.lines.length) return
  emptyCart()
  closeSheet()
})
