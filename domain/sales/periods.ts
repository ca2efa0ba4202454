/** The periods by which an owner looks at sales, as days of the restaurant's calendar ("2026-12-31"). */

export type Period = 'all' | 'hoy' | 'semana' | 'mes' | 't1' | 't2' | 't3' | 't4' | 'anio'

export interface Days {
  from: string
  /** The first day that is no longer part of it. */
  to: string
}

const date = (year: number, month: number, day = 1) =>
  new Date(Date.UTC(year, month, day)).toISOString().slice(0, 10)

/** Nothing for "all". Only quarters and the year ask for the `year`. */
export function daysOf(period: Period, year: number, today: string): Days | null {
  const [thisYear, month, day] = today.split('-').map(Number)
  const monday = day - ((new Date(today).getUTCDay() + 6) % 7)
  const quarter = Number(period.slice(1)) * 3
  switch (period) {
    case 'all':
      return null
    case 'hoy':
      return { from: today, to: dayAfter(today) }
    case 'semana':
      return { from: date(thisYear, month - 1, monday), to: date(thisYear, month - 1, monday + 7) }
    case 'mes':
      return { from: date(thisYear, month - 1), to: date(thisYear, month) }
    case 'anio':
      return { from: date(year, 0), to: date(year + 1, 0) }
    default:
      return { from: date(year, quarter - 3), to: date(year, quarter) }
  }
}

export function dayAfter(day: string) {
  const [year, month, number] = day.split('-').map(Number)
  return date(year, month - 1, number + 1)
}
