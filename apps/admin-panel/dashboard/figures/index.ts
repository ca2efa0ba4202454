/** The restaurant's sales at a glance: the first thing that an owner sees in the morning. */
import { html, nothing } from 'lit-html'
import { tabs } from '../../../shared/kit/index.ts'
import { notRead, rangeOf, ranges } from '../../../shared/sales/figures.ts'
import { heading } from '../../heading.ts'
import { cards } from './cards.ts'
import { figures, loadDashboard } from './data.ts'
import { byHour, byMethod, club, deliveriesToday, topProducts, topRiders } from './panels.ts'

/**
 * Draws the top of the start page: the heading with its range tabs and live badge, then cards,
 * charts and club. Both functions get the chosen tab and read the rest from `figures`, which
 * `loadDashboard` fills. A failure turns the badge and adds a notice, while the last figures read
 * stay in view.
 */
export const figuresHeading = (range: string) =>
  heading(
    'Dashboard General',
    'Resumen en tiempo real del restaurante.',
    html`<div class="flex items-center gap-3">
      ${tabs('dashboard', ranges, range)}
      <span class="badge badge-ghost gap-2">${
        failure()
          ? html`<span class="status status-warning"></span> Sin datos nuevos`
          : html`<span class="status status-success"></span> En vivo`
      }</span>
    </div>`,
  )

export function figuresPanel(range: string) {
  // Until the new range has arrived the cards still show the old one, and are dimmed for it.
  // Before the first read there is nothing outdated to dim.
  const isOther = figures.sales !== null && figures.range !== rangeOf(range)
  return html`
    ${failure() ? notRead({ failure: failure(), range: figures.range, retry: loadDashboard }) : nothing}
    <div class="grid gap-3 lg:gap-4">
      <div class="transition-opacity ${isOther ? 'opacity-60' : ''}" aria-busy=${isOther}>${cards()}</div>
      <div class="grid items-stretch gap-3 lg:grid-cols-3 lg:gap-4">
        ${byHour()} ${byMethod()} ${topProducts()} ${deliveriesToday()} ${topRiders()}
      </div>
      ${club()}
    </div>`
}

/**
 * One message at a time, the range's before the years'; an empty string means none.
 */
const failure = () => figures.failures.range || figures.failures.years
