/** Frees a table by hand. What its guests have not paid is cancelled. */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../backend/index.ts'
import type { BackendError } from '../backend/request.ts'
import { patiently } from '../toast.ts'
import { fetchData } from './data.ts'
import type { Table } from './records.ts'
import { tellOthers } from './sync.ts'

interface Freeing {
  /** Asks the person, who hears what is unpaid. */
  isAgreed: (bill: TableBill) => Promise<boolean>
  /** Why the table could not be freed, or its bill not be read. */
  refused: (error: BackendError) => void
}

/** True once the table is free. */
export async function freeTable(table: Table, page: Freeing): Promise<boolean> {
  const { data: bill, error: unread } = await patiently(readBill(table))
  // without this answer nobody could be warned
  if (!bill) {
    page.refused(unread)
    return false
  }
  if (!(await page.isAgreed(bill))) return false
  const asked = bill.comandas.map(({ id }) => id)
  const { error } = await patiently(
    backendClient.rpc('rpc_liberar_mesa', {
      p_mesa_id: table.id,
      p_modo: 'cancelar',
      p_comandas: asked,
      p_sesion_id: table.sesion_actual_id,
    }),
  )
  if (error) {
    const { data: now } = await readBill(table)
    const areThere = !now || now.sesion_id === table.sesion_actual_id
    // the answer may have been lost, and not the work
    if (areThere || !error.inDoubt) {
      page.refused(error)
      // an order that came in while the question was open is not cancelled by its answer: it is asked anew
      return areThere && now?.comandas.some(({ id }) => !asked.includes(id)) ? freeTable(table, page) : false
    }
  }
  tellOthers('force_sync', { mesa_id: table.id, source: 'liberar_mesa' })
  fetchData()
  return true
}

export const readBill = ({ id }: Table) => backendClient.rpc('rpc_cuenta_mesa', { p_mesa_id: id })
