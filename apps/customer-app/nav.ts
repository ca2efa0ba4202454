/** The bar at the foot of the menu: assistant, club, cart or bill, set menu, waiter. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../shared/backend/index.ts'
import { icon } from '../shared/icon.ts'
import { isBusy } from '../shared/kit/busy.ts'
import { showToast } from '../shared/toast.ts'
import { openAssistant } from './assistant/index.ts'
import { openBillModal } from './bill/index.ts'
import { openCartOrDessert, unitsInCart } from './cart/index.ts'
import { waitingPill } from './cart/ready.ts'
import { openClub } from './club/index.ts'
import { menusOfferedNow, refreshTable } from './data.ts'
import { openScreen } from './open-screen.ts'
import { openDynamicMenu, showDessertPopup } from './set-menus/index.ts'
import { page } from './state.ts'

export const bottomNav = () => html`
  ${waitingPill(openCartOrDessert)}
  <nav
    id="bottom-nav"
    class="fixed inset-x-0 bottom-0 z-10 mx-auto grid max-w-5xl grid-cols-5 items-end border-t border-base-300 bg-base-100 pb-[env(safe-area-inset-bottom)]"
    aria-label="Menú principal"
  >
    ${page.assistantName ? entry('smart_toy', 'Chef AI', openAssistant) : html`<span></span>`}
    ${entry('diamond', 'Club', openClub)} ${centre()} ${setMenu()}
    ${canCall() ? callButton() : html`<span></span>`}
  </nav>`

/** Large ones as well stand side by side. */
const letters = 'text-[min(0.75rem,3.5vw)] whitespace-nowrap'

const entry = (sign: string, label: string, use: () => unknown, look = '') => html`
  <button class="flex h-16 flex-col items-center justify-center gap-0.5 ${letters} font-medium ${look}" @click=${() => openScreen(label, use)}>
    ${isBusy(label) ? html`<span class="loading loading-spinner loading-sm my-0.5"></span>` : icon(sign, 'text-2xl')}${label}
  </button>`

/** A dessert of a set menu that was left for later is not forgotten when its diner is about to pay. */
async function openBillOrDessert() {
  if (!(await showDessertPopup({ own: true }))) await openBillModal()
}

/** The bill takes the place of an empty cart. */
function centre() {
  const units = unitsInCart()
  const isBill = units === 0 && Boolean(page.now.cuenta?.comandas.length)
  return html`
    <button
      id="nav-center-btn"
      class="flex h-20 flex-col items-center justify-end gap-1 pb-2.5 ${letters} font-semibold"
      @click=${() => openScreen('centre', isBill ? openBillOrDessert : openCartOrDessert)}
    >
      <span class="relative grid size-14 place-items-center rounded-full shadow-lg ${isBill ? 'bg-neutral text-neutral-content' : 'bg-primary text-primary-content'}">
        ${icon(isBill ? 'receipt_long' : 'shopping_bag', 'text-3xl')}
        ${
          units
            ? html`<span id="nav-cart-count" class="absolute -top-1 -right-1 grid h-6 min-w-6 place-items-center rounded-full bg-error px-1 text-sm text-error-content">${units}</span>`
            : nothing
        }
      </span>
      ${isBill ? 'La Cuenta' : units ? 'Mi Pedido' : 'Pedido'}
    </button>`
}

const setMenu = () =>
  entry('restaurant', 'Menú Día', () => openDynamicMenu(), menusOfferedNow().length ? '' : 'opacity-65')

/** While nobody serves, only guests who are still there call. */
const canCall = () =>
  page.restaurant?.waiter_call_active !== false && (!page.now.cerrado || page.now.sesion !== null)

/** The call is the whole table's, whoever makes it or takes it back. */
function callButton() {
  const called = page.now.llamada_camarero
  const call = async () => {
    const { error } = await backendClient.rpc('rpc_llamar_camarero', {
      p_llamar: !called,
      p_device_id: page.deviceId,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    await refreshTable()
    if (!called) showToast('El camarero ha sido avisado.', 'note', 2600)
  }
  return called
    ? entry('hourglass_empty', 'Viene', call, 'bg-warning text-warning-content')
    : entry('person_alert', 'Llamar', call)
}
