/** The table's bill, and the ways to pay it from the phone. */
import { bringAhead } from '../../shared/late-parts.ts'
import { topDialog } from '../../shared/modal.ts'
import { patiently, showToast } from '../../shared/toast.ts'
import { onTable, refreshTable } from '../data.ts'
import { page } from '../state.ts'
import { show } from '../visit.ts'
import { isUnsettled, settleElsewhere, settlePayment } from './standing.ts'

const bring = () => import('./sheet.ts')

export async function openBillModal() {
  const [{ openSheet }] = await patiently(Promise.all([bring(), refreshTable()]))
  if (isUnsettled()) settlePayment()
  if (page.now.cuenta?.comandas.length) openSheet()
  else showToast('Aún no tienes una cuenta activa en esta mesa.', 'info')
}

/** Hears of a bill that somebody divides for the whole table. */
function followDivision() {
  onTable(async before => {
    const division = page.now.cuenta?.division
    if (!division || !page.now.yo || before.cuenta?.division?.id === division.id || page.screen !== 'open')
      return
    const amounts = await bringAhead(import('./amounts.ts'))
    if (page.now.cuenta && amounts?.owesPart(page.now.cuenta) === false) return
    const parts = division.partes.length
    showToast(
      `💳 La cuenta se ha dividido a partes iguales entre ${parts} personas. Puedes pagar tu parte ahora.`,
      'info',
      8000,
    )
    const hub = await bringAhead(import('./hub.ts'))
    // whoever is choosing a dish is not torn away from it
    if (!topDialog()) hub?.openPaymentHub()
  })
}

/**
 * Finds out how a payment stands that was begun before the page was left. Answers whether the diner comes from the card page;
 * who does waits a moment for the outcome.
 */
export async function followPayments() {
  followDivision()
  // with the first order, so that paying does not wait for the line
  onTable(() => void (page.now.cuenta?.comandas.length && bringAhead(bring())))
  // a step back on the phone shows the page as it was left
  addEventListener('pageshow', event => event.persisted && isUnsettled() && settlePayment())
  const address = new URL(location.href)
  const wentOn = address.searchParams.has('payment_success')
  const gaveUp = address.searchParams.has('payment_cancelled')
  const session = address.searchParams.get('session_id')
  for (const name of ['payment_success', 'payment_cancelled', 'session_id']) address.searchParams.delete(name)
  const isBack = wentOn || gaveUp
  if (isBack) history.replaceState(null, '', address)
  if (wentOn && session && !isUnsettled()) {
    show('starting', 'Comprobando tu pago...')
    await settleElsewhere(session)
  }
  if (!isUnsettled()) return isBack
  const settled = settlePayment({ wentOn, gaveUp })
  if (!isBack) return false
  show('starting', 'Comprobando tu pago...')
  await Promise.race([settled, new Promise(resolve => setTimeout(resolve, 5000))])
  // it goes on there
  if (isUnsettled()) openBillModal()
  return true
}
