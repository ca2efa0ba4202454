/**
 * Unsent carts outlive the page: a phone drops it when it needs the memory, and a thumb slips off it easily. They stay
 * in the browser's tab, with the keys under which they may have been stored already.
 */
import { type Cart, newCart } from './cart-lines.ts'
import { page } from './state.ts'

const key = 'zv_waiter_carts'

/** Takes the carts up again where the page was left, and puts them by whenever it may go. */
export function keepCarts() {
  for (const [tableId, cart] of keptCarts())
    page.carts.set(tableId, { ...newCart(), ...cart, sending: false })
  addEventListener('pagehide', putCartsBy)
  document.addEventListener('visibilitychange', () => document.hidden && putCartsBy())
}

/** A tab that lost them, or keeps something else there, still lets the waiter work. */
function keptCarts(): [tableId: string, cart: Cart][] {
  try {
    const kept = JSON.parse(sessionStorage.getItem(key) ?? '[]')
    return Array.isArray(kept) ? kept.filter(([, cart]) => Array.isArray(cart?.lines)) : []
  } catch {
    return []
  }
}

export function putCartsBy() {
  const kept = [...page.carts].filter(([, cart]) => cart.lines.length)
  try {
    sessionStorage.setItem(key, JSON.stringify(kept, withoutPictures))
  } catch (error) {
    console.error('No se pudieron guardar los pedidos sin enviar:', error)
  }
}

/** Some restaurants store them as text, and the tab has room for a few megabytes only. */
const withoutPictures = (name: string, value: unknown) => (name === 'imagen_url' ? null : value)
