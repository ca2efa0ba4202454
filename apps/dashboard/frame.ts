/** The frame around the figures: the menu to the other apps, the range, and whether the figures are those of now. */
import { html, nothing } from 'lit-html'
import { icon } from '../shared/icon.ts'
import { openDialog, tabs } from '../shared/kit/index.ts'
import { addressOf } from '../shared/panels.ts'
import { notRead, ranges } from '../shared/sales/figures.ts'
import { sidebar } from '../shared/sidebar.ts'
import { live, readAll } from './data.ts'
import { figures } from './figures.ts'
import { historyPanel } from './history.ts'
import { page } from './state.ts'

/**
 * The menu is built in two places: in the sidebar, and in the dialog that the button opens on
 * narrow screens. Only "none" leads to noRestaurant(); while page.start is still "loading" the
 * sales are drawn with their dashes, so the page has its shape before the session is known.
 */
export const frame = () => html`
  <div class="min-h-dvh lg:grid lg:grid-cols-[15rem_minmax(0,1fr)]">
    ${sidebar(menu())}
    <div class="flex min-w-0 flex-col">
      <header class="sticky top-0 z-10 flex items-center gap-2 bg-base-200 px-2 py-2 lg:px-8">
        <button
          class="btn btn-ghost btn-square lg:hidden"
          aria-label="Menú"
          aria-haspopup="dialog"
          @click=${() => openDialog(close => ({ title: 'Zantivo', size: 'menu', close, body: menu() }))}
        >
          ${icon('menu')}
        </button>
        <b class="min-w-0 flex-1 truncate">${page.restaurantName || 'Zantivo'}</b>
        <div id="zv-topbar-slot"></div>
      </header>
      <main class="flex-1 px-4 pt-2 pb-10 outline-none lg:px-8" tabindex="-1">
        ${page.start === 'none' ? noRestaurant() : sales()}
      </main>
    </div>
  </div>`

/**
 * The keys are the headings as the reader sees them, and menu() draws groups and links in the
 * order written here.
 */
const places = {
  Principal: [
    { sign: 'monitoring', label: 'Dashboard', href: addressOf('dashboard') },
    { sign: 'point_of_sale', label: 'Caja', href: addressOf('cashier-panel') },
    { sign: 'skillet', label: 'Cocina', href: addressOf('kitchen-panel') },
    { sign: 'event', label: 'Reservas', href: '/cashier-panel/reservas' },
  ],
  Módulos: [
    { sign: 'dashboard', label: 'Admin', href: addressOf('admin-panel') },
    { sign: 'moped', label: 'Repartidores', href: addressOf('rider-panel') },
    { sign: 'calculate', label: 'Escandallos', href: '/procurement-panel/recipes' },
  ],
  Volver: [{ sign: 'home', label: 'Inicio', href: '/' }],
}

/**
 * The link whose href equals the dashboard's address is marked as the current page. For the others
 * `nothing` leaves the aria-current attribute out altogether.
 */
const menu = () => html`<nav aria-label="Apps">
  ${Object.entries(places).map(
    ([title, links]) => html`<p class="px-3 pt-4 pb-1 text-xs opacity-75">${title}</p>
      ${links.map(({ sign, label, href }) => {
        const isHere = href === addressOf('dashboard')
        return html`<a
          class="flex min-h-11 items-center gap-3 rounded-field px-3 ${isHere ? 'bg-primary/10 font-semibold text-primary' : 'hover:bg-base-200'}"
          href=${href}
          aria-current=${isHere ? 'page' : nothing}
        >${icon(sign)} ${label}</a>`
      })}`,
  )}
</nav>`

const noRestaurant = () => html`
  <div class="grid justify-items-center gap-4 py-24 text-center">
    ${icon('storefront', 'text-5xl opacity-50')}
    <p class="text-lg">No se encontró el establecimiento. Configura el local primero.</p>
    <a class="btn btn-primary" href=${addressOf('admin-panel')}>Configurar el local</a>
  </div>`

/**
 * Today is passed to the tabs as an empty string because its address has no second part: setFilter
 * in main.ts writes "ventas" for today and "ventas/week" for the week. After a failed reading the
 * message stands above the figures, which keep their last values, and its retry runs readAll.
 */
const sales = () => html`
  <div class="mb-5 flex flex-wrap items-center gap-x-6 gap-y-3">
    <h1 class="flex-1 text-3xl font-bold">Dashboard</h1>
    ${tabs('ventas', ranges, page.range === 'today' ? '' : page.range)}
    <span class="badge badge-ghost gap-2">${howLive()}</span>
  </div>
  ${live.failure ? notRead({ ...live, retry: readAll }) : nothing} ${figures()} ${historyPanel()}`

/**
 * The order of the checks matters. The failure comes first because live.sales keeps its old
 * figures when a later reading fails, and they would otherwise pass for live ones. It also keeps a
 * failed first reading from being shown as still loading.
 */
function howLive() {
  if (live.failure) return html`<span class="status status-warning"></span> Sin datos nuevos`
  if (!live.sales) return 'Cargando…'
  return html`<span class="status animate-pulse status-success motion-reduce:animate-none"></span> En vivo`
}
