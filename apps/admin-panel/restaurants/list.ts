/** The restaurants among which the person at work may choose. */
import { newList } from '../../shared/kit/index.ts'
import { session } from '../../shared/session.ts'
import { signedInEmail } from '../login/account.ts'
import { everyRestaurant, page } from '../state.ts'
import { readRestaurants } from './mine.ts'

export const restaurants = newList({
  read: async () => readRestaurants((await signedInEmail()) ?? '', session()?.local_id),
})

/** The restaurants that the open view is about: one, or all that the person manages. */
export const managedIds = () =>
  page.adminLocalId === everyRestaurant.id
    ? (restaurants.rows ?? []).map(restaurant => restaurant.id)
    : [page.adminLocalId]
