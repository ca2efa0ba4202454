/**
 * The bill of the open table, as the database works it out. It is read when the table is opened, and again after every
 * news of the table or its orders, so nobody who changes something has to ask for it.
 */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { backendClient } from '../../shared/backend/index.ts'
import type { Order, Table } from '../../shared/dining-room/records.ts'
import { redraw } from '../../shared/draw.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { handLifted } from './hand.ts'

/** A table from its opening on this till until it is closed or another one is opened. */
export interface Visit {
  tableId: string
  /** Null until there is one. */
  bill: TableBill | null
  /** The bill is from now, and no memory of the last visit. */
  isCurrent: boolean
  /** Why it could not be read last. */
  fault: string | null
  /** The bill of guests who have left the table during the visit. */
  left: TableBill | null
  read: () => Promise<void>
}

export let visit: Visit | null = null

/** The last bill of each table: it shows while the new one is on its way. */
const known = new Map<string, TableBill>()

export function startVisit({ id, sesion_actual_id }: Table) {
  const last = known.get(id)
  const begun: Visit = {
    tableId: id,
    bill: last && last.sesion_id === sesion_actual_id ? last : null,
    isCurrent: false,
    fault: null,
    left: null,
    read: oneAtATime(() => read(begun)),
  }
  visit = begun
  return begun.read()
}

export function endVisit() {
  visit = null
}

async function read(begun: Visit) {
  const { data, error } = await backendClient.rpc('rpc_cuenta_mesa', { p_mesa_id: begun.tableId })
  if (visit !== begun) return
  await handLifted()
  begun.fault = error && (error.message || 'No se pudo conectar')
  if (data) take(begun, data)
  redraw()
}

function take(begun: Visit, bill: TableBill) {
  const before = begun.bill
  const isFirst = !begun.isCurrent
  if (before?.sesion_id && before.sesion_id !== bill.sesion_id) begun.left = before
  begun.bill = bill
  begun.isCurrent = true
  known.set(bill.mesa_id, bill)
  for (const follow of followers) follow(before, bill, isFirst)
}

type Follower = (before: TableBill | null, now: TableBill, isFirst: boolean) => void
const followers: Follower[] = []

/** Does something with each bill that is read; `isFirst` of the visit. */
export const onBill = (follow: Follower) => void followers.push(follow)

export const readBillAgain = () => visit?.read()

/** Something has happened to this table, or to an order that stands on its bill or did. */
export function hearOfTable(before?: Table, now?: Table) {
  if (visit && (now ?? before)?.id === visit.tableId) readBillAgain()
}
export function hearOfOrder(before?: Order, now?: Order) {
  if (visit && [before?.mesa_id, now?.mesa_id].includes(visit.tableId)) readBillAgain()
}
