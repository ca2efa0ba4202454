/** The last look at what the diner has put together, and its way into the table's cart or into the order that waits for it. */
import { html, nothing } from 'lit-html'
import {
  isFromOtherCourse,
  isFull,
  namesOf,
  openCourses,
  picksOf,
  priceSoFar,
} from '../../../domain/set-menus/index.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { BackendError } from '../../shared/backend/request.ts'
import { currency, formatPrice } from '../../shared/currency.ts'
import { busyLabel, isBusy, once } from '../../shared/kit/busy.ts'
import { bringAhead } from '../../shared/late-parts.ts'
import { openDialog } from '../../shared/modal.ts'
import { showToast } from '../../shared/toast.ts'
import { surely } from '../cart/rows.ts'
import { loadMenu, refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { page, tableNumber } from '../state.ts'
import { type Composing, composing, idsFor, keepUp } from './composing.ts'
import { optionsOf } from './course.ts'
import { goTo } from './scrolling.ts'

/** Returns the menus when every course has its dishes; else the diner is taken to the first that lacks some. */
function completeMenus() {
  const menus = composing()
  const lacking = menus && openCourses(menus.composition).find(({ id }) => !isFull(menus.composition, id))
  if (!lacking) return menus
  goTo(lacking.id)
  showToast(`Faltan platos en: ${lacking.nombre}`, 'warning')
}

export function showDmReview() {
  const menus = completeMenus()
  if (!menus) return
  return openDialog(close => ({
    title: 'Revisa tu pedido',
    close,
    body: chosen(menus),
    actions: html`
      <button class="btn btn-ghost btn-lg px-3 text-base" @click=${() => close()}>Volver a editar</button>
      <button
        class="btn btn-primary btn-lg h-auto min-h-(--size) flex-1 px-2 py-2 text-base leading-tight"
        aria-busy=${isBusy(menus)}
        @click=${async () => (await once(menus, () => putInCart(menus))) && close()}
      >${busyLabel(menus, 'Añadir al pedido', 'Añadiendo...')}</button>`,
  }))
}

function chosen({ composition }: Composing) {
  const { menu, half, size } = composition
  return html`
    <p class="font-semibold wrap-anywhere" dir="auto">${menu.nombre}${half ? ' · ½ Menú' : ''}</p>
    <p class="my-2 flex justify-between rounded-box bg-base-200 px-4 py-3 text-lg font-bold">
      <span>${size}× Menú</span><span>${formatPrice(priceSoFar(composition, currency().decimals))}</span>
    </p>
    ${openCourses(composition).map(
      course => html`<h3 class="pt-2 text-sm font-semibold opacity-75" dir="auto">${course.nombre}</h3>
        <ul>
          ${picksOf(composition, course.id).map(
            pick => html`<li class="flex items-start gap-2 py-1.5 leading-snug">
              <span class="badge shrink-0 font-bold ${isFromOtherCourse(pick) ? 'badge-info' : ''}">${pick.qty}</span>
              <span class="min-w-0 flex-1 wrap-anywhere" dir="auto">
                ${pick.nombre} ${pick.suplemento ? html`<b class="whitespace-nowrap">+${formatPrice(pick.suplemento)}</b>` : nothing}
                <small class="block text-sm opacity-75">${optionsOf(pick)}</small>
              </span>
            </li>`,
          )}
        </ul>`,
    )}`
}

// ---------------------------------------------------------------- into the cart

/** True when the review is over: the menus are in the cart, or have to be changed first. */
async function putInCart(menus: Composing) {
  if (!(await hasName(`¿Cómo te llamas? (Para identificar tu menú en la Mesa ${tableNumber()})`)))
    return false
  // a dish may have sold out while the diner read the review
  if (!completeMenus()) return true
  const asked = {
    ...namesOf(menus.composition),
    device_id: page.deviceId,
    ids: idsFor(menus),
    total: priceSoFar(menus.composition, currency().decimals),
  }
  const error = await surely(() => backendClient.functions.invoke('add-menus-to-cart', asked, 10_000))
  if (error) return refused(error)
  await refreshTable()
  menus.close()
  await welcome(asked.ids, menus.composition.menu.nombre)
  return true
}

async function welcome(ids: string[], name: string) {
  const free = page.now.carrito.filter(({ id, item_data }) => ids.includes(id) && item_data._loyalty_free)
  const celebration = free.length ? await bringAhead(import('./free-menu.ts')) : null
  if (!celebration)
    return showToast(
      `${ids.length} ${ids.length === 1 ? 'menú añadido' : 'menús añadidos'} al carrito`,
      'success',
      2200,
    )
  celebration.showFreeMenuCelebration(free.length, name)
}

/** True when the menu has changed: what is chosen is then made anew of what there is. */
async function refused({ code, message }: BackendError) {
  showToast(message, 'error', 5000)
  if (code !== 'menu_changed') return false
  await loadMenu()
  keepUp()
  return true
}

// ---------------------------------------------------------------- the dessert that was left for later

export async function storeDessert() {
  const menus = completeMenus()
  if (!menus?.dessert) return
  const { order, line } = menus.dessert
  const [dish] = namesOf(menus.composition).dishes
  await once('dessert', async () => {
    // who has paid and left the table is known by the phone
    if (page.screen === 'open' && !(await hasName())) return
    const asked = { device_id: page.deviceId, order_id: order, line_id: line.id ?? '', dish }
    const error = await surely(() => backendClient.functions.invoke('choose-menu-dessert', asked, 10_000))
    if (error && (await refused(error))) return
    menus.close()
    if (!error) showToast('¡Postre pedido!')
    await refreshTable()
  })
}
