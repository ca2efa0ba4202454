/** The restaurant's profile: its name, where it is, how it is reached, how it looks. */
import { html, nothing } from 'lit-html'
import { taxIdIn } from '../../../domain/countries.ts'
import { blankProfile, profileOf, withProfile } from '../../../domain/restaurant-profile.ts'
import { country } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { newForm, once, text } from '../../shared/kit/index.ts'
import { pageForm, storeTyped, typedInto } from '../../shared/kit/page-form.ts'
import { showToast } from '../../shared/toast.ts'
import { languagesCard } from '../languages/card.ts'
import { ownersText } from '../owners-text.ts'
import { changeRestaurant, type Restaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'
import { brandCard, hasNewLogo, wearStored, withLogo } from './brand.ts'
import { openVerifactuConfigModal } from './compliance/index.ts'

/**
 * Edits the restaurant's profile and leads on to its fiscal data. `profileTab` fills the form from
 * the row, and `save` stores the typed values and a new logo in one change before the stored name
 * goes to the page and to local storage. The tax id opens the fiscal dialog in two ways: after a
 * save in which it was typed, or from the notice, without saving the profile.
 */
const form = newForm('res', blankProfile)

const save = () =>
  once(form, async () => {
    // Noted before anything is stored, so that the last step still knows whether a tax id was
    // among what was typed.
    const { nif } = typedInto(form)
    // The logo's fields are spread last, so they win over those that `withProfile` gives.
    const isStored = await withLogo(logo =>
      storeTyped(form, typed => changeRestaurant(row => ({ ...withProfile(row, typed), ...logo }))),
    )
    // After a refused save the name, the toast and the dialog are all left out.
    if (!isStored || !restaurant.row) return
    page.restaurantName = restaurant.row.nombre
    localStorage.setItem('admin_local_name', restaurant.row.nombre)
    showToast('Ficha actualizada ✓')
    await wearStored()
    // a tax id alone starts no fiscal tickets
    if (nif) openVerifactuConfigModal(nif)
  })

/** The tax id typed here goes along, and waits here no longer once it is stored there. */
async function issueTickets() {
  if (!(await openVerifactuConfigModal(form.values.nif))) return
  // Back to its first value, the tax id no longer counts as typed; otherwise the next save of the
  // profile would open the dialog again.
  form.values.nif = form.first.nif
  redraw()
}

/**
 * A new logo is no value of the form, so it is reported apart for the form to see a change.
 */
export const profileTab = (row: Restaurant) => html`
  <div class="grid items-start gap-4 lg:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]">
    ${pageForm(form, {
      stored: profileOf(row),
      save,
      button: 'Actualizar Ficha',
      id: 'save-restaurant-profile',
      isChanged: hasNewLogo(),
      fields,
    })}
    ${brandCard()}
    <div class="min-w-0 lg:col-span-2">${languagesCard()}</div>
  </div>`

/**
 * The notice depends on the stored `nif_fiscal`, not on the tax id being typed above it.
 */
const fields = () => html`
  <h2 class="text-lg font-semibold">Datos del restaurante</h2>
  <div class="grid gap-4 sm:grid-cols-2">
    ${text(form, 'nombre', { label: 'Nombre del Restaurante', capitals: 'words', atOnce: false })}
    ${ownersText(form, 'nif', { label: taxIdIn(country(), 'NIF / CIF'), capitals: 'characters' })}
  </div>
  ${restaurant.row?.nif_fiscal ? nothing : withoutTickets()}
  ${text(form, 'address', { label: 'Dirección Comercial', capitals: 'words' })}
  <div class="grid gap-4 sm:grid-cols-2">
    ${text(form, 'phone', { label: 'Teléfono', type: 'tel' })} ${text(form, 'web', { label: 'Sitio Web', type: 'url' })}
  </div>
  <h2 class="mt-2 text-lg font-semibold">Redes Sociales</h2>
  <div class="grid gap-4 sm:grid-cols-2">
    ${text(form, 'ig', { label: 'Instagram', capitals: 'none' })}
    ${text(form, 'fb', { label: 'Facebook', capitals: 'none' })}
    ${text(form, 'wa', { label: 'WhatsApp', type: 'tel' })} ${text(form, 'tt', { label: 'TikTok', capitals: 'none' })}
  </div>`

/**
 * With `type="button"` a tap does not submit the form around it.
 */
const withoutTickets = () => html`
  <p class="flex flex-wrap items-center gap-x-3 rounded-field bg-warning/10 px-3 py-1 text-sm">
    ${icon('warning', 'text-warning')}
    <span class="min-w-0 flex-1 basis-48">Todavía no se emiten tickets fiscales.</span>
    <button class="btn btn-ghost btn-sm min-h-11" type="button" @click=${issueTickets}>
      Configurar datos fiscales
    </button>
  </p>`
