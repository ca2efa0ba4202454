/** The cart. With what the guest has typed it stays on the phone for a day. */
import { redraw } from '../shared/draw.ts'
import { closeDialogs } from '../shared/modal.ts'
import { forget, keep, kept } from '../shared/phone-memory.ts'
import { type CartLine, form, page, pointsLeft, service } from './state.ts'

export function addToCart(id: string) {
  const line = page.cart.find(one => one.id === id && !one._canje)
  if (line) return addUnit(line)
  const product = page.products.find(one => one.id === id)
  if (!product) return
  const { nombre, precio_base: precio, imagen_url } = product
  changeCart([...page.cart, { id, nombre, precio, imagen_url, qty: 1 }])
}

/** A further unit of a prize has to be covered by the member's points. */
export function addUnit(line: CartLine) {
  if (line._canje && pointsLeft() < (line._canje_pts ?? 0)) return
  changeCart(page.cart.map(one => (one === line ? { ...line, qty: line.qty + 1 } : one)))
}

export const removeFromCart = (line: CartLine) =>
  changeCart(
    page.cart.flatMap(one => (one !== line ? [one] : line.qty > 1 ? [{ ...line, qty: line.qty - 1 }] : [])),
  )

export function changeCart(cart: CartLine[]) {
  page.cart = cart
  saveCart()
  redraw()
}

/** Prizes are the member's: they leave the cart too. */
export function forgetMember() {
  page.cliente = null
  page.cart = page.cart.filter(line => !line._canje)
}

// ---------------------------------------------------------------- on the phone

const lifetime = 24 * 3_600_000
const cartKey = (of = service()) => `zv_po_cart_${page.localId}_${of}`
/** As this tab has written or read it last. */
let known: string | null = null

export function saveCart() {
  const { franjaHoraria, horaProgramada, fechaProgramada, clubOptIn, ...datosCliente } = form.values
  const choices = { franjaHoraria, horaProgramada, fechaProgramada, clubOptIn }
  const { cart, delivery } = page
  keepCart({ cart, datosCliente, ...choices, picked: delivery.picked })
}

function keepCart(left: object) {
  keep(cartKey(), JSON.stringify({ ...left, updated_at: Date.now() }))
  known = kept(cartKey())
}

/** The guest picks it up instead: the dishes wait on that page too. */
export function takeToPickUp() {
  if (page.cart.length) keep(cartKey('llevar'), kept(cartKey()) ?? '')
}

/** Takes up a cart that was left here, at the prices of today. */
export function loadCart() {
  known = kept(cartKey())
  try {
    const { cart, datosCliente, updated_at, picked, ...choices } = JSON.parse(known ?? '{}')
    if (!updated_at || Date.now() - updated_at > lifetime) return forget(cartKey())
    page.cart = (cart as CartLine[]).flatMap(line => {
      const product = page.products.find(({ id }) => id === line.id)
      if (!product) return []
      if (!line._canje) return [{ ...line, precio: product.precio_base }]
      return product.es_premio && product.puntos_coste ? [{ ...line, _canje_pts: product.puntos_coste }] : []
    })
    // the guest sees once more where it goes, and for how much
    page.delivery.picked = picked ?? null
    for (const [name, value] of Object.entries({ ...datosCliente, ...choices }))
      if (typeof value === typeof form.values[name as keyof typeof form.values])
        Object.assign(form.values, { [name]: value })
  } catch {
    forget(cartKey())
  }
}

/** The browser's tabs share one cart. Answers whether another one has changed it, or ordered it. */
export function takeUpCart() {
  const left = kept(cartKey())
  if (left === null || left === known || page.motivoCierre !== null) return false
  const hadDishes = page.cart.length > 0
  loadCart()
  if (hadDishes && !page.cart.length) closeDialogs()
  redraw()
  return true
}

/** After an order, for all tabs. What the guest has typed stays for the next one, as long as the page is open. */
export function clearCart() {
  page.cart = []
  keepCart({ cart: [] })
  redraw()
}
