/**
 * Unsent carts outlive the page: a phone drops it when it needs the memory, and a thumb slips off it easily. They stay
 * in the browser's tab, with the keys under which they may have been stored already.
 */
import type { Cart } from './cart-lines.ts'
import { page } from './state.ts'

const key = 'zv_waiter_carts'

/** As text, each try holds its units in the order of the cart's lines. */
type Kept = [tableId: string, cart: Omit<Cart, 'tries'> & { tries: [time: string, units: number[]][] }]

/** Takes the carts up again where the page was left, and puts them by whenever it may go. */
export function keepCarts() {
  const kept: Kept[] = JSON.parse(sessionStorage.getItem(key) ?? '[]')
  for (const [tableId, { tries, ...cart }] of kept)
    page.carts.set(tableId, {
      ...cart,
      sending: false,
      tries: new Map(
        tries.map(([time, units]) => [time, new Map(cart.lines.map((line, place) => [line, units[place]]))]),
      ),
    })
  addEventListener('pagehide', putBy)
  document.addEventListener('visibilitychange', () => document.hidden && putBy())
}

function putBy() {
  const kept: Kept[] = [...page.carts]
    .filter(([, cart]) => cart.lines.length)
    .map(([tableId, cart]) => [
      tableId,
      {
        ...cart,
        tries: [...cart.tries].map(([time, sent]) => [time, cart.lines.map(line => sent.get(line) ?? 0)]),
      },
    ])
  sessionStorage.setItem(key, JSON.stringify(kept, withoutPictures))
}

/** Some restaurants store them as text, and the tab has room for a few megabytes only. */
const withoutPictures = (name: string, value: unknown) => (name === 'imagen_url' ? null : value)
