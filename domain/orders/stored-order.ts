/**
 * An order as its sender has it, set against the one that is stored. After a lost answer either of them may have been
 * changed, and the stored one cancelled or paid.
 */
import { isChosenFor } from './line-changes.ts'
import type { OrderLine } from './order-line.ts'
import { quantityOf, unitPrice } from './prices.ts'
import { courseOf, noteOf, optionNames } from './readers.ts'
import { isCancelled, type Order, stateOf } from './states.ts'

/** Unit by unit: three equal dishes are three entries. */
export interface Comparison {
  /** Units asked for and not there; `instead` is the same dish with another note, course, options or price. */
  missing: { line: OrderLine; instead?: OrderLine }[]
  /** Units that are there and nobody asks for. */
  unasked: OrderLine[]
}

/** Lines are told by what they say: neither their places nor the way in which units are grouped matter. */
export function compareWithStored(asked: OrderLine[], stored: Order): Comparison {
  const there = isCancelled(stored) ? [] : unitsOf(stored.items.filter(line => stateOf(line) !== 'cancelado'))
  const take = (unit: OrderLine, isIt: typeof isSame): OrderLine | undefined => {
    const place = there.findIndex(other => isIt(unit, other))
    return place < 0 ? undefined : there.splice(place, 1)[0]
  }
  const absent = unitsOf(asked).filter(unit => !take(unit, isSame))
  return { missing: absent.map(line => ({ line, instead: take(line, isSameDish) })), unasked: there }
}

const unitsOf = (lines: OrderLine[]) => lines.flatMap(line => Array<OrderLine>(quantityOf(line)).fill(line))

/** A dish of a set menu is told by its id, also once it stands where a dessert was left for later. */
const isSameDish = (asked: OrderLine, there: OrderLine) =>
  asked.es_menu
    ? asked.id === there.id || isChosenFor(there, asked.id)
    : !there.es_menu && (asked.producto_id ?? asked.nombre) === (there.producto_id ?? there.nombre)

/** The price of a set menu is the database's to place on one of its dishes. */
const isSame = (asked: OrderLine, there: OrderLine) =>
  isSameDish(asked, there) &&
  (isChosenFor(there, asked.id) || wishesOf(asked) === wishesOf(there)) &&
  (asked.es_menu || unitPrice(asked) === unitPrice(there))

const wishesOf = (line: OrderLine) => JSON.stringify([courseOf(line), noteOf(line), ...optionNames(line)])
