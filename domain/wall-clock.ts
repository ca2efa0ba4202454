/** Day and time as a clock on the restaurant's wall shows them, wherever the page is opened. */

export interface Moment {
  /** 0 = Sunday. */
  weekday: number
  /** "HH:MM" */
  time: string
  /** "YYYY-MM-DD" */
  date: string
}

/**
 * The time zone that holds where none is named. A staff page sets it to its restaurant's: many a tablet still has that of its
 * factory. Until then, and in the backend, which works for all restaurants at once, it is the device's.
 */
let own: string | undefined

export const ownTimeZone = () => own

/** An old tablet does not know each of them ("America/Ciudad_Juarez"), and goes on by its own. */
export function goByClockOf(timeZone: string | undefined) {
  try {
    new Date().toLocaleString('es-ES', { timeZone })
    own = timeZone
  } catch {
    own = undefined
  }
}

export function momentOf(now: Date, timeZone = own): Moment {
  // Swedish writes dates in this way
  const [date, time] = now.toLocaleString('sv-SE', { timeZone }).split(' ')
  return { weekday: new Date(`${date}T00:00Z`).getUTCDay(), time: time.slice(0, 5), date }
}

/** When the clock on the wall says "13:00" on that day. */
export function instantOf(date: string, time: string, timeZone = own): Date {
  const wanted = Date.parse(`${date}T${time}Z`)
  const onTheWall = (instant: number) => {
    const moment = momentOf(new Date(instant), timeZone)
    return Date.parse(`${moment.date}T${moment.time}Z`)
  }
  // the second look is for the days on which the clocks are put forward or back
  const near = wanted * 2 - onTheWall(wanted)
  return new Date(near + wanted - onTheWall(near))
}
