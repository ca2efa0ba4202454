/** From the cart to the payment: where the order goes, when, and who has ordered it. */
import { html, nothing } from 'lit-html'
import { isServed, wrongTime } from '../../../domain/web-orders.ts'
import { country, formatPrice } from '../../shared/currency.ts'
import { text } from '../../shared/kit/fields.ts'
import { openForm } from '../../shared/kit/form.ts'
import { amounts } from '../amounts.ts'
import { saveCart } from '../cart.ts'
import {
  cashbackSpent,
  form,
  isDelivery,
  now,
  page,
  restaurant,
  service,
  subtotalCarrito,
  tarifaEnvio,
  total,
} from '../state.ts'
import { submitOrder } from '../submit.ts'
import { settleTime, when } from './when.ts'
import { yourData } from './your-data.ts'

/** How the guest left a step: onwards, by the button that leads back, or altogether. */
type Way = 'on' | 'back' | undefined

/** Without a map the address is typed here; else it has been chosen before the menu. */
const asksAddress = () => isDelivery() && !page.delivery.from

/**
 * Resolves to 'on' once the last step is saved, to 'back' when the guest leaves the first step
 * shown by its back button, and to undefined when the form is closed otherwise. settleTime() comes
 * first, because the form may still hold a day or a time that has passed since it was chosen.
 */
export async function openCheckout(): Promise<Way> {
  settleTime()
  while (true) {
    if (asksAddress()) {
      const way = await deliveryStep()
      if (way !== 'on') return way
    }
    const way = await dataStep()
    // Going back from the data leads round the loop to the address step where there is one.
    // Without it this was the first step, so 'back' goes to the caller.
    if (way !== 'back' || !asksAddress()) return way
  }
}

/**
 * `save` answers with the words of a refusal, or with undefined when the step may be left.
 */
interface Step {
  title: string
  fields: () => unknown
  leave: string
  button: string
  doing?: string
  save: () => Promise<string | undefined>
}

async function step({ fields, save, ...words }: Step): Promise<Way> {
  // Stays undefined unless back() runs, which is how closing the form altogether is told from
  // going back.
  let way: Way
  const done = await openForm(form, {
    ...words,
    quick: true,
    stacked: true,
    // what is typed is kept, whatever happens to the page
    fields: () => html`<div class="grid gap-5" @input=${saveCart} @change=${saveCart}>${fields()}</div>`,
    async save() {
      // The refusal is emptied when the save succeeds, so words from an earlier try do not linger.
      form.refusal = (await save()) ?? ''
      return form.refusal ? null : { error: null }
    },
    back() {
      way = 'back'
    },
  })
  return done ? 'on' : way
}

/**
 * Nothing is sent from here. The address and postcode have their own checks in the fields, and
 * saving looks at the chosen time alone.
 */
const deliveryStep = () =>
  step({
    title: 'Datos de entrega',
    fields: () => html`
      ${progress(1)}
      ${text(form, 'direccion', {
        label: 'Dirección de entrega',
        required: 'Introduce la direccion de entrega',
        autocomplete: 'street-address',
        placeholder: 'Calle, número, piso…',
        most: 200,
      })}
      ${text(form, 'cp', {
        label: 'Código postal',
        required: 'Introduce el codigo postal',
        check: code => (isServed(restaurant(), code) ? undefined : 'No servimos en esa zona'),
        // some countries have letters in theirs
        keyboard: /\D/.test(country().postcode) ? undefined : 'numeric',
        autocomplete: 'postal-code',
        placeholder: country().postcode,
        most: 10,
      })}
      ${when('¿Cuándo lo quieres?')} ${sum()}`,
    leave: 'Volver al carrito',
    button: 'Siguiente',
    save: async () => wrongChoice(),
  })

/**
 * Built anew at each opening, so the words of the back button fit whether an address step came
 * before.
 */
const dataStep = () =>
  step({
    title: 'Tus datos',
    fields: () => html`
      ${asksAddress() ? progress(2) : nothing} ${yourData()} ${sum()}
      <p class="text-center text-sm opacity-75">🔒 Pago seguro con tarjeta vía Stripe</p>`,
    leave: asksAddress() ? 'Atrás' : 'Volver al carrito',
    button: 'Pagar con tarjeta',
    doing: 'Procesando…',
    // The order is submitted only if the time still holds: `??` reaches submitOrder() when
    // wrongChoice() gives undefined. The check is repeated here because time has gone by since the
    // step before.
    save: async () => wrongChoice() ?? (await submitOrder()),
  })

const progress = (reached: number) => html`
  <div class="grid grid-cols-2 gap-2" role="img" aria-label="Paso ${reached} de 2">
    ${[1, 2].map(part => html`<span class="h-1.5 rounded-full ${part <= reached ? 'bg-primary' : 'bg-base-300'}"></span>`)}
  </div>`

/** While the guest was typing, the chosen time may have come too close. */
function wrongChoice() {
  const { franjaHoraria, fechaProgramada: fecha, horaProgramada: hora } = form.values
  // An order for as soon as possible has no time to check and falls through to undefined.
  if (franjaHoraria === 'programada') return wrongTime(restaurant(), service(), { fecha, hora }, now())
}

/**
 * The total is there in each case. Delivery and cashback hand over false in place of a row when
 * they are 0.
 */
const sum = () =>
  amounts([
    ['Subtotal', formatPrice(subtotalCarrito())],
    tarifaEnvio() > 0 && ['Envio', formatPrice(tarifaEnvio())],
    cashbackSpent() > 0 && ['Cashback', `-${formatPrice(cashbackSpent())}`],
    ['Total', formatPrice(total())],
  ])
