/** The figures of the sales: those of the chosen range, and those that need many months to say something. */
import type { Functions } from '../../../../domain/rows.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import { moneyOfSales } from '../../../shared/sales/panels.ts'
import { managedIds } from '../../restaurants/list.ts'
import { page } from '../../state.ts'
import { dashSubscribeLive, whenSold } from '../live.ts'

type Answer<Name extends keyof Functions> = Functions[Name]['answer'] extends (infer Row)[] ? Row : never

export const figures = {
  /** Null until they are read. They stay while the next ones are on their way. */
  sales: null as Answer<'cifras_ventas'> | null,
  /** Of which range they are. */
  range: '',
  today: null as Answer<'cifras_reparto'> | null,
  deliveries: null as Answer<'cifras_reparto'> | null,
  club: null as Answer<'cifras_club'> | null,
  hours: null as Answer<'ventas_por_hora'>[] | null,
  /** Why they could not be read: what changes with each sale, and what goes over years. */
  failures: { range: '', years: '' },
}

/** The ranges by their part of the address; "Semana" are the 7 days before today and today, "Mes" the 30 days. */
export const ranges: Record<string, string> = { '': 'Hoy', week: 'Semana', month: 'Mes' }

/** An address may be typed by hand. */
export const rangeOf = (tab: string) => (tab && tab in ranges ? tab : 'today')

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
