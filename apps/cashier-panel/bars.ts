/** The bars around the view: what the till is about on top, the ways to everything else at the sides. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { timeOfDay } from '../shared/clock.ts'
import { tables } from '../shared/dining-room/live.ts'
import type { Room } from '../shared/dining-room/records.ts'
import { isOpenIn } from '../shared/dining-room/tiles.ts'
import { redraw } from '../shared/draw.ts'
import { toggleFullScreen } from '../shared/full-screen.ts'
import { icon, iconButton } from '../shared/icon.ts'
import logo from '../shared/logo.svg'
import { addressOf } from '../shared/panels.ts'
import { barButton } from './bar-button.ts'
import { ordersFor } from './boards/columns.ts'
import { pendingBookings } from './bookings.ts'
import { passButton } from './floor/pass.ts'
import { roomsWithTab, shownRoom, switchSalon } from './floor/rooms.ts'
import { withRest } from './later.ts'
import { cashSession } from './register/session.ts'
import { page } from './state.ts'

/** Puts another view between the bars. The panel of the open table belongs to the floor. */
export function showCashierView(view: typeof page.view) {
  page.view = view
  redraw()
}

// ---------------------------------------------------------------- at the sides

const bar = `flex shrink-0 items-center gap-1 bg-neutral text-neutral-content md:w-16 md:flex-col md:py-2 xl:w-18
  max-md:order-1 max-md:gap-0 max-md:px-0.5 max-md:py-0.5 max-md:last:pb-[max(.125rem,env(safe-area-inset-bottom))] max-md:group-data-panel:hidden`

/** Nobody could answer a tap yet. */
const isStarting = () => page.start === 'loading'

export const leftBar = () => html`<nav class=${bar} aria-label="Sala" ?inert=${isStarting()}>
  ${barButton({ sign: 'table_restaurant', label: 'Salón', use: () => showCashierView('salon'), isOn: page.view === 'salon' })}
  ${barButton({ sign: 'event', label: 'Reservas', use: openBookings, badge: pendingBookings })}
  ${barButton({ sign: 'redeem', label: 'Regalo', use: () => withRest(rest => rest.openRegaloModal()), title: 'Tarjetas Regalo' })}
  ${barButton({ sign: 'local_bar', label: 'Mesa Virtual', use: () => withRest(rest => rest.crearMesaVirtual()) })} ${passButton()}
  <span class="flex-1 max-md:hidden"></span>
  ${barButton({ sign: 'settings', label: 'Ajustes', use: () => withRest(rest => rest.openSettings()) })}
</nav>`

export function rightBar() {
  const isOpen = cashSession.opening !== null
  return html`<nav class=${bar} aria-label="Pedidos y caja" ?inert=${isStarting()}>
    ${barButton({ sign: 'takeout_dining', label: 'Llevar', use: () => showCashierView('takeaway'), badge: ordersFor('takeaway').length, isOn: page.view === 'takeaway' })}
    ${barButton({ sign: 'two_wheeler', label: 'Reparto', use: () => showCashierView('delivery'), badge: ordersFor('delivery').length, isOn: page.view === 'delivery' })}
    ${barButton({ sign: 'skillet', label: 'Cocina', use: openKitchen })}
    <span class="flex-1 max-md:hidden"></span>
    ${barButton({ sign: 'inbox', label: 'Cajón', use: () => withRest(rest => rest.abrirCajonMonedero()) })}
    ${barButton({ sign: 'payments', label: 'Retirada', use: () => withRest(rest => rest.openRetiradaModal()) })}
    ${barButton({
      sign: isOpen ? 'lock_open' : 'lock',
      label: 'Caja',
      use: () => withRest(rest => rest.handleCajaBtn()),
      look: isOpen ? 'text-emerald-300' : 'text-rose-300',
      title: 'Gestionar Caja',
    })}
  </nav>`
}

const openBookings = () => location.assign('/cashier-panel/reservas')

const openKitchen = () => open(addressOf('kitchen-panel'), '_blank')

// ---------------------------------------------------------------- on top

const titles = { takeaway: 'Pedidos Take Away', delivery: 'Pedidos a Domicilio' }

export const topBar =
  () => html`<header class="flex h-16 shrink-0 items-center gap-3 bg-base-100 px-3 shadow-xs max-md:h-14 max-md:group-data-panel:hidden">
  <img class="size-9 rounded-xl object-contain max-md:hidden" src=${logo} alt="" data-brand-logo>
  <p class="max-w-44 shrink-0 truncate font-display font-bold max-lg:hidden" data-brand-name>Zantivo</p>
  <h1 class="truncate text-lg font-bold lg:pl-2 ${roomsAreTabs() ? 'sr-only' : ''}">${viewTitle()}</h1>
  ${roomsAreTabs() ? roomTabs() : nothing}
  <span class="flex-1"></span>
  ${iconButton('fullscreen', 'Pantalla Completa', toggleFullScreen, 'size-14 max-md:hidden')}
  <time class="money w-20 text-lg max-md:hidden">${timeOfDay()}</time>
  <span
    class="status status-lg ${page.online ? 'status-success' : 'status-error animate-pulse'}"
    role="img"
    aria-label=${page.online ? 'En línea' : 'Sin conexión'}
    title=${page.online ? 'En línea' : 'Sin conexión'}
  ></span>
  <div id="zv-topbar-slot"></div>
</header>`

const roomsAreTabs = () => page.view === 'salon' && roomsWithTab().length > 1

function viewTitle() {
  if (page.view !== 'salon') return titles[page.view]
  if (page.start === 'loading') return 'Cargando...'
  return shownRoom()?.nombre ?? 'Sin Salones'
}

const roomTabs =
  () => html`<nav class="flex min-w-0 gap-1 overflow-x-auto rounded-field bg-base-200 [scrollbar-width:none]" aria-label="Salones">
  ${repeat(roomsWithTab(), room => room.id, roomTab)}
</nav>`

function roomTab(room: Room) {
  const isShown = room.id === page.roomId
  const colours = room.es_virtual ? 'bg-warning text-warning-content' : 'bg-primary/10 text-primary'
  const busy = room.es_virtual ? tables.all().filter(table => isOpenIn(room, table)).length : 0
  const calls = !isShown && tables.all().some(table => table.salon_id === room.id && table.llamada_camarero)
  return html`<button
    id="salon-${room.id}"
    class="btn btn-ghost h-14 shrink-0 px-4 max-md:h-11 max-md:px-3 ${isShown ? `${colours} shadow-xs` : 'font-medium opacity-80'}"
    aria-current=${isShown}
    @click=${() => switchSalon(room.id)}
  >${room.es_virtual ? icon('local_bar') : nothing} ${room.nombre}${busy ? ` (${busy})` : ''}
    ${calls ? html`<span class="badge badge-warning px-1" role="img" aria-label="Llaman">${icon('notifications_active', 'bell-swing text-lg/none')}</span>` : nothing}
  </button>`
}
