/** Line charts of the money counted at the closings of a month and of a year. */
import { html } from 'lit-html'
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { publish } from '../../../shared/handlers.ts'
import { iconButton } from '../../../shared/icon.ts'
import { oneAtATime } from '../../../shared/one-at-a-time.ts'
import { chart } from '../../../shared/sales/charts.ts'
import { managedIds } from '../../restaurants/list.ts'
import { today } from '../../today.ts'
import { money } from '../figures/data.ts'

/** Months or years back from now, and the points that were read for the shown one. */
const month = { offset: 0, shown: 0, values: null as number[] | null }
/**
 * `offset` is the year asked for, and `shown` the one that `values` belong to. They differ while a
 * read is under way, and -1 means last year.
 */
const year = { offset: 0, shown: 0, values: null as number[] | null }

/**
 * The month counts from 0 and may lie outside the year, as `Date.UTC` carries it over: `day(2024,
 * 12)` is "2025-01-01" and `day(2024, -1)` is "2023-12-01". Working in UTC keeps `toISOString`
 * from slipping to the day before.
 */
const day = (year: number, month: number) => new Date(Date.UTC(year, month, 1)).toISOString().slice(0, 10)

function partsOfToday() {
  const [year, month, day] = today().split('-').map(Number)
  // Lowers the month by one to suit `day` and `Date.UTC`: "2024-03-15" becomes 2024, 2 and 15.
  return { year, month: month - 1, day }
}

const closed = (from: string, to: string, by: 'day' | 'month') =>
  backendClient.rpc('ventas_cerradas', { p_locales: managedIds(), p_desde: from, p_hasta: to, p_por: by })

const renderCierreMonthChart = oneAtATime(async () => {
  // Held before the wait, because a tap on an arrow may move `month.offset` before the answer
  // comes. The points must be noted under the month that was asked for.
  const { offset } = month
  const now = partsOfToday()
  const [from, to] = [day(now.year, now.month + offset), day(now.year, now.month + offset + 1)]
  const { data } = await closed(from, to, 'day')
  // `to` is the first day of the next month, so the difference is the length of this one: from
  // "2024-02-01" to "2024-03-01" makes 29. Both are read as UTC midnights, so no clock change gets
  // in between.
  const days = Math.round((Date.parse(to) - Date.parse(from)) / 86_400_000)
  // Without data the old points and their `shown` stay together, so the label still fits the line.
  // The day begins at place 8 of a date such as "2024-02-09".
  if (data) Object.assign(month, { shown: offset, values: points(data, days, 8) })
  redraw()
})

const renderCierreYearChart = oneAtATime(async () => {
  const { offset } = year
  const from = partsOfToday().year + offset
  const { data } = await closed(day(from, 0), day(from + 1, 0), 'month')
  // Twelve points, one for each month, whose number begins at place 5: "2024-03-01" gives 3 and
  // fills the third point. A month without a sum gets 0.
  if (data) Object.assign(year, { shown: offset, values: points(data, 12, 5) })
  redraw()
})

/** A point for each day or month; its number begins at this place of the date. */
const points = (sums: { dia: string; importe: number }[], count: number, place: number) =>
  Array.from(
    { length: count },
    (_, index) => sums.find(({ dia }) => Number(dia.slice(place, place + 2)) === index + 1)?.importe ?? 0,
  )

export const loadCierreCharts = () => Promise.all([renderCierreMonthChart(), renderCierreYearChart()])

function cierresChartMonthNav(step: number) {
  // Counts from what was asked for and not from what is shown, so two quick taps go back two
  // months even if the first has not been read yet.
  month.offset += step
  return renderCierreMonthChart()
}

function cierresChartYearNav(step: number) {
  year.offset += step
  return renderCierreYearChart()
}

publish({ cierresChartMonthNav, cierresChartYearNav })

// ---------------------------------------------------------------- drawing

const months = ['En', 'Feb', 'Mar', 'Abr', 'May', 'Jun', 'Jul', 'Ago', 'Sep', 'Oct', 'Nov', 'Dic']

export function closingCharts() {
  // euros and pesos add up to nothing
  if (money().simbolo === null) return html``
  const now = partsOfToday()
  // Uses `shown` and not `offset`, so the title changes together with the line and not before it.
  // The label is written in UTC too; in a zone west of it, midnight on the 1st would still fall in
  // the month before.
  const shownMonth = new Date(Date.UTC(now.year, now.month + month.shown, 1))
  const monthLabel = shownMonth.toLocaleDateString('es-ES', {
    month: 'long',
    year: 'numeric',
    timeZone: 'UTC',
  })
  // The present month ends at today and the present year at this month. For others, 31 and 12 are
  // upper limits: `slice` stops by itself at the end of a shorter month.
  return html`<div class="mt-4 grid gap-3 lg:grid-cols-2 lg:gap-4">
    ${panel({
      title: 'Ventas del mes (cierres)',
      line: 'Ingresos diarios según cierres de caja',
      period: monthLabel,
      turn: cierresChartMonthNav,
      values: month.values,
      until: month.shown ? 31 : now.day,
      name: String,
    })}
    ${panel({
      title: 'Ventas del año (cierres)',
      line: 'Total mensual según cierres de caja',
      period: String(now.year + year.shown),
      turn: cierresChartYearNav,
      values: year.values,
      until: year.shown ? 12 : now.month + 1,
      name: place => months[place - 1],
    })}
  </div>`
}

interface Panel {
  title: string
  line: string
  /** Which month or year is shown. */
  period: string
  turn: (step: number) => unknown
  /** Null until they are read. */
  values: number[] | null
  /** Where the line ends: what is still to come has sold nothing yet. */
  until: number
  /** The label below a point; the first one has the place 1. */
  name: (place: number) => string
}

/**
 * Tells three cases apart: nothing while the points are unread, a sentence when they are all 0,
 * and otherwise the chart. The labels cover the whole period while the values stop at `until`: on
 * the 15th of a month with 30 days there are 30 labels and 15 points.
 */
const panel = ({ title, line, period, turn, values, until, name }: Panel) => html`
  <section class="card min-w-0 gap-3 bg-base-100 p-4 lg:p-5">
    <div class="flex flex-wrap items-center gap-x-2">
      <div class="min-w-0 flex-1 basis-52">
        <h2 class="text-lg font-semibold">${title}</h2>
        <p class="text-sm opacity-75">${line}</p>
      </div>
      <div class="-mr-2 flex items-center" data-every-tap>
        ${iconButton('chevron_left', 'Antes', () => turn(-1))}
        <span class="min-w-24 text-center text-sm font-medium" aria-live="polite">${period}</span>
        ${iconButton('chevron_right', 'Después', () => turn(1))}
      </div>
    </div>
    <div class="relative h-56">${
      !values
        ? ''
        : values.some(Boolean)
          ? chart({
              kind: 'line',
              title,
              labels: values.map((_, place) => name(place + 1)),
              values: values.slice(0, until),
              money: money(),
            })
          : html`<p class="grid h-full place-items-center opacity-75">Sin cierres en este periodo</p>`
    }</div>
  </section>`
