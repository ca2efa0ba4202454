/** The restaurant's customers by a part of their name, phone or e-mail. Who came last comes first. */
import { backendClient } from '../shared/backend/index.ts'
import { customersLike } from '../shared/customer-search.ts'
import { restaurant } from '../shared/dining-room/restaurant.ts'

export type Customer = NonNullable<Awaited<ReturnType<typeof findCustomers>>>[number]

/** Nothing comes back when they could not be read. */
export async function findCustomers(words: string, most: number) {
  const { condition, rows, fits } = customersLike(words, most)
  const { data, error } = await backendClient
    .from('clientes')
    .select(
      'id, nombre, telefono, email, direccion, direccion_lat, direccion_lng, direccion_normalizada, direccion_lugar, is_vip, tags, puntos, saldo_cashback',
    )
    .eq('local_id', restaurant.id)
    .or(condition)
    .order('ultima_visita', { ascending: false, nullsFirst: false })
    .limit(rows)
  if (error) console.error('Error buscando clientes:', error.message)
  return data?.filter(fits).slice(0, most)
}
