/** Opens a table for guests who are served standing at the bar. */
import { takeVirtualTable } from '../../shared/dining-room/virtual-table.ts'
import { once } from '../../shared/kit/index.ts'
import { mostrarNotificacion } from '../notice.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { page } from '../state.ts'
import { selectMesa } from '../table/open.ts'
import { switchSalon } from './rooms.ts'

export const crearMesaVirtual = () => once('virtual-table', make)

async function make() {
  if (!isRegisterOpen()) return
  const { tableId } = page
  const { table, problem, isNew } = await takeVirtualTable()
  if (!table) return mostrarNotificacion(`Error creando mesa virtual: ${problem}`, 'error')
  // the cashier may have gone on to other guests
  if (page.tableId !== tableId) return
  switchSalon(table.salon_id)
  await selectMesa(table.id)
  if (isNew) mostrarNotificacion(`🍹 Mesa virtual ${table.numero_mesa} creada`, 'success')
}
