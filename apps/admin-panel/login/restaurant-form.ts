/** The form for a new restaurant. It waits in the browser until its owner has an account. */
import { html } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import {
  type CountryChoice,
  countryFields,
  firstChoice,
  toldBy,
} from '../../shared/sign-in/country-choice.ts'
import { backButton, choice, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { signedInEmail } from './account.ts'
import { enterAsOwner } from './owner.ts'
import { page, show, whileBusy } from './state.ts'
import { keepWaitingRestaurant, waitingRestaurant } from './waiting-restaurant.ts'

/** Of the visit: the form is drawn anew with each change. */
let country: CountryChoice | undefined
/**
 * Follows the last submit that had its texts filled in: true if toldBy gave no country for it,
 * false if it did. countryFields gets it at each drawing.
 */
let isCountryAsked = false

const staffSizes = {
  '1-5': '1 a 5 empleados',
  '6-10': '6 a 10 empleados',
  '11-20': '11 a 20 empleados',
  '+20': 'Más de 20 empleados',
}

/**
 * Starts from the waiting record, so that whoever comes back finds the earlier answers. Without a
 * record an empty object stands in, and each kept value is simply undefined.
 */
export function restaurantFormScreen() {
  const kept = waitingRestaurant() ?? {}
  // Made at the first drawing only. Starting again from the record at each redraw would lose a
  // choice that has not been submitted yet.
  country ??= { ...firstChoice(kept), isOpen: true }
  return html`<form class="flex flex-col gap-4" @submit=${keepRestaurant}>
    ${backButton(() => show('login'))}
    <div>
      <h2 class="text-xl font-bold">Configura tu Restaurante</h2>
      <p class="mt-1 text-sm opacity-75">Necesitamos unos datos básicos para crear tu entorno.</p>
    </div>
    ${field({ name: 'nombre', label: 'Nombre del Restaurante *', value: kept.nombre, autocomplete: 'organization', required: true })}
    ${field({
      name: 'localidad',
      label: 'Dirección del local *',
      value: kept.localidad,
      autocomplete: 'street-address',
      required: true,
    })}
    ${field({ name: 'ciudad', label: 'Ciudad *', value: kept.ciudad, autocomplete: 'address-level2', required: true })}
    ${countryFields(country, isCountryAsked)}
    <div class="grid gap-4 sm:grid-cols-2 sm:gap-3">
      ${field({ name: 'telefono', label: 'Teléfono de Contacto', value: kept.telefono, type: 'tel', autocomplete: 'tel' })}
      ${choice({ name: 'empleados', label: 'Empleados', options: Object.entries(staffSizes), chosen: kept.empleados })}
    </div>
    ${sendButton('Continuar', page.busy)}
  </form>`
}

/**
 * Keeps the restaurant in the browser before it asks who is signed in, so that the data is there
 * on both ways on: enterAsOwner for a known session, the register screen for everybody else.
 */
async function keepRestaurant(event: SubmitEvent) {
  const given = textsOf<'nombre' | 'localidad' | 'ciudad' | 'telefono' | 'empleados'>(event)
  // Trimming comes before the check, so that a name of blanks alone counts as missing and is not
  // kept.
  for (const name of Object.keys(given) as (keyof typeof given)[]) given[name] = given[name].trim()
  if (!given.nombre || !given.localidad || !given.ciudad) return
  const told = country && toldBy(country)
  isCountryAsked = !told
  // Nothing is stored without a country; the redraw passes the flag just set on to countryFields.
  if (!told) return redraw()
  // This also drops a waiting sign-up, which waitingRestaurant would otherwise return in place of
  // the record written here.
  keepWaitingRestaurant({ ...given, ...told })
  await whileBusy(async () => {
    const email = await signedInEmail()
    if (email) await enterAsOwner(email)
    else show('register')
  })
}
