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

/**
 * Holds back the courses that come later, until somebody releases them: a course waits only while an earlier one is in the same
 * order, or still to come to the table, which was `sent` these lines before. What belongs to a course that is held there waits
 * with it. Drinks ordered on their own come at once.
 */
export function heldByCourse(lines: OrderLine[], sent: OrderLine[]): OrderLine[] {
  const first = Math.min(...coursesIn(lines))
  const toCome = Math.min(...coursesIn(sent.filter(line => !isDone(line))))
  const held = coursesIn(sent.filter(line => stateOf(line) === 'en_espera'))
  const waits = (line: OrderLine) => {
    const course = courseOf(line)
    return first < course || (!isDrink(line) && (toCome < course || held.includes(course)))
  }
  return lines.map(line => (waits(line) ? { ...line, estado_item: 'en_espera' } : line))
}
