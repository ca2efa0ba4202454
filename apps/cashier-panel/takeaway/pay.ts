/** "Cobrar Para Llevar": what is to be paid for an order, and the ways of paying it. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { takenFor } from '../../../domain/ways-of-paying.ts'
import { formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { amountIn, type Form, newForm, openDialog, percentageIn } from '../../shared/kit/index.ts'
import { paymentMethods } from '../../shared/payment-methods.ts'
import { openRegaloRedeemModal } from '../gift-cards/redeem.ts'
import type { OutsideOrder } from '../payment/checkout.ts'
import { openSimplePayModal } from '../payment/index.ts'
import { dueFor } from '../payment/outside-orders.ts'
import { netAndTax } from '../payment/tax.ts'
import { isRegisterOpen } from '../register/opening.ts'
import type { Entry } from './entry.ts'
import { type Extras, extrasFields } from './extras.ts'
import { figuresOf } from './figures.ts'
import { orderOf } from './order.ts'

interface Sale {
  title: string
  /** "Para Llevar" or "Domicilio": each takes its own ways of paying. */
  type: string
  form: Form<Extras>
  amount: () => number
  /** The tip in the amount: no sale, and without tax. */
  tip: () => number
  /** What the customer has given to a rider before: it is not to be asked for again. */
  withRider?: number
  checkout: () => OutsideOrder
}

/** An order that is being taken: it is stored when its money is. */
export const payEntry = (entry: Entry) => {
  const title = [entry.type, entry.form.values.nombre.trim()].filter(Boolean).join(' · ')
  const amount = () => figuresOf(entry).total
  const tip = () => amountIn(entry.form.values.propina)
  return choosePayment({
    title,
    type: entry.type,
    amount,
    tip,
    form: entry.form,
    checkout: () => ({
      table: null,
      title,
      amount: amount(),
      pays: {
        kind: 'order',
        order: entry.order?.id ?? null,
        entry: entry.id,
        discount: 0,
        tip: 0,
        save: { p_pedido: orderOf(entry, { isPaidFirst: true }), p_clave: entry.key },
      },
    }),
  })
}

type Owing = Pick<Rows['comandas'], 'id' | 'tipo' | 'estado' | 'total' | 'pagado' | 'datos_cliente'>

/** A stored order that is still to be paid, or what it costs more since it was. */
export function openTakeawayPayModal(order: Owing) {
  if (!isRegisterOpen()) return
  const { id, tipo, datos_cliente: customer } = order
  const title = [tipo, customer.nombre || customer.codigo_pedido].filter(Boolean).join(' · ')
  const form = newForm<Extras>('takeaway-pay', { descuento: '', propina: '' })
  const amount = () => dueFor(order, percentageIn(form.values.descuento), amountIn(form.values.propina))
  // one that is paid already has paid that which was agreed with it
  const tip = () => (order.pagado ? 0 : (customer.propina ?? 0)) + amountIn(form.values.propina)
  return choosePayment({
    title,
    type: tipo,
    amount,
    tip,
    form,
    withRider: customer.cobrado_en_puerta,
    checkout: () => ({
      table: null,
      title,
      amount: amount(),
      pays: {
        kind: 'order',
        order: id,
        save: null,
        entry: null,
        discount: percentageIn(form.values.descuento),
        tip: amountIn(form.values.propina),
      },
    }),
  })
}

// ---------------------------------------------------------------- the dialog

/** Only the names are noted: no card terminal is driven for these. None is offered that the office has switched off. */
function offeredFor(type: string) {
  const { stripe_enabled, bank_enabled, mypos_enabled, nfc_enabled } = restaurant.payments
  const isOff = new Set(
    Object.entries({
      'Stripe Terminal': stripe_enabled,
      'Datáfono Banco': bank_enabled,
      'myPOS Terminal': mypos_enabled,
      'NFC / Tap to Pay': nfc_enabled,
    }).flatMap(([method, isOn]) => (isOn === false ? method : [])),
  )
  const all = [...paymentMethods(), ...Object.keys(looks), giftCard].filter(method => !isOff.has(method))
  const ways = takenFor(type, restaurant.services, all).filter(method => !isOff.has(method))
  return new Set(ways.length ? ways : all)
}

const giftCard = 'Tarjeta Regalo'

const looks: Record<string, [words: string, sign: string]> = {
  'Stripe Terminal': ['STRIPE TERMINAL', 'contactless'],
  'Datáfono Banco': ['DATÁFONO BANCO', 'credit_card'],
  'myPOS Terminal': ['myPOS Terminal', 'point_of_sale'],
  'NFC / Tap to Pay': ['TAP TO PAY / NFC', 'contactless'],
}

const signs: Record<string, string> = { efectivo: 'payments', tarjeta: 'credit_card' }

function choosePayment({ title, type, form, amount, tip, withRider, checkout }: Sale) {
  const offered = offeredFor(type)
  return openDialog(close => {
    const choose = (open: (checkout: OutsideOrder) => unknown) => () => {
      close()
      open(checkout())
    }
    const way = (method: string) => {
      const [words, sign] = looks[method] ?? [method, signs[method.toLowerCase()] ?? 'account_balance_wallet']
      return html`<button
        class="btn btn-xl h-auto min-h-16 py-2 text-base wrap-anywhere max-sm:px-2 max-sm:text-sm"
        @click=${choose(sale => openSimplePayModal(method, sale))}
      >${icon(sign)} ${words}</button>`
    }
    return {
      title: 'Cobrar Para Llevar',
      close,
      body: html`
        <p class="opacity-75">${title}</p>
        <div class="flex items-end justify-between gap-4 py-4">
          ${netAndTax(Math.max(0, amount() - tip()))}
          <p class="text-right leading-none" aria-live="polite">
            <span class="text-sm font-medium">TOTAL</span>
            <output class="money block text-5xl max-sm:text-4xl">${formatPrice(amount())}</output>
          </p>
        </div>
        ${
          withRider
            ? html`<p class="mb-4 rounded-field bg-warning/20 p-4">
                El cliente ya ha dado <b class="money">${formatPrice(withRider)}</b> al repartidor, que los trae a caja.
              </p>`
            : nothing
        }
        ${extrasFields(form)}
        <p class="pt-5 pb-2 text-sm font-medium">MÉTODO DE PAGO</p>
        <div class="grid grid-cols-2 gap-3 pb-3">
          ${[...offered].filter(method => method !== giftCard).map(way)}
          ${
            offered.has(giftCard)
              ? html`<button class="btn btn-xl col-span-2 min-h-16 text-base" @click=${choose(openRegaloRedeemModal)}>
                  ${icon('redeem')} TARJETA REGALO
                </button>`
              : nothing
          }
        </div>`,
      actions: nothing,
    }
  })
}
