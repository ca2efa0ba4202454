/**
 * How a payment stands that was begun on the card page. Whoever comes back from there, by whichever way, learns it before
 * anything can be paid again.
 */
import { html, nothing } from 'lit-html'
import type { AnswerOf } from '../../../domain/http-functions/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { forget, keep, keptObject } from '../../shared/phone-memory.ts'
import { showToast } from '../../shared/toast.ts'
import { say, showPaid } from '../closing/farewell.ts'
import { refreshTable } from '../data.ts'
import { page } from '../state.ts'

/** Kept on the phone while its diner is on the card page. */
interface Begun {
  session_id: string
  url: string
  amount: number
  seating: string
}

const place = '_pending_payment'

export const keepPayment = (payment: Begun) => keep(place, JSON.stringify(payment))

const begunPayment = () => keptObject<Begun>(place)

const look = {
  /** The question that is under way. */
  now: null as Promise<void> | null,
  isOffline: false,
  /** The diner does not want to pay it any more. */
  isGivenUp: false,
}

/** A payment was begun, and it is not known yet to be over. */
export const isUnsettled = () => begunPayment() !== null

/**
 * Asks how the payment stands, until there is an answer. `wentOn`: the card page said that it was paid. `gaveUp`: the diner
 * came back without paying.
 */
export function settlePayment({ wentOn = false, gaveUp = false } = {}): Promise<void> {
  look.isGivenUp ||= gaveUp
  look.now ??= ask(wentOn).finally(() => {
    Object.assign(look, { now: null, isOffline: false, isGivenUp: false })
    redraw()
  })
  redraw()
  return look.now
}

async function ask(wentOn: boolean) {
  for (let payment = begunPayment(); payment; payment = begunPayment()) {
    const { data, error } = await backendClient.functions.invoke('confirm-table-payment', {
      session_id: payment.session_id,
      cancel: look.isGivenUp,
    })
    if (data && data.estado !== 'pendiente') return settled(payment, data)
    if (error?.code === 'not_found') return forget(place)
    if (data && !wentOn && !look.isGivenUp) return
    look.isOffline = error !== null
    redraw()
    await new Promise(resolve => setTimeout(resolve, 2000))
  }
}

async function settled({ seating }: Begun, { estado, importe }: AnswerOf<'confirm-table-payment'>) {
  forget(place)
  await refreshTable()
  if (estado === 'pagado') await showPaid(seating)
  else if (estado === 'cancelado') {
    // of an earlier visit nobody wants to know
    if (seating === page.now.sesion?.id) showToast('El pago se ha cancelado. No se ha cobrado nada.', 'info')
  } else
    showToast(
      `La cuenta ya estaba pagada o había cambiado: te devolvemos ${formatPrice(importe)}.`,
      'warning',
      12_000,
    )
}

/** The card page has led back to another browser than the one in which the payment was begun. */
export async function settleElsewhere(session_id: string) {
  for (let tries = 0; tries < 5; tries++) {
    const { data, error } = await backendClient.functions.invoke('confirm-table-payment', {
      session_id,
      despedida: true,
    })
    if (data?.despedida && data.despedida.estado !== 'movida') return say(data.despedida)
    if (data?.estado === 'pagado') return showToast('✅ Tu pago está registrado.', 'success', 8000)
    if (error?.code === 'not_found' || (data && data.estado !== 'pendiente')) return
    await new Promise(resolve => setTimeout(resolve, 2000))
  }
  showToast('Tu pago tarda en confirmarse. Pregunta al camarero antes de volver a pagar.', 'warning', 12_000)
}

/** Stands where the diner would pay. */
export function unsettledPayment() {
  const payment = begunPayment()
  if (!payment) return nothing
  const amount = formatPrice(payment.amount)
  if (look.now)
    return html`<p class="flex items-center gap-3 rounded-box bg-base-200 p-4" role="status">
      <span class="loading loading-spinner"></span>
      <span>${look.isOffline ? 'No hay conexión. ' : ''}Comprobando tu pago de ${amount}...</span>
    </p>`
  return html`<div class="grid gap-2 rounded-box bg-base-200 p-3">
    <p class="font-medium">${icon('hourglass_empty')} Has dejado a medias un pago de ${amount}.</p>
    <a class="btn btn-primary btn-lg" href=${payment.url}>Seguir con el pago</a>
    <button class="btn btn-ghost" type="button" @click=${() => settlePayment({ gaveUp: true })}>Cancelar ese pago</button>
  </div>`
}
