/** Sells a gift card: what stands on it, who buys it, and how it is paid. */
import { html, nothing } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { type WayOfPaying, wayOfPaying } from '../../../domain/ways-of-paying.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { icon } from '../../shared/icon.ts'
import { amountIn, choice, type Form, newForm, openDialog, openForm, text } from '../../shared/kit/index.ts'
import { paymentMethods } from '../../shared/payment-methods.ts'
import type { CardSale } from '../payment/checkout.ts'
import { openSimplePayModal } from '../payment/index.ts'
import { isRegisterOpen } from '../register/opening.ts'

/**
 * The text of a phrase is both key and label of its option in fields, so two equal entries would
 * merge into one. The first entry is what blank preselects.
 */
const phrases = [
  'Un detalle especial para ti',
  'Con todo nuestro cariño',
  'Para celebrar lo que mereces',
  'Porque tú lo vales',
  'El mejor regalo es compartir una buena mesa',
  'Para los momentos que no se olvidan',
  'Que cada bocado sea un recuerdo',
  'Un regalo con sabor especial',
]

/**
 * Made anew for each opening, so the amount follows the currency set at that moment and no entry
 * of an earlier sale stays behind. The amount is text because it sits in a text field; amountIn
 * turns it into a number.
 */
const blank = () => ({
  amount: String(asMuchAs(50, currency().code)),
  phrase: phrases[0],
  buyer: '',
  recipient: '',
  phone: '',
})
/**
 * Derived from blank, so a field added there is known to the form and the preview as well.
 */
type Entries = ReturnType<typeof blank>

/**
 * Runs the sale in order: entries, way of paying, then the payment modal. Leaving either of the
 * first two dialogs ends it with nothing kept, because the sale exists only in this function until
 * openSimplePayModal receives it.
 */
export async function openRegaloModal() {
  if (!isRegisterOpen()) return
  const form = newForm('gift-card', blank())
  const agreed = await openForm(form, {
    title: 'Tarjeta Regalo',
    button: 'Cobrar y Generar Tarjeta',
    size: 'large',
    // Passed as a function, not as a finished template, so that the preview reads form.values as
    // they stand when it is called.
    fields: () => fields(form),
  })
  if (!agreed) return
  const { phrase, buyer, recipient, phone } = form.values
  // A card belongs to no table, hence the null. Here the typed amount becomes a number, and the
  // names and the phone lose the spaces around them.
  const sale: CardSale = {
    table: null,
    amount: amountIn(form.values.amount),
    phrase,
    buyer: buyer.trim(),
    recipient: recipient.trim(),
    phone: phone.trim(),
  }
  // Without a chosen method there is nothing to open, and the sale is dropped.
  const method = await askMethod(sale)
  if (method) openSimplePayModal(method, sale)
}

/**
 * The amount is checked as a number: 4.99 brings the message of tooLittle, 5 passes. The phone is
 * required because the finished card is sent there, while buyer and recipient may stay empty. In
 * the options the phrases are spread first, so the choice without a phrase stands last.
 */
const fields = (form: Form<Entries>) => html`
  <p class="text-sm opacity-75">Genera una tarjeta elegante y envíala por WhatsApp</p>
  <div class="grid gap-5 sm:grid-cols-2">
    <div class="grid content-start gap-4">
      ${text(form, 'amount', {
        label: `Importe (${currency().symbol})`,
        keyboard: 'decimal',
        required: tooLittle(),
        check: () => (amountIn(form.values.amount) < 5 ? tooLittle() : undefined),
      })}
      ${text(form, 'buyer', { label: 'De (Comprador)', most: 40 })}
      ${text(form, 'recipient', { label: 'Para (Afortunado/a)', most: 40 })}
    </div>
    <div class="grid content-start gap-4">
      ${preview(form.values)}
      ${choice(form, 'phrase', {
        label: '✨ Frase de la tarjeta',
        options: { ...Object.fromEntries(phrases.map(phrase => [phrase, phrase])), '': '— Sin frase —' },
      })}
    </div>
  </div>
  ${text(form, 'phone', {
    label: 'WhatsApp del Comprador',
    type: 'tel',
    hint: 'Abriremos WhatsApp con la imagen para enviarla al afortunado/a.',
    required: 'Debes introducir un número de WhatsApp del comprador',
  })}`

/**
 * One text for both cases, an amount left out and one below the minimum. It is a function so that
 * the symbol is read when the form is drawn, not when the module loads.
 */
const tooLittle = () => `El importe mínimo es de 5${currency().symbol}`

/** In the colours of the picture that the guest gets. */
const preview = ({ amount, phrase, buyer, recipient }: Entries) => html`
  <div class="grid aspect-video content-center justify-items-center gap-1 overflow-hidden rounded-box bg-[#0f172a] p-3 text-center text-sm text-[#d4af37]" aria-hidden="true">
    <span class="max-w-full truncate text-xs tracking-widest uppercase">${restaurant.name}</span>
    <b class="money max-w-full truncate text-4xl text-white">${amount || 0}${currency().symbol}</b>
    <i class="line-clamp-2 px-1">${phrase}</i>
    ${buyer || recipient ? html`<span class="max-w-full truncate text-xs text-white/70">De: ${buyer || '?'} · Para: ${recipient || '?'}</span>` : nothing}
    <span class="text-xs">RG-XXXX-XXXX</span>
  </div>`

/**
 * Partial, since ways of paying without an entry get their sign from the fallback in signOf.
 */
const signs: Partial<Record<WayOfPaying, string>> = { card: 'credit_card', phone: 'send_money' }
/**
 * The kind of the method decides first. Only if that has no sign does the name count: one
 * containing "link", in capitals or not, gets the link sign, anything else the general one.
 */
const signOf = (method: string) => signs[wayOfPaying(method)] ?? (/link/i.test(method) ? 'link' : 'payments')

/**
 * The dialog's result is the method's name exactly as paymentMethods gives it, which
 * openRegaloModal hands on unchanged.
 */
const askMethod = ({ amount }: CardSale) =>
  openDialog<string>(close => ({
    title: 'COBRAR TARJETA',
    close,
    body: html`
      <p class="opacity-75">Selecciona el método de pago</p>
      <p class="pt-4 text-center text-sm font-medium opacity-75">A Cobrar</p>
      <p class="money pb-5 text-center text-6xl">${formatPrice(amount)}</p>
      <div class="grid grid-cols-2 gap-3 pb-5">
        ${paymentMethods().map(
          method => html`<button class="btn btn-xl h-auto min-h-18 py-2 text-lg wrap-anywhere" @click=${() => close(method)}>
            ${icon(signOf(method))} ${method}
          </button>`,
        )}
      </div>`,
  }))
