/** Every restaurant that has not been deleted, with the sales rep who takes care of it. */
import { backendClient } from '../../shared/backend/index.ts'
import { newList } from '../../shared/kit/index.ts'
import { reps } from '../reps-list.ts'

/** Read whole or not at all: without their sales, restaurants would seem to have no rep, and be given to another. */
async function readDirectory() {
  const [all, deleted, sales, people] = await Promise.all([
    backendClient.rpc('superadmin_get_locales'),
    backendClient.rpc('superadmin_get_locales_eliminados_ids'),
    backendClient.from('comercial_ventas').select('local_id, comercial_id').eq('es_renovacion', false),
    reps.read(),
  ])
  if (all.error) return all
  if (deleted.error) return deleted
  if (sales.error) return sales
  if (people.error) return people
  reps.rows = people.data
  const gone = new Set(deleted.data.map(({ id }) => id))
  const repsById = new Map(people.data.map(rep => [rep.id, rep]))
  const repOf = new Map(sales.data.map(sale => [sale.local_id, repsById.get(sale.comercial_id)]))
  return {
    ...all,
    data: all.data.filter(({ id }) => !gone.has(id)).map(one => ({ ...one, rep: repOf.get(one.id) })),
  }
}

export const restaurants = newList({
  read: readDirectory,
  words: ({ nombre, email, rep }) => [nombre, email, rep?.nombre ?? null],
})

export type Restaurant = NonNullable<typeof restaurants.rows>[number]

export const loadRestaurantDirectory = restaurants.load

export const restaurantOf = (id: string) => restaurants.rows?.find(one => one.id === id)
