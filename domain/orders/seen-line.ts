/**
 * A line as a person saw it when tapping it. By the time the order is changed, other devices may have added,
 * moved or deleted lines: the line is found again by what it is, not only by its place.
 */
import type { OrderLine } from './order-line.ts'
import { quantityOf } from './prices.ts'
import { dishListOf } from './readers.ts'

export interface SeenLine {
  /** Its place among the order's lines. */
  position: number
  /** The place of the tapped dish within a set-menu line. */
  dish?: number
  line: OrderLine
}

/** Takes note of a line on the screen; null when there is none at that place. */
export function seeLine(lines: OrderLine[], position: number, dish?: number): SeenLine | null {
  const line = lines[position]
  const seen = dish === undefined ? line : line && dishListOf(line)?.[dish]
  return seen ? { position, dish, line: seen } : null
}

/** All dishes of these lines, those of a set-menu line each for itself. */
export const seenDishes = (lines: OrderLine[]): SeenLine[] =>
  lines.flatMap<SeenLine>(
    (line, position) =>
      dishListOf(line)?.map((dish, place) => ({ position, dish: place, line: dish })) ?? { position, line },
  )

/** Keys that no step changes, from the kitchen to the till. */
const lasting = ['id', 'nombre', 'producto_id', 'pase', 'notas', 'creado_el'] as const

const isSame = (a: OrderLine, b: OrderLine) => lasting.every(key => a[key] === b[key])

/** The place where the seen line stands now: the nearest one that holds it and counts; -1 when it is gone. */
export const placeOf = (lines: OrderLine[], seen: SeenLine, counts = (_: OrderLine) => true) =>
  placesOf(lines, seen, counts)[0] ?? -1

/** All places that hold such a line, the nearest first. */
function placesOf(lines: OrderLine[], seen: SeenLine, counts = (_: OrderLine) => true) {
  const holdsIt = (line: OrderLine) => {
    if (seen.dish === undefined) return isSame(line, seen.line)
    const dish = dishListOf(line)?.[seen.dish]
    return !!dish && isSame(dish, seen.line) && dish.parent_menu_id === seen.line.parent_menu_id
  }
  const places = lines.flatMap((line, place) => (holdsIt(line) && counts(line) ? [place] : []))
  const distance = (place: number) => Math.abs(place - seen.position)
  // the parts of a line that was divided since follow each other
  return places.sort((a, b) => distance(a) - distance(b) || b - a)
}

/** Where the units of a seen line stand now: what was paid or invited on its own since has a line of its own. */
function placesOfUnits(lines: OrderLine[], seen: SeenLine) {
  let missing = quantityOf(seen.line)
  return placesOf(lines, seen).filter(place => {
    const isOfIt = missing > 0
    missing -= quantityOf(lines[place])
    return isOfIt
  })
}

/** The lines with the seen one changed; null when it is gone or stays as it is. */
export function changeSeen(
  lines: OrderLine[],
  seen: SeenLine,
  change: (line: OrderLine) => OrderLine,
): OrderLine[] | null {
  const places = placesOfUnits(lines, seen)
  const changed = lines.map((line, place) => {
    if (!places.includes(place)) return line
    return seen.dish === undefined ? change(line) : changeDish(line, seen.dish, change)
  })
  return changed.some((line, place) => line !== lines[place]) ? changed : null
}

function changeDish(line: OrderLine, place: number, change: (dish: OrderLine) => OrderLine) {
  const dishes = dishListOf(line) as OrderLine[]
  const changed = change(dishes[place])
  return changed === dishes[place] ? line : withDishes(line, dishes.with(place, changed))
}

/** A set-menu line with other dishes, under the key that holds them. */
export const withDishes = (line: OrderLine, dishes: OrderLine[]): OrderLine =>
  line.isMenuHeader && line.subItems ? { ...line, subItems: dishes } : { ...line, sub_items: dishes }
