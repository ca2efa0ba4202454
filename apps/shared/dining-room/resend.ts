/** The kitchen has lost its tickets: what is still to be cooked at a table comes out once more, all of its orders on one. */
import { isToBeCooked } from '../../../domain/orders/paper.ts'
import { patiently, type ToastKind } from '../toast.ts'
import { paidOrdersOf, unpaidOrdersOf } from './live.ts'
import { type Printing, printOrders } from './print-order.ts'
import { printsForKitchen } from './printers.ts'
import type { Table } from './records.ts'

/**
 * The caller words the empty and the successful case and decides how messages are shown; the other
 * outcomes take their words from `problems`.
 */
interface Words {
  nothingSent: string
  done: string
  say: (words: string, kind: ToastKind, milliseconds?: number) => void
}

export async function resendOrders(table: Table, { nothingSent, done, say }: Words) {
  // Paid orders count too, since a dish can be paid for before it is cooked. One line still to be
  // cooked is enough to take in its whole order.
  const toCook = [...unpaidOrdersOf(table), ...paidOrdersOf(table)].filter(({ items }) =>
    items.some(isToBeCooked),
  )
  if (!toCook.length) return say(nothingSent, 'warning')
  if (!printsForKitchen()) return say('⚠️ Sin impresora de cocina configurada.', 'warning')
  const ids = toCook.map(({ id }) => id)
  const outcome = await patiently(printOrders(ids, 'otra_vez'), {
    words: '🔄 Reenviando comanda a cocina...',
    after: 0,
  })
  if (outcome === 'printed') say(done, 'success')
  else say(problems[outcome], 'warning', 5000)
}

/**
 * The type demands words for each outcome except 'printed', so a new kind of `Printing` does not
 * compile until it has its message here.
 */
const problems: Record<Exclude<Printing, 'printed'>, string> = {
  none: '⚠️ La comanda ya se está imprimiendo en otra caja.',
  doubt: '⚠️ La impresora no ha contestado: mira si ha salido el ticket.',
  failed: '❌ Error al reenviar. Verifica la impresora.',
}
