/** The form for a new restaurant. It waits in the browser until its owner has an account. */
import { html } from 'lit-html'
import { ZV_COUNTRIES } from '../../shared/countries.ts'
import { backButton, field, sendButton, textsOf } from '../../shared/sign-in/fields.ts'
import { signedInEmail } from './account.ts'
import { enterAsOwner } from './owner.ts'
import { page, show, whileBusy } from './state.ts'
import { keepWaitingRestaurant, waitingRestaurant } from './waiting-restaurant.ts'

const countries = [
  'España',
  'México',
  'Argentina',
  'Colombia',
  'Perú',
  'Chile',
  'Ecuador',
  'Uruguay',
  'Paraguay',
  'Bolivia',
  'Venezuela',
  'Costa Rica',
  'Panamá',
  'Rep. Dominicana',
  'Guatemala',
  'Honduras',
  'El Salvador',
  'Nicaragua',
  'Brasil',
  'Portugal',
  'Francia',
  'Italia',
  'Alemania',
  'Reino Unido',
  'Estados Unidos',
  'Andorra',
]
const staffSizes = {
  '1-5': '1 a 5 empleados',
  '6-10': '6 a 10 empleados',
  '11-20': '11 a 20 empleados',
  '+20': 'Más de 20 empleados',
}

export function restaurantFormScreen() {
  const kept = waitingRestaurant() ?? {}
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
    <div class="grid grid-cols-2 gap-3">
      ${field({ name: 'ciudad', label: 'Ciudad *', value: kept.ciudad, autocomplete: 'address-level2', required: true })}
      ${choice(
        'pais',
        'País *',
        countries.map(name => [name, name]),
        kept.pais,
      )}
    </div>
    <div class="grid gap-4 sm:grid-cols-2 sm:gap-3">
      ${field({ name: 'telefono', label: 'Teléfono de Contacto', value: kept.telefono, type: 'tel', autocomplete: 'tel' })}
      ${choice('empleados', 'Empleados', Object.entries(staffSizes), kept.empleados)}
    </div>
    ${sendButton('Continuar', page.busy)}
  </form>`
}

const choice = (
  name: string,
  label: string,
  options: [value: string, label: string][],
  chosen?: string,
) => html`
  <label class="grid content-start gap-2">
    <span class="text-sm font-medium">${label}</span>
    <select class="select w-full text-base" name=${name}>
      ${options.map(([value, text]) => html`<option value=${value} ?selected=${value === chosen}>${text}</option>`)}
    </select>
  </label>`

async function keepRestaurant(event: SubmitEvent) {
  const given = textsOf<'nombre' | 'localidad' | 'ciudad' | 'pais' | 'telefono' | 'empleados'>(event)
  for (const name of Object.keys(given) as (keyof typeof given)[]) given[name] = given[name].trim()
  if (!given.nombre || !given.localidad || !given.ciudad) return
  const money = ZV_COUNTRIES[given.pais]
  keepWaitingRestaurant({
    ...given,
    moneda_codigo: money.code,
    moneda_simbolo: money.symbol,
    impuesto_nombre: money.taxName,
    impuesto_pct: money.taxPct,
    moneda_decimales: money.decimals,
  })
  await whileBusy(async () => {
    const email = await signedInEmail()
    if (email) await enterAsOwner(email)
    else show('register')
  })
}
