/** The charts and lists of the start page. Some say something only over many months; they name them. */
import { html } from 'lit-html'
import { amountIn } from '../../../shared/sales/money.ts'
import * as shared from '../../../shared/sales/panels.ts'
import { figures, money } from './data.ts'

/**
 * Hands the figures to the shared charts and cards, each with its title and, where the data spans
 * years, the words that say since when. The year is taken from the clock at each draw, so the
 * label moves on with the calendar.
 */
const since = () => `Desde enero de ${new Date().getFullYear() - 1}`

/** The hours in which restaurants sell. */
const hours = Array.from({ length: 17 }, (_, place) => place + 7)

/**
 * Mixes the chosen range with the hours gathered over years, hence the label. The hours run from 7
 * (place 0) to 23 (place 16).
 */
export const byHour = () => shared.byHour(figures.sales, figures.hours, hours, since())
export const byMethod = () => shared.byMethod(figures.sales, '% desglose del período')
export const topProducts = () => shared.topProducts('🏆 Top Productos', figures.sales)
export const topRiders = () => shared.topRiders('🛵 Top Repartidores', figures.deliveries, money(), since())

/**
 * Lines appear in the order in which the keys were written. Titles have to differ, since they are
 * keys of one object.
 */
const lines = (words: Record<string, unknown>) => html`
  <dl class="grid grid-cols-1 gap-3">${Object.entries(words).map(
    ([title, value]) => html`<div class="flex items-baseline justify-between gap-4">
      <dt class="shrink-0 opacity-75">${title}</dt>
      <dd class="money min-w-0 truncate text-xl">${value}</dd>
    </div>`,
  )}</dl>`

/**
 * The top rider is the first of the list as the database orders it; an empty list gives dashes.
 */
export const deliveriesToday = () =>
  shared.panel(
    '📦 Reparto hoy',
    '',
    lines({
      'Tiempo medio': `${figures.today?.minutos ?? '--'} min`,
      'Total entregas': figures.today?.entregas ?? 0,
      'Top repartidor': figures.today?.repartidores[0]?.nombre ?? '--',
    }),
  )

/**
 * The cashback also waits for the sales, because `money()` takes its currency from them. Zero
 * points show as 0, as the test is on the club's row and not on the number.
 */
export function club() {
  const { club, sales } = figures
  return shared.clubCards([
    {
      title: 'Nuevos en club',
      value: club?.nuevos ?? '—',
      line: `Total: ${club?.miembros ?? '—'} miembros · ${since()}`,
    },
    {
      title: 'Puntos activos',
      value: club ? club.puntos.toLocaleString('es') : '—',
      line: 'Puntos en circulacion',
    },
    {
      title: 'Cashback total',
      value: club && sales ? amountIn(money(), club.cashback) : '—',
      line: 'Saldo acumulado clientes',
    },
  ])
}
