/**
 * The floor stands first. What its tables and the bars open (rest.ts) comes right after it, in one piece, and stays: no tap
 * of the evening waits for the line.
 */
import type * as all from './rest.ts'

type Rest = typeof all

let come: Rest | undefined
const waiting: ((rest: Rest) => unknown)[] = []

/** Undefined until it has come. */
export const rest = () => come

/** For a tap: answered at once, or as soon as it can be. */
export const withRest = (use: (rest: Rest) => unknown) => (come ? use(come) : waiting.push(use))

export function takeRest(rest: Rest) {
  come = rest
  for (const use of waiting.splice(0)) use(rest)
}
