/** The page's frame: the restaurant's name over the address, the menu, or why there is none. */
import { html, nothing } from 'lit-html'
import { formatPrice } from '../shared/currency.ts'
import { icon } from '../shared/icon.ts'
import { cartButton } from './cart-button.ts'
import { catalogue } from './catalogue.ts'
import { openClubSheet } from './club/index.ts'
import { isDelivery, page, restaurant } from './state.ts'

/**
 * Only the type is taken from the address module. It is erased on compiling, so naming it here
 * does not load that module.
 */
type AddressPart = Pick<typeof import('./address.ts'), 'addressGate' | 'chosenAddress' | 'needsAddress'>

/** Who picks an order up needs neither maps nor streets: only the page for deliveries brings them. */
let address: AddressPart | undefined
/**
 * Until this is called, address stays undefined: content then skips the gate and goes straight to
 * the menu.
 */
export function askForAddress(part: AddressPart) {
  address = part
}

/**
 * Drawing starts whether or not the menu could be loaded, so this has to work without a
 * restaurant. In that case it shows the failure that loadMenu or the start left on the page, with
 * a retry button only where mayRetry allows it.
 */
export const view = () =>
  page.localData
    ? html`<div class="mx-auto flex min-h-dvh max-w-3xl flex-col">
        ${header()}
        <main class="grow">${content()}</main>
        <footer class="p-4 text-center text-xs opacity-75 ${page.cart.length ? 'pb-28' : ''}">Powered by Zantivo</footer>
      </div>`
    : html`<div id="app-loading" class="waiting">
        <p role="alert">${page.failure}</p>
        ${page.mayRetry ? html`<button class="btn btn-primary btn-lg" @click=${() => location.reload()}>Reintentar</button>` : nothing}
      </div>`

/**
 * Drawn only once localData is set, because restaurant() merely casts the null away. In the line
 * under the name a closure goes before the kind of service.
 */
const header = () => html`
  <header class="flex items-center gap-3 bg-base-100 px-4 py-3">
    ${restaurant().logo_url ? html`<img class="size-12 shrink-0 rounded-field object-contain" src=${restaurant().logo_url} alt="">` : nothing}
    <div class="min-w-0 grow">
      <h1 class="line-clamp-3 text-lg leading-tight font-semibold wrap-break-word">${restaurant().nombre}</h1>
      <p class="text-sm font-medium ${page.motivoCierre === null ? 'text-primary' : 'text-error'}">
        ${page.motivoCierre !== null ? 'Cerrado hoy' : isDelivery() ? 'A Domicilio' : 'Para Llevar'}
      </p>
    </div>
    ${clubButton()}
  </header>`

function clubButton() {
  const { cliente } = page
  // The first word of the trimmed name: " Ana María " gives "Ana". An empty name splits into one
  // empty string, which is why the fallback hangs on || and not on ??.
  const name = cliente?.nombre.trim().split(/\s+/)[0] || 'Hola'
  return html`<button
    class="btn h-auto min-h-11 max-w-36 shrink-0 flex-nowrap gap-1.5 px-3 py-1 text-left text-sm leading-tight font-medium"
    @click=${openClubSheet}
  >
    ${icon(cliente ? 'star' : 'person', 'text-xl')}
    ${
      cliente
        ? html`<span class="min-w-0"><b class="block truncate">${name}</b>${cliente.puntos} pts${cliente.saldo_cashback > 0 ? ` · ${formatPrice(cliente.saldo_cashback)}` : nothing}</span>`
        : html`<span class="max-sm:w-min">Iniciar sesión</span>`
    }
  </button>`
}

/**
 * The order counts. A closed restaurant asks nobody for an address, and the menu with its cart
 * button waits until the address part needs nothing more. The closure is compared with null, so
 * even an empty reason would keep the menu away.
 */
const content = () => {
  if (page.motivoCierre !== null) return closed(page.motivoCierre)
  if (address?.needsAddress()) return address.addressGate()
  return [address?.chosenAddress(), catalogue(), cartButton()]
}

const closed = (reason: string) => html`
  <section class="grid justify-items-center gap-3 px-6 py-20 text-center">
    <p class="text-6xl" aria-hidden="true">🚫</p>
    <h2 class="text-xl font-semibold wrap-anywhere">${reason}</h2>
    <p class="opacity-75">Vuelve a intentarlo más tarde</p>
  </section>`
