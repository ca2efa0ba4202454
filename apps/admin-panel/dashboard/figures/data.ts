/** The figures of the sales: those of the chosen range, and those that need many months to say something. */
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import { type Figures, rangeOf } from '../../../shared/sales/figures.ts'
import { moneyOfSales } from '../../../shared/sales/panels.ts'
import { managedIds } from '../../restaurants/list.ts'
import { page } from '../../state.ts'
import { dashSubscribeLive, whenSold } from '../live.ts'

export const figures = {
  /** Null until they are read. They stay while the next ones are on their way. */
  sales: null as Figures<'cifras_ventas'> | null,
  /** Of which range they are. */
  range: '',
  today: null as Figures<'cifras_reparto'> | null,
  deliveries: null as Figures<'cifras_reparto'> | null,
  club: null as Figures<'cifras_club'> | null,
  hours: null as Figures<'ventas_por_hora'>[] | null,
  /** Why they could not be read: what changes with each sale, and what goes over years. */
  failures: { range: '', years: '' },
}

export const money = () => moneyOfSales(figures.sales)

const of = (p_rango: string) => ({ p_locales: managedIds(), p_rango })

export const loadSales = oneAtATime(async () => {
  const range = rangeOf(page.tab)
  const [sales, today, club] = await Promise.all([
    backendClient.rpc('cifras_ventas', of(range)),
    backendClient.rpc('cifras_reparto', of('today')),
    backendClient.rpc('cifras_club', of('years')),
  ])
  figures.failures.range = (sales.error ?? today.error ?? club.error)?.message ?? ''
  if (sales.data) Object.assign(figures, { sales: sales.data[0], range })
  if (today.data) figures.today = today.data[0]
  if (club.data) figures.club = club.data[0]
  redraw()
})

/** Since January of last year. A sale more changes little in them: they are read when the view is opened. */
const loadYears = oneAtATime(async () => {
  const [hours, deliveries] = await Promise.all([
    backendClient.rpc('ventas_por_hora', of('years')),
    backendClient.rpc('cifras_reparto', of('years')),
  ])
  figures.failures.years = (hours.error ?? deliveries.error)?.message ?? ''
  if (hours.data) figures.hours = hours.data
  if (deliveries.data) figures.deliveries = deliveries.data[0]
  redraw()
})

whenSold(loadSales)

export function loadDashboard() {
  dashSubscribeLive()
  return Promise.all([loadSales(), loadYears()])
}
