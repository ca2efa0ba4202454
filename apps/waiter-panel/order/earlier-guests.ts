/** Dishes that earlier guests of a table have paid and not got yet. They still go out, though the table is free or has other guests. */
import { html, nothing } from 'lit-html'
import { nextHeldCourse } from '../../../domain/orders/kitchen-steps.ts'
import { isStillBrought, orders, ordersOfEarlierGuests } from '../../shared/dining-room/live.ts'
import type { Order } from '../../shared/dining-room/records.ts'
import { once } from '../../shared/kit/index.ts'
import { stepOn } from '../../shared/take-step.ts'
import { selectedTable } from '../table-at-hand.ts'
import { courseButton } from './course-button.ts'
import { watchForPaper } from './paper.ts'
import { linesOf, sentRow } from './sent-lines.ts'

/** Their dessert can be chosen here, and a course released. */
export function earlierGuests() {
  const table = selectedTable()
  const sent = table ? ordersOfEarlierGuests(table) : []
  const awaited = linesOf(sent).filter(({ order, line }) => isStillBrought(order, line))
  if (!awaited.length) return nothing
  const course = nextHeldCourse(sent.flatMap(({ items }) => items))
  return html`<section aria-label="Cuenta anterior">
    <h3 class="sticky top-0 z-1 bg-base-200 px-3 py-1 font-sans text-xs font-semibold">
      De la cuenta anterior, ya pagada
    </h3>
    ${
      course === undefined
        ? nothing
        : html`<div class="p-2">${courseButton(course, 'releasing-paid', () => release(sent, course))}</div>`
    }
    <ul class="divide-y divide-base-200">${awaited.map(sentRow)}</ul>
  </section>`
}

const release = (sent: Order[], pase: number) =>
  once('releasing-paid', async () => {
    const ids = sent.map(({ id }) => id)
    const { error } = await stepOn(orders, ids, { que: 'marchar', pase })
    if (error) return alert(`Error: ${error.message}`)
    watchForPaper(sent[0].mesa_id)
  })
