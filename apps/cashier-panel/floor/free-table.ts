/** Ends the service of a table without a payment: frees it, or cancels its whole order. */
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { tableLabel } from '../../../domain/tables.ts'
import { formatPrice } from '../../shared/currency.ts'
import { freeTable, readBill } from '../../shared/dining-room/free-table.ts'
import type { Table } from '../../shared/dining-room/records.ts'
import { agreesTo, confirmDelete, once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { mostrarNotificacion } from '../notice.ts'
import { closePanelOf } from '../table/open.ts'
import { selectedTable } from '../table-at-hand.ts'
import { cancelTable } from './cancel-table.ts'
import { mustWait } from './must-wait.ts'

/**
 * Both actions run through `atOpenTable`, which takes the selected table, stops while its payment
 * is under way, and closes the panel if the given ending answers true. Freeing leaves the work to
 * `freeTable` and supplies the question and the error message. Cancelling reads the bill first,
 * and hands over to `free` when part of it is already paid.
 */
export const liberarMesa = () => atOpenTable(free)

export const cancelarComanda = () => atOpenTable(cancel)

/** `end` answers whether the guests have gone: their panel closes then. */
async function atOpenTable(end: (table: Table) => Promise<boolean>) {
  const table = selectedTable()
  if (!table || mustWait(table)) return
  // The key names the seating, not the table, so the next guests at the same table have a key of
  // their own.
  const isOver = await once(`end-${table.sesion_actual_id}`, () => end(table))
  // Closes the panel of the table taken at the start, whatever has been selected during the wait.
  if (isOver) closePanelOf(table)
}

const free = (table: Table) =>
  freeTable(table, {
    isAgreed: bill => askToFree(tableLabel(table), bill),
    refused: ({ message }) => alert(`Error al liberar la mesa: ${message}`),
  })

/**
 * The bill picks the question. Two unsettled comandas get the warning with the sum pending; no
 * comandas and nothing paid, or comandas that are settled, get the mild one; no comandas but
 * something paid needs no question.
 */
const askToFree = async (number: string, { comandas, pendiente, pagado, saldada }: TableBill) =>
  // whoever has paid loses nothing
  (!comandas.length && pagado > 0) ||
  (comandas.length && !saldada
    ? confirmDelete(
        `⚠️ Mesa ${number} tiene ${comandas.length} comanda(s) sin cobrar por ${formatPrice(pendiente)}. ` +
          '¿Liberar igualmente? Las comandas se marcarán como CANCELADAS.',
        '🔓',
        'Liberar y cancelar comandas',
      )
    : agreesTo(
        `¿Liberar Mesa ${number}? La mesa quedará disponible para nuevos clientes.`,
        '🔓',
        'Liberar mesa',
      ))

/**
 * Answers true only when the service has ended. A declined question or an error gives false, and
 * the panel stays open.
 */
async function cancel(table: Table) {
  const { data: bill, error: unread } = await patiently(readBill(table))
  if (!bill) return refuse(unread.message)
  const number = tableLabel(table)
  // what was paid stays sold: such a table can only be freed of the rest
  if (isPartlyPaid(bill))
    return (await confirmDelete(partlyPaid(number), '💶', 'Liberar mesa')) && free(table)
  if (!(await confirmDelete(cancelQuestion(number), '🗑️', 'Cancelar Comanda'))) return false
  // Gets the bill that was read before the question, the same one that `isPartlyPaid` judged.
  const error = await cancelTable(table, bill)
  return error ? refuse(error.message) : true
}

/**
 * Returns false so that `cancel` can report and give its answer in one step.
 */
function refuse(reason: string) {
  mostrarNotificacion(`❌ Error al cancelar: ${reason}`, 'error', 6000)
  return false
}

/**
 * Either sign is enough: with `pagado_en_partes` at 0, one line out of three that has `pagado_el`
 * already makes the bill partly paid.
 */
const isPartlyPaid = ({ comandas, pagado_en_partes }: TableBill) =>
  pagado_en_partes > 0 || comandas.some(({ items }) => items.some(line => line.pagado_el))

const partlyPaid = (number: string) =>
  `La mesa ${number} ya ha pagado una parte, y su comanda no se puede cancelar entera.\n\n` +
  'Cobra el resto, o libera la mesa sin cobrarlo.'

const cancelQuestion = (number: string) =>
  `¿Cancelar toda la comanda de Mesa ${number}? Se eliminarán todos los pedidos no pagados y se liberará la mesa.`
