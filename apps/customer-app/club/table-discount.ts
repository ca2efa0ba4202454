/** The discount that the till has given a table, taken off by its diners. */
import { backendClient } from '../../shared/backend/index.ts'
import { confirmDelete } from '../../shared/confirm.ts'
import { showToast } from '../../shared/toast.ts'
import { refreshTable } from '../data.ts'
import { hasName } from '../join.ts'
import { page } from '../state.ts'

/**
 * Takes the table's benefit off after the diner has given a name and confirmed; without either,
 * nothing is sent.
 */
export async function removeBenefit() {
  if (!(await hasName('Dinos tu nombre, para que en la mesa se sepa quién quita el beneficio.'))) return
  const words = `¿Estás seguro de que quieres quitar este beneficio (${page.now.beneficio})?`
  if (!(await confirmDelete(words, '🎁', 'Quitar'))) return
  const { error } = await backendClient.rpc('rpc_quitar_beneficio', { p_device_id: page.deviceId })
  // Awaited before either message, so the table has been read again, after a refusal too, when the
  // guest is told the outcome.
  await refreshTable()
  if (error) showToast(`Error: ${error.message}`, 'error')
  else showToast('Beneficio eliminado de la cuenta', 'note', 2600)
}
