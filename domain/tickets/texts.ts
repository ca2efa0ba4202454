/** Amounts and times as tickets print them. */
import { ownTimeZone } from '../wall-clock.ts'

export const amount = (value: number, symbol: string, decimals = 2) => `${value.toFixed(decimals)}${symbol}`

export const capitals = (text: string) => text.toLocaleUpperCase('es')

/** "4/5/2026, 13:05:00" */
export const dateAndTime = (now: Date, timeZone = ownTimeZone()) => now.toLocaleString('es-ES', { timeZone })

/** "13:05" */
export const hourAndMinutes = (now: Date) =>
  now.toLocaleTimeString('es-ES', { hour: '2-digit', minute: '2-digit', timeZone: ownTimeZone() })

/** "04/05/2026, 13:05"; without its year where `year` is undefined. */
export const stamp = (moment: string | Date, other: Intl.DateTimeFormatOptions = {}) =>
  new Date(moment).toLocaleString('es-ES', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    ...other,
    timeZone: other.timeZone ?? ownTimeZone(),
  })

/** "04/05, 13:05" for an hour with its day as the clock on the wall says it, "2026-05-04T13:05"; a mere hour stays as it is. */
export function dayAndTime(hour: string) {
  const [, month, day, time] = /^\d+-(\d\d)-(\d\d)T(\d\d:\d\d)/.exec(hour) ?? []
  return time ? `${day}/${month}, ${time}` : hour
}
