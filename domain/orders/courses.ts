/** "PASES": in which order the dishes of a table go to the kitchen. What comes first is cooked at once, the rest waits. */
import type { OrderLine } from './order-line.ts'
import { courseOf, dishesToCook } from './readers.ts'
import { isDone, stateOf } from './states.ts'

const drinks = 4

/** A round of drinks. What a set menu calls its fourth course is a dish. */
const isDrink = (line: OrderLine) => !line.es_menu && courseOf(line) === drinks

/** Nobody waits for a drink, nor for a dish without a course: those from the guests' phones may have none. */
const coursesIn = (lines: OrderLine[]) =>
  dishesToCook(lines).flatMap(line => (isDrink(line) ? [] : courseOf(line) || []))

const halfAnHour = 30 * 60_000

/**
 * Dishes that are still to come to the table. Where a kitchen works from paper nobody marks dishes: there they count as served
 * half an hour after they were ordered.
 */
export const stillAwaited = (lines: OrderLine[], areMarked: boolean, now: number) =>
  lines.filter(line => {
    const isRecent = now - Date.parse(line.creado_el ?? '') < halfAnHour
    return !isDone(line) && (areMarked || isRecent || stateOf(line) === 'en_espera')
  })

/**
 * Holds back the courses that come later, until somebody releases them: a course waits only while an earlier one is in the same
 * order, or still awaited at the table. What belongs to a course that is held there waits with it. Drinks ordered on their own
 * come at once.
 */
export function heldByCourse(lines: OrderLine[], awaited: OrderLine[]): OrderLine[] {
  const first = Math.min(...coursesIn(lines))
  const toCome = Math.min(...coursesIn(awaited))
  const held = coursesIn(awaited.filter(line => stateOf(line) === 'en_espera'))
  const waits = (line: OrderLine) => {
    const course = courseOf(line)
    return first < course || (!isDrink(line) && (toCome < course || held.includes(course)))
  }
  return lines.map(line => (waits(line) ? { ...line, estado_item: 'en_espera' } : line))
}
