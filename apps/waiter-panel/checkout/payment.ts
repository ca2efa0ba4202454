/**
 * The payment of one seating, registered once. While nobody knows whether it was, the same call is repeated, also after
 * the page was loaded anew.
 */
import { backendClient } from '../../shared/backend/index.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { remember, remembered } from '../../shared/tab-memory.ts'
import type { Bill } from './bill.ts'

export interface Checkout {
  table: Table
  /** As it stands on the screen; null until it is read. */
  bill: Bill | null
  /** Under this name the payment is registered once, however often it is asked for. */
  key: string
  method: string
  /**
   * The waiter chooses how the guests pay, then agrees. A card is charged elsewhere, and the waiter says when it is. The
   * payment is on its way; when no answer comes, it may be registered all the same. Its ticket is printed.
   */
  step: 'choosing' | 'agreeing' | 'by card' | 'paying' | 'unanswered' | 'printing' | 'done'
}

/** The last checkout of each table. */
export const checkouts = new Map<string, Checkout>()

export function newCheckout(table: Table) {
  const checkout: Checkout = { table, bill: null, key: idempotencyKey(), method: '', step: 'choosing' }
  checkouts.set(table.id, checkout)
  return checkout
}

const name = 'zv_waiter_checkouts'

export const isBeingPaid = (tableId: string) =>
  ['agreeing', 'by card', 'paying', 'unanswered'].includes(checkouts.get(tableId)?.step ?? '')

export function goTo(checkout: Checkout, step: Checkout['step']) {
  checkout.step = step
  const started = [...checkouts.values()].filter(
    one => !['choosing', 'agreeing', 'by card', 'done'].includes(one.step),
  )
  remember(name, started)
  redraw()
}

/** The payments that had no answer or no ticket yet when the page was left. */
export const leftPayments = () => remembered<Checkout>(name)

export function charge(checkout: Checkout, { seating, orderIds, amount, member }: Bill) {
  const ask = () =>
    backendClient.rpc('rpc_cobrar_mesa', {
      p_mesa_id: checkout.table.id,
      p_sesion_id: seating,
      p_comandas: orderIds,
      p_importe: amount,
      p_metodo_pago: checkout.method,
      p_idempotency_key: checkout.key,
      p_socio_id: member?.id,
    })
  goTo(checkout, 'paying')
  return untilAnswered(ask, () => goTo(checkout, 'unanswered'))
}
