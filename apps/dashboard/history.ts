/** The orders of the range one by one: first those that are still to be paid, then the sales, newest first. */
import { html } from 'lit-html'
import { fold } from '../../domain/fold.ts'
import type { Sale } from '../../domain/sales/history.ts'
import { redraw } from '../shared/draw.ts'
import { icon } from '../shared/icon.ts'
import { tabButtons } from '../shared/kit/tab-buttons.ts'
import { salesSearch, saleTypes } from '../shared/sales/filters.ts'
import { salesList } from '../shared/sales/list.ts'
import { amountIn } from '../shared/sales/money.ts'
import { pagedSales, salesCount } from '../shared/sales/pages.ts'
import { moneyOfSales } from '../shared/sales/panels.ts'
import { history, live, wish } from './data.ts'

/**
 * Kept under this name so that main.ts can publish it next to filterType.
 */
export const historyPage = history.turn

/**
 * The type is set before the reading starts, since the query in data.ts takes it from wish. The
 * redraw in between lets the buttons and the unpaid orders follow at once, without waiting for the
 * answer.
 */
export function filterType(type: string) {
  wish.type = type
  redraw()
  return history.fromNewest()
}

/**
 * One wish narrows both lists: the paged sales through the query in data.ts, the unpaid orders
 * here in the browser through unpaid().
 */
export const historyPanel = () => html`
  <section class="card mt-4 scroll-mt-20 bg-base-100">
    <div class="flex flex-wrap items-center gap-3 p-4">
      <h2 class="flex-1 text-xl font-bold whitespace-nowrap">Historial de comandas ${salesCount(history)}</h2>
      ${salesSearch(wish, {
        label: 'Buscar comandas',
        placeholder: 'Buscar mesa, total...',
        find: history.fromNewest,
      })}
      ${tabButtons('Tipo de comanda', saleTypes, wish.type as keyof typeof saleTypes, filterType)}
    </div>
    ${pagedSales(history, { before: unpaid() })}
  </section>`

/** Folded: in the middle of the service they are many. */
function unpaid() {
  // A comma between two digits becomes a point, so "12,50" is looked for as "12.50". An empty
  // search is contained in every text and leaves all orders in.
  const words = fold(wish.search.trim()).replace(/(\d),(\d)/, '$1.$2')
  const open = (live.service?.pendientes ?? []).filter(
    order => (!wish.type || order.tipo === wish.type) && textOf(order).includes(words),
  )
  if (!open.length) return undefined
  // Count and sum cover the filtered orders only, so they change with the type and the search.
  const sum = open.reduce((sum, { importe }) => sum + importe, 0)
  return html`<details class="border-t border-base-300">
    <summary class="flex min-h-14 cursor-pointer items-center gap-3 px-4 hover:bg-base-200">
      ${icon('expand_more', 'opacity-60')}
      <span class="flex-1">Pendientes de cobro <span class="opacity-75">(${open.length})</span></span>
      <span class="money">${amountIn(moneyOfSales(live.sales), sum)}</span>
    </summary>
    ${salesList(open)}
  </details>`
}

/**
 * A table 4 is found as "mesa 4". Fields that are null or undefined join as empty text. The rest
 * of the sale goes to amountIn, so an order can be found by its amount as well.
 */
const textOf = ({ numero_mesa, cliente, cajero, tipo, ...sale }: Sale) =>
  fold([numero_mesa && `mesa ${numero_mesa}`, cliente, cajero, tipo, amountIn(sale, sale.importe)].join(' '))
