/** Card payments of diners that wait for the card provider's word: the till has them looked up, also when their phone is gone. */
import { backendClient } from '../shared/backend/index.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'

export async function _verifyPendingTablePayments() {
  const local_id = restaurant.id
  const { data: waiting } = await backendClient
    .from('pending_table_payments')
    .select('id')
    .eq('local_id', local_id)
    .eq('estado', 'pendiente')
    .limit(1)
  if (!waiting?.length) return
  const { error } = await backendClient.functions.invoke('verify-table-payment', { local_id })
  if (error) console.error('[verify-table-payment]', error.message)
}
