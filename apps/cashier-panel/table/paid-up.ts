/**
 * Guests who have paid all they had leave a free table, also when they paid line by line. Who has paid by phone and waits for a
 * dish keeps it.
 */
import { isOwed } from '../../../domain/orders/prices.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { paymentAt } from '../payment/payments.ts'

/** The seating for which it was tried, with what it had paid: a refusal is not asked for again and again. */
let tried = ''

export async function freePaidTable(_: unknown, bill: TableBill) {
  const { mesa_id, sesion_id, comandas, pagado, esperan } = bill
  const isSettled = pagado > 0 && !esperan && !comandas.some(({ items }) => items.some(isOwed))
  const attempt = `${sesion_id} ${pagado}`
  // a payment frees the table itself
  if (!sesion_id || !isSettled || tried === attempt || paymentAt(mesa_id)) return
  tried = attempt
  const { error } = await backendClient.rpc('rpc_liberar_mesa', {
    p_mesa_id: mesa_id,
    p_modo: 'estricto',
    p_sesion_id: sesion_id,
  })
  if (error) console.warn('La mesa pagada sigue ocupada:', error.message)
}
