/** Opens the panel of a table and closes it again. */
import { isWall } from '../../../domain/tables.ts'
import { dinersAt } from '../../shared/dining-room/diners.ts'
import { tables } from '../../shared/dining-room/live.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { redraw } from '../../shared/draw.ts'
import { _consumeUrgenteFlag } from '../../shared/urgent.ts'
import { isRegisterOpen } from '../register/opening.ts'
import { tellUnfinishedMenus } from '../set-menus/unfinished.ts'
import { page } from '../state.ts'
import { endVisit, startVisit } from './bill.ts'
import { proposeDivision } from './division.ts'
import { clearPicks } from './picks.ts'
import { closeStrip } from './strip.ts'

/** The tap on a table: silences its call first, then opens it. Nothing is served while the register is closed. */
export async function selectMesa(id: string) {
  const table = tables.get(id)
  if (!table || isWall(table) || !isRegisterOpen()) return
  if (table.llamada_camarero) {
    const { error } = await tables.change(id, () => ({ llamada_camarero: false }))
    if (!error) return
  }
  // a second tap changes nothing of what has been picked or typed there
  if (page.tableId === id) return
  // what is urgent at one table is not at the next
  _consumeUrgenteFlag()
  page.tableId = id
  clearPicks()
  closeStrip()
  proposeDivision(dinersAt(table))
  startVisit(table)
  redraw()
  tellUnfinishedMenus(id)
}

export function closeTableOverlay() {
  _consumeUrgenteFlag()
  page.tableId = null
  endVisit()
  redraw()
}

/** The guests of this table have moved or left. The next ones may be there by now: their bill stays open. */
export function closePanelOf({ id, sesion_actual_id }: Table) {
  const now = tables.get(id)?.sesion_actual_id
  if (page.tableId === id && (!now || now === sesion_actual_id)) closeTableOverlay()
}
