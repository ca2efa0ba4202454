/** Looks into a restaurant's back office, and takes its account away or gives it back. */
import { backendClient } from '../../shared/backend/index.ts'
import { agreesTo, confirmDelete, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { type Restaurant, restaurants } from './data.ts'

/**
 * Acts on one restaurant's account: opens its panel in a new tab, deletes it, or suspends and
 * reactivates it. Entering and deleting ask first, while suspending acts at once. After a deletion
 * or suspension succeeds, the loaded list is adjusted in place of a new reading, so a failure
 * leaves it as it was.
 */
export async function impersonateLocal(id: string, name: string) {
  const agreed = await agreesTo(
    `¿Iniciar sesión en el panel del restaurante "${name}"?

Esto abrirá el panel en una pestaña nueva con tus permisos de Superadministrador.`,
    '👁️',
    'Entrar',
  )
  if (!agreed) return
  // URLSearchParams escapes the name, so "Sol & Mar" does not break the address at its "&".
  const whose = new URLSearchParams({ impersonate_local_id: id, impersonate_local_name: name })
  // the new tab gets a session of its own
  open(`../admin-panel/index?${whose}`, '_blank', 'noopener')
}

export async function deleteRestaurant(id: string, name: string) {
  const agreed = await confirmDelete(`¿Eliminar "${name}"?

• Desaparecerá del listado y no podrá iniciar sesión.
• Sus datos fiscales (comandas, tickets, pagos) se conservan por obligación legal de Hacienda.
• Acción reversible: puedes restaurarlo después si fue un error.

¿Continuar?`)
  if (!agreed) return
  await once(id, async () => {
    const { error } = await backendClient.rpc('superadmin_delete_local', { p_local_id: id })
    if (error) return showToast(`Error al eliminar: ${error.message}`, 'error')
    // Rows not loaded yet count as none, which leaves an empty list.
    restaurants.rows = (restaurants.rows ?? []).filter(one => one.id !== id)
    showToast(`"${name}" eliminado del listado (datos fiscales conservados)`)
  })
}

/**
 * The second argument is the state wanted, not the present one.
 */
export const toggleSuspend = (id: string, suspendido: boolean) =>
  once(id, async () => {
    const { error } = await backendClient.rpc('superadmin_update_local', {
      p_local_id: id,
      p_suspendido: suspendido,
    })
    if (error) return showToast(`Error: ${error.message}`, 'error')
    // Only the matching row is replaced, by a copy with the new state; the others stay the same
    // objects.
    const change = (one: Restaurant) => (one.id === id ? { ...one, suspendido } : one)
    restaurants.rows = (restaurants.rows ?? []).map(change)
    showToast(suspendido ? 'Cuenta suspendida' : 'Cuenta reactivada')
  })
