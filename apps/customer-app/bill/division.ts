/** Dividing the bill into equal parts: for the whole table, by any of its guests. */
import { html } from 'lit-html'
import { owedByDiner } from '../../../domain/orders/diner-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { formatPrice } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { busyLabel, once } from '../../shared/kit/busy.ts'
import { less, more } from '../../shared/kit/step.ts'
import { openDialog } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { page } from '../state.ts'
import { shareOf } from './amounts.ts'

/** Not who has paid the own dishes before. */
const whoShare = ({ comensales, cuenta }: typeof page.now) =>
  comensales.filter(diner => !diner.ha_pagado || (cuenta && owedByDiner(cuenta, diner).amount))

/**
 * Nothing happens until the guest has a name; without one this ends silently. After that the
 * number of parts lives in this closure, so a dialog opened anew starts from its own suggestion
 * again.
 */
export async function chooseDivision() {
  if (!(await hasName())) return
  // Suggests those who still owe something: with three guests, one of whom has paid and owes
  // nothing more, it starts at 2. A guest alone gets 2 as well, the smallest division on offer.
  let parts = Math.max(2, whoShare(page.now).length)
  // The outer call fixes the step, the inner one is the tap. The bounds of 2 and 99 are not
  // checked here but handed to the two buttons as `closed`.
  const change = (by: number) => () => {
    parts += by
    redraw()
  }
  await openDialog(close => ({
    title: 'Dividir la cuenta',
    size: 'small',
    close,
    body: html`<div class="grid gap-4 text-center">
      <p>¿Entre cuántas personas?</p>
      <p class="flex items-center justify-center gap-6">
        ${less({ words: 'Una persona menos', take: change(-1), closed: parts <= 2 })}
        <output class="min-w-12 text-4xl font-bold tabular-nums">${parts}</output>
        ${more({ words: 'Una persona más', take: change(1), closed: parts >= 99 })}
      </p>
      <p>Cada una paga <b class="tabular-nums">${formatPrice(shareOf(page.now.cuenta?.pendiente ?? 0, parts))}</b></p>
    </div>`,
    actions: html`<button
      class="btn btn-primary btn-lg flex-1"
      type="button"
      @click=${async () => (await divide(parts)) && close()}
    >${busyLabel('divide', 'Dividir para toda la mesa', 'Dividiendo...')}</button>`,
  }))
}

/**
 * Null in place of a number takes the division back. It shares the busy key and the refresh with
 * dividing.
 */
export const endDivision = () => divide(null)

/**
 * Answers whether the backend raised no error. `chooseDivision` closes its dialog only on a truthy
 * answer, so after a refusal the chosen number is still there.
 */
const divide = (parts: number | null) =>
  once('divide', async () => {
    // The cast only satisfies the type: null does go out from `endDivision`.
    const { error } = await backendClient.rpc('rpc_dividir_entre_comensales', {
      p_device_id: page.deviceId,
      p_partes: parts as number,
    })
    if (error) showToast(error.message, 'error')
    // Runs after an error too, so the bill is read again whatever the answer was.
    await refreshTable()
    return !error
  })
