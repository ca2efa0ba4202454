/** Which sales are looked at: by period, kind and words, one page of them at a time. */
import type { SalesMark, SalesPage } from '../../../../domain/sales/history.ts'
import { daysOf, type Period } from '../../../../domain/sales/periods.ts'
import { momentOf } from '../../../../domain/wall-clock.ts'
import { backendClient } from '../../../shared/backend/index.ts'
import { serviceTime } from '../../../shared/clock.ts'
import { redraw } from '../../../shared/draw.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import { loadRestaurant, restaurant } from '../../restaurant.ts'
import { managedIds } from '../../restaurants/list.ts'
import { everyRestaurant, page } from '../../state.ts'

const thisYear = new Date().getFullYear()

interface Turned {
  /** Null for the newest sales. */
  mark: SalesMark | null
  /** How many sales stand before it. */
  first: number
}
const newest: Turned[] = [{ mark: null, first: 0 }]

export const history = {
  period: 'all' as Period,
  year: thisYear,
  type: '',
  search: '',
  /** The pages that were turned to so far, the last of which is wanted. */
  turned: newest,
  /** Null until it is read. The shown page stays until the next one is here; `at` is its place. */
  shown: null as SalesPage | null,
  at: 0,
  isReading: false,
  failure: '',
}

export const years = Array.from({ length: Math.max(1, thisYear - 2022) }, (_, ago) => thisYear - ago)

export const periods: Record<Period, string> = {
  ...{ all: 'Todo', hoy: 'Hoy', semana: 'Semana', mes: 'Mes' },
  ...{ t1: 'T1', t2: 'T2', t3: 'T3', t4: 'T4', anio: 'Año' },
}

/** As a file says it of itself. */
export function periodLabel(period: Period, year = thisYear) {
  const whole = { all: 'Todo el historial', hoy: 'Hoy', semana: 'Esta semana', mes: 'Este mes' }
  return period in whole ? whole[period as keyof typeof whole] : `${periods[period]} ${year}`
}

/** The restaurant's day. Of several restaurants it is the device's. */
const today = () => momentOf(new Date(serviceTime()), restaurant.row?.zona_horaria).date

export const _getPeriodRange = (period: Period, year = thisYear) => daysOf(period, year || thisYear, today())

/** What the database is asked for. */
export function wanted() {
  const days = _getPeriodRange(history.period, history.year)
  return {
    ...{ p_locales: managedIds(), p_desde: days?.from, p_hasta: days?.to },
    ...{ p_tipo: history.type || undefined, p_texto: history.search.trim() || undefined },
  }
}

const load = oneAtATime(async () => {
  history.isReading = true
  redraw()
  if (!restaurant.row && page.adminLocalId !== everyRestaurant.id) await loadRestaurant()
  const { turned } = history
  const mark = turned.at(-1)?.mark
  const { data, error } = await backendClient.rpc('historial_ventas', {
    ...{ ...wanted(), p_antes_de: mark?.antes_de, p_id: mark?.id },
  })
  // somebody has turned on since, and is served next
  if (turned !== history.turned) return
  history.isReading = false
  history.failure = error?.message ?? ''
  if (data) Object.assign(history, { shown: data, at: turned.length - 1 })
  redraw()
})

/** From the newest on. */
export function dashRenderHistory() {
  history.turned = [...newest]
  return load()
}

export function look(changes: Partial<Pick<typeof history, 'period' | 'year' | 'type' | 'search'>>) {
  Object.assign(history, changes)
  redraw()
  return dashRenderHistory()
}

/** To older sales (1) or back to newer ones (-1). */
export function dashHistoryNav(step: number) {
  const { turned, shown, at } = history
  // a second tap, before the first has led anywhere
  if (turned.length - 1 !== at) return
  if (step < 0 && at) history.turned = turned.slice(0, -1)
  else if (step > 0 && shown?.sigue)
    history.turned = [...turned, { mark: shown.sigue, first: turned[at].first + shown.ventas.length }]
  else return
  return load()
}
