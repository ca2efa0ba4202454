/** Amounts and times as tickets print them. */

export const amount = (value: number, symbol: string, decimals = 2) => `${value.toFixed(decimals)}${symbol}`

export const capitals = (text: string) => text.toLocaleUpperCase('es')

/** "4/5/2026, 13:05:00", by the device's clock unless another one is named. */
export const dateAndTime = (now: Date, timeZone?: string) => now.toLocaleString('es-ES', { timeZone })

/** "13:05" */
export const hourAndMinutes = (now: Date) =>
  now.toLocaleTimeString('es-ES', { hour: '2-digit', minute: '2-digit' })

/** "04/05/2026, 13:05" */
export const stamp = (moment: string | Date, other: Intl.DateTimeFormatOptions = {}) =>
  new Date(moment).toLocaleString('es-ES', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    ...other,
  })

/** "04/05, 13:05" for a moment with its day; a mere hour stays as it is. */
export function dayAndTime(moment: string) {
  const date = new Date(moment)
  if (Number.isNaN(date.getTime())) return moment
  const day = [date.getDate(), date.getMonth() + 1].map(number => `${number}`.padStart(2, '0')).join('/')
  return `${day}, ${hourAndMinutes(date)}`
}
