/** Goes over to another restaurant. */
import { backendClient } from '../../shared/backend/index.ts'
import { mayLeave, once } from '../../shared/kit/index.ts'
import { manager, startSession } from '../../shared/session.ts'
import { showToast } from '../../shared/toast.ts'
import { everyRestaurant } from '../state.ts'

/** The page starts anew, and with it all that it remembers of the other one. Whether as its owner is seen then. */
export const _switchLocal = (id: string) =>
  once('switch', async () => {
    if (!(await mayLeave())) return
    if (id === everyRestaurant.id) localStorage.setItem('admin_local_id', id)
    else {
      const { data, error } = await backendClient
        .from('locales')
        .select('id, nombre, logo_url, color_primario, config_fiscal')
        .eq('id', id)
        .single()
      if (error) return showToast(`No se ha podido cambiar de sede: ${error.message}`, 'error')
      startSession(manager, data)
    }
    // an operator leaves the restaurant that the address names
    history.replaceState(null, '', location.pathname + location.hash)
    location.reload()
    // until the page is gone nobody chooses again
    await new Promise(() => {})
  })
