/** Takes a sale back: its ticket is corrected by another one with the negative amounts, and the money goes back. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import type { Sale } from '../../../domain/sales/history.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { fiscalNumber } from '../../../domain/tickets/fiscal-number.ts'
import { backendClient } from '../backend/index.ts'
import { country } from '../currency.ts'
import { choices, explained, newForm, once, openDialog, openForm, text } from '../kit/index.ts'
import { showToast } from '../toast.ts'
import { type Consequences, consequencesOf, staysClosed } from './consequences.ts'
import { amountIn } from './money.ts'

/**
 * Filled by `whenCorrected` and run by `rectificarTicket`. Nothing is ever taken out, so whoever
 * registers should do it once and not at each drawing: a function added twice runs twice.
 */
const works: (() => unknown)[] = []

/** For figures and lists that read anew what has changed. */
export function whenCorrected(work: () => unknown) {
  works.push(work)
}

/**
 * Asks `country()` at each call, so the words follow the country that holds when they are shown.
 */
export const whatCorrectingDoes = () =>
  `Emite una rectificativa con importe negativo. El ticket original queda marcado como rectificado pero no se borra${country().isVerifactu ? ' (Verifactu)' : ''}.`

/** True once the sale is corrected. */
export const rectificarTicket = (sale: Sale, ticket: Rows['tickets_fiscales'] | null) =>
  once('correct', async () => {
    // The correction refers to the original by its id, so without a fiscal ticket there is nothing
    // to correct. This exit and the other early ones give undefined, which callers can tell from
    // true.
    if (!ticket) {
      const words = `Este ticket no tiene registro fiscal${country().isVerifactu ? ' Verifactu' : ''}. Solo se puede rectificar un ticket que haya sido emitido con el nuevo sistema fiscal.`
      return void showToast(words, 'info', 8000)
    }
    // Read before the form opens, because its button names the sum and its text lists each
    // payment.
    const { data: back, error } = await consequencesOf(sale, ticket)
    if (error) return void showToast(`No se ha podido leer el cobro: ${error.message}`, 'error')
    // Only confirmed payments are read, so an empty list means that no money is left to give back.
    if (!back.money.length) return void showToast('Este cobro ya se ha devuelto.', 'info')
    const correction = await askReason(sale, ticket, back)
    if (!correction) return
    // every list that holds it shows it at once
    Object.assign(sale, { corregido_por: fiscalNumber(correction), devuelto_el: correction.fecha_emision })
    // Runs after the sale has been marked, so that a work which draws from the same object finds
    // it corrected. The works are not awaited: the dialog that says what to hand back does not
    // wait for their reading.
    for (const work of works) work()
    await openDialog(close => ({
      title: 'Ticket rectificado',
      size: 'small',
      close,
      body: html`${moneyBack(back, 'Devuelve al cliente:')}
        <p>Rectificativa emitida: ${fiscalNumber(correction)}</p>
        <p>Importe: ${amountIn(sale, correction.total)}</p>
        <p>Huella: …${correction.hash_actual.slice(-16)}</p>`,
      actions: html`<button class="btn btn-primary btn-lg" @click=${() => close()}>Hecho</button>`,
    }))
    return true
  })

/**
 * Serves the form before and the dialog after, which differ in `byHand`. That wording applies only
 * to payments whose `byItself` is empty: a gift card's says that it returns to the card's balance,
 * while cash gets the words of the caller.
 */
const moneyBack = ({ money }: Consequences, byHand: string) => html`
  <ul class="mb-4 grid gap-2 rounded-field bg-error/10 p-3">${money.map(
    ({ amount, method, byItself }) =>
      html`<li>${byItself || byHand} <b class="block text-lg">${amount} · ${method}</b></li>`,
  )}</ul>`

/** The typed reason stays when the backend refuses it. */
async function askReason(sale: Sale, ticket: Rows['tickets_fiscales'], back: Consequences) {
  // The cast keeps TypeScript from narrowing this to null, as it does not follow the assignment
  // inside `save`.
  let correction = null as Rows['tickets_fiscales'] | null
  // Stands outside `save` so that it outlasts a single attempt.
  let isInDoubt = false
  const form = newForm('rectificar', { motivo: 'Devolución al cliente', siguen: '' })
  await openForm(form, {
    title: `Rectificar ${fiscalNumber(ticket)}`,
    quick: true,
    button: `Devolver ${back.sum}`,
    doing: 'Rectificando…',
    // A function, so that a new drawing reads `back` again and shows what `save` has changed in
    // it.
    fields: () => html`
      <div>
        ${moneyBack(back, 'Tendrás que devolver al cliente:')}
        <ul class="grid list-disc gap-1 pl-5">${back.also.map(words => html`<li>${words}</li>`)}</ul>
      </div>
      ${
        back.ifTheyStay
          ? choices(form, 'siguen', {
              label: `¿Siguen los clientes en la mesa ${tableLabel(sale)}?`,
              required: 'Elige una de las dos',
              options: {
                no: explained('No, se han ido', staysClosed),
                si: explained('Sí, siguen ahí', back.ifTheyStay),
              },
              even: true,
            })
          : nothing
      }
      <p class="text-sm opacity-75">${whatCorrectingDoes()}</p>
      ${text(form, 'motivo', { label: 'Motivo de la rectificación (quedará en el registro fiscal):', most: 200 })}`,
    // Null keeps the form open for another attempt. Only "si" counts as staying: an empty
    // `siguen`, as when the question was not asked, sends false. A blank reason is replaced by
    // "Rectificación".
    save: async () => {
      const { data, error } = await backendClient.rpc('rpc_emitir_rectificativa', {
        p_ticket_original_id: ticket.id,
        p_motivo: form.values.motivo.trim() || 'Rectificación',
        p_siguen_en_mesa: form.values.siguen === 'si',
      })
      // others have sat down there since the question
      if (error?.details === 'table_taken') {
        // Changes the object that the fields read: the question disappears and the list now begins
        // with the table's bill staying closed.
        Object.assign(back, { ifTheyStay: null, also: [staysClosed, ...back.also] })
        // With the question gone, an earlier "si" could no longer be changed and would be sent
        // again.
        form.values.siguen = ''
      }
      // whoever did not hear that it is done would give nothing back
      isInDoubt ||= error?.inDoubt === true
      // Doubt stays once it has arisen. If the first answer was lost and the second attempt is
      // refused, the correction is still looked up, and when found it counts as success.
      correction = data ?? (isInDoubt ? await correctionOf(ticket) : null)
      if (correction) return { error: null }
      console.error('[Rectificativa]', error?.message)
      showToast(`Error al emitir rectificativa: ${error?.message}`, 'error', 8000)
      return null
    },
  })
  return correction
}

/**
 * Finds the correction by the original it refers to. Null, also when this reading fails, sends
 * `save` on to its error message.
 */
async function correctionOf({ id }: Rows['tickets_fiscales']) {
  const { data } = await backendClient.from('tickets_fiscales').select().eq('rectifica_id', id).maybeSingle()
  return data
}
