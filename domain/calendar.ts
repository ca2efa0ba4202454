/** Days, "2027-01-31", and months, "2027-01": from one to another, and how they are called. */

const utc = (day: string) => new Date(`${day}T00:00Z`)
const dayOf = (date: Date) => date.toISOString().slice(0, 10)

export function daysAfter(day: string, days: number) {
  const date = utc(day)
  date.setUTCDate(date.getUTCDate() + days)
  return dayOf(date)
}

export function monthsAfter(month: string, months: number) {
  const date = utc(`${month}-01`)
  date.setUTCMonth(date.getUTCMonth() + months)
  return dayOf(date).slice(0, 7)
}

/** The days of a month, and those of the month before that fill its first week, from Monday on. */
export function daysOfMonth(month: string) {
  const first = `${month}-01`
  const before = (utc(first).getUTCDay() + 6) % 7
  const length = utc(daysAfter(`${monthsAfter(month, 1)}-01`, -1)).getUTCDate()
  return {
    before: Array.from({ length: before }, (_, day) => daysAfter(first, day - before)),
    days: Array.from({ length }, (_, day) => daysAfter(first, day)),
  }
}

// ---------------------------------------------------------------- as they are written

/** "1/7/2027" */
export const shortDate = (day: string) => day.split('-').map(Number).reverse().join('/')

/** "01/07/2027": those of a list stand in line. */
export const fullDate = (day: string) => day.split('-').reverse().join('/')

const months = [
  'Enero',
  'Febrero',
  'Marzo',
  'Abril',
  'Mayo',
  'Junio',
  'Julio',
  'Agosto',
  'Septiembre',
  'Octubre',
  'Noviembre',
  'Diciembre',
]

/** "Enero 2027" */
export const monthInWords = (month: string) => `${months[Number(month.slice(5)) - 1]} ${month.slice(0, 4)}`

const inWords = new Intl.DateTimeFormat('es-ES', {
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  timeZone: 'UTC',
})

/** "viernes, 1 de enero" */
export const dayInWords = (day: string) => inWords.format(utc(day))
