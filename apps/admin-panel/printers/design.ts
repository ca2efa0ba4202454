/** The head and the foot of the restaurant's tickets, with a receipt that shows them. */
import { html } from 'lit-html'
import { until } from 'lit-html/directives/until.js'
import { taxIdIn } from '../../../domain/countries.ts'
import type { TicketDesign } from '../../../domain/settings.ts'
import { footerOf, letterheadOf } from '../../../domain/tickets/letterhead.ts'
import { sampleReceipt } from '../../../domain/tickets/sample-receipt.ts'
import { country, currency } from '../../shared/currency.ts'
import { longText, submits, text, toggle } from '../../shared/kit/index.ts'
import { saveButton, savePageForm, smallForm } from '../../shared/kit/page-form.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { ticketOnPage } from '../../shared/ticket-on-page.ts'
import { ownersText } from '../owners-text.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'

/**
 * Lets the head and foot of tickets be edited beside a receipt that follows the typing. The form
 * is asked for by its name whenever it is needed, filled from the stored row, and shared by the
 * fields, the preview and the save. letterheadOf merges the ticket design with the restaurant's
 * name and business data, and saving spreads the values back over those same places. The stored
 * row has to be read first for the fields to show anything of the restaurant.
 */
function designForm() {
  const { row } = restaurant
  // Before the row is read, letterheadOf gets empty objects instead of failing. Below, the
  // design's own footer wins, and an empty one gives way to pie_ticket of the fiscal settings.
  const ticketDesign = row?.config_impresoras.ticket_design ?? {}
  const {
    iva: _taxIsSetElsewhere,
    country: _soIsThis,
    ...design
  } = letterheadOf({
    name: row?.nombre ?? '',
    ticketDesign: { ...ticketDesign, footer: ticketDesign.footer || row?.config_fiscal.pie_ticket },
    business: row?.datos_fiscales ?? {},
  })
  // iva and country have been taken out, so they never become values of the form, and the save,
  // which spreads all that is typed, does not write them.
  return smallForm('ticket-design', design)
}

/** As it is typed, saved or not. */
export const designOnScreen = (): TicketDesign => designForm().values

/** The restaurant's name and data are the same in its profile. */
export async function saveTicketDesign() {
  // Each object is spread before its changes, so the printers and the other business data stay. An
  // undefined value leaves the stored one alone, while an empty string replaces it: clearing the
  // phone stores ''. The name is the exception, as an empty one keeps nombre. The form's cif is
  // stored as nif.
  const isStored = await savePageForm(designForm(), typed =>
    changeRestaurant(({ nombre, config_impresoras, datos_fiscales }) => ({
      nombre: typed.name || nombre,
      config_impresoras: {
        ...config_impresoras,
        ticket_design: { ...config_impresoras.ticket_design, ...typed },
      },
      datos_fiscales: {
        ...datos_fiscales,
        ...(typed.cif === undefined ? {} : { nif: typed.cif }),
        ...(typed.address === undefined ? {} : { address: typed.address }),
        ...(typed.phone === undefined ? {} : { phone: typed.phone }),
      },
    })),
  )
  // The page keeps its own copy of the name, which follows only once the save has succeeded.
  if (isStored && restaurant.row?.nombre) page.restaurantName = restaurant.row.nombre
}

/**
 * The values come from the form, but the hints under the two switches come from the stored row:
 * they tell why a logo or a QR would not show yet.
 */
export function ticketDesign() {
  const form = designForm()
  // For the four short fields; the footer has its own limit of 500. Where ownersText fixes the tax
  // id, it passes on just label, secret and placeholder, so these two settings fall away there.
  const field = { atOnce: false, most: 200 }
  return html`<section class="card gap-5 bg-base-100 p-4 lg:p-6">
    <div>
      <h2 class="text-lg font-semibold">Diseno de Tickets</h2>
      <p class="text-sm opacity-75">Personaliza la apariencia de tus facturas y comandas</p>
    </div>
    <div class="grid grid-cols-[minmax(0,1fr)] gap-6 lg:grid-cols-[minmax(0,1fr)_auto] lg:gap-10">
      <form
        class="grid content-start gap-4"
        novalidate
        @submit=${submits(saveTicketDesign)}
      >
        <div class="grid gap-4 sm:grid-cols-2">
          ${text(form, 'name', { ...field, label: 'Nombre Comercial', placeholder: 'Ej: Zantivo Resto' })}
          ${ownersText(form, 'cif', { ...field, label: taxIdIn(country(), 'CIF / NIF'), placeholder: country().isVerifactu ? 'Ej: B12345678' : '' })}
          ${text(form, 'address', { ...field, label: 'Dirección', placeholder: `Calle Ejemplo 123, ${country().isVerifactu ? 'Madrid' : country().city}` })}
          ${text(form, 'phone', { ...field, label: 'Teléfono / Contacto', placeholder: '900 000 000' })}
        </div>
        ${longText(form, 'footer', {
          label: 'Mensaje al Pie (Footer)',
          placeholder: 'Gracias por su visita. ¡Vuelva pronto!',
          most: 500,
        })}
        ${toggle(form, 'show_logo', {
          label: 'Mostrar Logo',
          hint: restaurant.row?.logo_url
            ? undefined
            : 'Todavía no hay logo: súbelo en el perfil del restaurante.',
        })}
        ${toggle(form, 'show_qr', {
          label: 'Incluir QR',
          hint:
            restaurant.row?.nif_fiscal || restaurant.row?.cif_nif
              ? undefined
              : 'Sale en cuanto haya un NIF: sin él no se hacen facturas.',
        })}
        ${saveButton(form, {
          label: 'Guardar Diseno',
          doing: 'GUARDANDO...',
          done: '¡DISEÑO GUARDADO!',
          look: 'btn-lg justify-self-end max-sm:w-full',
        })}
      </form>
      ${renderTicketPreview()}
    </div>
  </section>`
}

function renderTicketPreview() {
  // What is typed and not what is stored, so each redraw brings the preview up to date.
  const design = designOnScreen()
  const logo = restaurant.row?.logo_url
  // footerOf settles the foot from the design and the fiscal settings together, so the preview
  // does not take the typed field as it stands.
  const footer = footerOf(design, restaurant.row?.config_fiscal ?? {})
  // footer comes after the spread, so the settled one replaces the design's own.
  const sample = sampleReceipt({ ...design, footer }, currency(), `${siteAddress()}/factura/`, country())
  // A show_logo that was never set counts as on, since only false hides it; without a logo,
  // logoBlock draws an empty frame. The ticket is handed to until, which puts it in once it is
  // ready, so the rest of the page need not wait.
  return html`<aside class="max-w-full min-w-0 justify-self-center">
    <p class="mb-2 text-center text-sm opacity-75">Vista Previa (Papel 80mm)</p>
    <div class="w-fit max-w-full overflow-x-auto border border-base-300 bg-white px-2.5 py-5 text-black shadow-md">
      ${design.show_logo === false ? '' : logoBlock(logo)} ${until(ticketOnPage(sample, ''))}
    </div>
  </aside>`
}

/** Printers know only black and white. */
const logoBlock = (logo?: string | null) =>
  logo
    ? html`<img class="mx-auto mb-3 max-h-28 max-w-[110px] contrast-200 grayscale" src=${logo} alt="Logo" />`
    : html`<p class="mx-auto mb-3 w-28 border border-dashed py-4 text-center text-sm opacity-60">Logo</p>`
