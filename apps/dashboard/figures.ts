/** The figures of the chosen range, at a glance. */
import { html } from 'lit-html'
import { amountIn } from '../shared/sales/money.ts'
import {
  byHour,
  byMethod,
  clubCards,
  figureCards,
  moneyOfSales,
  topProducts,
  topRiders,
} from '../shared/sales/panels.ts'
import { live } from './data.ts'
import { page } from './state.ts'

/**
 * Undefined gives a dash, as before the first reading, while 0 is written as an amount. The
 * currency comes from the sales, whichever figure is being written.
 */
const amount = (value: number | undefined) =>
  value === undefined ? '—' : amountIn(moneyOfSales(live.sales), value)

/** 7h to 24h, before them the hours after midnight in which something was sold. */
function hours() {
  // With 13, 1 and 0 read, this keeps 1 and 0, and the chart gets 0, 1 and then 7 to 24. While
  // live.hours is null it gets just the eighteen fixed hours.
  const late = (live.hours ?? []).map(({ hora }) => hora).filter(hour => hour < 7)
  return [
    ...late.toSorted((one, other) => one - other),
    ...Array.from({ length: 18 }, (_, place) => place + 7),
  ]
}

/**
 * After a change of range the old figures stay, faded, until loadFigures sets live.range to the
 * new one. On the first reading live.range is still empty, so the block is busy but not faded.
 */
export const figures = () => html`
  <div
    class="grid gap-3 transition-opacity lg:gap-4 ${live.range && live.range !== page.range ? 'opacity-60' : ''}"
    aria-busy=${live.range !== page.range}
  >
    ${keyFigures()}
    <div class="grid items-stretch gap-3 lg:grid-cols-3 lg:gap-4">
      ${byHour(live.sales, live.hours, hours())} ${byMethod(live.sales, '% desglose')}
    </div>
    ${serviceFigures()}
    <div class="grid items-stretch gap-3 lg:grid-cols-2 lg:gap-4">
      ${topProducts('🏆 Top productos', live.sales)}
      ${topRiders('🛵 Top repartidores', live.deliveries, moneyOfSales(live.sales))}
    </div>
    <h2 class="mt-4 text-xl font-bold">Club de fidelización</h2>
    ${club()}
  </div>`

/**
 * A count of 0 is shown as 0, save for the diners: there `||` turns 0 into a dash as well.
 */
function keyFigures() {
  const { sales, service } = live
  return figureCards([
    { title: 'Ventas', value: amount(sales?.ventas), line: 'Total cobrado', isMain: true },
    {
      title: 'Comandas',
      value: sales?.comandas ?? '—',
      line: `Ticket medio: ${amount(sales?.ticket_medio)}`,
    },
    { title: 'Take away', value: sales?.llevar ?? '—', line: amount(sales?.llevar_importe) },
    { title: 'Delivery', value: sales?.domicilio ?? '—', line: amount(sales?.domicilio_importe) },
    { title: 'Pax', value: sales?.comensales || '—', line: 'Comensales' },
    { title: 'Mesas activas', value: service?.mesas ?? '—', line: 'Ahora mismo', isMain: true },
  ])
}

/**
 * A mean of 12 becomes "~12 min". Null, undefined and 0 all become "--".
 */
const minutes = (mean: number | null | undefined) => (mean ? `~${mean} min` : '--')

const serviceFigures = () =>
  figureCards([
    { title: 'Min. cocina', value: minutes(live.sales?.minutos_cocina), line: 'Tiempo medio' },
    { title: 'Min. entrega', value: minutes(live.deliveries?.minutos), line: 'Tiempo medio' },
    { title: 'Cancelaciones', value: live.service?.cancelaciones ?? '—', line: 'Del período' },
    { title: 'Descuentos', value: live.service?.descuentos ?? '—', line: 'Ventas con descuento' },
  ])

/**
 * The cashback is an amount and takes its currency from the sales, so it stays a dash until those
 * are read too. Points are a plain number in Spanish notation: 12345 becomes "12.345".
 */
function club() {
  const { club, sales } = live
  return clubCards([
    {
      title: 'Nuevos miembros',
      value: club?.nuevos ?? '—',
      line: `Total registrados: ${club?.miembros ?? '—'}`,
    },
    {
      title: 'Puntos activos',
      value: club ? club.puntos.toLocaleString('es') : '—',
      line: 'Puntos en circulación',
    },
    { title: 'Cashback', value: amount(sales ? club?.cashback : undefined), line: 'Saldo total en clientes' },
  ])
}
