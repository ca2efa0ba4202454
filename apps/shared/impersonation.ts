/** Operators of the service, and the sales reps of a restaurant, look into its apps with a session of their own. */
import { backendClient } from './backend/index.ts'
import { readCurrency } from './currency.ts'
import { sessionOf } from './session.ts'

const asked = new URLSearchParams(location.search)

export const impersonationWanted = () => asked.has('impersonate_local_id')

/** Starts the session that the address asks for, once the backend has confirmed that this account may have it. */
export async function impersonate() {
  const id = asked.get('impersonate_local_id')
  if (!id || !(await mayLookInto(id))) return
  const { data } = await backendClient.rpc('get_public_local', { p_local_id: id })
  if (!data?.length) return
  const started = {
    ...sessionOf({ id: null, nombre: 'Superadmin', rol: 'Manager' }, data[0]),
    roles: ['Manager', 'admin'],
    restaurant: asked.get('impersonate_local_name') || id,
    impersonating: true,
  }
  sessionStorage.setItem('zv_session', JSON.stringify(started))
  readCurrency()
}

/** Leads back to the own console, whose sign-in this tab has not touched. */
export async function stopLooking() {
  sessionStorage.removeItem('zv_session')
  for (const key of ['current_local_id', 'admin_local_id', 'admin_local_name', 'zv_role'])
    localStorage.removeItem(key)
  close()
  // a tab that nobody opened from there stays
  const { data: operators } = await backendClient.rpc('check_superadmin')
  location.replace(operators?.length ? '/superadmin-panel/#restaurantes' : '/comercial-panel/')
}

async function mayLookInto(id: string) {
  const { data: operators } = await backendClient.rpc('check_superadmin')
  if (operators?.length) return true
  const { data: isTheirRep } = await backendClient.rpc('check_comercial_local', { p_local_id: id })
  return isTheirRep === true
}
