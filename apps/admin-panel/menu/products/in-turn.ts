/**
 * Cards that are new on the screen come some with every frame, from the top down: a letter typed in the search shows at
 * once, also where it brings many other products.
 */
import { redraw } from '../../../shared/draw.ts'

const atOnce = 4

let before = new Set<string>()
let drawn = new Set<string>()
let left = atOnce

/** At the start of each drawing. */
export function beginCards() {
  before = drawn
  drawn = new Set()
  left = atOnce
}

/** Draws a card that was there already, or one of those that are next; `place` stands for the others until then. */
export function inTurn(id: string, draw: () => unknown, place: unknown) {
  if (!before.has(id) && --left < 0) {
    redraw()
    return place
  }
  drawn.add(id)
  return draw()
}
