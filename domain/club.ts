/** The loyalty club's rules that screens know too. */
import type { OrderLine } from './orders/order-line.ts'
import { isOwed } from './orders/prices.ts'

/** So many stamps make a card full: the next menu is free. */
export const fullCard = 9

/** The name of a set menu without "MENÚ:" or "MEDIO MENÚ:" before it. */
const menuName = (name: string) => name.replace(/^\s*(medio\s+)?men[uú]:/i, '').trim()

interface StampCard {
  menu_id: string | null
  menu_nombre: string
}

/** Whether the menu that a card makes free is among the lines that are still to be paid. */
export function hasMenuOf(lines: OrderLine[], { menu_id, menu_nombre }: StampCard, name = menu_nombre) {
  const names = [name, menu_nombre].map(one => one.toLowerCase())
  return lines.some(
    line =>
      isOwed(line) &&
      !line.es_club_discount &&
      ((menu_id && line.menu_id === menu_id) || names.includes(menuName(line.nombre).toLowerCase())),
  )
}

interface Stamps {
  current_stamps: number
  total_redeemed_menus: number
}

/** All menus that a member has had, by the stamp cards. */
export const menusEaten = (cards: Stamps[]) =>
  cards.reduce((sum, card) => sum + card.current_stamps + fullCard * card.total_redeemed_menus, 0)

export function levelOf(cards: Stamps[]) {
  const eaten = menusEaten(cards)
  return eaten >= 50 ? 'DIAMANTE' : eaten >= 20 ? 'ORO' : 'MIEMBRO'
}

/** The amounts of cashback that are offered for a balance, and the most that is taken at once. */
export const cashbackOffered = (balance: number) => ({
  round: [5, 10, 15, 20, 25].filter(amount => balance >= amount),
  most: Math.min(balance, 30),
})
