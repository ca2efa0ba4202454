/** Day and time as a clock on the restaurant's wall shows them, wherever the page is opened. */

export interface Moment {
  /** 0 = Sunday. */
  weekday: number
  /** "HH:MM" */
  time: string
  /** "YYYY-MM-DD" */
  date: string
}

/** Without a time zone it is that of the device. */
export function momentOf(now: Date, timeZone?: string): Moment {
  // Swedish writes dates in this way
  const [date, time] = now.toLocaleString('sv-SE', { timeZone }).split(' ')
  return { weekday: new Date(`${date}T00:00Z`).getUTCDay(), time: time.slice(0, 5), date }
}
