/**
 * The floor stands first. What its tables and the bars open (rest.ts) comes right after it, in one piece, and stays: no tap
 * of the evening waits for the line.
 */
type Rest = typeof import('./rest.ts')

let arrived: Rest | undefined
const waiting: ((rest: Rest) => unknown)[] = []

/** Undefined until it has arrived. */
export const rest = () => arrived

/** For a tap: answered at once, or as soon as it can be. */
export const withRest = (use: (rest: Rest) => unknown) => (arrived ? use(arrived) : waiting.push(use))

export function takeRest(rest: Rest) {
  arrived = rest
  for (const use of waiting.splice(0)) use(rest)
}
