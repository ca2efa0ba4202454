/** Takes cashback of the member off the table's bill. */
import { html } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { currency, formatPrice, formatPriceNum } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { amountIn, busyLabel, isBusy, numberIn, numberInput, openDialog } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { visit } from '../table/bill.ts'
import { spend } from './benefits.ts'
import { memberHere } from './member.ts'

/**
 * Without a member there is nothing to take from, so a notice comes up and no dialog opens.
 */
export function openClubCashbackModal() {
  if (!memberHere()) return mostrarNotificacion('Asocia un cliente del Club primero', 'error')
  // Kept outside the dialog's callback, which runs again at each redraw; inside it, the typed
  // amount would be lost.
  let typed = ''
  const set = (next: string) => {
    // With 12 in cashback and 8 owed, typing 20 puts 8 in the field. Lower amounts stay exactly as
    // they were typed, so a half-written number is not reformatted.
    typed = numberIn(next) > most() ? formatPriceNum(most()) : next
    redraw()
  }
  return openDialog(close => {
    const due = dueHere()
    // Capped once more at each draw, because the bill and the balance can shrink while the dialog
    // is open: 10 typed, then only 7 owed, gives 7.
    const amount = Math.min(amountIn(typed), most())
    // A chip is off when it exceeds what can be taken, and also at zero, which turns "Máx" off
    // when nothing is owed.
    const chip = (value: number, words: string) => html`
      <button class="btn money h-14 flex-1 text-lg" ?disabled=${value > most() || !value} @click=${() => set(formatPriceNum(value))}>
        ${words}
      </button>`
    const apply = async () => {
      const done = `✅ Cashback de ${formatPrice(amount)} aplicado`
      // A refusal leaves the dialog open with the amount still in it.
      if (await spend({ p_tipo: 'cashback', p_importe: amount }, done)) close()
    }
    return {
      title: 'Aplicar Cashback',
      close,
      body: html`
        <p class="pb-4">Saldo disponible: <b class="money">${formatPrice(memberHere()?.saldo_cashback)}</b></p>
        <label class="grid gap-1.5 text-sm font-medium">
          Importe a aplicar
          ${numberInput({ look: 'h-16 w-full text-3xl', placeholder: formatPriceNum(0), value: typed, typed: set })}
        </label>
        <div class="flex gap-2 py-4">
          ${[5, 10, 15]
            .map(euros => asMuchAs(euros, currency().code))
            .map(value => chip(value, `${value}${currency().symbol}`))} ${chip(most(), 'Máx')}
        </div>
        <dl class="grid grid-cols-2 gap-y-1 text-lg [&_dd]:text-right">
          <dt>Total mesa:</dt><dd class="money">${formatPrice(due)}</dd>
          <dt>Cashback:</dt><dd class="money text-secondary">-${formatPrice(amount)}</dd>
          <dt class="font-bold">Total final:</dt><dd class="money text-3xl">${formatPrice(Math.max(0, due - amount))}</dd>
        </dl>`,
      actions: html`<button
        class="btn btn-primary btn-xl w-full text-lg"
        ?disabled=${amount <= 0 || isBusy('club benefit')}
        @click=${apply}
      >${busyLabel('club benefit', 'Aplicar al total', 'Aplicando…')}</button>`,
    }
  })
}

/**
 * Zero without a bill, which brings the cap to zero and disables the chips and the button.
 */
const dueHere = () => visit?.bill?.pendiente ?? 0

/** Neither more than there is, nor more than the table owes. */
const most = () => Math.min(memberHere()?.saldo_cashback ?? 0, dueHere())
