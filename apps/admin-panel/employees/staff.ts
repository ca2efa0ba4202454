/** The restaurant's staff, from which all of this view is drawn. */
import type { Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { deleteRow, newList, once } from '../../shared/kit/index.ts'
import { shutOut } from '../shut-out.ts'
import { page } from '../state.ts'
import { openDeliveriesOf } from './deliveries.ts'

/**
 * Keeps the loaded staff and offers what the other modules of this view do with it: loading,
 * deleting and reading roles. The type leaves out the PIN and the query does not ask for it, so
 * the two belong together. Drawer and form look people up in staff.rows, which is why changes end
 * in a fresh load.
 */
export type Employee = Omit<Rows['employees'], 'pin'>

/**
 * A column that the view is to show has to be named here as well.
 */
const columns =
  'id, local_id, nombre, rol, estado, telefono, turno, notas, foto_url, created_at, vehiculo, matricula, zona_reparto, estado_rider'

export const staff = newList<Employee>({
  read: () =>
    backendClient
      .from('employees')
      .select(columns)
      .eq('local_id', page.adminLocalId)
      .order('created_at', { ascending: false }),
  words: ({ nombre, rol }) => [nombre, rol],
  orders: {
    'Más recientes': null,
    'Por nombre': (one, other) => one.nombre.localeCompare(other.nombre, 'es'),
  },
})

/** Sales reps who have made PINs here, and no longer take care of the restaurant. */
export const formerReps = newList({
  read: () => backendClient.rpc('rpc_antiguos_comerciales', { p_local_id: page.adminLocalId }),
})

/**
 * Returns the promise of the staff alone; whoever awaits it does not wait for the former reps.
 */
export function initEmployees() {
  if (page.isOwnersAccount) formerReps.load()
  return staff.load()
}

export async function takePinsBack({ id, nombre }: { id: string; nombre: string }) {
  await shutOut({
    id,
    title: 'PIN que puso un comercial',
    question: `${nombre} ya no lleva tu restaurante, pero conoce los PIN que puso.`,
    button: 'Retirar',
    isOut: true,
  })
  // Loads both lists, whatever the answer was, so that the note about this rep is brought up to
  // date too.
  await initEmployees()
}

/** A manager may know more PINs than the own one: the owner takes these back as well. */
export async function deleteEmployee(id: string) {
  const employee = staff.rows?.find(one => one.id === id)
  // Any warning about deliveries comes first, a blank line apart from the question itself.
  const question = [
    ...((await once(id, () => openDeliveriesOf(id))) ?? []),
    '¿Eliminar este empleado? Esta acción no se puede deshacer.',
  ].join('\n\n')
  // Only an owner deleting a known manager goes on to shutOut; everyone else is deleted as a plain
  // row.
  if (!page.isOwnersAccount || !employee || !isManager(employee))
    return deleteRow('employees', id, question, staff)
  const isGone = await shutOut({ id, title: employee.nombre, question, button: 'Eliminar' })
  // Awaited before returning, because the drawer looks into staff.rows right afterwards.
  await staff.load()
  return isGone
}

/**
 * "Camarero, Cajero" gives two trimmed names. An empty text splits into one empty string, which
 * the filter removes, so no roles means an empty list.
 */
export const rolesOf = ({ rol }: Pick<Employee, 'rol'>) =>
  rol
    .split(',')
    .map(role => role.trim())
    .filter(Boolean)
export const isRider = (employee: Pick<Employee, 'rol'>) => rolesOf(employee).includes('Repartidor')
export const isManager = (employee: Pick<Employee, 'rol'>) => rolesOf(employee).includes('Manager')
