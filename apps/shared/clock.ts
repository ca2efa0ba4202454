/** The time by the service's clock. A device's own may be wrong, and orders would then seem late, or long gone. */
import { ownTimeZone } from '../../domain/wall-clock.ts'

let ahead = 0

export const serviceTime = () => Date.now() - ahead

/** Takes the time that an answer names, in whole seconds and a moment ago. */
export function hearTime(date: string | null) {
  const difference = Date.now() - Date.parse(date ?? '')
  if (Math.abs(difference - ahead) > 5000) ahead = difference
}

let face: { timeZone: string | undefined; format: Intl.DateTimeFormat } | undefined

/** "09:05:00", as on the restaurant's wall. */
export function timeOfDay() {
  const timeZone = ownTimeZone()
  // kept, as making one takes longer than drawing a card
  if (!face || face.timeZone !== timeZone)
    face = { timeZone, format: new Intl.DateTimeFormat('es-ES', { ...inFull, timeZone }) }
  return face.format.format(serviceTime())
}

const inFull = { hourCycle: 'h23', hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
