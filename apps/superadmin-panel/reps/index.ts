/** The sales reps: who they are, what they have sold, and what they are paid. */
import { html, nothing } from 'lit-html'
import { sumMoney } from '../../../domain/money.ts'
import { figureCard } from '../../shared/console/figure-card.ts'
import type { ConsoleView } from '../../shared/console/index.ts'
import { euros } from '../../shared/console/written.ts'
import { listView, searchField } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { reps } from '../reps-list.ts'
import { book, loadComerciales, salesFigures } from './data.ts'
import { newRep } from './new-rep.ts'
import { repCard } from './rep-card.ts'
import { saleForm } from './sale.ts'
import { loadSetups, setUpCard } from './set-ups.ts'
import { settlementCard } from './settlements.ts'

export const comerciales: ConsoleView = {
  key: 'comerciales',
  label: 'Comerciales',
  short: 'Comerciales',
  title: 'Comerciales',
  sign: 'handshake',
  // The two loads do not wait for each other. The first also fills `reps`, from which the cards
  // and the totals are drawn.
  open: () => Promise.all([loadComerciales(), loadSetups()]),
  // The notice above the totals appears when some of the reads failed, and its retry reads
  // everything about the reps again. The search field comes only with the thirteenth rep, as
  // twelve fit on one page of the list.
  draw: () => html`<div class="grid gap-6">
    ${notRead('Faltan algunas cifras.', book.failure, loadComerciales, { look: '' })}
    ${figures()} ${newRep()}
    <section class="grid gap-3">
      <div class="flex flex-wrap items-center justify-between gap-3">
        <h2 class="text-xl font-bold">Todos los Comerciales</h2>
        ${(reps.rows?.length ?? 0) > 12 ? searchField(reps, 'Buscar comercial...') : nothing}
      </div>
      ${listView(reps, {
        draw: repCard,
        look: 'grid gap-4 md:grid-cols-2 xl:grid-cols-3',
        skeleton: 'h-72',
        empty: 'Sin comerciales. Crea el primero arriba.',
        sign: 'handshake',
      })}
    </section>
    ${saleForm()} ${setUpCard()} ${settlementCard()}
  </div>`,
}

/**
 * Totals over all the reps that were read, whatever is being searched for or shown on the page.
 * Until the rows are there each card has a dash instead of a misleading zero.
 */
function figures() {
  // Joins what was computed from the sales with the month's commission, which comes ready with the
  // rep's row.
  const all = reps.rows?.map(rep => ({ ...salesFigures(rep), commission: rep.comision_mes }))
  // Adds up one field over the reps: with 3 and 2 active restaurants, `sum('active')` is 5.
  const sum = (of: 'active' | 'monthly' | 'commission') => sumMoney((all ?? []).map(figures => figures[of]))
  return html`<div class="grid grid-cols-2 gap-3 lg:grid-cols-4 lg:gap-4">
    ${figureCard('Comerciales', all?.length ?? '—')}
    ${figureCard('Restaurantes activos', all ? sum('active') : '—')}
    ${figureCard('MRR total aportado', all ? euros(sum('monthly'), 0) : '—')}
    ${figureCard('Comisiones del mes', all ? euros(sum('commission'), 0) : '—')}
  </div>`
}
