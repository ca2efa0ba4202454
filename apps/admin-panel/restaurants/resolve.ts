/** Finds out which restaurant is managed, and whether by its owner. */
import { impersonationWanted } from '../../shared/impersonation.ts'
import type { StaffSession } from '../../shared/session.ts'
import { signedInEmail } from '../login/account.ts'
import { everyRestaurant, page } from '../state.ts'
import { managedIds, restaurants } from './list.ts'
import { _switchLocal } from './switch.ts'

/** False when the person has to choose one first. */
export async function resolveAdminLocal(session: StaffSession): Promise<boolean> {
  // a device of the restaurant: whoever holds its master PIN stands in for the owner
  if (!(await signedInEmail()))
    return manage(session.local_id, session.restaurant, !session.employee_id, false)
  await restaurants.load()
  const { rows } = restaurants
  // without an answer the views say themselves that there is no connection
  if (!rows) return manage(session.local_id, session.restaurant, page.isOwner)
  const wantsAll = localStorage.getItem('admin_local_id') === everyRestaurant.id && !impersonationWanted()
  if (wantsAll && rows.length > 1)
    return manage(
      everyRestaurant.id,
      everyRestaurant.nombre,
      rows.some(one => one.isOwn),
    )
  const here = rows.find(one => one.id === session.local_id)
  if (here) {
    const name = session.impersonating ? `[SUPERADMIN] ${session.restaurant}` : here.nombre
    return manage(here.id, name, here.isOwn)
  }
  if (rows.length === 1) await _switchLocal(rows[0].id)
  return false
}

/**
 * A manager whose right has been taken back would find every list empty. The page then starts anew, and says what is the
 * matter.
 */
export async function leaveWhenShutOut() {
  // one who came in with a PIN is signed out instead
  if (page.isOwner || !(await signedInEmail())) return
  await restaurants.load()
  const { rows, failure } = restaurants
  if (rows && !failure && !managedIds().some(id => rows.some(one => one.id === id))) location.reload()
}

function manage(adminLocalId: string, restaurantName: string, isOwner: boolean, isOwnersAccount = isOwner) {
  Object.assign(page, { adminLocalId, restaurantName, isOwner, isOwnersAccount })
  localStorage.setItem('admin_local_name', restaurantName)
  // by it the landing page greets this device; somebody who only looks in leaves no trace
  if (adminLocalId !== everyRestaurant.id && !impersonationWanted())
    localStorage.setItem('currentLocal', JSON.stringify({ nombre: restaurantName }))
  localStorage.setItem('zv_role', isOwner ? 'owner' : 'encargado')
  return true
}
