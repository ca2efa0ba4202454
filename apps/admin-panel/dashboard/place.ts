/** Where something was sold, said only where several restaurants stand together. */
import { restaurants } from '../restaurants/list.ts'
import { everyRestaurant, page } from '../state.ts'

export const placeOf = ({ local_id }: { local_id: string }) =>
  page.adminLocalId === everyRestaurant.id && restaurants.rows?.find(({ id }) => id === local_id)?.nombre
