/** The club's sheet: a member's points with the prizes for them, or the way in. */
import { html } from 'lit-html'
import { groupBy } from '../../../domain/group-by.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { prizeLook } from '../../shared/club/prize.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/busy.ts'
import { less, more } from '../../shared/kit/step.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { keptMail } from '../../shared/sign-in/kept-mail.ts'
import { addUnit, changeCart, removeFromCart } from '../cart.ts'
import { type ClubMember, type Product, page, pointsLeft } from '../state.ts'
import { card, claimCard, leaveClub } from './card.ts'
import { signIn } from './sign-in.ts'

/**
 * Kept outside the function, so that a second tap does not lay another sheet over the first. The
 * closing callback given to openLayer() sets it back; without that the sheet could be opened just
 * once.
 */
let isOpen = false

export function openSheet() {
  if (isOpen) return
  isOpen = true
  // The choice is made within the callback, from page.cliente as it is when drawn. After a
  // sign-in, claimCard() sets the member and redraws, which turns the form into the rewards
  // without opening a new sheet.
  openLayer(
    close => (page.cliente ? rewards(page.cliente, close) : signIn(close)),
    () => {
      isOpen = false
    },
  )
}

/**
 * A product without a cost counts as 0, and productosCanje() leaves those out, so nothing is
 * offered for no points.
 */
const costOf = ({ puntos_coste }: Product) => puntos_coste ?? 0
const inSpanish = (points: number) => points.toLocaleString('es-ES')

/** Prizes for points, the cheapest first. */
const productosCanje = () =>
  page.products
    .filter(product => product.es_premio && costOf(product) > 0)
    .sort((one, other) => costOf(one) - costOf(other))

/**
 * What is left may fall below zero, for example to -50; then 0 is shown and no prize is within
 * reach.
 */
const available = () => Math.max(0, pointsLeft())

/** While nothing is sold, there are no prizes either. */
const isWithinReach = (product: Product) => page.motivoCierre === null && costOf(product) <= available()

/**
 * A member whose id is null is signed in but has no card that could be read, and gets
 * withoutCard() instead of points and prizes. On signing out, the sheet closes before leaveClub()
 * redraws the page.
 */
const rewards = (member: ClubMember, close: () => void) =>
  dialogBox(
    { title: 'Cupones y ofertas', close, look: 'modal' },
    html`<div class="modal-box size-full max-h-none max-w-none rounded-none p-0">
      <header class="sticky top-0 z-10 flex items-center gap-2 bg-base-100 p-2">
        <button class="btn btn-ghost btn-square" aria-label="Volver" @click=${() => close()}>${icon('arrow_back')}</button>
        <h2 class="text-xl font-bold">Cupones y ofertas</h2>
      </header>
      <div class="mx-auto grid max-w-3xl gap-4 px-4 pb-4">
        ${member.id ? [banner(member), offers()] : withoutCard()}
        <button
          class="btn btn-ghost h-12 text-base"
          @click=${() => {
            close()
            leaveClub()
          }}
        >${icon('logout')} Cerrar sesión</button>
      </div>
    </div>`,
  )

/**
 * The large figure is available(), while the next prize and the bar go by the member's own
 * balance. With 300 points and prizes at 200 and 400, the next is the one at 400: 100 are missing
 * and the bar stands at 75%.
 */
function banner({ nombre, puntos }: ClubMember) {
  // The list is sorted by cost, so the first one above the balance is also the nearest.
  const next = productosCanje().find(product => costOf(product) > puntos)
  return html`<section class="grid gap-2 rounded-box bg-primary p-4 text-primary-content">
    <p class="truncate">Hola ${nombre.trim().split(/\s+/)[0]}</p>
    <p class="flex items-baseline gap-2"><b class="text-4xl tabular-nums">${inSpanish(available())}</b> puntos</p>
    ${
      next
        ? html`
            <p class="text-sm wrap-anywhere">Te faltan ${inSpanish(costOf(next) - puntos)} para canjear ${next.nombre}</p>
            <div class="h-2 overflow-hidden rounded-full bg-primary-content/30">
              <div class="h-full bg-primary-content" style="width: ${(puntos / costOf(next)) * 100}%"></div>
            </div>
            <p class="flex justify-between text-sm tabular-nums"><span>0</span><span>${inSpanish(costOf(next))}</span></p>`
        : html`<p class="text-sm">¡Tienes puntos para canjear todo el catálogo!</p>`
    }
  </section>`
}

function offers() {
  // Prizes of equal cost share one heading: costs of 200, 200 and 500 make two sections.
  const byCost = [...groupBy(productosCanje(), costOf)]
  if (!byCost.length)
    return html`<p class="py-12 text-center opacity-75">El restaurante no tiene productos canjeables todavía.</p>`
  return byCost.map(
    ([cost, products]) => html`<section class="grid gap-3">
      <h3 class="font-semibold ${cost > available() ? 'opacity-75' : ''}">⭐ ${inSpanish(cost)} puntos</h3>
      <ul class="grid gap-3 sm:grid-cols-2">${products.map(reward)}</ul>
    </section>`,
  )
}

/** A tap takes one; then there are buttons for more and less. */
function reward(product: Product) {
  // The same product may also be in the cart as a paid line with the same id; `_canje` tells the
  // prize from it.
  const line = page.cart.find(one => one.id === product.id && one._canje)
  // A prize already in the cart is not locked, even when the points no longer reach for another.
  // Otherwise its buttons would give way to a disabled one and it could not be taken out here.
  const isLocked = !line && !isWithinReach(product)
  const words = [`⭐ ${inSpanish(costOf(product))}`, ...product.opciones].join(' · ')
  const look = prizeLook(product, words, isLocked)
  const frame = 'flex w-full items-center gap-3 rounded-box p-3 text-left'
  if (!line)
    return html`<li class="flex">
      <button class="${frame} border border-base-300 ${isLocked ? 'opacity-75' : 'cursor-pointer'}" ?disabled=${isLocked} @click=${() => add(product)}>
        ${look}
      </button>
    </li>`
  // Less stays open while more closes by itself: with 150 points left and a prize at 200, one can
  // be put back but none added.
  return html`<li class="${frame} ring-2 ring-primary">
    ${look}
    <span class="flex shrink-0 items-center gap-1">
      ${less({ words: 'Quitar uno', take: () => removeFromCart(line) })}
      <output class="w-7 text-center font-semibold tabular-nums">${line.qty}</output>
      ${more({ words: 'Añadir otro', closed: !isWithinReach(product), take: () => addUnit(line) })}
    </span>
  </li>`
}

function add(product: Product) {
  const { id, nombre, imagen_url } = product
  // a second tap comes before the page is drawn again
  if (!isWithinReach(product) || page.cart.some(line => line.id === id && line._canje)) return
  // The price is 0 because the prize is paid for in points; its cost at the moment of the tap
  // travels with the line as `_canje_pts`.
  const prize = { id, nombre: `${nombre} 🎁`, precio: 0, imagen_url, qty: 1 }
  // The cart is handed over as a new list; page.cart is not changed in place.
  changeCart([...page.cart, { ...prize, _canje: true, _canje_pts: costOf(product) }])
}

/** Points are shown to nobody before the address is known to be theirs. */
function withoutCard() {
  // Only 'unread' speaks of the connection. Anything else is treated as an address that still has
  // to be confirmed.
  const [sign, words, again] =
    card.missing === 'unread'
      ? ['📡', 'No se han podido leer tus puntos. Comprueba la conexión.', 'Reintentar']
      : ['📬', `Confirma tu correo para ver y usar tus puntos. ${mailed()}`, 'Ya lo he confirmado']
  return html`
    <section class="grid justify-items-center gap-4 py-12 text-center">
      <span class="text-5xl" aria-hidden="true">${sign}</span>
      <p>${words}</p>
      <button class="btn btn-primary h-12 text-base" @click=${readAgain}>${busyLabel(readAgain, again, 'Un momento…')}</button>
    </section>`
}

const mailed = () =>
  backendClient.settings.sendsMail ? 'Te hemos enviado un enlace: mira también en spam.' : keptMail

/**
 * The function itself is the key for once() and for busyLabel() in withoutCard(), so the button
 * shows the waiting words for just this task.
 */
const readAgain = () =>
  once(readAgain, async () => {
    const { data } = await backendClient.auth.getSession()
    // The session is asked for again because it may have ended meanwhile. Without a user there is
    // no card to claim, and the member is signed out here as well.
    await (data?.user ? claimCard(data.user) : leaveClub())
  })
