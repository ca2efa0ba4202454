/** Which sales are looked at: by period, kind and words. */
import { daysOf, type Period } from '../../../../domain/sales/periods.ts'
import { redraw } from '../../../shared/draw.ts'
import { salesPages } from '../../../shared/sales/pages.ts'
import { loadRestaurant, restaurant } from '../../restaurant.ts'
import { managedIds } from '../../restaurants/list.ts'
import { everyRestaurant, page } from '../../state.ts'
import { today } from '../../today.ts'

/**
 * Keeps the filters of the sales history in `wish` and turns them into what the database takes.
 * `lookFor` changes them and starts again from the newest sale; the paged reading and the export
 * both go through `wanted`, so a file holds the period on the screen. The current year is fixed
 * when the module loads.
 */
const thisYear = new Date().getFullYear()

export const wish = {
  period: 'all' as Period,
  year: thisYear,
  type: '',
  search: '',
}

/**
 * In 2025 the length is 3: 2025, 2024 and 2023. The current year is offered in any case.
 */
export const years = Array.from({ length: Math.max(1, thisYear - 2022) }, (_, ago) => thisYear - ago)

export const periods: Record<Period, string> = {
  all: 'Todo',
  hoy: 'Hoy',
  semana: 'Semana',
  mes: 'Mes',
  t1: 'T1',
  t2: 'T2',
  t3: 'T3',
  t4: 'T4',
  anio: 'Año',
}

/** As a file says it of itself. */
export function periodLabel(period: Period, year = thisYear) {
  // These four are named without a year; the others get one, as in "T2 2024".
  const whole = { all: 'Todo el historial', hoy: 'Hoy', semana: 'Esta semana', mes: 'Este mes' }
  return period in whole ? whole[period as keyof typeof whole] : `${periods[period]} ${year}`
}

/**
 * The default covers only undefined, the `||` also 0 and NaN.
 */
export const _getPeriodRange = (period: Period, year = thisYear) => daysOf(period, year || thisYear, today())

/** The filters, as the database takes them. */
export function wanted() {
  const days = _getPeriodRange(wish.period, wish.year)
  return {
    p_locales: managedIds(),
    p_desde: days?.from,
    p_hasta: days?.to,
    p_tipo: wish.type || undefined,
    p_texto: wish.search.trim() || undefined,
  }
}

export const history = salesPages(async () => {
  // A single restaurant's row has to be there before its sales are read; with all of them chosen
  // there is no one row to load.
  if (!restaurant.row && page.adminLocalId !== everyRestaurant.id) await loadRestaurant()
  return wanted()
})

export const dashRenderHistory = history.fromNewest
export const dashHistoryNav = history.turn

export function lookFor(changes: Partial<typeof wish>) {
  Object.assign(wish, changes)
  // Shows the pressed filter at once, before the answer comes.
  redraw()
  return dashRenderHistory()
}
