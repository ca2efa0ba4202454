/** Charging all that a table owes lets its guests go: the cashier hears before what would be left behind. */
import { leftBehind } from '../../../domain/orders/still-to-come.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { readBill } from '../../shared/dining-room/free-table.ts'
import type { Checkout } from '../payment/checkout.ts'
import { ask } from '../question.ts'

/** Guests fill their carts without a word to the till, so it asks anew; a slow line keeps nobody from paying. */
const patience = 700

export async function mayBeLetGo(bill: TableBill, { table, amount, pays }: Checkout) {
  if (!bill.comandas.length || (pays.kind !== 'whole' && amount < bill.pendiente)) return true
  const asked = readBill(table).then(({ data }) => data)
  const now = await Promise.race([asked, new Promise<null>(done => setTimeout(done, patience, null))])
  const left = leftBehind(now ?? bill)
  return (
    !left ||
    (await ask('Aún falta por servir', `${left}. Al cobrar, la mesa queda libre.`, 'Cobrar igualmente')) ===
      true
  )
}
