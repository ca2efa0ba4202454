/** Stores what has been typed as one order, however often it is sent, and whatever becomes of the answers. */
import { balanceOf } from '../../../domain/orders/balance.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { isProduct } from '../../shared/dining-room/cart-lines.ts'
import { askForSoldOut } from '../../shared/dining-room/store-cart.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { redraw } from '../../shared/draw.ts'
import { agreesTo, once } from '../../shared/kit/index.ts'
import { returnUrgentMark, takeUrgentMark } from '../../shared/urgent.ts'
import { mostrarNotificacion } from '../notice.ts'
import { showRunning } from '../payment/index.ts'
import { giveUpBagPaper, reserveBagPaper } from '../printing/takeaway-tickets.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { belowMinimum, faultOf } from './checks.ts'
import { saveCustomer } from './customers.ts'
import { type Entry, entries, labelOf, linesOf } from './entry.ts'
import { orderOf } from './order.ts'
import { openTakeawayPayModal, payEntry } from './pay.ts'
import { finishOrder, tellPaidTooMuch, tellRefund } from './sent.ts'

/** Validation: says what is missing, and leads to the field. */
export function isComplete(entry: Entry) {
  const fault = faultOf(entry)
  if (!fault) return true
  mostrarNotificacion(`⚠️ ${fault.words}`, 'error')
  if (fault.field) {
    entry.form.wrong = { [fault.field]: fault.words }
    redraw()
    document.getElementById(`${entry.form.name}-${fault.field}`)?.focus()
  }
  return false
}

/** An order that is on its way already, or its payment, is not sent again in another form. */
const mayGo = (entry: Entry) =>
  !entry.sending && !showRunning(entry.id) && isRegisterOpen() && isComplete(entry)

/**
 * Asks about what the kitchen has run out of since it was picked, and about a stored order that has become too small. What an order
 * had before is cooked, or told, already.
 */
async function isWanted(entry: Entry) {
  const tooSmall = entry.order && belowMinimum(entry)
  if (tooSmall && !(await agreesTo(`${tooSmall} ¿Llevarlo de todos modos?`, '🛵', 'Guardar'))) return false
  const soldOut = askForSoldOut(
    linesOf(entry).filter(line => (isProduct(line) ? !line._stored : !entry.order)),
  )
  return !soldOut || agreesTo(soldOut, '🍽️', 'Enviar')
}

/** "COBRAR AL RECOGER", "ENVIAR PEDIDO", "ENVIAR A COCINA": who pays later, or pays a platform. */
export const _submitTakeawayOrder = (entry: Entry) =>
  once(entry, async () => {
    if (!mayGo(entry)) return
    reserveBagPaper()
    if (!(await isWanted(entry))) return giveUpBagPaper()
    await saveCustomer(entry)
    const urgent = takeUrgentMark(entry)
    entry.sending = { asked: orderOf(entry, { urgent }), isUnanswered: false }
    if (!(await send(entry)) && urgent) returnUrgentMark(entry)
  })

/** "PAGAR AHORA" */
export const payNow = (entry: Entry) =>
  once(entry, async () => {
    if (!mayGo(entry) || !(await isWanted(entry))) return
    await saveCustomer(entry)
    payEntry(entry)
  })

async function send(entry: Entry) {
  const isNew = !entry.order
  const wanted = { p_pedido: entry.sending?.asked, p_clave: entry.key }
  const { data, error } = await untilAnswered(
    () => backendClient.rpc('rpc_guardar_pedido', wanted),
    () => tellWaiting(entry),
  )
  entry.sending = null
  redraw()
  if (!data) {
    giveUpBagPaper()
    console.error('Error creating takeaway order:', error)
    // by now the next customer may be on the screen
    mostrarNotificacion(`❌ Error: ${error?.message} (${labelOf(entry)})`, 'error', 8000)
    return false
  }
  const { comanda, diferencia } = data
  finishOrder(comanda, entry, { isNew })
  if (diferencia < 0) tellRefund(comanda)
  // what it was too much before has been told then
  const tooMuch = balanceOf(comanda).toReturn - (entry.order ? balanceOf(entry.order).toReturn : 0)
  if (tooMuch > 0) tellPaidTooMuch(comanda, tooMuch)
  // a rider collects at the door
  if (diferencia > 0 && comanda.tipo !== 'Domicilio') openTakeawayPayModal(comanda)
  return true
}

function tellWaiting({ sending }: Entry) {
  if (sending) sending.isUnanswered = true
  redraw()
}

/** Retries the orders that were on their way when the page was left. */
export function sendLeftOrders() {
  for (const entry of [...entries]) if (entry.sending) send(entry)
}
