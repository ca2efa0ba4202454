/** Days as people write them on documents. */
import { fold } from './fold.ts'

const months = ['ene', 'feb', 'mar', 'abr', 'may', 'jun', 'jul', 'ago', 'sep', 'oct', 'nov', 'dic']
const inEnglish: Record<string, string> = { jan: 'ene', apr: 'abr', aug: 'ago', dec: 'dic' }

/** "31/12/2026", "31-12-26", "2026-12-31" and "31 de diciembre de 2026" as "2026-12-31"; null when there is no such day. */
export function writtenDay(text: string): string | null {
  const figures = fold(text).replace(/[a-z]{3,}/g, word => {
    const name = word.slice(0, 3)
    return String(months.indexOf(inEnglish[name] ?? name) + 1 || '')
  })
  const [, ...yearFirst] = /^\D*(\d{4})\D+(\d{1,2})\D+(\d{1,2})/.exec(figures) ?? []
  const [, ...dayFirst] = /\b(\d{1,2})\D+(\d{1,2})\D+(\d{4}|\d{2})\b/.exec(figures) ?? []
  // "12/31/2026" can only be meant one way
  if (Number(dayFirst[1]) > 12) dayFirst.unshift(...dayFirst.splice(1, 1))
  const [written = '', month, day] = yearFirst.length ? yearFirst : dayFirst.reverse()
  const year = written.length === 2 ? `20${written}` : written
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  return date.getUTCDate() === Number(day) && Number(month) <= 12 ? date.toISOString().slice(0, 10) : null
}
