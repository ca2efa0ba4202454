/** What has been picked at the till for the table at hand, and not yet sent. */
import type { MenuHeader } from '../../../domain/set-menus/index.ts'

export const cart = { menus: [] as MenuHeader[] }

/** Later courses join the menu that waits in the cart. */
export function putMenu(menu: MenuHeader) {
  cart.menus.push(menu)
}
