/** Leaves the back office, and gives up the restaurant that this device has worked for. */
import { backendClient } from '../shared/backend/index.ts'
import { confirmDelete } from '../shared/confirm.ts'
import { stopLooking } from '../shared/impersonation.ts'
import { mayLeave } from '../shared/kit/index.ts'
import { session } from '../shared/session.ts'

export async function adminLogout() {
  const agreed = await confirmDelete(
    '¿Cerrar sesión y salir del panel de administración?',
    '🚪',
    'Cerrar sesión',
  )
  if (!agreed || !(await mayLeave())) return
  if (session()?.impersonating) return stopLooking()
  await leaveDevice()
  location.replace('/admin-panel/login')
}

/** Signs out; the login page finishes it. */
export async function leaveDevice() {
  sessionStorage.setItem('zv_logout', '1')
  sessionStorage.removeItem('zv_session')
  for (const key of ['admin_local_id', 'admin_local_name', 'zv_device_local_id', 'currentLocal'])
    localStorage.removeItem(key)
  await backendClient.auth.signOut()
}
