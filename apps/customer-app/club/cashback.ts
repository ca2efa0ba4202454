/** Cashback: how much the member has, and taking some of it off this order. */
import { html, nothing } from 'lit-html'
import { cashbackOffered, clubLevel } from '../../../domain/club.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { agreesTo } from '../../shared/confirm.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { redraw } from '../../shared/draw.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/busy.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { page } from '../state.ts'
import { celebrate, pop } from './celebrate.ts'
import { club, readClub } from './member.ts'
import { section } from './section.ts'
import { sndCashback, sndChip } from './sounds.ts'

/**
 * The amount picked on the card, 0 for none. It lives outside the card because each redraw builds
 * the card anew and reads it from here.
 */
let chosen = 0

/**
 * Clears the choice without redrawing; the card shows it when it is next drawn.
 */
export function nothingChosen() {
  chosen = 0
}

/** `12.5` as "12.5€", `5` as "5€". */
const plain = (amount: number) => `${amount}${currency().symbol}`

/**
 * Draws the balance and the amounts to pick from, or nothing while no member is known. A chip sets
 * `chosen` and redraws, and the button hands the amount to `usarCashback`. Only when that answers
 * true does the card close, 1.2 seconds later.
 */
export function cashbackCard(close: () => void) {
  const member = club.member
  if (!member) return nothing
  const balance = member.saldo_cashback
  // it may have been spent from another phone
  const amount = chosen <= balance ? chosen : 0
  // `most` gets a chip of its own unless it is among the round amounts: with 5 and 10 and a most
  // of 12.5 there are three chips, with a most of 10 only two.
  const { round, most } = cashbackOffered(balance, currency().code)
  const chip = (value: number, words: string) => html`
    <button
      class="btn btn-lg money px-4 text-base ${amount === value ? 'btn-primary' : ''}"
      aria-pressed=${amount === value}
      @click=${(event: Event) => {
        chosen = value
        sndChip()
        pop(event.currentTarget as Element)
        redraw()
      }}
    >${words}</button>`
  return section(
    '💰 Tu Cashback',
    html`
      <div class="flex items-end justify-between gap-3">
        <p>Saldo disponible<br><b id="cb-amount" class="money text-4xl">${formatPrice(balance)}</b></p>
        <span class="badge badge-lg">💎 ${clubLevel(member.tarjetas).name}</span>
      </div>
      <p class="text-sm opacity-75">Acumula con cada compra ✨</p>
      ${
        most <= 0
          ? html`<p>No hay saldo suficiente</p>`
          : html`
              <p class="font-semibold">¿Cuánto quieres aplicar?</p>
              <div class="flex flex-wrap gap-2">
                ${round.map(value => chip(value, plain(value)))} ${round.includes(most) ? nothing : chip(most, `Máx ${formatPrice(most)}`)}
              </div>
              <p class="flex flex-wrap justify-between gap-x-3 text-sm" aria-live="polite">
                ${
                  amount
                    ? html`<span>−${plain(amount)} en este pedido</span><span>Te quedan ${formatPrice(balance - amount)}</span>`
                    : 'Selecciona un importe'
                }
              </p>
              <button
                class="btn btn-primary btn-xl text-base"
                ?disabled=${!amount || isBusy('cashback')}
                @click=${async () => (await usarCashback(amount)) && setTimeout(close, 1200)}
              >
                ${busyLabel('cashback', amount ? `✦ Aplicar −${plain(amount)} al pedido` : '✦ Aplicar descuento', 'Aplicando...')}
              </button>`
      }`,
  )
}

/** Owed by the table with all that lies in its cart. */
const owed = () => page.now.con_carrito.total

const usarCashback = (wanted: number) =>
  once('cashback', async () => {
    // Never more than the table owes, cart included: 20 wanted with 12.5 owed gives 12.5, and the
    // guest is asked first. 5 wanted stays 5 and goes through without a question.
    const amount = Math.min(wanted, owed())
    // Nothing is owed, so there is nothing to take the discount from; the balance stays untouched.
    if (amount <= 0) {
      showToast('Añade primero algo a tu pedido.', 'warning')
      return false
    }
    const question = `El valor de este cupón (${plain(wanted)}) es superior al total (${formatPrice(amount)}). Solo se usarán ${formatPrice(amount)} de tu saldo. ¿Continuar?`
    if (amount < wanted && !(await agreesTo(question, '💰', 'Continuar'))) return false
    // Built once, outside the function given to `untilAnswered`: however often that runs, it sends
    // the same `p_id` and amount. A key made inside would make a repeat look like a new request.
    const call = { p_device_id: page.deviceId, p_id: idempotencyKey(), p_importe: amount }
    const { error } = await untilAnswered(() => backendClient.rpc('rpc_cashback_en_carrito', call))
    // Both are read again before the error is looked at, so after a refusal too the card shows the
    // current balance, for example when it was spent from another phone.
    await Promise.all([refreshTable(), readClub()])
    if (error) {
      showToast(`Error: ${error.message}`, 'error')
      return false
    }
    // Otherwise the same amount would still be picked when the remaining balance covers it: 5 of
    // 20 taken leaves 15, and 5 would stay chosen.
    chosen = 0
    sndCashback()
    // Not awaited, so the message and the closing of the card do not wait for the confetti to end.
    celebrate({
      particleCount: 45,
      spread: 65,
      origin: { x: 0.5, y: 0.3 },
      startVelocity: 20,
      gravity: 1.1,
      ticks: 110,
      scalar: 0.85,
    })
    showToast(
      `💰 Descuento de ${plain(amount)} añadido a tu carrito. ¡Envía el pedido para que se aplique!`,
      'note',
      2600,
    )
    return true
  })
