/** Quarters of the tax year, and the days of the calendar ("2026-12-31") that belong to them. */

/** The quarter, 1 to 4, of a day. */
export const quarterOf = (day: string) => Math.ceil(Number(day.slice(5, 7)) / 3)

/** The first and the last day of a quarter. */
export function quarterRange(year: number, quarter: number) {
  const date = (month: number, day: number) => new Date(Date.UTC(year, month, day)).toISOString().slice(0, 10)
  return { from: date(quarter * 3 - 3, 1), to: date(quarter * 3, 0) }
}
