/** The demo's evening lies around the moment at which it is made: its data count in minutes from then. */
import { momentOf } from '../../domain/wall-clock.ts'

const minute = 60_000
const timeZone = 'Europe/Madrid'

/** How long the till has been open, in minutes. */
export const tillOpen = 370

export interface Clock {
  ago(minutes: number): string
  /** The same for what the till has taken since it was opened: shortly after midnight that day is shorter. */
  today(minutes: number): string
  /** Date and time at the restaurant in some minutes, at the next quarter of an hour. */
  soon(minutes: number): { date: string; time: string }
}

/** A day that is over, by the restaurant's clock. */
export interface Day {
  /** "YYYY-MM-DD" */
  date: string
  /** 0 = Sunday. */
  weekday: number
  /** The moment at so many minutes after midnight. */
  at(minutes: number): string
}

export function dayBefore(now: number, days: number): Day {
  const today = momentOf(new Date(now), timeZone).date
  const noon = new Date(`${today}T12:00Z`)
  noon.setUTCDate(noon.getUTCDate() - days)
  const { date, weekday, time } = momentOf(noon, timeZone)
  const [hours] = time.split(':').map(Number)
  // clocks are changed at night
  return {
    date,
    weekday,
    at: minutes => new Date(noon.getTime() + (minutes - hours * 60) * minute).toISOString(),
  }
}

export function clockFrom(now: number): Clock {
  const [hours, minutes] = momentOf(new Date(now), timeZone).time.split(':').map(Number)
  const pace = Math.min(1, (hours * 60 + minutes + 1) / tillOpen)
  const ago = (past: number) => new Date(now - past * minute).toISOString()
  return {
    ago,
    today: past => ago(past * pace),
    soon(ahead) {
      const quarter = 15 * minute
      return momentOf(new Date(Math.ceil((now + ahead * minute) / quarter) * quarter), timeZone)
    },
  }
}

/** This day in an earlier month, at this hour; a month may end before its 29th. */
export function monthsAgo(months: number) {
  const day = new Date()
  day.setUTCMonth(day.getUTCMonth() - months, Math.min(day.getUTCDate(), 28))
  return day.toISOString()
}
