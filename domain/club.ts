/** The loyalty club's rules that screens know too. */
import { asMuchAs } from './countries.ts'
import type { BillLine } from './orders/bill-lines.ts'

/** So many stamps make a card full: the next menu is free. */
export const fullCard = 9

/** The name of a set menu without "MENÚ:" or "MEDIO MENÚ:" before it. */
const menuName = (name: string) => name.replace(/^\s*(medio\s+)?men[uú]:/i, '').trim()

/** Whether a menu that the card makes free is still to be paid, beside those that are free already. */
export function hasMenuOf(
  bill: BillLine[],
  { menu_id, menu_nombre }: Pick<StampCard, 'menu_id' | 'menu_nombre'>,
  name = menu_nombre,
) {
  const names = [name, menu_nombre].map(one => one.toLowerCase())
  const isIt = (line: BillLine) =>
    (menu_id && line.seen?.line.menu_id === menu_id) || names.includes(menuName(line.name).toLowerCase())
  const owed = bill.filter(({ paid }) => !paid)
  const gifts = owed.flatMap(({ seen }) => seen?.line.club_meta ?? [])
  const free = gifts.filter(gift => gift.type === 'free_menu' && gift.menu_id === menu_id)
  return owed.filter(line => line.amount > 0 && isIt(line)).length > free.length
}

/** A member's stamps for one set menu. */
interface Stamps {
  current_stamps: number
  total_redeemed_menus: number
}

export interface StampCard extends Stamps {
  id: string
  menu_id: string | null
  menu_nombre: string
}

export interface Prize {
  id: string
  nombre: string
  descripcion: string
  imagen_url: string
  puntos_coste: number
  /** A prize that the member has taken before and not used yet. */
  pendiente: string | null
  /** Its last day; null when it has none. */
  hasta: string | null
}

/** A member with all that the card holds. */
export interface Member {
  id: string
  nombre: string | null
  email: string
  puntos: number
  saldo_cashback: number
  tarjetas: StampCard[]
  premios: Prize[]
}

export interface Purchase {
  id: string
  total: number
  creado_el: string
  tipo: string | null
  items: { cantidad: number; nombre: string }[]
}

/** The number of menus that a member has had, by the cards. */
export const menusEaten = (cards: Stamps[]) =>
  cards.reduce((sum, card) => sum + card.current_stamps + fullCard * card.total_redeemed_menus, 0)

const levels = [
  { name: 'DIAMANTE', from: 50 },
  { name: 'ORO', from: 20 },
  { name: 'MIEMBRO', from: 0 },
] as const

/** The member's level, and how far it is to the next one. */
export function clubLevel(cards: Stamps[]) {
  const stamps = menusEaten(cards)
  const place = levels.findIndex(({ from }) => stamps >= from)
  const { name, from } = levels[place]
  const next = levels[place - 1] ?? null
  const progress = next ? Math.round(((stamps - from) / (next.from - from)) * 100) : 100
  return { name, stamps, next, missing: next ? next.from - stamps : 0, progress }
}

/** The amounts of cashback that are offered for a balance, and the most that is taken at once. */
export const cashbackOffered = (balance: number, currency: string) => ({
  round: [5, 10, 15, 20, 25].map(euros => asMuchAs(euros, currency)).filter(amount => balance >= amount),
  most: Math.min(balance, asMuchAs(30, currency)),
})
