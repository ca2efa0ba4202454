/** Sends the diner to the card page, for what the button said. */
import { backendClient } from '../../shared/backend/index.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { once } from '../../shared/kit/busy.ts'
import { kept } from '../../shared/phone-memory.ts'
import { showToast } from '../../shared/toast.ts'
import { showPaid } from '../closing/farewell.ts'
import { refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { page } from '../state.ts'
import { tableToken } from '../token.ts'
import type { Charge } from './amounts.ts'
import { keepPayment } from './standing.ts'

/** Idempotent: asked for again after a lost answer, it is the same checkout. */
let attempt = { charge: '', id: '' }

/** `button` is the one that was tapped. */
export const pay = (charge: Charge, button: string) => once('pay', () => once(button, () => begin(charge)))

/**
 * Asks for a name, requests the checkout, then either shows the thanks or leaves for the card
 * page. Without a name nothing is requested.
 */
async function begin(charge: Charge) {
  if (!(await hasName('Dinos tu nombre, para que en la mesa se sepa quién ha pagado.'))) return
  const seating = page.now.sesion?.id as string
  const wanted = JSON.stringify([seating, charge])
  // The seating and the whole charge make up the key: the same 12,50 tapped twice keeps its id,
  // while a changed amount or a new seating gets another.
  if (attempt.charge !== wanted) attempt = { charge: wanted, id: idempotencyKey() }
  const token = tableToken() ?? kept('_session_token')
  const { data, error } = await backendClient.functions.invoke('create-table-payment', {
    ...charge,
    id: attempt.id,
    device_id: page.deviceId,
    return_url: `${location.origin}${location.pathname}?token=${encodeURIComponent(token ?? '')}`,
  })
  // Only an answer in doubt keeps the id for the next tap; after any definite one, the next
  // attempt starts with a new id.
  if (!error?.inDoubt) attempt = { charge: '', id: '' }
  if (error) {
    const isForGuests = ['STRIPE_NOT_CONFIGURED', 'bill_changed'].includes(error.code)
    const words = isForGuests ? error.message : `Error al procesar el pago: ${error.message}`
    showToast(words, 'error', 6000)
    return refreshTable()
  }
  // Nothing is left to pay by card, so the table is refreshed before the thanks appear.
  if (data.paid) {
    await refreshTable()
    return showPaid(seating)
  }
  // Has to come before `assign`, since leaving the page ends this code.
  keepPayment({ session_id: data.session_id, url: data.url, amount: charge.amount, seating })
  location.assign(data.url)
  // until the page is gone
  await new Promise(resolve => setTimeout(resolve, 10_000))
}
