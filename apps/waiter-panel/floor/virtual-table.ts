/** Opens a table for guests who are served standing at the bar. */
import { restaurant } from '../../shared/dining-room/restaurant.ts'
import { takeVirtualTable } from '../../shared/dining-room/virtual-table.ts'
import { once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { _waiterCheckCajaAbierta } from '../register.ts'
import { page } from '../state.ts'
import { askDiners } from './diners.ts'

export const crearMesaVirtual = () => once('virtual-table', make)

async function make() {
  if (!restaurant.id || !(await patiently(_waiterCheckCajaAbierta()))) return
  const { table, problem } = await takeVirtualTable()
  if (!table) return alert(`Error creando mesa virtual: ${problem}`)
  // the waiter may have gone on to other guests
  if (page.screen === 'floor') askDiners(table)
}
