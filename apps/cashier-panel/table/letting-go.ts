/** Charging all that a table owes lets its guests go: the cashier hears before what would be left behind. */
import { html } from 'lit-html'
import { leftBehind } from '../../../domain/orders/still-to-come.ts'
import type { TableBill } from '../../../domain/orders/table-bill.ts'
import { readBill } from '../../shared/dining-room/free-table.ts'
import { dishList } from '../../shared/dining-room/named-dishes.ts'
import type { Checkout } from '../payment/checkout.ts'
import { ask } from '../question.ts'

/** Guests fill their carts without a word to the till, so it asks anew; a slow line keeps nobody from paying. */
const patience = 700

export async function mayBeLetGo(bill: TableBill, { table, amount, pays }: Checkout) {
  if (!bill.comandas.length || (pays.kind !== 'whole' && amount < bill.pendiente)) return true
  const asked = readBill(table).then(({ data }) => data)
  const now = await Promise.race([asked, new Promise<null>(done => setTimeout(done, patience, null))])
  const left = leftBehind(now ?? bill)
  if (!left.length) return true
  const words = html`${dishList(left)}<span class="mt-3 block">Al cobrar, la mesa queda libre.</span>`
  return (await ask('Aún falta por servir', words, 'Cobrar igualmente')) === true
}
