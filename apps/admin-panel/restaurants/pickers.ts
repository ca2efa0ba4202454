/** Where the restaurant is chosen: over the whole page while none is known, and at any time from the header. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { isBusy, openDialog } from '../../shared/kit/index.ts'
import logo from '../../shared/logo.svg'
import { session } from '../../shared/session.ts'
import { signedInEmail } from '../login/account.ts'
import { adminLogout } from '../logout.ts'
import { everyRestaurant, page } from '../state.ts'
import { restaurants } from './list.ts'
import type { Restaurant } from './mine.ts'
import { _addNewLocal } from './new.ts'
import { _switchLocal } from './switch.ts'
import { needsAccount, signInLink } from './with-account.ts'

/**
 * Draws one list of restaurants in two places, a full page and a dialog. Both get it from
 * `choices`, which reads the shared `restaurants` list and shows a failure, a spinner, an empty
 * account or the rows. A click on a restaurant goes through `choose`, which either calls the
 * `leave` it was given or hands the id to `_switchLocal`, and that reloads the page. Without a
 * signed-in email the selector asks for a sign-in instead.
 */
const noneFound =
  'No se encontraron sucursales asociadas a tu cuenta. Contacta a soporte o al dueño del restaurante para que te envíe una invitación.'

/**
 * Passes no `leave` to `choices`, so the empty default applies: there is no dialog to close here,
 * and the way out is to choose, to add or to sign out.
 */
export const startupPicker = () => html`
  <main class="grid min-h-dvh place-items-center px-4 py-8">
    <div class="card w-full max-w-lg gap-5 bg-base-100 p-6">
      <div>
        <h1 class="text-2xl font-bold">Seleccionar Local</h1>
        <p class="opacity-75">Elige la unidad de negocio que deseas gestionar</p>
      </div>
      ${choices('Añadir Nueva Sucursal')}
      <button class="btn btn-ghost" @click=${adminLogout}>${icon('logout')} Cerrar Sesión</button>
    </div>
  </main>`

export async function showLocalSelector() {
  // Restaurants are read by the account's email, so without one there is no list to offer.
  if (!(await signedInEmail())) return askToSignIn()
  // Not awaited, so the dialog opens without waiting for the answer, and `choices` draws from what
  // the list holds.
  restaurants.load()
  await openDialog(close => ({
    title: 'Cambiar de Sucursal',
    close,
    body: choices('Añadir nueva sede', close),
  }))
}

const askToSignIn = () =>
  openDialog(close => ({
    title: 'Cambiar de Sucursal',
    size: 'small',
    close,
    body: needsAccount('Aquí pasas de un restaurante tuyo a otro, o añades uno nuevo.'),
    actions: signInLink('btn-primary btn-lg'),
  }))

function choices(add: string, leave = () => {}) {
  const { rows, failure } = restaurants
  // Tested before the rows, so a failed read shows its message and the retry button even if rows
  // from an earlier read are still held.
  if (failure)
    return html`<p role="alert">Error consultando sedes: ${failure}</p>
      <button class="btn mt-3" @click=${restaurants.load}>🔄 Reintentar</button>`
  // Only a list without an answer stops here. An empty array is truthy and goes on to the case of
  // no restaurants below.
  if (!rows)
    return html`<p class="flex items-center gap-3 py-6" role="status">
    <span class="loading loading-spinner"></span> Sincronizando tus restaurantes...
  </p>`
  const more = html`<button class="btn btn-ghost btn-lg btn-block justify-start text-base" @click=${_addNewLocal}>
    ${icon('add_business')} ${add}
  </button>`
  // With no rows there is none that could pass the `isOwn` test below, so the button to add one is
  // offered here without it.
  if (!rows.length) return html`<p>${noneFound}</p>${more}`
  // The entry for all restaurants together needs at least two rows, the same limit that
  // `resolveAdminLocal` sets before it accepts that choice: one row gives one button, three rows
  // give four.
  return html`<ul id="local-list" class="grid gap-2 pb-3">
    ${rows.length > 1 ? together(leave) : nothing}
    ${rows.map(restaurant => html`<li>${choice(restaurant, leave)}</li>`)}
    ${
      // an operator stands in for the owner, and would get one of their own
      rows.some(one => one.isOwn) && !session()?.impersonating
        ? html`<li class="mt-1 border-t border-base-300 pt-3">${more}</li>`
        : nothing
    }
  </ul>`
}

const look = (isOpen: boolean) =>
  `flex min-h-16 w-full items-center gap-3 rounded-box border px-3 py-2 text-left ${
    isOpen ? 'border-primary bg-primary/10' : 'border-base-300 hover:bg-base-200'
  }`

/** The one that is open already is only left open. */
const choose = (id: string, leave: () => void) => () =>
  id === page.adminLocalId ? leave() : _switchLocal(id)

/**
 * The buttons are disabled under the key `switch`, the same one that `_switchLocal` runs under, so
 * no second restaurant can be picked here while a change is going on.
 */
const choice = ({ id, nombre, logo_url, cif_nif, isOwn }: Restaurant, leave: () => void) => html`
  <button
    class=${look(id === page.adminLocalId)}
    aria-current=${id === page.adminLocalId ? 'true' : nothing}
    ?disabled=${isBusy('switch')}
    @click=${choose(id, leave)}
  >
    <img class="size-10 shrink-0 rounded-lg object-contain" src=${logo_url || logo} alt="" />
    <span class="min-w-0 flex-1">
      <b class="line-clamp-2 wrap-anywhere">${nombre}</b>
      ${cif_nif ? html`<span class="text-sm opacity-75">${cif_nif}</span>` : nothing}
    </span>
    <span class="badge badge-ghost shrink-0">${isOwn ? 'Propietario' : 'Encargado'}</span>
    ${id === page.adminLocalId ? icon('check_circle', 'text-primary') : nothing}
  </button>`

const together = (leave: () => void) => html`
  <li class="mb-1 border-b border-base-300 pb-3">
    <button class=${look(page.adminLocalId === everyRestaurant.id)} @click=${choose(everyRestaurant.id, leave)}>
      ${icon('domain', 'text-primary')} <b>${everyRestaurant.nombre}</b>
    </button>
  </li>`
