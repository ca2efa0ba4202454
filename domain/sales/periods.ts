/** The periods by which an owner looks at sales, as days of the restaurant's calendar ("2026-12-31"). */
import { daysAfter, monthsAfter } from '../calendar.ts'

export type Period = 'all' | 'hoy' | 'semana' | 'mes' | 't1' | 't2' | 't3' | 't4' | 'anio'

export interface Days {
  from: string
  /** The first day that is no longer part of it. */
  to: string
}

/** So many months from the first day of one on. */
const months = (first: string, count: number): Days => ({
  from: `${first}-01`,
  to: `${monthsAfter(first, count)}-01`,
})

/** Nothing for "all". Only quarters and the year ask for the `year`. */
export function daysOf(period: Period, year: number, today: string): Days | null {
  const monday = daysAfter(today, -((new Date(today).getUTCDay() + 6) % 7))
  switch (period) {
    case 'all':
      return null
    case 'hoy':
      return { from: today, to: daysAfter(today, 1) }
    case 'semana':
      return { from: monday, to: daysAfter(monday, 7) }
    case 'mes':
      return months(today.slice(0, 7), 1)
    case 'anio':
      return months(`${year}-01`, 12)
    default:
      return months(monthsAfter(`${year}-01`, Number(period.slice(1)) * 3 - 3), 3)
  }
}
