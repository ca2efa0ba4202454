/** A sales rep leaves, or comes back. */
import { backendClient } from '../../shared/backend/index.ts'
import { publish } from '../../shared/handlers.ts'
import { confirmDelete, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { type Rep, reps } from '../reps-list.ts'
import { loadComerciales } from './data.ts'

/**
 * Both ways return true only when the change was stored, and only then is everything read again.
 * An id that is not in the list that was read does nothing.
 */
export async function toggleComercial(id: string, activate: boolean) {
  const rep = reps.rows?.find(one => one.id === id)
  if (!rep) return
  const told = await (activate ? comeBack(rep) : leave(rep))
  if (told) await loadComerciales()
}
publish({ toggleComercial })

/**
 * Sends the name and phone along as they are in the list; `p_activo` is the only value set here.
 */
const comeBack = (rep: Rep) =>
  once(rep.id, async () => {
    const { error } = await backendClient.rpc('superadmin_update_comercial', {
      p_id: rep.id,
      p_nombre: rep.nombre,
      p_telefono: rep.telefono,
      p_activo: true,
    })
    if (error) showToast(`Error: ${error.message}`, 'error')
    else showToast('Comercial reactivado ✓')
    // Gives `toggleComercial` its sign to read the reps again.
    return !error
  })

/** True once the rep has left, whatever becomes of the restaurants. */
async function leave({ id, nombre, clientes_activos: clients }: Rep) {
  // The line about the clients is an empty string for a rep without any, and is filtered out
  // before joining, so no gap is left in the question.
  const questions = [
    `¿Dar de baja a ${nombre}?`,
    clients ? `Tiene ${clients} cliente(s) asignado(s).` : '',
    'Dejará de cobrar comisiones recurrentes desde hoy. Las liquidaciones ya generadas no se verán afectadas.',
  ]
  // A refusal returns nothing, so the caller does not reload.
  if (!(await confirmDelete(questions.filter(Boolean).join('\n\n'), '👋', 'Dar de baja'))) return
  const { error } = await backendClient.rpc('superadmin_dar_baja_comercial', { p_comercial_id: id })
  // `void` turns the result into undefined, which the caller takes as not stored.
  if (error) return void showToast(`Error: ${error.message}`, 'error')
  // By now the leave is stored. A rep with clients brings up a second question, and saying no to
  // it only keeps the clients assigned; it does not undo the leave.
  if (!clients) showToast('Comercial dado de baja')
  else if (await confirmDelete(whatOfTheClients(nombre, clients), '🏪', 'OK')) await letGo(id, clients)
  else showToast('Comercial dado de baja. Clientes mantenidos.')
  return true
}

/**
 * The empty strings are meant to stay here as blank lines between the paragraphs, so this list is
 * not filtered like the questions above.
 */
const whatOfTheClients = (nombre: string, clients: number) =>
  [
    `${nombre} tenía ${clients} cliente(s) asignado(s).`,
    '',
    '¿Quieres DESASIGNAR ahora todos sus clientes para reasignarlos a otro comercial?',
    '',
    '• OK = Desasignar todos (los clientes quedan "sin asignar")',
    '• Cancelar = Mantener asignación (según contrato, la cartera es tuya)',
  ].join('\n')

/**
 * Unassigning means deleting the rep's sales that are not renewals. `loadComerciales` counts those
 * same rows, so the figures of the rep fall with them; renewals stay. A failure is only told,
 * since the leave itself stands. `clients` is just for the message: it is the number from the
 * rep's row, not a count of what was deleted.
 */
async function letGo(id: string, clients: number) {
  const { error } = await backendClient
    .from('comercial_ventas')
    .delete()
    .eq('comercial_id', id)
    .eq('es_renovacion', false)
  if (error) showToast(`Baja OK pero fallo al desasignar: ${error.message}`, 'error')
  else showToast(`Baja + ${clients} cliente(s) desasignado(s) ✓`)
}
