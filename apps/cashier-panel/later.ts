/**
 * The floor stands first. What its tables and the bars open (rest.ts) comes right after it, in one piece, and stays: no tap
 * of the evening waits for the line.
 */
type Rest = typeof import('./rest.ts')

let arrived: Rest | undefined
let wanted: ((rest: Rest) => unknown) | undefined

/** Undefined until it has arrived. */
export const rest = () => arrived

/** For a tap: answered at once, or as soon as it can be. Of several that had to wait the last one counts. */
export function withRest(use: (rest: Rest) => unknown) {
  if (arrived) use(arrived)
  else wanted = use
}

export function takeRest(rest: Rest) {
  arrived = rest
  wanted?.(rest)
  wanted = undefined
}
