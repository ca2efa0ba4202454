/** The form: what the guest has paid, and whom the invoice is for. */
import { html, nothing } from 'lit-html'
import { sampleAddress, taxIdIn } from '../../domain/countries.ts'
import { invoiceLines } from '../../domain/invoices/invoice.ts'
import type { Uninvoiced } from '../../domain/invoices/issuer.ts'
import { country, formatPrice } from '../shared/currency.ts'
import { redraw } from '../shared/draw.ts'
import { generarFactura } from './issue.ts'
import { page } from './state.ts'

/**
 * Worked out at each drawing and not once at the start, so the label fits the country known by
 * then.
 */
const taxId = () => taxIdIn(country(), 'CIF / NIF')

/**
 * Without preventDefault the browser would send the form itself and leave the page. The inputs
 * have already put their texts into page.customer, so goOn needs nothing from the event.
 */
export const requestForm = (sold: Uninvoiced) => html`
  <div>
    <h1 class="text-xl font-semibold">Solicitar Factura</h1>
    <p class="text-sm opacity-75">Introduce tus datos fiscales para generar la factura de tu pedido</p>
  </div>
  ${orderBox(sold)}
  <form
    class="grid gap-3"
    novalidate
    @submit=${(event: SubmitEvent) => {
      event.preventDefault()
      return goOn()
    }}
  >
    ${field('nif', `${taxId()} *`, { placeholder: country().isVerifactu ? 'B12345678' : '', most: 40, autocomplete: 'off' })}
    ${field('name', 'Razon Social / Nombre *', { placeholder: 'Empresa S.L.', most: 200, autocomplete: 'organization' })}
    ${field('address', 'Direccion Fiscal', { placeholder: sampleAddress(country()), most: 300, autocomplete: 'street-address' })}
    ${field('email', 'Email (para recibir la factura)', { type: 'email', placeholder: 'nombre@ejemplo.com', most: 254, autocomplete: 'email' })}
    ${errorBox()}
    <button class="btn btn-primary h-12 text-base">Generar Factura (PDF)</button>
  </form>`

/** The last look, before the invoice has its number. */
export function review() {
  const { nif, name, address, email } = page.customer
  // The labels serve as keys, and an object keeps such keys in the order written, so the guest
  // sees the data in the order of the form. An answer that is empty or only spaces is shown as a
  // dash.
  const data = { [taxId()]: nif, 'Razon Social / Nombre': name, 'Direccion Fiscal': address, Email: email }
  return html`
    <div>
      <h1 class="text-xl font-semibold">Revisa tus datos</h1>
      <p class="text-sm opacity-75">Así saldrán en la factura. Después ya no se pueden cambiar.</p>
    </div>
    <dl class="grid gap-3 rounded-box bg-base-200 p-4">
      ${Object.entries(data).map(
        ([label, typed]) => html`<div>
          <dt class="text-sm opacity-75">${label}</dt>
          <dd class="font-medium wrap-anywhere">${typed.trim() || '—'}</dd>
        </div>`,
      )}
    </dl>
    ${errorBox()}
    <div class="grid gap-3 sm:grid-cols-2">
      <button class="btn btn-primary h-12 text-base sm:order-1" ?disabled=${page.isIssuing} @click=${goOn}>
        ${page.isIssuing ? 'Generando...' : 'Generar Factura (PDF)'}
      </button>
      <button class="btn h-12 text-base" ?disabled=${page.isIssuing} @click=${correct}>Corregir</button>
    </div>`
}

/** On a small screen what went wrong may stand further down. */
async function goOn() {
  // Called by the form and by the button of the review alike. Which of the two steps is due is
  // left to generarFactura.
  await generarFactura()
  // With an error its box is brought to the middle of the screen, and `?.` covers the case that
  // none is drawn. Without one the guest is taken to the top, where the next screen begins.
  requestAnimationFrame(() =>
    page.error
      ? document.querySelector('[role=alert]')?.scrollIntoView({ block: 'center' })
      : scrollTo({ top: 0 }),
  )
}

/**
 * page.customer is left as it is, so the form comes back filled in. The error goes, since it
 * belonged to the attempt just given up.
 */
function correct() {
  Object.assign(page, { isReviewing: false, error: '' })
  redraw()
}

/**
 * goOn finds this box by its role, so the role is needed for the scrolling as well as for screen
 * readers.
 */
export const errorBox = () =>
  page.error
    ? html`<p class="rounded-box border border-error bg-error/10 p-3 text-error wrap-anywhere" role="alert">${page.error}</p>`
    : nothing

/**
 * The lines come from the same domain function that serves invoices, while the total is the one
 * stored with the order and isn't added up here.
 */
function orderBox({ comanda, local }: Uninvoiced) {
  const { numero_ticket } = comanda.datos_cliente
  return html`<section class="rounded-box bg-base-200 p-4 text-sm" aria-label="Resumen del pedido">
    <h2 class="font-semibold">Resumen del pedido</h2>
    ${numero_ticket ? html`<p class="opacity-75">Ref. ticket: ${numero_ticket}</p>` : nothing}
    <ul class="my-2 grid gap-1">
      ${invoiceLines(comanda.items, local).map(
        ({ units, name, amount }) => html`<li class="flex justify-between gap-4">
          <span class="min-w-0 wrap-anywhere">${units}x ${name}</span>
          <span class="whitespace-nowrap tabular-nums">${formatPrice(amount)}</span>
        </li>`,
      )}
    </ul>
    <p class="flex justify-between gap-4 border-t border-base-300 pt-2 text-base font-semibold">
      <span>TOTAL</span><span class="tabular-nums">${formatPrice(comanda.total)}</span>
    </p>
  </section>`
}

/**
 * `most` becomes the maxlength of the input. Without a type the field is plain text.
 */
interface Field {
  type?: 'text' | 'email'
  placeholder: string
  most: number
  autocomplete: string
}

/**
 * A label that ends in an asterisk marks the field as required for screen readers: "Direccion
 * Fiscal" gives false, "Razon Social / Nombre *" gives true. It only announces this and stops
 * nothing. Typing writes straight into page.customer without a redraw, and `.value` puts the text
 * back when the form is drawn again. Only the tax number asks the keyboard for capitals.
 */
const field = (
  name: keyof typeof page.customer,
  label: string,
  { type = 'text', placeholder, most, autocomplete }: Field,
) => html`
  <label class="grid gap-1.5 text-sm font-medium">
    ${label}
    <input
      class="input h-12 w-full text-base font-normal"
      type=${type}
      autocomplete=${autocomplete}
      autocapitalize=${name === 'nif' ? 'characters' : nothing}
      placeholder=${placeholder}
      maxlength=${most}
      aria-required=${label.endsWith('*')}
      .value=${page.customer[name]}
      @input=${({ target }: Event) => {
        page.customer[name] = (target as HTMLInputElement).value
      }}
    >
  </label>`
