/** The invoice page: whoever scans the code of a receipt turns the ticket into an invoice. */
import { html, nothing } from 'lit-html'
import { startDrawing } from '../shared/draw.ts'
import { publish } from '../shared/handlers.ts'
import { loadSale } from './data.ts'
import { errorBox, requestForm, review } from './form.ts'
import { generarFactura, givePdf } from './issue.ts'
import { page } from './state.ts'

// Of the functions imported here, generarFactura is the one that no template in this module binds
// itself; loadSale and givePdf are bound directly to buttons below.
publish({ generarFactura })

const view = () => html`
  <main class="mx-auto grid max-w-lg gap-4 p-3 sm:py-10">
    ${head()}
    <div class="grid gap-4 rounded-box bg-base-100 p-4 sm:p-6">${content()}</div>
    <p class="text-center text-xs opacity-75">Powered by Zantivo</p>
  </main>`

/** Until the restaurant is known its place stays free. */
function head() {
  const { restaurant, sold } = page
  // Without a sale, or with a sale that has no tax data, both names are undefined and the line
  // under the restaurant's name stays empty. The filter also drops a single gap: a nif without an
  // address is shown alone, with no " · " behind it.
  const { nif, address } = sold?.local.datos_fiscales ?? {}
  return html`<header class="flex min-h-12 items-center gap-3 px-1">
    ${restaurant?.logo_url ? html`<img class="size-12 shrink-0 rounded-field object-contain" src=${restaurant.logo_url} alt="">` : nothing}
    <div class="min-w-0">
      <p class="text-lg leading-tight font-semibold wrap-anywhere">${restaurant?.nombre}</p>
      <p class="text-sm opacity-75 wrap-anywhere">${[nif, address].filter(Boolean).join(' · ')}</p>
    </div>
  </header>`
}

/**
 * The order of the checks decides what the guest sees. generarFactura sets page.invoice but leaves
 * page.sold and page.isReviewing as they are, so the invoice must be asked for before the sale;
 * otherwise the review would stay on the screen after issuing.
 */
function content() {
  if (page.isLoading)
    return html`<p class="py-12 text-center opacity-75" role="status">Cargando pedido...</p>`
  if (page.invoice) return issued(page.invoice.numero_factura)
  if (page.existing) return alreadyIssued()
  if (page.sold) return page.isReviewing ? review() : requestForm(page.sold)
  return html`${errorBox()}
    ${page.mayRetry ? html`<button class="btn h-12" @click=${loadSale}>Reintentar</button>` : nothing}`
}

const alreadyIssued = () => html`
  <section class="grid gap-2 py-6 text-center" role="status">
    <h1 class="text-xl font-semibold">Factura ya generada</h1>
    <p>Este pedido ya tiene la factura <b class="whitespace-nowrap">${page.existing}</b></p>
    <p class="text-sm opacity-75">Si te falta el PDF, pídelo en el restaurante con este número.</p>
  </section>`

/**
 * Shown from the first redraw after page.invoice is set, while the PDF and the mail may still be
 * under way. As long as page.pdf is "waiting" its text is empty, and empty:hidden takes the
 * paragraph out of the grid.
 */
const issued = (number: string) => html`
  <section class="grid gap-2 py-6 text-center" role="status">
    <p class="text-5xl" aria-hidden="true">✅</p>
    <h1 class="text-xl font-semibold">Factura generada</h1>
    <p class="font-medium">N.º ${number}</p>
    <p class="empty:hidden">${aboutPdf[page.pdf]}</p>
    ${aboutMail()}
  </section>
  <button class="btn h-12" @click=${givePdf}>Descargar el PDF ${page.pdf === 'given' ? 'otra vez' : ''}</button>`

/**
 * A missing mail is reported only once page.isIssuing is false again, because generarFactura waits
 * for the PDF and the mail before it clears that flag. Without the check the failure would be on
 * show while the mail is still being sent. A guest who typed no address, or just spaces, reads
 * nothing about mail.
 */
function aboutMail() {
  if (page.isMailed) return html`<p>También te la hemos enviado por email.</p>`
  return page.customer.email.trim() && !page.isIssuing
    ? html`<p>No hemos podido enviarla por email: guarda el PDF.</p>`
    : nothing
}

const aboutPdf = {
  waiting: '',
  given: 'El PDF se ha descargado automaticamente',
  missing: 'El PDF no se ha podido descargar. Revisa tu conexión y vuelve a intentarlo.',
}

// The view is handed over before the sale is asked for: page.isLoading starts as true, so the
// first thing to draw is the loading notice.
startDrawing(view)
loadSale()
