/** The club member linked to the open table, with the stamp cards that are full. Read again with every news of its bill. */
import { fullCard } from '../../../domain/club.ts'
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { tables } from '../../shared/dining-room/live.ts'
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { onBill, visit } from '../table/bill.ts'
import { selectedTable } from '../table-at-hand.ts'

export type Member = Pick<
  Rows['clientes'],
  'id' | 'nombre' | 'email' | 'telefono' | 'puntos' | 'saldo_cashback'
>
const memberColumns = 'id, nombre, email, telefono, puntos, saldo_cashback'

export interface FullCard
  extends Pick<Rows['menu_loyalty_cards'], 'id' | 'menu_id' | 'menu_nombre' | 'current_stamps'> {
  menus: Pick<Rows['menus'], 'nombre' | 'precio_base' | 'precio_medio_menu'> | null
}

let known: { member: Member; cards: FullCard[] } | null = null

/** Nobody until the table's own member has been read. */
const here = () => (known && known.member.id === selectedTable()?.cliente_id ? known : null)
export const memberHere = () => here()?.member ?? null
export const fullCardsHere = () => here()?.cards ?? []

export const nameOf = ({ nombre, email }: Member) => nombre || email || 'Cliente'
export const menuOf = ({ menu_nombre, menus }: FullCard) => menu_nombre || menus?.nombre || 'Menú'
export const priceOf = ({ menus }: FullCard) => menus?.precio_base || menus?.precio_medio_menu || 0

export const _loadMesaClubClient = oneAtATime(async () => {
  const id = selectedTable()?.cliente_id
  if (!id) return
  const [member, cards] = await Promise.all([
    backendClient.from('clientes').select(memberColumns).eq('id', id).maybeSingle(),
    backendClient
      .from('menu_loyalty_cards')
      .embedding<{ menus: FullCard['menus'] }>()
      .select('id, menu_id, menu_nombre, current_stamps, menus(nombre, precio_base, precio_medio_menu)')
      .eq('customer_id', id)
      .eq('restaurant_id', restaurant.id)
      .gte('current_stamps', fullCard),
  ])
  const error = member.error ?? cards.error
  if (error) return console.error('[MesaClub] Could not load linked client:', error.message)
  known = member.data && { member: member.data, cards: cards.data ?? [] }
  redraw()
})
onBill(() => void _loadMesaClubClient())

/** The guests at the open table. */
export const seatingHere = () => visit?.bill?.sesion_id

/**
 * Links a member to guests at the open table, or nobody any more. Answers why not: others may sit there since the cashier
 * began to search.
 */
export async function link(id: string | null, seating: ReturnType<typeof seatingHere>) {
  const table = selectedTable()
  if (!table) return 'la mesa ya no está abierta'
  const { done, error } = await tables.change(table.id, now =>
    now.sesion_actual_id === seating ? { cliente_id: id } : null,
  )
  await _loadMesaClubClient()
  if (error) return error.message
  return done || selectedTable()?.cliente_id === id ? null : 'en la mesa hay ya otros clientes'
}
